"use strict";

// The reader's place in a text is what is selected there, mostly a mere caret where he has clicked or written last. It
// stays with its words when the text comes anew, and whoever begins to write goes on there.

function isReaderIn(text) {
    const { anchorNode, focusNode } = document.getSelection();
    return text.contains(anchorNode) && text.contains(focusNode);
}

// Marks of a search, which pages have that are only read.
const markNames = "span, font";
const textsAndElements = NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT;

/** A place as a number that holds as long as the text is the same: so many letters and elements begin before it. */
function getPlace(node, offset) {
    const before = document.createRange();
    before.selectNodeContents(getTextElement());
    before.setEnd(node, offset);
    const elements = getTextElement().querySelectorAll(`:not(${markNames})`);
    let [count, rest] = [0, elements.length]; // by halves: each look takes long among thousands of lines
    while (count < rest) {
        const middle = (count + rest) >> 1;
        if (before.intersectsNode(elements[middle]))
            count = middle + 1;
        else
            rest = middle;
    }
    return before.toString().length + count;
}

function findPlace(place) {
    const nodes = document.createTreeWalker(getTextElement(), textsAndElements);
    for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
        const isText = node.nodeType === Node.TEXT_NODE;
        if (isText && place <= node.length)
            return [node, place];
        if (!isText && !node.matches(markNames) && place === 0)
            return [node.parentNode, [...node.parentNode.childNodes].indexOf(node)];
        place -= isText ? node.length : Number(!node.matches(markNames));
        if (place === 0 && !isText && node.matches("td:empty, th:empty"))
            return [node, 0];
    }
    return findEnd();
}

/** In the last line itself: behind it, an accent would lose its letter. */
function findEnd(text = getTextElement()) {
    let end = text;
    while (end.lastChild)
        end = end.lastChild;
    if (end.data?.trim())
        return [end, end.length];
    const last = [...text.querySelectorAll("*")].at(-1);
    const behind = document.createRange();
    behind.selectNodeContents(text);
    if (last)
        behind.setStartAfter(last);
    const isEmptyLine = last?.nodeName === "BR" && !last.previousSibling && !behind.toString().trim();
    return isEmptyLine ? [last.parentNode, 0] : [text, text.childNodes.length];
}

/** The letters of the text, and a sign for each element, so that places are numbers in it. */
function getLetters() {
    const nodes = document.createTreeWalker(getTextElement(), textsAndElements);
    let letters = "";
    while (nodes.nextNode())
        letters += nodes.currentNode.data ?? (nodes.currentNode.matches(markNames) ? "" : "\n");
    return letters;
}

/** Where two texts differ: from which letter on, how many letters of the former, and what stands there now. */
function getChange(before, now) {
    // How many letters are the same, by halves, as comparing long texts at once costs next to nothing.
    const countSame = (most, isSame) => {
        let same = 0;
        for (let step = most; step > 0;)
            if (same + step <= most && isSame(same, same + step))
                same += step;
            else
                step >>= 1;
        return same;
    };
    const shorter = Math.min(before.length, now.length);
    let start = countSame(shorter, (from, to) => before.slice(from, to) === now.slice(from, to));
    if (/[\ud800-\udbff]/.test(now[start - 1]))
        --start; // half a letter
    let end = countSame(shorter - start, (from, to) =>
        before.slice(before.length - to, before.length - from) === now.slice(now.length - to, now.length - from));
    if (end > 0 && /[\udc00-\udfff]/.test(now[now.length - end]))
        --end;
    return [start, before.length - end - start, now.slice(start, now.length - end)];
}

/** Where a place is once others have changed the text: the words around it tell that. When they have gone, it is the end. */
function followPlace(place, before, now, isByOthers = false) {
    if (isByOthers && place === before.length && now.startsWith(before)) // they write behind him, and he behind his words
        return place;
    if (place === before.length) // whoever wrote at the end goes on there
        return now.length;
    const [start, removed, added] = getChange(before, now);
    if (place >= start + removed)
        return place + added.length - removed;
    if (place <= start)
        return place;
    for (let most = 64; most >= 4; most >>= 1) {
        for (const [left, right] of [[most, most], [most, 0], [0, most]]) {
            const from = Math.max(0, place - left);
            const found = now.indexOf(before.slice(from, place + right), Math.max(0, start - left));
            if (found >= 0)
                return found + place - from;
        }
    }
    return now.length;
}

/** Before the text comes anew. What this answers leads the reader back then; false when he hasn't been in its words. */
function holdReadersPlace(isByOthers) {
    const before = getLetters();
    if (!isReaderIn(getTextElement()) || !before.trim())
        return () => false;
    const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection();
    const places = [getPlace(anchorNode, anchorOffset), getPlace(focusNode, focusOffset)];
    const { scrollX, scrollY } = window;
    return () => {
        const now = getLetters();
        const [anchor, focus] = places.map(place => followPlace(place, before, now, isByOthers));
        const getWords = (text, from, to) => text.slice(Math.min(from, to), Math.max(from, to));
        const isSame = getWords(now, anchor, focus) === getWords(before, ...places); // else he hasn't selected them
        document.getSelection().setBaseAndExtent(...findPlace(isSame ? anchor : focus), ...findPlace(focus));
        window.scrollTo(scrollX, scrollY);
        return true;
    };
}

let placeSettles = 0;

/** Numbers by which the letters behind a place and before it are known again; 0 for blank ones. */
function getTraces(letters, place) {
    const few = 32;
    return [letters.slice(place, place + few), letters.slice(Math.max(0, place - few), place)]
        .map(some => [...some.trim()].reduce((mark, letter) => (31 * mark + letter.codePointAt(0)) % 1000003, 0));
}

/**
 * The letters behind the place are the same when the program was ended before it heard of the last ones, and those before it
 * when he has written on at the end since. Else he goes on there.
 */
function findWritingPlace(letters) {
    const [left, behind, place, before] = writingPlace.slice(1).split(",").map(Number);
    const here = Math.max(0, letters.length - left);
    if (behind === undefined || getTraces(letters, here)[0] === behind)
        return here;
    return behind && getTraces(letters, place)[1] === before ? place : letters.length;
}

/**
 * Where he goes on: behind what he has marked to make it a heading, say. In a text that he only reads, that may only be
 * copied.
 */
function getWritingPlace() {
    const text = getTextElement();
    const { isCollapsed } = document.getSelection();
    if (!isReaderIn(text) || !(isCollapsed || text.isContentEditable))
        return null;
    const chosen = document.getSelection().getRangeAt(0);
    return getPlace(chosen.startContainer, chosen.startOffset) + chosen.toString().trimEnd().length;
}

/** Whoever stops in the midst of a text goes on there, also after the next start. */
function tellWritingPlace() {
    clearTimeout(placeSettles);
    const place = getWritingPlace();
    if (place === null || isFolded())
        return;
    const letters = getLetters();
    const [behind, before] = getTraces(letters, place);
    writingPlace = place < letters.length ? `,${letters.length - place},${behind},${place},${before}` : "";
    external.ReadingPlaceChanged((readingPlace || getLinesInSight()) + writingPlace);
}

function noteWritingPlace() {
    clearTimeout(placeSettles);
    placeSettles = setTimeout(tellWritingPlace, 500);
}

/** What the program keeps until he comes back: the text's address, the lines in sight, where he goes on, and the letters. */
function tellReadersPlace() {
    const letters = getLetters();
    const place = letters.trim() ? getWritingPlace() : null;
    const lines = (readingPlace || getLinesInSight()) + writingPlace;
    return [location.href, lines, place, place === null ? "" : letters];
}

/** Until he does something there. An own text has no caret yet, and what he types stands behind the word, or its link. */
function frameFoundWord(word, link) {
    removeWordFrame();
    const frame = document.createElement("div");
    frame.className = "onScreen";
    const surround = () => {
        const { left, top, width, height } = word.getBoundingClientRect();
        frame.style.cssText = `position: absolute; left: ${left + window.scrollX - 2}px; top: ${top + window.scrollY - 1}px; `
            + `width: ${width}px; height: ${height}px; border: 2px solid Highlight; border-radius: 3px; pointer-events: none`;
    };
    surround();
    window.onresize = surround; // its line may be another one then
    const { left, top } = word.getBoundingClientRect();
    const caret = document.createElement("div");
    const place = [...(link ?? word).getClientRects()].at(-1);
    caret.style.cssText = `position: absolute; left: ${place.right - left}px; top: ${place.top - top}px; `
        + `height: ${place.height}px; border-left: 2px solid ${getComputedStyle(getTextElement()).color}`;
    caret.animate({ opacity: [1, 0] }, { duration: 1000, iterations: Infinity, easing: "steps(2, jump-none)" });
    if (isOwnText)
        frame.append(caret);
    document.documentElement.append(frame);
    for (const name of ["keydown", "mousedown", "input"])
        document.addEventListener(name, removeWordFrame, { capture: true, once: true });
}

/** There, or behind a word that he has looked for. What he adds there belongs to no link. */
function goOnAt(place, letters, word) {
    const found = getWordRange(word);
    if (found) {
        const link = found.endContainer.parentElement.closest("a[href]");
        const behind = document.createRange();
        hearWord(found);
        link ? behind.setStartAfter(link) : behind.setStart(found.endContainer, found.endOffset);
        document.getSelection().collapse(behind.startContainer, behind.startOffset);
        frameFoundWord(found, link);
    } else if (!isReaderIn(getTextElement()) && (place !== null || writingPlace)) {
        const now = getLetters();
        const here = place === null ? findWritingPlace(now) : followPlace(place, letters, now);
        document.getSelection().collapse(...findPlace(here));
    }
}

// ---- What a reader writes is in sight

// What is pasted brings these along. Others could hide words, and what is written after them, too: pages let theirs fade in,
// or stand behind a picture.
const looksOfWriting = new RegExp("^(color|background-color|font|text-(align|decoration|indent|transform|wrap)"
    + "|white-space|vertical-align|list-style|direction|unicode-bidi|margin|padding|border|width|float|clear|display|flex)");
const hidingLooks = /^(position|top|left|right|bottom|inset|visibility|opacity|clip|filter|mask|transform|z-index|animation|overflow)/;

function isHiding(name, value) {
    return hidingLooks.test(name) || (name === "font-size" && parseFloat(value) === 0)
        || (name === "text-indent" && parseFloat(value) < -200) || (/^margin/.test(name) && value.startsWith("-"))
        || (name === "display" && value === "none") || (name === "flex-shrink" && value === "0"); // cards beyond the edge
}

function isLookOfWriting(name, value, element) {
    if (name === "height" || (name === "width" && !/^(left|right)$/.test(element.style.cssFloat))) // words have their own
        return parseFloat(value) !== 0 && element.matches("img, table, tr, td, th, col, colgroup, hr");
    if (name === "min-height")
        return parseFloat(value) > 0 && (parseFloat(element.style.borderTopWidth) > 0 // a frame to draw in
            || (parseFloat(element.style.borderBottomWidth) > 0 && !element.textContent.trim())); // a line to write on
    if (name === "break-after")
        return element.matches("hr"); // see keepPageBreaks()
    return looksOfWriting.test(name) && !isHiding(name, value) && !/url\(|^initial$/i.test(value);
}

function dropLooks(element, isDropped) {
    const { style } = element;
    for (const name of [...style])
        if (isDropped(name, style.getPropertyValue(name), element))
            style.removeProperty(name);
}

/** A note or a book from elsewhere may bring looks that hide it, or all that stands around it. */
function keepInSight(text = getTextElement()) {
    text.querySelectorAll("style, link").forEach(sheet => sheet.remove());
    text.querySelectorAll("[hidden]").forEach(element => element.hidden = false);
    text.querySelectorAll("[style]").forEach(element => dropLooks(element, (name, value) =>
        isHiding(name, value) || (/^(max-)?height$/.test(name) && parseFloat(value) === 0)));
    AdjustDocumentColors(); // knows its words by their looks
}

/** Somebody has changed it in another window. Whoever writes here has that already. */
function renewText(html) {
    if (getTextElement().isContentEditable)
        return;
    const returnToPlace = holdReadersPlace();
    getTextElement().innerHTML = html;
    keepInSight();
    pageWords = selectedText = null;
    AdjustDocumentColors();
    if (!returnToPlace())
        document.getSelection().removeAllRanges(); // the engine would put one at the start
}

/**
 * Whether Home has no way to go, as nothing stands before the caret in its line. From an empty line the engine would go to
 * the start of the whole text, or choose all up to there.
 */
function staysAtLineStart(event) {
    const selection = document.getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    if (event.key !== "Home" || event.ctrlKey || event.altKey || !isReaderIn(getTextElement()))
        return false;
    const letter = focusNode.data?.[focusOffset - 1];
    if (letter && letter !== "\n") // where a long line is broken, only the engine knows on which side the caret is
        return false;
    selection.collapse(focusNode, focusOffset);
    selection.modify("extend", "backward", "paragraphboundary");
    const isAtStart = selection.isCollapsed;
    if (isAtStart && !event.shiftKey)
        selection.collapse(focusNode, focusOffset);
    else
        selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    return isAtStart;
}

/**
 * Whoever comes to his own text by keys is at its end, where letters would go, too. Whether they lead on from there: in
 * a long text some only turn the page, and others mark the words that follow in sight.
 */
function comeToEnd({ key, shiftKey }) {
    const { scrollHeight } = document.documentElement;
    const turnsPage = scrollHeight > window.innerHeight && /^Arrow(Up|Down)$/.test(key);
    const leadsOn = shiftKey ? /^(Arrow(Left|Up)|Home)$/.test(key) : /^(Arrow|Home|End)/.test(key) && !turnsPage;
    if (!isOwnText || !leadsOn)
        return false;
    document.getSelection().collapse(...findEnd());
    if (shiftKey)
        window.scrollTo(0, scrollHeight);
    return true;
}

/** Keys lead on from there, and choose words, as they do while he writes. */
function takePlaceAlong(event) {
    const steps = { Home: ["backward", "lineboundary"], End: ["forward", "lineboundary"], ArrowUp: ["backward", "line"],
        ArrowDown: ["forward", "line"], ArrowLeft: ["backward", "character"], ArrowRight: ["forward", "character"] };
    const [direction, unit] = steps[event.key] ?? [];
    const selection = document.getSelection();
    const text = getTextElement();
    const isPlaced = isReaderIn(text);
    if (isLineClicked && isPlaced && /^(End|Home|Arrow|Page| )/.test(event.key)) {
        leaveNextLine();
        isLineClicked = false;
    }
    if (event.altKey || text.isContentEditable || !(isPlaced || comeToEnd(event)))
        return;
    if (["PageUp", "PageDown", " "].includes(event.key)) // what he types next doesn't replace words that he has left
        selection.collapseToEnd();
    const isStep = event.ctrlKey && !event.shiftKey && unit === "character" && !isOwnText; // see beginSelection()
    if (!unit || isStep || (event.ctrlKey && unit === "line"))
        return;
    if (event.shiftKey && !selection.isCollapsed) // the engine goes on from there
        return;
    if (unit === "lineboundary" && (event.ctrlKey || !(isPlaced || event.shiftKey))) { // as they do in pages
        const isEnd = event.key === "End";
        const end = isEnd ? text.childNodes.length : 0;
        event.shiftKey ? selection.extend(text, end) : selection.collapse(text, end);
        window.scrollTo(0, isEnd ? document.documentElement.scrollHeight : 0);
        event.preventDefault(); // the engine would scroll on its own way, and stop half-way
    } else if (!staysAtLineStart(event)) {
        selection.modify(event.shiftKey ? "extend" : "move", direction, event.ctrlKey ? "word" : unit);
    }
    if (event.shiftKey) {
        event.preventDefault();
        event.stopImmediatePropagation();
    }
}
