"use strict";

// The pages of books: what the program draws on the text and in the side bar. There stand the marker of the current
// verse and the ribbons of bookmarks.

const sideBar = document.getElementById("SideBar");
const marker = document.getElementById("Marker");
const bookView = document.getElementById("BookView");
const endOfText = document.getElementById("endofbody");
let LoadTime = 0;

// ---- Verses. The current one has the marker; the wheel and clicks on verse numbers move it.

let anchors = [];
let verses = []; // the number of each anchor's; 0 for none
let last = -1;
let opened = -1; // the anchor of the section that the reader is at, such as a chapter
let clickedVerse = -1; // since he is there
let clickedPlace = null; // in other books

function findAnchors() {
    anchors = [...bookView.querySelectorAll("a[name]")];
    verses = anchors.map(anchor => parseInt(anchor.textContent, 10) || parseInt(anchor.name, 10) || 0);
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
    return anchors.findLastIndex((anchor, index) => verses[index] > 0 && getTop(anchor) < bottom);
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

function getReaderVerse() {
    followScrolling();
    return isBible() && last >= 0 ? getVerseRange(last) : null;
}

function getVerses() {
    return anchors.filter((anchor, index) => verses[index] > 0);
}

function getCurrentVerse() {
    return anchors[last];
}

/** The one from which he selects words by keys. */
function getMeantVerse() {
    const verse = getReaderVerse();
    return verse && clickedVerse >= 0 ? getVerseRange(clickedVerse) : verse;
}

/** Where the headings begin that stand above a verse; those above the first one aren't always bold. */
function findHeadings(index) {
    if (findVerse(index - 1, -1) < 0)
        return bookView.firstChild;
    let top = anchors[index].closest("p");
    const before = document.createRange();
    before.setStart(top ?? anchors[index], 0);
    before.setEndBefore(anchors[index]);
    if (!top || before.toString().trim())
        return anchors[index];
    while (top.previousElementSibling?.matches("p") && isHeading(top.previousElementSibling))
        top = top.previousElementSibling;
    return top;
}

/** Whoever hears a verse hears the headings above it, and not those of the next one. */
function getHeardVerse() {
    const verse = getReaderVerse();
    const next = verse ? findVerse(last + 1, 1) : -1;
    verse?.setStartBefore(findHeadings(last));
    if (next >= 0)
        verse.setEndBefore(findHeadings(next));
    return verse;
}

function SelectAnchor(index) {
    const selection = document.getSelection();
    selection.removeAllRanges();
    selection.addRange(getVerseRange(index));
}

function ScrollIntoAnchor(index) {
    anchors[index].scrollIntoView();
}

/** Who goes to another verse means that one: keys would go on from what he selected before, which he may not even see. */
function leaveSelection(name) {
    if (getSelectionRange() && GetFirstSelectionAnchor() !== name)
        document.getSelection().removeAllRanges();
}

/** His next link is the first one in sight. */
function leaveLinksAbove() {
    const above = [...bookView.querySelectorAll("a[href]")].findLast(link => link.getBoundingClientRect().bottom < 0);
    if (above)
        leaveLink(above);
}

/** His next link is the one behind the words that he has marked, such as the number of the last one. */
function leaveLinksBefore(words) {
    const last = words.endContainer;
    const before = [...bookView.querySelectorAll("a[href]")].findLast(link =>
        link.compareDocumentPosition(last) & Node.DOCUMENT_POSITION_FOLLOWING && !link.contains(last));
    if (before)
        leaveLink(before);
}

/** The program goes to a section that this page shows; headings above it want to be seen too. */
function GoToAnchor(name, isAtTop) {
    const index = findAnchor(name);
    opened = index;
    destination = anchors[index] ?? null;
    clickedVerse = -1;
    clickedPlace = null;
    readingPlace = ""; // a window that changes its size notes the new one later
    backFrom = -1; // else the marker would go on to the first verse in sight
    if (index >= 0) {
        leaveSelection(name);
        leaveLink(anchors[index]);
    }
    if (isAtTop)
        window.scrollTo(0, 0);
    else if (index >= 0)
        ScrollIntoAnchor(index);
    const verse = isBible() && index >= 0 ? findVerse(index, 1) : -1;
    if (verse >= 0) {
        last = verse;
        positionMarker(verse);
        uncoverCurrentVerse(); // in a low window the headings leave no room for it
    }
    placedAt = -1;
    noteReadingPlace(); // the page may have had no need to scroll
}

/** To a verse that is being read to him. */
function takeReaderAlong(verse) {
    const name = getAnchorName(anchors.indexOf(verse));
    GoToAnchor(name);
    external.AnchorChanged(name, false);
}

/**
 * The sections of the first and the last selected word. In a Bible they are verses: whoever draws a little too far has the
 * number of the next one or a heading, and doesn't mean that. Of headings alone there is no last one.
 */
function getSelectedSections() {
    const words = getSelectedWords();
    const range = words ? getWordRange(...words) : getSelectionRange();
    if (!range)
        return ["", ""];
    const find = isStart => {
        const place = range.cloneRange();
        place.collapse(isStart);
        return Math.max(0, anchors.findLastIndex(anchor => place.comparePoint(anchor, 0) <= 0));
    };
    const first = find(true);
    const last = find(false);
    if (!isBible())
        return [first, last].map(getAnchorName);
    const [firstVerse, lastVerse] = [findVerse(first, 1), findVerse(last, -1)];
    const hasVerse = firstVerse >= 0 && firstVerse <= lastVerse;
    return hasVerse ? [firstVerse, lastVerse].map(getAnchorName) : [getAnchorName(first), ""];
}

function GetFirstSelectionAnchor() {
    return getSelectedSections()[0];
}

function GetLastSelectionAnchor() {
    return getSelectedSections()[1];
}

let isAtLink = false; // the Tab key scrolls the page, too, to the link that it has come to

/** The verse of the link to which the Tab key has led, as long as it can be seen; else -1. */
function findVerseOfLink() {
    const link = isAtLink && isBible() ? document.activeElement?.closest("#BookView a[href]") : null;
    if (!link || !isInSight(link.getBoundingClientRect().top))
        return -1;
    const place = document.createRange();
    place.selectNode(link);
    return findVerseOf(place);
}

/** He means that verse: there he writes his note, and chooses words. */
function followTab() {
    const verse = findVerseOfLink();
    if (verse >= 0 && verse !== last)
        moveMarker(verse);
}

/** Chosen by the reader; else it is only where his scrolling has led. */
function moveMarker(index, isChosen = false) {
    last = opened = index;
    clickedVerse = -1;
    clickedPlace = null;
    positionMarker(index);
    if (!isAtLink)
        leaveLink(anchors[index]);
    if (!readingPlace)
        noteReadingPlace(); // else the next start would show that verse on top
    external.AnchorChanged(getAnchorName(index), isChosen);
}

function getMarkerTop() {
    return last < 0 ? 0 : getTop(anchors[last]) - window.scrollY;
}

function isInSight(top) {
    return top >= 0 && top < Math.max(window.innerHeight - 10, window.innerHeight / 2);
}

function isMarkerInSight() {
    return isInSight(getMarkerTop());
}

/** The wheel takes the marker along also while he writes about a verse. He reads on from there, if he still sees it. */
function leadMarkerBack(name) {
    const verse = findAnchor(name);
    if (verse >= 0 && isInSight(getTop(anchors[verse]) - window.scrollY))
        moveMarker(verse);
}

let backFrom = -1; // how far down the page was when a key led back, with the marker at the first verse in sight

/** Down pushes the current verse out of sight, and the next one takes its place. Up goes the same way back. */
function beginWayBack({ key, shiftKey, target }) {
    if (last < 0 || shiftKey || target.isContentEditable || !/^(ArrowUp|PageUp|Home)$/.test(key)) {
        backFrom = -1;
        return;
    }
    const first = anchors[GetCurrentAnchor()];
    const isOnTop = window.scrollY > 0 && (!first || getMarkerTop() < getTop(first) - window.scrollY + 2);
    if (isOnTop || backFrom >= 0) // the page may still be on its way
        backFrom = Math.max(1, window.scrollY);
}

/** However the reader scrolls the page, the current verse is one that can be seen. */
function keepMarkerInSight() {
    const isBack = window.scrollY < backFrom;
    if (!isBible() || (!isBack && isMarkerInSight()) || (last >= 0 && findVerseOfLink() === last))
        return;
    backFrom = -1;
    const lowest = GetCurrentAnchorBottom();
    const highest = isBack || getMarkerTop() < 0 ? GetCurrentAnchor() : -1;
    const verse = highest < 0 ? lowest : Math.min(highest, lowest);
    if (verse >= 0 && verse !== last)
        moveMarker(verse);
}

/** The marker does so a moment later; whoever asks for the reader's verse by then means the one that he sees. */
function followScrolling() {
    if (hasReaderScrolled())
        keepMarkerInSight();
}

/** How many verses behind the reader's begin within a window's height, or with -1 before it. */
function countVersesOfPage(step) {
    const isOnPage = (anchor, index) => verses[index] > 0 && step * (index - last) > 0
        && step * (getTop(anchor) - getTop(anchors[last])) < window.innerHeight;
    return last < 0 ? 0 : anchors.filter(isOnPage).length;
}

/** The verse whose number lies at the point; -1 anywhere else. */
function GetAnchorNumberAtPoint(x, y) {
    const number = document.elementFromPoint(x, y)?.closest("sup");
    return number ? anchors.findIndex((anchor, index) => verses[index] > 0 && anchor.contains(number)) : -1;
}

function onmouseclick(event) {
    const chosen = getSelectionRange(); // by dragging, which may end on a number
    const verse = chosen ? -1 : GetAnchorNumberAtPoint(event.clientX, event.clientY);
    const place = chosen ?? document.caretRangeFromPoint(event.clientX, event.clientY);
    if (verse >= 0)
        moveMarker(verse, true);
    else if (place && bookView.contains(place.startContainer))
        external.VerseClicked(getAnchorName(clickedVerse = findVerseOf(place)));
}

/**
 * The menu of a verse opens on its number, on the marker beside it, and anywhere in its text, which leaves the reader at
 * his verse.
 */
function onversecontextmenu(event) {
    const place = getMenuPlace(event);
    const { clientX: x, clientY: y } = place ?? event;
    const numbered = !place || GetArrowUnderCursor(x, y) ? last : GetAnchorNumberAtPoint(x, y);
    const caret = document.caretRangeFromPoint(x, y);
    const isInText = last >= 0 && caret && bookView.contains(caret.startContainer);
    const verse = numbered < 0 && isInText ? findVerseOf(caret) : numbered;
    if (verse < 0)
        return;
    event.preventDefault();
    if (numbered >= 0 && numbered !== last)
        moveMarker(numbered, true);
    clickedVerse = verse;
    external.VerseContextMenu(getAnchorName(verse));
}

let wheelTurned = 0; // since its last step, which is 120: fine wheels and touch pads come in smaller pieces

/** The wheel takes the marker along, verse by verse, and turns the page at its ends. */
function ScrollNextAnchor(event) {
    if (event.ctrlKey)
        return;
    if (Date.now() - LoadTime < 500) { // the wheel that turned the page is still turning
        event.preventDefault();
        return;
    }
    wheelTurned += event.wheelDelta;
    if (Math.abs(wheelTurned) < 120)
        return;
    const step = wheelTurned > 0 ? -1 : 1;
    wheelTurned = 0;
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

/** Other books scroll more smoothly without. */
function watchVerses() {
    const change = isBible() ? "addEventListener" : "removeEventListener";
    document[change]("click", onmouseclick);
    document[change]("contextmenu", onversecontextmenu);
    window[change]("wheel", ScrollNextAnchor, { passive: false });
}

// ---- Bookmarks and highlights, drawn anew after each change. They go by their index in the program's list.

let marks = [];
let g_NOBOOKMARKS = false;

function setNOBOOKMARKS(flag) {
    g_NOBOOKMARKS = flag;
}

function getNOBOOKMARKS() {
    return g_NOBOOKMARKS;
}

/** What a ribbon or a note says, beside it. */
function showPopup(element, title, date, text) {
    document.getElementById("bmtooltipheader").textContent = title;
    document.getElementById("bmtooltipdate").textContent = date;
    document.getElementById("bmtooltip").textContent = text;
    const popup = document.getElementById("popup");
    popup.style.display = "block";
    const { clientWidth, clientHeight } = document.documentElement;
    const { left, top } = element.getBoundingClientRect();
    popup.style.left = Math.min(left + 50, clientWidth - popup.offsetWidth - 8) + "px";
    popup.style.top = window.scrollY + Math.max(0, Math.min(top, clientHeight - popup.offsetHeight - 8)) + "px";
}

function showBookmark(ribbon) {
    ribbon.src = "lm://internal/image_ribbonsel.png";
    const index = ribbon.dataset.index;
    showPopup(ribbon, external.GetBookmarkName(index), external.GetBookmarkDatetime(index), external.GetBookmarkText(index));
}

function hideBookmark(ribbon) {
    ribbon.src = "lm://internal/image_ribbonorm.png";
    document.getElementById("popup").style.display = "none";
}

function addRibbon(mark, index) {
    const ribbon = new Image();
    ribbon.className = "bookmark";
    ribbon.dataset.index = index;
    hideBookmark(ribbon);
    ribbon.addEventListener("mouseenter", () => showBookmark(ribbon));
    ribbon.addEventListener("mouseleave", () => hideBookmark(ribbon));
    ribbon.addEventListener("dblclick", () => {
        external.EditBookmark(index);
        ReloadBookmarks();
    });
    sideBar.append(ribbon);
}

/** Looks first and moves then: each look at a page that has changed lays it out anew. */
function positionRibbons() {
    const ribbons = [...sideBar.querySelectorAll(".bookmark")];
    const words = ribbons.map(ribbon => getWordRange(marks[ribbon.dataset.index].position));
    const tops = words.map(word => word && getTop(word) + "px");
    ribbons.forEach((ribbon, i) => {
        ribbon.style.display = tops[i] ? "" : "none";
        ribbon.style.top = tops[i] ?? "";
    });
}

/**
 * From 0x00BBGGRR, as the program keeps colours. They are softened like a marker's on paper, and let all text be read, red
 * too, on light pages and on dark ones.
 */
function getMarkStyle(colour) {
    const parts = [colour & 0xff, (colour >> 8) & 0xff, (colour >> 16) & 0xff];
    const least = Math.max(0.6, 0.35 + 0.65 * getLightness(parts));
    let light = parts;
    for (let white = 0; getLightness(light) < least; white += 0.02) // mixed as by the eye: orange stays orange
        light = parts.map(part => Math.round(part + (255 - part) * white));
    return `background-color: rgb(${light.join()}); --deep: ${darken(parts, mostOfDarkGround)}`;
}

/**
 * Colours the text from one word to another. Words before them stay where getPageWords() found them. There are no ranges
 * here and as few changes as can be: the browser adjusts every range to each change of the page.
 */
function paint(first, last, style) {
    const start = getPageWords()[first];
    const end = getPageWords()[last];
    if (!start || !end)
        return;
    const texts = [start.node];
    const walker = document.createTreeWalker(bookView, NodeFilter.SHOW_TEXT);
    walker.currentNode = start.node;
    while (texts.at(-1) !== end.node)
        texts.push(walker.nextNode());
    for (const text of texts) {
        if (isHiddenForm(text.parentElement))
            continue;
        const highlight = document.createElement("span");
        highlight.className = "highlight";
        highlight.style.cssText = style;
        const raised = text.parentElement.closest("sup");
        if (raised) { // numbers stand on the ground of their line
            const number = raised.parentElement.childNodes.length === 1 ? raised.parentElement : raised;
            number.replaceWith(highlight);
            highlight.append(number);
            continue;
        }
        const from = text === start.node ? start.start : 0;
        const to = text === end.node ? end.end : text.length;
        highlight.textContent = text.data.slice(from, to);
        text.after(highlight, text.data.slice(to));
        text.data = text.data.slice(0, from);
    }
}

function HighlightRangeByWordNumbers(first, last, colour) {
    paint(first, last, getMarkStyle(colour));
    pageWords = null;
}

function UnhighlightRangeByWordNumbers(first, last) {
    paint(first, last, "background-color: var(--paper); --deep: var(--paper)");
    pageWords = null;
}

/** Only what counts as words. */
function GetTextByWordNumbers(first, last) {
    const words = getWordRange(first, last);
    return words ? getRangeText(words, () => true) : "";
}

/** The section in which a word stands; empty where there is none. */
function getSectionOfWord(number) {
    const word = getWordRange(number);
    return word ? getAnchorName(Math.max(0, anchors.findLastIndex(anchor => word.comparePoint(anchor, 0) < 0))) : "";
}

/** Of several words, that of the first. Headings belong to the verse below them. */
function findVerseOf(words) {
    const word = words.cloneRange();
    word.collapse(true);
    const verse = anchors.findLastIndex((anchor, index) => verses[index] > 0 && word.comparePoint(anchor, 0) < 0);
    const next = findVerse(verse + 1, 1);
    return next >= 0 && word.comparePoint(findHeadings(next), 0) <= 0 ? next : verse;
}

/** Whether what is selected begins or ends within a verse. In a copy, no line begins in the midst of such a quotation. */
function isPartOfVerse() {
    const [first, last] = (isBible() && getSelectedWords()) || [];
    const getPlace = word => word && [findVerseOf(word), word.startContainer.parentElement.closest("p, h1, h2, h3, h4, td")];
    const areTogether = (...words) => {
        const [[verse, line], [nextVerse, nextLine]] = words.map(word => getPlace(getWordRange(word)) ?? []);
        return verse >= 0 && verse === nextVerse && line === nextLine;
    };
    return areTogether(first - 1, first) || areTogether(last, last + 1);
}

/**
 * Brings a word to the middle of the window, unless it stands below its heading there, and the marker to its verse. Answers
 * with that verse, or "".
 */
function scrollToWordNumber(number) {
    const word = getWordRange(number);
    if (!word)
        return "";
    const { top, bottom } = word.getBoundingClientRect();
    if (isBible() || top < 0 || bottom > window.innerHeight * 2 / 3) // a note may open below the text
        window.scrollTo(0, getTop(word) - window.innerHeight / 2);
    if (!isBible()) {
        hearWord(word);
        frameFoundWord(word);
    }
    const verse = findVerseOf(word);
    if (!isBible() || verse < 0)
        return "";
    last = opened = verse;
    positionMarker(verse);
    return getAnchorName(verse);
}

function LoadBookMarks(current = external.GetPageMarks()) {
    marks = current;
    marks.forEach((mark, index) => {
        if (mark.position >= 0)
            addRibbon(mark, index);
    });
    // From the end of the text, so that its words need counting once only.
    let painted = Infinity;
    for (const mark of marks.filter(mark => mark.position < 0).sort((a, b) => b.start - a.start)) {
        if (mark.end >= painted)
            pageWords = null;
        paint(mark.start, mark.end, getMarkStyle(mark.colour));
        painted = mark.start;
    }
    pageWords = null;
    positionRibbons();
}

function RemoveBookmarks() {
    sideBar.querySelectorAll(".bookmark").forEach(ribbon => ribbon.remove());
    bookView.querySelectorAll(".highlight").forEach(highlight => highlight.replaceWith(...highlight.childNodes));
    bookView.normalize();
    pageWords = null;
}

/** Marks are pieces of the text of their own, and the engine would then have other words selected. */
function ReloadBookmarks() {
    const selection = document.getSelection();
    const words = getSelectedWords();
    const text = selection.toString();
    const clicked = getHighlightedWordAtCaret();
    RemoveBookmarks();
    LoadBookMarks();
    const word = getWordRange(clicked);
    if (word)
        selection.collapse(word.startContainer, word.startOffset);
    if (!words || selection.toString() === text)
        return;
    selection.removeAllRanges();
    selection.addRange(getWordRange(...words));
}

/** Whether some of these words stand in the reader's verse. */
function areInReaderVerse(first, end = first) {
    const [start, stop] = [getWordRange(first), getWordRange(end)];
    return !!start && !!stop && findVerseOf(start) <= last && last <= findVerseOf(stop);
}

function hasBookmark() {
    return marks.some(mark => areInReaderVerse(mark.position));
}

function hasHighlight() {
    return marks.some(mark => mark.position < 0 && areInReaderVerse(mark.start, mark.end));
}

/** The verse whose number stands in the line of the word, or that goes on there; the current one where it is among them. */
function findVerseInLine(word) {
    const { top, bottom } = word.getBoundingClientRect();
    const isInLine = index => {
        const number = anchors[index].getBoundingClientRect();
        const middle = (number.top + number.bottom) / 2;
        return verses[index] > 0 && middle > top && middle < bottom;
    };
    if (!isBible() || (last >= 0 && isInLine(last)))
        return last;
    const first = anchors.findIndex((anchor, index) => isInLine(index));
    const verse = first < 0 ? findVerseOf(word) : first;
    return verse < 0 ? last : verse;
}

/** It is called after the verse, and in a Bible stands no earlier. The reader stays at his own, about which he may write. */
function addBookmark(word, verse = last) {
    const text = isBible() && verse >= 0 ? getVerseRange(verse) : getWordRange(word);
    const start = findWord(i => text.comparePoint(getPageWords()[i].node, getPageWords()[i].start) >= 0);
    external.VerseClicked(getAnchorName(verse));
    const index = external.AddBookmark(Math.max(word, start));
    external.VerseClicked(getAnchorName(last));
    if (index >= 0)
        ReloadBookmarks();
}

/** A bookmark for the first word of the line at that height of the window, in a Bible for the first of the verse there. */
function AddBookmarkSideBar(y) {
    const word = findWord(i => getWordRange(i).getBoundingClientRect().bottom > y);
    const place = getWordRange(word);
    if (place)
        addBookmark(word, findVerseInLine(place));
}

/** Whichever button he pressed there, also for the menu. */
function noteClickedPlace(event) {
    clickedPlace = bookView.contains(event.target) ? document.caretRangeFromPoint(event.clientX, event.clientY) : null;
}

/** That in which he has clicked last, as long as he sees it, else that of the marker. */
function getTopOfLine() {
    const { top, height } = clickedPlace?.getClientRects()[0] ?? {};
    return isInSight(top) ? top + height / 2 : marker.getBoundingClientRect().top;
}

/** Called by the program it means the current verse, in other books a line. */
function sidebarclicked(event) {
    if (g_NOBOOKMARKS || event?.target.className === "bookmark")
        return;
    if (!event && isBible() && last >= 0)
        addBookmark(1);
    else
        AddBookmarkSideBar(event ? event.clientY : getTopOfLine());
}

/** The same for the verse in which the reader has clicked last. */
function bookmarkClickedVerse(name) {
    const verse = findAnchor(name);
    if (verse < 0 || g_NOBOOKMARKS)
        return;
    addBookmark(1, verse);
    external.VerseClicked(name); // there he may write next
}

function RemoveBookmarkSideBar(ribbon) {
    if (window.confirm("Are you sure, you want to delete this Bookmark?") && external.RemoveBookmark(ribbon.dataset.index))
        ReloadBookmarks();
}

/** What is selected, and the sections in which it begins and in which the text goes on behind it. */
function getWordsToMark([first, last] = getSelectedWords() ?? []) {
    const text = GetTextByWordNumbers(first, last);
    return first ? { first, last, text, section: getSectionOfWord(first), next: getSectionOfWord(last + 1) } : null;
}

/** Whether there is one now. */
function HighlightSelection() {
    const words = g_NOBOOKMARKS ? null : getWordsToMark();
    if (!words || external.AddHighlight(words) < 0)
        return false;
    document.getSelection().removeAllRanges();
    ReloadBookmarks();
    return true;
}

/** Or these words, or the highlight in which the reader has clicked. */
function UnhighlightSelection(first, last) {
    const words = getWordsToMark(first ? [first, last] : getSelectedWords() ?? getHighlightAtCaret() ?? []);
    return words !== null && external.ClearHighlights(words);
}

/** The first word that doesn't end before the place. */
function findWordFrom(place) {
    return findWord(i => place.comparePoint(getPageWords()[i].node, getPageWords()[i].end) >= 0);
}

/** The first and last word of the highlight to which the word belongs, or null. */
function getHighlightOf(number) {
    const mark = number ? marks.find(mark => mark.position < 0 && mark.start <= number && number <= mark.end) : null;
    return mark ? [mark.start, mark.end] : null;
}

function getHighlightAt(x, y) {
    const word = document.elementFromPoint(x, y)?.closest(".highlight") ? getWordAt(x, y) : null;
    return getHighlightOf(word && findWordFrom(word));
}

/** The number of the highlighted word in which the reader has clicked, or null. */
function getHighlightedWordAtCaret() {
    const selection = document.getSelection();
    const isThere = selection.isCollapsed && selection.focusNode?.parentElement?.closest(".highlight");
    return isThere ? findWordFrom(selection.getRangeAt(0)) : null;
}

/** Unlike the pointer, the caret stays there on the way to the ribbon. */
function getHighlightAtCaret() {
    return getHighlightOf(getHighlightedWordAtCaret());
}

/** Index of the ribbon at the point; -1 for none. */
function GetBookmarkUnderCursor(x, y) {
    const element = document.elementFromPoint(x, y);
    return element?.className === "bookmark" ? Number(element.dataset.index) : -1;
}

function GetArrowUnderCursor(x, y) {
    const { left, right, top, bottom } = marker.getBoundingClientRect();
    return last >= 0 && left <= x && x < right && top <= y && y < bottom;
}

// ---- The page as a whole

/** Room behind the last verse, so that it too can be scrolled to the top. */
function getlastanchorpadding() {
    const lastVerse = findVerse(anchors.length - 1, -1);
    if (last < 0 || lastVerse < 0)
        return 0;
    const text = getTop(endOfText) - getTop(anchors[lastVerse]);
    return Math.max(0, window.innerHeight - text);
}

/** Whoever goes to one of the first sections sees the headings above it, too. */
function keepHeadingsInSight() {
    for (const anchor of anchors) {
        const top = getTop(anchor);
        if (top > window.innerHeight / 3 && !anchor.style.scrollMarginTop)
            break;
        anchor.style.scrollMarginTop = top > window.innerHeight / 3 ? "" : top + "px";
    }
}

/** What stands beside the text moves with it: when the window changes, and when a font arrives. */
function onWindowResize() {
    keepHeadingsInSight();
    bookView.style.paddingBottom = Math.max(60, getlastanchorpadding()) + "px";
    if (last >= 0)
        positionMarker(last);
    positionRibbons();
    calcAnnotationYPositions();
}

/** A font that arrives late changes the lines. */
function onTextResize() {
    onWindowResize();
    if (placedAt >= 0 && !isPrinting && !isFolded())
        returnToReadingPlace();
}

/** Other lines, but the same words in sight. */
function keepReadingPlace() {
    if (isPrinting || isFolded())
        return;
    const isLower = window.innerHeight < shownSize.split(",")[1];
    shownSize = getWindowSize();
    onWindowResize();
    if (!readingPlace && window.scrollY === 0)
        readingPlace = "0,0"; // nobody has scrolled yet
    if (readingPlace)
        goToReadingPlace(readingPlace);
    else if (last >= 0 || opened >= 0)
        ScrollIntoAnchor(last >= 0 ? last : opened);
    // The first line stays where it is as long as the number of the verse can be seen. Who opens a note on it sees all of it.
    if (isBible() && last >= 0 && (isLower || !isMarkerInSight()))
        uncoverCurrentVerse();
    if (readingPlace)
        placedAt = window.scrollY;
}

/** Neither other lines nor what opened below the text, such as a note on it, hide the current verse. */
function uncoverCurrentVerse() {
    const { top, bottom } = getVerseRange(last).getBoundingClientRect();
    if (top > window.innerHeight / 2)
        window.scrollBy(0, Math.max(0, Math.min(bottom - window.innerHeight, top)));
    else if (top < 0 && GetCurrentAnchorBottom() !== last) // the next one would become the current verse
        window.scrollBy(0, Math.floor(top));
}

/** Where the lines have moved. */
function keepVerseInSight() {
    if (isBible() && last >= 0 && !isMarkerInSight())
        uncoverCurrentVerse();
}

function OnLoadBody(state = external.GetPageState()) {
    const current = findAnchor(state.anchor);
    last = findVerse(current < 0 ? 0 : current, 1);
    OnLoadBodyNonBible(state);
    if (last >= 0)
        leaveLink(anchors[last]);
    if (last >= 0 && !state.place)
        uncoverCurrentVerse();
}

function OnLoadBodyNonBible(state = external.GetPageState()) {
    marker.style.visibility = last < 0 ? "hidden" : "visible";
    AdjustDocumentColors();
    LoadBookMarks(state.marks);
    LoadAnnotations(state.notes, state.comments);
    onWindowResize();
    opened = findAnchor(state.anchor);
    readingPlace = state.place;
    if (readingPlace)
        returnToReadingPlace();
    if (readingPlace && !isBible())
        leaveLinksAbove();
}

function showLoadedText(state) {
    LoadTime = Date.now();
    findAnchors();
    watchVerses();
    if (isBible())
        OnLoadBody(state);
    else
        OnLoadBodyNonBible(state);
}

/** The next start shows the first lines again, too: it would go to the section itself, and past the headings above it. */
function noteFirstLines() {
    if (anchors.length && !readingPlace && window.scrollY === 0)
        noteReadingPlace();
}

/** The text has taken the place of another. */
function showBookText(state) {
    bookView.append(endOfText);
    clearTimeout(scrollingEnds);
    readingPlace = "";
    placedAt = -1;
    last = clickedVerse = noteAtPointer = -1;
    sideBar.querySelectorAll(".bookmark").forEach(ribbon => ribbon.remove());
    document.getElementById("popup").style.display = "none";
    closeEditorWindow();
    showLoadedText(state);
}

history.scrollRestoration = "manual";
watchReadingPlace();
sideBar.addEventListener("click", sidebarclicked);
document.addEventListener("mousedown", noteClickedPlace);
document.addEventListener("keydown", event => {
    const words = beginSelection(event, getMeantVerse);
    if (words && isBible())
        leaveLinksBefore(words);
});
document.addEventListener("keydown", beginWayBack);
document.addEventListener("keydown", event => {
    isAtLink = event.key === "Tab";
    if (isAtLink)
        setTimeout(followTab); // the engine goes there once all have heard of the key
});
document.addEventListener("keydown", event => isBible() || goByEar(event, goOnInText)); // there the program has the keys
window.addEventListener("load", noteFirstLines);
window.addEventListener("DOMContentLoaded", () => {
    showLoadedText();
    new ResizeObserver(onTextResize).observe(bookView);
});
