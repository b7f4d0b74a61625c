"use strict";

// Colours that books and notes bring along. Where they can't be read on this page's paper or the printer's, rules put
// others in their place. The texts stay as they are, for copies and for the editor.

// To the engine, a change of the page's elements would end what one undoes at once.
const ownColours = new CSSStyleSheet();
document.adoptedStyleSheets.push(ownColours);
const coloured = ":is([style*=color], [style*=background], [style*=border]):not(a, .highlight, [style*='#0A246A']), " +
    "[color], [bgcolor]"; // what a search has found is in the page's own colours
const grounded = ":is([style*=background], [bgcolor], [background]):not(.highlight)";

const eye = 2.2;

/** From 0 to 1, as the eye sees it. */
function getLightness(colour) {
    const [red, green, blue] = colour.map(part => (part / 255) ** eye);
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The colour, or as much lighter as it takes. */
function lighten(colour, least) {
    const lightness = getLightness(colour);
    const white = lightness < least ? (least - lightness) / (1 - lightness) : 0;
    const mix = part => Math.round(255 * (part + (1 - part) * white) ** (1 / eye));
    return `rgb(${colour.map(part => mix((part / 255) ** eye)).join()})`;
}

function darken(colour, most) {
    const share = Math.min(1, (most / getLightness(colour)) ** (1 / eye));
    return `rgb(${colour.map(part => Math.round(part * share)).join()})`;
}

function parseColour(colour) {
    return colour.match(/[\d.]+/g).map(Number);
}

/** Null where nothing but the page is behind the text, or a picture. */
function getGround(element) {
    const [red, green, blue, isThere] = parseColour(getComputedStyle(element).backgroundColor);
    return isThere === 0 ? null : [red, green, blue];
}

const mostOfDarkGround = 0.045;

/** Most colours are meant for white paper. */
function getRuleForDark(element, usual, paper) {
    const leastOfText = 4.5 * (Math.max(paper, mostOfDarkGround) + 0.05) - 0.05;
    const isBlack = colour => Math.max(...colour) < 40; // what books and word processors mean by "no colour"
    const looks = getComputedStyle(element);
    const text = parseColour(looks.color).slice(0, 3);
    const ground = getGround(element);
    let rule = "";
    if (looks.color !== usual && getLightness(text) < leastOfText)
        rule += `color: ${isBlack(text) ? usual : lighten(text, leastOfText)} !important; `;
    const line = parseColour(looks.borderBottomColor).slice(0, 3);
    if (looks.borderBottomStyle !== "none" && getLightness(line) < leastOfText)
        rule += `border-color: ${lighten(line, leastOfText)} !important; `;
    if (ground && getLightness(ground) > mostOfDarkGround)
        rule += `background-color: ${darken(ground, mostOfDarkGround)} !important; `;
    return rule;
}

/** The words of Jesus have one on each paper. */
function isOfPage(colour, usual) {
    const jesus = getComputedStyle(document.documentElement).getPropertyValue("--jesus").trim().slice(1);
    return colour === usual || parseColour(colour).every((part, i) => part === parseInt(jesus.substr(2 * i, 2), 16));
}

/** Letters that the reader chose on a dark page may be too pale here, and a marker too dark for what stands on it. */
function getRuleForLight(element, usual, paper) {
    const leastContrast = 3.5; // pure red has more on white
    const leastOfGround = 0.6;
    const isWhite = colour => Math.min(...colour) > 230; // on a dark page, the letters around it look like that
    const getText = place => {
        const { color } = getComputedStyle(place);
        return isOfPage(color, usual) ? [0, 0, 0] : parseColour(color).slice(0, 3);
    };
    const text = getText(element);
    const marked = element.closest(grounded);
    let rule = "";
    if (marked) {
        const ground = getGround(marked);
        if (!ground) // there may be a picture
            return "";
        paper = getLightness(ground);
        if (paper < 0.3) {
            const first = [...marked.querySelectorAll("*")].find(inner => !inner.firstElementChild) ?? marked;
            if (getLightness(getText(first)) + 0.05 > leastContrast * (paper + 0.05))
                return marked === element ? `color: rgb(${text.join()}) !important; ` : ""; // also within pale letters
            paper = leastOfGround;
            if (marked === element)
                rule = `background-color: ${lighten(ground, leastOfGround)} !important; `;
        }
    }
    const mostOfText = (paper + 0.05) / leastContrast - 0.05;
    if (getLightness(text) > mostOfText)
        rule += `color: ${isWhite(text) ? "inherit" : darken(text, mostOfText)} !important; `;
    return rule;
}

/** Elements of the same colours have one, unless they stand within others. */
function makeColourRules(getRule, usual, paper) {
    const attributes = ["style", "color", "bgcolor"];
    const getValues = element => attributes.map(name => element.getAttribute(name));
    const getSelector = element =>
        getValues(element).map((value, i) => value === null ? "" : `[${attributes[i]}=${CSS.escape(value)}]`).join("");
    const rules = new Map();
    for (const element of getTextElement().querySelectorAll(coloured)) {
        const outer = element.parentElement.closest(coloured);
        const key = [...getValues(element), ...outer ? getValues(outer) : []].join("|");
        if (rules.has(key))
            continue;
        const rule = getRule(element, usual, paper);
        const selector = outer ? `${getSelector(outer)} ${getSelector(element)}` : `${getSelector(element)}:not(:is(${coloured}) *)`;
        rules.set(key, rule && `${selector} { ${rule}}`);
    }
    return [...rules.values()].join("");
}

function AdjustDocumentColors() {
    ownColours.replaceSync("");
    const isDark = getComputedStyle(document.documentElement).getPropertyValue("--is-dark");
    const isReaders = !window.showBookText; // books are right on white paper
    if (!isDark && !isReaders)
        return;
    const paper = getLightness(getGround(document.body) ?? [255, 255, 255]);
    const usual = getComputedStyle(getTextElement()).color;
    const onScreen = makeColourRules(isDark ? getRuleForDark : getRuleForLight, usual, paper);
    const inPrint = isReaders ? makeColourRules(getRuleForLight, usual, 1) : "";
    ownColours.replaceSync(`@media screen { ${onScreen} } @media print { ${inPrint} }`);
}

/** The page stays as it is, with all that is being written in it. */
function takeNewStyles(version) {
    const before = document.querySelectorAll("link[href*=lmstyle]"); // the last one may still be on its way
    const last = before[before.length - 1];
    const sheet = last.cloneNode();
    sheet.href = `${last.href.split("?")[0]}?${version}`;
    sheet.addEventListener("load", () => {
        before.forEach(older => older.remove());
        AdjustDocumentColors();
        window.keepReadingPlace?.();
        window.tellEditorState?.(); // the letters at the caret have another size
    });
    last.after(sheet);
}
