"use strict";

// What lies at a point of the window.

/** A single word in the face for Greek and Hebrew, whose letters may be signs elsewhere. Texts without a face of their
 *  own have this one too: where there are Latin letters, it is none of them. */
function isGreekOrHebrewWord(element) {
    return element && /^"?LMGreekHebrew/.test(getComputedStyle(element).fontFamily) &&
        !/\S\s+\S|\p{Script=Latin}/u.test(element.textContent);
}

function cleanWord(text) {
    const word = text.replace(/[\s,.;·]/g, "");
    return /^\d+\D+$/.test(word) ? word.replace(/\d/g, "") : word;
}

function getWordAt(x, y) {
    const range = document.caretRangeFromPoint(x, y);
    if (range?.startContainer.nodeType !== Node.TEXT_NODE)
        return null;
    for (const word of range.startContainer.data.matchAll(wordPattern)) {
        range.setStart(range.startContainer, word.index);
        range.setEnd(range.startContainer, word.index + word[0].length);
        const isAtPoint = box => box.left <= x && x <= box.right && box.top <= y && y <= box.bottom;
        if ([...range.getClientRects()].some(isAtPoint))
            return range;
    }
    return null;
}

function GetWordUnderCursor(x, y) {
    const element = document.elementFromPoint(x, y);
    // The number of a verse is none of its words.
    if (!element || (element.closest("a[name]") && /^\s*\d+\s*$/.test(element.textContent)))
        return "";
    if (isApostrophe(element))
        return cleanWord(element.previousElementSibling?.textContent ?? "");
    if (isGreekOrHebrewWord(element) || isGreekOrHebrewWord(element.parentElement))
        return cleanWord(element.textContent);
    return cleanWord(getWordAt(x, y)?.toString() ?? "");
}

/** Where the raised number leads to that the word is, or that stands right behind it, as Strong's numbers do. */
function getNumberLink(x, y) {
    const word = getWordAt(x, y);
    const getLink = text => text.parentElement.closest("sup a[href]")?.getAttribute("href") ?? "";
    if (!word)
        return "";
    const ownLink = getLink(word.endContainer);
    if (ownLink || word.endContainer.data.slice(word.endOffset).trim())
        return ownLink;
    const texts = document.createTreeWalker(getTextElement(), NodeFilter.SHOW_TEXT);
    texts.currentNode = word.endContainer;
    while (texts.nextNode() && !texts.currentNode.data.trim());
    return getLink(texts.currentNode);
}

/** Of a word that lost its last letter. */
function isApostrophe(element) {
    return /^['’]$/.test(element?.textContent);
}

function getElementBehind(word) {
    const next = word?.nextElementSibling;
    return isApostrophe(next) ? next.nextElementSibling : next;
}

/** "inflected form,morphology,lemma" of a word that carries them, else the word alone. */
function GetMorphoInfo(x, y) {
    let element = document.elementFromPoint(x, y);
    if (isApostrophe(element))
        element = element.previousElementSibling ?? element;
    while (/^(SPAN|FONT|B|I)$/.test(element?.tagName) && !isHiddenForm(getElementBehind(element)))
        element = element.parentElement; // of a mark on the word
    const parts = {};
    for (let next = getElementBehind(element); isHiddenForm(next); next = next.nextElementSibling)
        parts[next.id === "lemma" ? "lemma" : "morphology"] = next.innerHTML.replace(/<!--|-->/g, "");
    if (parts.morphology === undefined || parts.lemma === undefined)
        return GetWordUnderCursor(x, y);
    return [cleanWord(element.textContent), parts.morphology, parts.lemma].join(",");
}

function getLinkAt(x, y) {
    return document.elementFromPoint(x, y)?.closest("a[href]") ?? null;
}

function IsCursorOverLink(x, y) {
    return getLinkAt(x, y) !== null;
}

let menuPlace = null; // where the reader has called the menu last, perhaps within what is selected
document.addEventListener("mousedown", event => {
    menuPlace = event.button === 2 ? document.caretRangeFromPoint(event.clientX, event.clientY) : null;
}, true);
document.addEventListener("keydown", () => { menuPlace = null; }, true);

/**
 * Where verses of several books stand: the one in which the reader has clicked or to which he was led, as long as he sees it,
 * else the first in sight. The address tells its place in its book. Beside a list of hits, where he means the hit unless he
 * has clicked, it's the anchor.
 */
function getReadersVerse() {
    const find = places => [...document.querySelectorAll(places)].filter(verse => verse.textContent.trim());
    const named = find("a[data-verse]");
    const verses = !named.length && document.body.className === "simple" ? find("a[name]") : named;
    if (!verses.length)
        return "";
    const isInSight = place => {
        const { top, bottom } = place.getBoundingClientRect();
        return bottom > 0 && top < window.innerHeight;
    };
    const selection = document.getSelection();
    const selected = selection.rangeCount ? selection.getRangeAt(0) : null;
    const isWithin = menuPlace && selected?.isPointInRange(menuPlace.startContainer, menuPlace.startOffset);
    const clicked = isWithin ? menuPlace : selected;
    if (clicked && (isWithin || isInSight(clicked))) {
        const { startContainer: start, startOffset } = clicked;
        const place = document.createRange();
        place.setStart(start, startOffset); // where the selection begins
        place.collapse(true);
        const column = (start.parentElement ?? start).closest("td, .columns > div") ?? document.body;
        const there = verses.filter(verse => column.contains(verse));
        const verse = there.findLast(verse => place.comparePoint(verse, 0) <= 0) ?? there[0];
        if (verse)
            return verse.dataset.verse ?? `#${verse.name === "SyncTree" ? verse.id : verse.name}`;
    }
    const start = destination && isInSight(destination) ? destination : null;
    const isBehindStart = verse => !(start?.compareDocumentPosition(verse) & Node.DOCUMENT_POSITION_PRECEDING);
    return named.find(verse => isInSight(verse) && isBehindStart(verse))?.dataset.verse ?? "";
}

/** The reader's caret is where two words or sentences of his stand together by mistake, as in "sheep.He". */
function lacksBlankAtCaret() {
    const { focusNode, focusOffset, isCollapsed } = document.getSelection();
    const isTogether = /^([\p{Ll}\d]\p{Lu}|[.,;:!?)\]”’»…]\p{L})$/u;
    return isCollapsed && isTogether.test(focusNode?.data?.slice(Math.max(0, focusOffset - 1), focusOffset + 1) ?? "");
}

function isCaretInCell() {
    const { focusNode } = document.getSelection();
    return Boolean((focusNode?.closest ? focusNode : focusNode?.parentNode)?.closest?.("td, th"));
}

/** What the program keeps of the point. Only the pages of books have sections and bookmarks. */
function getHit(x, y) {
    return {
        word: GetWordUnderCursor(x, y),
        morphology: GetMorphoInfo(x, y),
        numberLink: getNumberLink(x, y),
        verse: getReadersVerse(),
        selection: GetSelectedText(),
        lacksBlank: lacksBlankAtCaret(),
        isInCell: isCaretInCell(),
        selectedWords: getSelectedWords() ?? window.getHighlightAtCaret?.() ?? [-1, -1], // of which a highlight can be deleted
        highlight: window.getHighlightAt?.(x, y) ?? [-1, -1],
        selectedAnchors: [window.GetFirstSelectionAnchor?.() ?? "", window.GetLastSelectionAnchor?.() ?? ""],
        link: getLinkAt(x, y)?.getAttribute("href") ?? "",
        bookmark: window.GetBookmarkUnderCursor?.(x, y) ?? -1,
    };
}
