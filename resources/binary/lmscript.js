"use strict";

// The pages of books: what the program draws over and beside the text. In the side bar the marker of the current verse
// and the ribbons of bookmarks, in the text the highlights, and the reader's notes to the right of it.

const sideBar = document.getElementById("SideBar");
const marker = document.getElementById("Marker");
const bookView = document.getElementById("BookView");
const isBible = document.body.className === "bible";
const LoadTime = Date.now();

// ---- Verses. The current one has the marker; the wheel and clicks on verse numbers move it.

const anchors = [...bookView.querySelectorAll("a[name]")];
const verses = anchors.map(anchor => parseInt(anchor.textContent, 10) || parseInt(anchor.name, 10) || 0);
let last = -1;

function getTop(element) {
    return element.getBoundingClientRect().top + window.scrollY;
}

/** The anchor's name in the book, by which the program knows the verse. */
function getAnchorName(index) {
    const anchor = anchors[index];
    return !anchor ? "" : anchor.name === "SyncTree" ? anchor.id : anchor.name;
}

function findAnchor(name) {
    return anchors.findIndex((anchor, index) => getAnchorName(index) === name);
}

/** The next verse from there on; -1 when there is none. */
function findVerse(index, step) {
    while (index >= 0 && index < anchors.length && verses[index] < 1)
        index += step;
    return index < anchors.length ? index : -1;
}

function GetCurrentAnchor() {
    return anchors.findIndex((anchor, index) => verses[index] > 0 && getTop(anchor) >= window.scrollY);
}

function GetCurrentAnchorBottom() {
    const bottom = window.scrollY + window.innerHeight;
    return anchors.length - 1 - [...anchors].reverse().findIndex(
        (anchor, index) => verses[anchors.length - 1 - index] > 0 && getTop(anchor) < bottom);
}

function positionMarker(index) {
    marker.style.top = getTop(anchors[index]) + "px";
}

/** The text of a verse, up to the next one. */
function getVerseRange(index) {
    const range = document.createRange();
    range.setStartBefore(anchors[index]);
    const next = findVerse(index + 1, 1);
    if (next < 0)
        range.setEndAfter(bookView.lastChild);
    else
        range.setEndBefore(anchors[next]);
    return range;
}

function SelectAnchor(index) {
    const selection = document.getSelection();
    selection.removeAllRanges();
    selection.addRange(getVerseRange(index));
}

function ScrollIntoAnchor(index) {
    anchors[index].scrollIntoView();
}

function moveMarker(index) {
    last = index;
    positionMarker(index);
    external.AnchorChanged(getAnchorName(index));
}

/** The verse whose number lies at the point; -1 anywhere else. */
function GetAnchorNumberAtPoint(x, y) {
    const number = document.elementFromPoint(x, y)?.closest("sup");
    return number ? anchors.findIndex((anchor, index) => verses[index] > 0 && anchor.contains(number)) : -1;
}

function onmouseclick(event) {
    const verse = GetAnchorNumberAtPoint(event.clientX, event.clientY);
    if (verse >= 0)
        moveMarker(verse);
}

/** The menu of a verse opens on its number, and anywhere in the current verse. */
function onversecontextmenu(event) {
    const verse = GetAnchorNumberAtPoint(event.clientX, event.clientY);
    const caret = document.caretRangeFromPoint(event.clientX, event.clientY);
    const isInCurrent = last >= 0 && caret && getVerseRange(last).comparePoint(caret.startContainer, caret.startOffset) === 0;
    if (verse < 0 && !isInCurrent)
        return;
    event.preventDefault();
    if (verse >= 0 && verse !== last)
        moveMarker(verse);
    external.VerseContextMenu(getAnchorName(last));
}

/** The wheel takes the marker along, verse by verse, and turns the page at its ends. */
function ScrollNextAnchor(event) {
    if (event.ctrlKey)
        return;
    if (Date.now() - LoadTime < 500) { // the wheel that turned the page is still turning
        event.preventDefault();
        return;
    }
    if (Math.abs(event.wheelDelta) < 120)
        return;
    const step = event.wheelDelta > 0 ? -1 : 1;
    const next = findVerse(last + step, step);
    if (next >= 0) {
        moveMarker(next);
        return;
    }
    const below = document.body.scrollHeight - window.innerHeight - window.scrollY;
    if (step < 0 ? window.scrollY < 10 : below < 10) {
        event.preventDefault();
        if (step < 0)
            external.GoPrevPage();
        else
            external.GoNextPage();
    }
}

// ---- The page as a whole

/** Room behind the last verse, so that it too can be scrolled to the top. */
function getlastanchorpadding() {
    const lastVerse = findVerse(anchors.length - 1, -1);
    if (last < 0 || lastVerse < 0)
        return 0;
    return Math.max(0, window.innerHeight - (getTop(document.getElementById("endofbody")) - getTop(anchors[lastVerse])));
}

function onWindowResize() {
    if (last >= 0)
        positionMarker(last);
}

function beforeprint() {
    sideBar.style.display = "none";
}

function afterprint() {
    sideBar.style.display = "";
}

function GetArrowUnderCursor(x, y) {
    return document.elementFromPoint(x, y) === marker;
}

function OnLoadBody() {
    const current = findAnchor(external.GetDefaultAnchor());
    last = findVerse(current < 0 ? 0 : current, 1);
    marker.style.visibility = last < 0 ? "hidden" : "visible";
    if (last >= 0)
        positionMarker(last);
    OnLoadBodyNonBible();
}

function OnLoadBodyNonBible() {
    AdjustDocumentColors();
}

window.addEventListener("resize", onWindowResize);
window.addEventListener("beforeprint", beforeprint);
window.addEventListener("afterprint", afterprint);
if (isBible) {
    document.addEventListener("click", onmouseclick);
    document.addEventListener("contextmenu", onversecontextmenu);
    window.addEventListener("wheel", ScrollNextAnchor, { passive: false });
    OnLoadBody();
} else {
    marker.style.visibility = "hidden";
    OnLoadBodyNonBible();
}
