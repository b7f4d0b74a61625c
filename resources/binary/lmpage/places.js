"use strict";

// Where the reader is, and where he was led to.

// Where the last address with "#name" behind it led to, and whether the reader still sees it.
let destination = null;
let isDestinationInSight = false;
let watchedSize = "";

function getWindowSize() {
    return [window.innerWidth, window.innerHeight].join();
}

/** His next link is the first one there. Who writes goes on writing. */
function leaveLink(anchor) {
    if (document.activeElement?.isContentEditable)
        return;
    anchor.tabIndex = -1;
    anchor.focus({ preventScroll: true });
    anchor.blur();
    anchor.removeAttribute("tabindex");
}

/** Where he reads on, and from where keys lead to links and choose words. */
function leadReader(place, look) {
    destination = place;
    destination.scrollIntoView(look);
    leaveLink(destination);
}

/** Who hears the text hears it from the paragraph on in which the word stands that he has looked for. */
function hearWord(word) {
    destination = word.startContainer.parentElement.closest("p, div, li, td, h1, h2, h3, h4");
    leaveLink(destination);
}

/** What he was led to, as long as he sees it. */
function getDestinationRange() {
    const { top = -Infinity } = destination?.isConnected ? destination.getBoundingClientRect() : {};
    if (top < -2 || top > window.innerHeight)
        return null;
    const range = document.createRange();
    range.selectNode(destination);
    return range;
}

function watchDestination() {
    // What moves because the window changes isn't the reader's doing.
    if (!destination || watchedSize !== getWindowSize() || !window.innerHeight || Math.abs(window.scrollY - placedAt) < 1)
        return;
    const { top } = destination.getBoundingClientRect();
    isDestinationInSight = top > -2 && top < window.innerHeight;
}

/** Of a chapter in several Bibles, the verse that the reader asked for is marked "wanted". */
function findDestination(name) {
    destination = document.getElementById(name || "wanted") || document.getElementsByName(name)[0];
    watchedSize = getWindowSize();
}

/** Where lines change, what was found stays in sight. */
function keepDestination() {
    watchedSize = getWindowSize();
    if (isDestinationInSight && destination?.isConnected)
        destination.scrollIntoView();
}

/** The words that a search has found. */
function getMarks(page = document) {
    return [...page.querySelectorAll(":is(span, font)[style*='#0A246A']")];
}

/** What a search has found there may stand far below, as in a long article. */
function goToMark() {
    const isThere = mark => !destination || destination.compareDocumentPosition(mark) & Node.DOCUMENT_POSITION_FOLLOWING;
    const mark = getMarks().find(isThere);
    if (mark && isBelowWindow(mark))
        showMark(mark);
}

function isBelowWindow(mark) {
    return mark.getBoundingClientRect().bottom > window.innerHeight;
}

function showMark(mark) {
    leadReader(mark, { block: "center" });
}

/**
 * Goes to the next hit out of sight, or with -1 to the one before, as long as it belongs to the section between the two
 * names. Answers which one it is; 0 when there was none.
 */
function goToNextMark(by, section, next) {
    const [start, end] = [section, next].map(name => document.getElementById(name) || document.getElementsByName(name)[0]);
    const isBehind = (mark, place) => place.compareDocumentPosition(mark) & Node.DOCUMENT_POSITION_FOLLOWING;
    const marks = getMarks().filter(mark => (!start || isBehind(mark, start)) && (!end || !isBehind(mark, end)));
    const mark = by > 0 ? marks.find(isBelowWindow) : marks.filter(mark => mark.getBoundingClientRect().top < 0).pop();
    const before = window.scrollY;
    if (mark)
        showMark(mark);
    return window.scrollY !== before ? marks.indexOf(mark) + 1 : 0;
}

/** To where an address with "#name" behind it leads. */
function scrollToAnchor(name) {
    findDestination(name);
    if (destination)
        leadReader(destination);
    goToMark();
    watchDestination();
}

/** Among passages beside each other. */
function scrollToVerse(address) {
    destination = document.querySelector(`[data-verse="${address}"]`);
    if (destination)
        leadReader(destination, { block: "center" });
    watchDestination();
}

/** The engine leads a page that is loaded again to where it was, whatever stands there now. */
function beginAnew() {
    window.scrollTo(0, 0);
    scrollToAnchor("");
}

// ---- Where the reader is

function isBible() {
    return document.body.className === "bible";
}

function getTop(element) {
    return element.getBoundingClientRect().top + window.scrollY;
}

// The first word in sight, and how far below the window's upper edge its line stands: "WORD,DISTANCE". The program keeps
// it for the next time that the page is shown. Above all words it is "0,0".
let readingPlace = "";
let writingPlace = ""; // in a text of his own: where he goes on, see findWritingPlace(), unless that is its end
let placedAt = -1; // where the page came to stand by itself when it went there; -1 once the reader has scrolled
let scrollingEnds = 0;
let isPrinting = false;
let shownSize = "";

/** Windows are squeezed to nothing while others find their places or have the room. Nobody reads there. */
function isFolded() {
    return !window.innerWidth || window.innerHeight < 10;
}

/** Pages hear later that their lines are others. */
function isChangingSize() {
    return isFolded() || getWindowSize() !== shownSize;
}

/** While the reader writes, they are others each time. */
function countWrittenWords() {
    if (getTextElement().isContentEditable || document.querySelector(".simple [contenteditable]"))
        pageWords = null;
}

/** Or did the page come to stand there by itself? */
function hasReaderScrolled() {
    return !isPrinting && !isChangingSize() && Math.abs(window.scrollY - placedAt) >= 1;
}

function getLinesInSight() {
    countWrittenWords();
    const isInSight = i => getWordRange(i).getBoundingClientRect().top > -2;
    const word = window.scrollY > 0 ? findWord(isInSight) : 0;
    const range = getWordRange(word);
    return range ? [word, Math.round(range.getBoundingClientRect().top)].join() : window.scrollY > 0 ? "" : "0,0";
}

function noteReadingPlace() {
    if (!hasReaderScrolled())
        return;
    placedAt = -1;
    readingPlace = getLinesInSight();
    clearTimeout(scrollingEnds);
    scrollingEnds = setTimeout(() => {
        if (!isChangingSize())
            window.keepMarkerInSight?.();
        external.ReadingPlaceChanged(readingPlace + writingPlace);
    }, 100);
}

function goToReadingPlace(place) {
    const [word, distance] = place.split(",").map(Number);
    const range = getWordRange(word);
    if (range || !word)
        window.scrollTo(0, range ? Math.round(getTop(range) - distance) : 0);
}

/** To where the reader was. Only he makes another place of it: else he would be a line further up after each start. */
function returnToReadingPlace() {
    goToReadingPlace(readingPlace);
    window.keepVerseInSight?.();
    placedAt = window.scrollY;
}

function beforeprint() {
    isPrinting = true;
}

/** The paper had other lines than the window. */
function afterprint() {
    isPrinting = false;
    window.keepReadingPlace();
}

/** Each kind of page has its own keepReadingPlace(), for when its lines have changed. */
function watchReadingPlace() {
    shownSize = getWindowSize();
    window.addEventListener("resize", window.keepReadingPlace);
    window.addEventListener("scroll", noteReadingPlace, { passive: true });
    window.addEventListener("beforeprint", beforeprint);
    window.addEventListener("afterprint", afterprint);
}

function keepPlaceInReading() {
    if (isPrinting || isFolded())
        return;
    shownSize = getWindowSize();
    countWrittenWords();
    if (readingPlace)
        returnToReadingPlace();
    else if (getTextElement().isContentEditable)
        noteReadingPlace(); // his first letter has led there, while the window got its buttons
}

/** A reading has neither verses nor marks, but a place that the reader comes back to. */
function beginReading(place, isOwn = false) {
    isOwnText = isOwn;
    [, readingPlace, writingPlace] = /^([^,]*,?[^,]*)(.*)$/.exec(place);
    if (isOwn)
        document.addEventListener("selectionchange", noteWritingPlace);
    window.keepReadingPlace = keepPlaceInReading;
    watchReadingPlace();
    document.addEventListener("keydown", takePlaceAlong, true);
    document.addEventListener("mousedown", noteClick);
    keepPlaceInReading();
    if (!place && window.scrollY > 0)
        noteReadingPlace(); // the way back led to it
}

/** Of all other texts, such as articles: what was asked for stays in sight, else the first line. */
function keepLines() {
    keepDestination();
    shownSize = getWindowSize();
    if (!isDestinationInSight && !document.activeElement?.isContentEditable)
        keepPlaceInReading();
}
