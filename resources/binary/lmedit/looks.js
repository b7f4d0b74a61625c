// What the letters look like that are written next.

const looks = ["bold", "italic", "underline", "strikeThrough", "fontName", "fontSize", "foreColor", "backColor"];

/** What the next letters look like. Where the engine changes paragraphs or puts in pictures, it forgets that. */
function getLooks() {
    const { isCollapsed, focusNode, focusOffset } = document.getSelection();
    if (!isCollapsed)
        return [];
    const chosen = looks.map(look => document.queryCommandValue(look));
    let place = focusNode.childNodes[focusOffset - 1] ?? focusNode;
    while (place.lastChild)
        place = place.lastChild;
    chosen.pixels = restoredPixels || getPixels(place.closest ? place : place.parentNode); // the engine knows the sizes of the web only
    return chosen;
}

/** Those of a link, or of a verse's number, are not what he has chosen for his next letters. */
function getChosenLooks() {
    return document.getSelection().focusNode?.parentElement?.closest("a[href], sup") ? [] : getLooks();
}

let forgottenLooks = []; // by what the engine does next
let restoredPixels = 0; // the size of what is written next
let isColourChosen = false; // the same

/** A box keeps its ground, and the colour of its letters. The engine would take them from all of it to give them to others. */
function isLookOfBox(look, value) {
    let around = document.getSelection().focusNode;
    while (around !== editedText && !around.style?.backgroundColor)
        around = around.parentNode;
    const isBox = around !== editedText && (isBlock(around) || /^T[DH]$/.test(around.nodeName));
    return isBox && (look === "backColor" ? value === "rgba(0, 0, 0, 0)" : look === "foreColor" && around.style.color !== "");
}

/** What is written next looks like the words where it stands. */
function forgetLooks() {
    const selection = document.getSelection();
    const { focusNode, focusOffset } = selection;
    selection.removeAllRanges();
    selection.collapse(focusNode, focusOffset);
}

function restoreLooks(chosen, isPasted = false) {
    chosen.forEach((value, i) => {
        if (document.queryCommandValue(looks[i]) === value || (isPasted && isLookOfBox(looks[i], value)))
            return;
        document.execCommand(looks[i], false, value);
        if (looks[i] === "fontSize")
            restoredPixels = chosen.pixels;
    });
}

/** The text's own size is there already where only other words have another one. Those of other programs lie between the web's. */
function restoreSize() {
    const letters = document.getSelection().focusNode.parentElement?.closest("font[size]");
    if (!letters || !editedText.contains(letters))
        return;
    const size = Number(letters.size);
    const isNearest = getSize(Math.floor(restoredPixels)) === size; // for the engine, which else has got another one from him
    const isOther = isNearest && getPixels(editedText) === usualPixels && Math.abs(pixelsOfSizes[size - 1] - restoredPixels) > 0.5;
    if (isOther)
        letters.style.fontSize = `${Math.round(restoredPixels * 7.5) / 10}pt`;
    if (isOther || getSize(getPixels(letters.parentElement)) === size)
        letters.removeAttribute("size");
}

/** The engine writes down the size that letters have in this window. On paper it is another. */
function forgetSizes() {
    for (const text of editedText.querySelectorAll("[style*='--letters']"))
        text.style.removeProperty("font-size");
}

let pastedEnd = {}; // where others end that were pasted, and which he had chosen before

/** What he writes behind red words isn't red, also when he has looked elsewhere first. */
function leavePastedLooks(chosen) {
    const place = document.getSelection().focusNode;
    pastedEnd = { place, looks: getLooks(), chosen };
    restoreLooks(chosen, true);
}

function writeBehindPasted(event) {
    const { focusNode, focusOffset } = document.getSelection();
    const { place, looks, chosen } = pastedEnd;
    if (/^insert(Text|Paragraph|LineBreak)$/.test(event.inputType) && focusNode === place && focusOffset === place.length
        && looks.length > 0 && getLooks().join() === looks.join()) // else he has chosen others
        restoreLooks(chosen, true);
}

let replacedLink = null; // in which he writes other words

/** All of them belong to it. The engine takes only the first letter for a part of the link when he replaces its last word. */
function writeInLink(event) {
    const findLink = () => document.getSelection().focusNode?.parentElement?.closest("a[href]");
    const link = findLink();
    if (event.inputType !== "insertText")
        return;
    if (getSelectionRange()) {
        editedText.addEventListener("input", () => replacedLink = findLink(), { once: true });
    } else if (link && link === replacedLink) {
        const address = link.getAttribute("href");
        const restore = () => link.setAttribute("href", address);
        link.removeAttribute("href"); // now it's none for the engine
        editedText.addEventListener("input", restore, { capture: true, once: true });
        setTimeout(restore); // there may be nothing to write
    }
}

/** Whoever goes to its end, or clicks there, writes behind it. */
function leaveReplacedLink({ key = "" }) {
    if (!key || /^(End|Home|Arrow|Page)/.test(key))
        replacedLink = null;
}
