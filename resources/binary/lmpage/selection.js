"use strict";

// What is selected, by the mouse and by keys.

function getSelectionRange() {
    const selection = document.getSelection();
    return selection.rangeCount && !selection.isCollapsed ? selection.getRangeAt(0) : null;
}

/** Takes one more word, or one less: for the engine, blanks and raised numbers are words, too. Answers to which it goes. */
function selectOn([first, last], step) {
    const selection = document.getSelection();
    const { startContainer, startOffset } = selection.getRangeAt(0);
    const isBackward = selection.focusNode === startContainer && selection.focusOffset === startOffset;
    const [from, to] = isBackward ? [last, first + step] : [first, last + step];
    const [start, end] = [getWordRange(from), getWordRange(to)];
    if (end && from <= to)
        selection.setBaseAndExtent(start.startContainer, start.startOffset, end.endContainer, end.endOffset);
    else if (end)
        selection.setBaseAndExtent(start.endContainer, start.endOffset, end.startContainer, end.startOffset);
    return end;
}

/** Above texts side by side. The verse doesn't begin with it. */
function isBookName(word) {
    return word?.node.parentElement.closest(".bookView h4");
}

let isOwnText = false; // where keys lead the reader's caret, and letters would take the place of a selected word

/** Without a mouse, Ctrl with Left or Right selects a word, and then the one beside it, with Shift both. Shift with an arrow
 * alone takes letters or lines, and with End the rest of the line: the browser itself goes on from there. The first word is that
 * of the reader's verse or of what he was led to, or where the window begins. Escape ends it. */
function beginSelection(event, getVerse = () => null) {
    const isPlace = isOwnText && document.getSelection().isCollapsed; // where he goes on
    if (event.key === "Escape" && !event.target.isContentEditable && !isPlace)
        document.getSelection().removeAllRanges();
    const isStep = event.ctrlKey && !event.altKey && !isOwnText;
    const step = isStep && { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const isToEnd = event.key === "End" && !isOwnText && !event.target.matches?.("input, textarea");
    const isBegun = event.shiftKey && (event.key.startsWith("Arrow") || isToEnd) && !getSelectionRange();
    if (!(step || isBegun) || event.target.isContentEditable)
        return;
    const verse = getVerse() ?? getDestinationRange();
    const isThere = i => verse ? verse.comparePoint(getPageWords()[i].node, getPageWords()[i].start) >= 0
        : getWordRange(i).getBoundingClientRect().top >= 0;
    const selected = getSelectedWords();
    const isLonger = selected && event.shiftKey;
    let next = selected ? selected[step > 0 ? 1 : 0] + step : findWord(isThere);
    while (isBookName(getPageWords()[next]))
        next += step || 1;
    const word = isLonger ? selectOn(selected, step) : getWordRange(next);
    if (!word)
        return;
    if (!isToEnd)
        event.preventDefault();
    if (!isLonger) {
        document.getSelection().removeAllRanges();
        document.getSelection().addRange(word);
    }
    const place = word.getBoundingClientRect();
    if (place.top < 0 || place.bottom > window.innerHeight)
        window.scrollBy(0, place.top - window.innerHeight / 2);
    return word;
}

const typingTime = 1000; // from one letter to the next, at most, in milliseconds
let letterTime = -typingTime;

/** The blank key turns pages, but not within a sentence that somebody types who takes the keys to be in his note. */
function stayInSentence(event) {
    const isSign = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (!isSign || event.target !== document.body || event.target.isContentEditable)
        return;
    if (event.key !== " ")
        letterTime = event.timeStamp;
    else if (event.timeStamp - letterTime < typingTime)
        event.preventDefault();
}

/** Numbers of the first and last word that the selection touches, or null. */
function getSelectedWords() {
    const range = getSelectionRange();
    if (!range)
        return null;
    const words = getPageWords();
    const first = findWord(i => range.comparePoint(words[i].node, words[i].end - 1) >= 0);
    const last = findWord(i => range.comparePoint(words[i].node, words[i].start + 1) > 0) - 1;
    return first <= last ? [first, last] : null;
}

/** The first selected word when asked for it, else the last; -1 without one. */
function getWordNumberBySelectionRangeCOMOBJ(isFirst) {
    const words = getSelectedWords();
    return words ? words[isFirst ? 0 : 1] : -1;
}

/** Letters from the start of the text to the selection's start or end. */
function getSelectedOffset(atEnd) {
    const range = getSelectionRange();
    if (!range)
        return 0;
    const before = document.createRange();
    before.selectNodeContents(getTextElement());
    if (atEnd)
        before.setEnd(range.endContainer, range.endOffset);
    else
        before.setEnd(range.startContainer, range.startOffset);
    return before.toString().length;
}

function GetSelectedTextStart() {
    return getSelectedOffset(false);
}

function GetSelectedTextEnd() {
    return getSelectedOffset(true);
}

/** Whether what is selected ends where a line does, or begins: "forward", "backward". */
function endsWithLine(direction) {
    const selection = document.getSelection();
    const range = selection.getRangeAt(0);
    selection.collapseToEnd();
    selection.modify("extend", direction, "paragraphboundary");
    const isAtEnd = selection.isCollapsed;
    selection.removeAllRanges();
    selection.addRange(range);
    return isAtEnd;
}

/** Three clicks select a line up to the start of the next one, which isn't meant. Whether it was so. */
function leaveNextLine() {
    const selection = document.getSelection();
    if (selection.isCollapsed)
        return false;
    const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
    const isAtStart = endsWithLine("backward");
    selection.collapse(endContainer, endOffset);
    if (isAtStart)
        selection.modify("move", "backward", "character");
    const table = selection.focusNode.childNodes[selection.focusOffset - 1];
    if (table?.nodeName === "TABLE" && table.contains(startContainer)) { // from its last cell
        selection.selectAllChildren([...table.querySelectorAll("td, th")].at(-1));
        selection.collapseToEnd();
    }
    selection.setBaseAndExtent(startContainer, startOffset, selection.focusNode, selection.focusOffset);
    return isAtStart;
}

// ---- On an enlarged page, the engine begins no selection between two letters: it looks for the mouse at the one, and finds
// the selection at the other.

let drawnFrom = null;

/** What it takes for the place of the mouse is a corner of the pixel on the screen. */
function isBetweenLetters({ target, clientX, clientY }, place) {
    const corner = [clientX, clientY].map(at => Math.floor(at * devicePixelRatio) / devicePixelRatio);
    if (corner[0] === clientX && corner[1] === clientY || target === document.documentElement) // which has the scroll bar
        return false;
    const other = document.caretRangeFromPoint(...corner);
    return other?.startContainer !== place.startContainer || other.startOffset !== place.startOffset;
}

let pressedChosen = null; // a place in what is chosen, which may be dragged away
let isLineClicked = false; // three clicks choose it, for the engine up to the start of the next one

function pressText(event) {
    if (event.button === 0)
        isLineClicked = event.detail > 2;
    const isAlone = event.button === 0 && event.detail === 1 && !event.shiftKey;
    const place = isAlone && document.caretRangeFromPoint(event.clientX, event.clientY);
    drawnFrom = pressedChosen = null;
    if (place?.startContainer?.nodeType !== Node.TEXT_NODE)
        return;
    const isWritten = event.target.isContentEditable && !document.activeElement.isContentEditable; // from now on
    const isHeld = getSelectionRange()?.isPointInRange(place.startContainer, place.startOffset);
    if (isHeld && !event.target.isContentEditable)
        pressedChosen = place;
    if (isWritten || isHeld || !isBetweenLetters(event, place))
        return;
    drawnFrom = place;
    event.preventDefault();
    document.getSelection().collapse(place.startContainer, place.startOffset);
}

/** A pressed link has the keys, and from its edge, which is that of the word beside it, the engine would select nothing else. */
function selectFromThere(event) {
    if (event.buttons & 1)
        document.activeElement?.closest("a[href]")?.blur();
    const end = drawnFrom && event.buttons & 1 ? document.caretRangeFromPoint(event.clientX, event.clientY) : null;
    if (end)
        document.getSelection().setBaseAndExtent(drawnFrom.startContainer, drawnFrom.startOffset,
            end.startContainer, end.startOffset);
}

// ---- The engine scrolls as soon as the mouse that marks words comes near the page's edge, and other words run below it.
// Here that's for a mouse that has left the page, or can't, since the screen ends there.

let markingAt = NaN; // how far below the page's top the mouse is that marks words
let markedPageAt = 0;
let markedPageTime = 0;

function followMarking({ type, buttons, clientY }) {
    markingAt = type === "mousemove" && buttons & 1 ? clientY : NaN;
}

/** How far the mouse has left the page. */
function getMarkedBeyond() {
    return Math.max(1 - markingAt, markingAt - window.innerHeight + 2);
}

function stayWhileMarking() {
    const edge = 20 / devicePixelRatio; // the engine's
    const beyond = getMarkedBeyond();
    const way = window.scrollY - markedPageAt;
    const isByEngine = (markingAt <= edge && way < 0) || (markingAt >= window.innerHeight - edge - 1 && way > 0);
    const speed = 0.3 + beyond / 100; // pixels in a millisecond: the engine runs away with whole pages
    const most = beyond > 0 ? speed * Math.min(performance.now() - markedPageTime, 100) : 0;
    if (isByEngine && Math.abs(way) > most)
        window.scrollTo(window.scrollX, markedPageAt + Math.sign(way) * most);
    markedPageAt = window.scrollY;
    markedPageTime = performance.now();
}

/** It wasn't dragged. The engine would leave no place where the reader clicked. */
function leaveChosen(event) {
    if (!pressedChosen || event.defaultPrevented)
        return;
    event.preventDefault();
    document.getSelection().collapse(pressedChosen.startContainer, pressedChosen.startOffset);
}

/** To the engine, a raised number and the word beside it are one. */
function leaveNumbersBesideWord() {
    const range = getSelectionRange();
    const [first, last] = range ? [[range.startContainer, range.startOffset], [range.endContainer, range.endOffset]] : [];
    if (!range || range.commonAncestorContainer.isContentEditable || first[0] === last[0])
        return;
    const isChosen = text => range.intersectsNode(text) && !(text === first[0] && first[1] === text.length) &&
        !(text === last[0] && last[1] === 0);
    const texts = [];
    for (const walker = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT); walker.nextNode();) {
        const raised = walker.currentNode.parentElement.closest("sup");
        if (isChosen(walker.currentNode) && !(raised && isRaisedNumber(raised)))
            texts.push(walker.currentNode);
    }
    if (!texts.length)
        return;
    const [start, end] = [texts[0], texts.at(-1)];
    document.getSelection().setBaseAndExtent(start, start === first[0] ? first[1] : 0,
        end, end === last[0] ? last[1] : end.length);
}
