// What a page has for its own use, in texts that are pasted from it.

const waysThroughPage = "nav, menu, [role=navigation], [role=toolbar], [role=menu], [role=menubar]";
const heardOnly = "[hidden], .sr-only, .visually-hidden, .screen-reader-text";
// By them a font draws signs: "share" is an arrow.
const lettersOfSigns = "[class*=material-icons], [class*=material-symbols], [style*='Material Icons'], [style*='Material Symbols']";
const deed = new RegExp("^(copy|copied|share|listen|play|pause|read aloud|print|save|edit|download|bookmark|highlight|like|reply|tweet|e-?mail"
    + "|close|(show|read|see|load) (more|less))"
    + "( (this|to|link|url|text|code|clipboard|audio|verse|passage|chapter|page|section|article|quote|pdf))*[!:.…]*$", "i");

/** Other buttons may be headings that open what stands below, or answers to choose from. */
function isControl(element) {
    const { userSelect, width, overflow } = element.style;
    if (element.matches(`${waysThroughPage}, ${lettersOfSigns}, a[aria-hidden=true]`))
        return true;
    if (element.matches(heardOnly) || (width === "1px" && overflow === "hidden"))
        return !element.querySelector("math");
    if (element.matches("button, [role=button]"))
        return deed.test(element.textContent.replace(/\s+/g, " ").trim());
    return userSelect === "none" && element.matches("span, a") && /\p{L}/u.test(element.textContent); // else a verse's number, say
}

/** What stands in it, or nothing, takes its place. The words beside it don't run together. */
function unwrap(element, content) {
    const { previousSibling: before, nextSibling: behind } = element;
    const isBehindWord = before && !isBlock(before) && /[^\s(]$/.test(before.textContent);
    const isBeforeWord = behind && !isBlock(behind) && /^[\p{L}\p{N}]/u.test(behind.textContent);
    const hasWords = [...content].some(node => node.textContent.trim());
    element.replaceWith(isBehindWord && (hasWords || isBeforeWord) ? " " : "", ...content, hasWords && isBeforeWord ? " " : "");
}

/** They stay where nothing else was copied. */
function dropControls(page) {
    const text = page.body.cloneNode(true);
    for (const element of [...text.querySelectorAll("*")].reverse()) // signs first, then what they stand on
        if (isControl(element))
            unwrap(element, []);
    if (text.textContent.trim() || text.querySelector("img"))
        page.body.replaceWith(text);
    for (const button of page.querySelectorAll("button"))
        unwrap(button, button.childNodes);
}
