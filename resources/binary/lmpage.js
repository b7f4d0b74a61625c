"use strict";

// Every page of the program. It speaks to the program as `external`, hands over the links that are followed, and tells
// what lies under the pointer. Words are counted here and nowhere else: bookmarks and highlights are kept as numbers
// of words. What only some pages have, such as verses, it calls by `window.name?.()`: their scripts may not be there.
//
// The scripts in lmpage/ belong to it, each with a subject of its own; they are one program to the page.

// ---- The program. A prompt is the one question that a page gets an answer to at once.

function callProgram(method, ...values) {
    const answer = window.prompt(method, JSON.stringify(values));
    return answer ? JSON.parse(answer) : undefined;
}

Object.defineProperty(window, "external", {
    value: new Proxy({}, { get: (nothing, method) => (...values) => callProgram(method, ...values) }),
});

// ---- What the reader does

const pointer = { x: 0, y: 0, rest: 0 };

function reportHit() {
    clearTimeout(pointer.rest);
    window.followScrolling?.();
    external.SetHitInfo(getHit(pointer.x, pointer.y));
}

function followPointer(event) {
    pointer.x = event.clientX;
    pointer.y = event.clientY;
    clearTimeout(pointer.rest);
    pointer.rest = setTimeout(reportHit, 100);
}

let topAtKey = 0; // the engine scrolls to the head of what has the keys, here the whole page, before it opens the menu

/**
 * What the menu is about: null when a key opened it and neither a link nor words are chosen, nor is there a caret. The
 * engine's place for the menu of chosen words lies below them.
 */
function getMenuPlace(event) {
    const selection = document.getSelection();
    if (event.button >= 0 || document.activeElement?.closest("a"))
        return event;
    const boxes = selection.isCollapsed ? [] : [...selection.getRangeAt(0).getClientRects()];
    const first = boxes.find(box => box.width > 1);
    if (first)
        return { clientX: first.left + 1, clientY: first.top + first.height / 2 };
    return document.activeElement === document.body && !document.body.isContentEditable ? null : event;
}

/** The address as it is written: the browser would spoil those of older books. A verse's number leads to it in its book. */
function followLink(event) {
    const link = event.target.closest("a[href], a[data-verse]");
    const address = link?.getAttribute("href") ?? link?.dataset.verse;
    if (!link || (link.dataset.verse && getSelectionRange()) || address.startsWith("#") || (link.isContentEditable && !event.ctrlKey))
        return;
    event.preventDefault();
    if (event.detail && !link.isContentEditable && document.getSelection().isCollapsed)
        document.getSelection().removeAllRanges(); // it leads elsewhere, and is no place to write
    external.OpenLink(address);
    isClickedAnew = false; // it may have led to another place of this text
}

let linkUnderPointer = null;

function watchLinks(event) {
    const link = event.target.closest("a[href]");
    if (link === linkUnderPointer)
        return;
    linkUnderPointer = link;
    external.HoverLink(link ? link.getAttribute("href") : "");
}

/** To another pane: no link there tells that it has ended. */
function leavePage() {
    if (linkUnderPointer)
        external.HoverLink("");
    linkUnderPointer = null;
}

let selectionSettles = 0;

function OnBodySelect() {
    selectedText = null;
    showSelectedColumns();
    clearTimeout(selectionSettles);
    selectionSettles = setTimeout(() => {
        reportHit();
        external.FireSelectionChange();
    }, 100);
}

for (const name of ["mousedown", "click"])
    document.addEventListener(name, endClickOfTextBefore, true);
document.addEventListener("click", leaveChosen);
document.addEventListener("dblclick", leaveNumbersBesideWord);
document.addEventListener("mousedown", pressOtherColumn);
document.addEventListener("mousedown", pressText);
document.addEventListener("mousemove", selectFromThere);
for (const name of ["mousemove", "mouseup", "dragstart"])
    document.addEventListener(name, followMarking, true);
document.addEventListener("scroll", stayWhileMarking);

document.addEventListener("copy", handOver);
document.addEventListener("dragstart", handOver);
document.addEventListener("click", followLink, true);
document.addEventListener("mouseover", watchLinks);
document.documentElement.addEventListener("mouseleave", leavePage);
document.addEventListener("mousemove", followPointer);
document.addEventListener("keydown", () => topAtKey = window.scrollY, true);
document.addEventListener("keydown", stayInSentence);
document.addEventListener("keydown", event => event.key === "Tab" && setTimeout(readOnAtLink)); // then the engine is there
document.addEventListener("contextmenu", event => {
    if (event.button < 0 && document.activeElement === document.body)
        window.scrollTo(0, topAtKey);
    const place = event.button >= 0 && document.caretRangeFromPoint(event.clientX, event.clientY);
    if (place && !getSelectionRange() && document.querySelector("a[data-verse]")) // the menu is about that verse
        document.getSelection().collapse(place.startContainer, place.startOffset);
    followPointer(getMenuPlace(event) ?? { clientX: 0, clientY: 0 });
    reportHit();
}, true);
document.addEventListener("selectionchange", OnBodySelect);
linkWebFrames(document.body);
// The pages of books keep the reader's place by themselves.
if (document.body.className === "simple") {
    AdjustDocumentColors();
    document.addEventListener("keydown", event => beginSelection(event));
    document.addEventListener("keydown", event => goByEar(event, readOn));
    window.keepReadingPlace = keepLines;
    watchReadingPlace();
    window.addEventListener("scroll", watchDestination, { passive: true });
    window.addEventListener("load", async () => {
        await document.fonts.ready; // a page that is loaded again has other lines before
        findDestination(decodeURIComponent(location.hash.slice(1)));
        goToMark();
        watchDestination();
        // The engine goes to names only, and first to where a page was that is loaded again. The reader may have gone on.
        const wanted = destination;
        if (!location.hash)
            setTimeout(() => window.scrollY || destination !== wanted || scrollToAnchor(""));
    });
}
