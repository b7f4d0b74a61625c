"use strict";

// Put into a page whose text the reader may change. What the program wants comes in the stream of his keys, as a key that
// no keyboard has: the page tells what has changed in the text, and does the next things that the program has for it. With
// Shift this key only asks whether the page hears it.

const editedText = getTextElement();
let toldText = ""; // what the program knows
let isChanged = false; // what can be done again before that belongs to another text
let isReplaced = false; // all that stood here, by letters: who hits Ctrl for Shift at a capital A may not have seen it
let isTold = true;
let isForgetting = false;

const inert = document.implementation.createHTMLDocument(); // loads no pictures
let toldPictures = new Map(); // to their numbers

/** A picture can be longer than a book, so the program gets it once. After that its address is such as `<0>`. */
function getTextToTell() {
    const pictures = [...editedText.querySelectorAll("img")];
    if (pictures.length === 0)
        return editedText.innerHTML;
    const copy = inert.importNode(editedText, true);
    copy.querySelectorAll("img").forEach((picture, i) => {
        if (!/^data:/.test(picture.getAttribute("src")?.slice(0, 5)))
            return;
        if (!toldPictures.has(pictures[i]))
            toldPictures.set(pictures[i], external.AddEditorPicture(picture.getAttribute("src")));
        picture.setAttribute("src", `<${toldPictures.get(pictures[i])}>`);
    });
    return copy.innerHTML;
}

/** What has changed since the program was told last. */
function takeChange() {
    if (isTold)
        return [];
    const now = getTextToTell();
    const change = getChange(toldText, now);
    toldText = now;
    isTold = true;
    return change;
}

/** Before something else takes the place of the text unasked. */
function tellChange() {
    external.TellEditorText(takeChange());
}

/** Those that came with this knock, and before. What one has changed is told before the next may show another text. */
function followOrders(knock) {
    for (const [order, ...values] of external.AnswerEditor(takeChange(), knock))
        window[order](...values);
}

document.addEventListener("keydown", event => {
    if (event.key !== "F24")
        return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.shiftKey) {
        external.EditorStarted();
        return;
    }
    followOrders(event.ctrlKey + 2 * event.altKey + 4 * event.metaKey);
}, true);

// What stands in the text, what the reader has written there at earlier visits, and what he has taken back of it.
let versions = [""];
let version = 0; // the one in sight
let versionPictures = [];
const steps = { undo: -1, redo: 1 };

function getOtherText(name) {
    return versions[version + steps[name]];
}

/** Whether it has something to undo, or to do again. */
function engineCan(name) {
    return isChanged && document.queryCommandEnabled(name);
}

function getEditorState() {
    const selection = document.getSelection();
    const state = {
        link: Boolean(selection.focusNode?.parentElement?.closest("a[href]")),
        selection: !selection.isCollapsed,
    };
    for (const name of ["bold", "italic", "underline", "strikeThrough", "justifyLeft", "justifyCenter", "justifyRight",
        "insertUnorderedList", "insertOrderedList"])
        state[name] = document.queryCommandState(name);
    for (const name of ["fontName", "fontSize", "foreColor", "backColor"])
        state[name] = document.queryCommandValue(name);
    for (const name of ["undo", "redo"])
        state[name] = engineCan(name) || getOtherText(name) !== undefined;
    state.replaced = isReplaced;
    return state;
}

let toldState = "";

/** Each call makes the page wait, and most letters change nothing. */
function tellEditorState() {
    const state = getEditorState();
    if (toldState === (toldState = JSON.stringify(state)))
        return;
    external.SetEditorState(state);
}

/** The engine does this for letters only, not for what is pasted, undone or done again. */
function showCaret() {
    for (const picture of editedText.querySelectorAll("img"))
        if (!picture.complete) // it has no height yet
            picture.decode().then(showCaret, () => {});
    const { focusNode, focusOffset } = document.getSelection();
    if (!focusNode)
        return;
    const caret = document.createRange();
    caret.setStart(focusNode, focusOffset);
    if (!caret.getClientRects().length) // behind a picture or the end of a line
        caret.setStart(focusNode, Math.max(0, focusOffset - 1));
    const around = focusNode.nodeType === Node.TEXT_NODE ? focusNode.parentElement : focusNode;
    const place = [...caret.getClientRects()].at(-1) ?? around.getBoundingClientRect();
    const line = 24;
    if (place.bottom + line > window.innerHeight)
        window.scrollBy(0, place.bottom + line - window.innerHeight);
    else if (place.bottom < line)
        window.scrollBy(0, place.bottom - 2 * line);
}

const looks = ["bold", "italic", "underline", "strikeThrough", "fontName", "fontSize", "foreColor", "backColor"];

/** What the next letters look like. Where the engine changes paragraphs or puts in pictures, it forgets that. */
function getLooks() {
    return document.getSelection().isCollapsed ? looks.map(look => document.queryCommandValue(look)) : [];
}

let forgottenLooks = []; // by what the engine does next
let isSizeRestored = false; // for what is written next

function restoreLooks(chosen) {
    chosen.forEach((value, i) => {
        if (document.queryCommandValue(looks[i]) === value)
            return;
        document.execCommand(looks[i], false, value);
        isSizeRestored ||= looks[i] === "fontSize";
    });
}

/** The text's own size is between those of the web, and is there already where only other words have another one. */
function dropNeedlessSize() {
    const letters = document.getSelection().focusNode.parentElement?.closest("font[size]");
    if (letters && editedText.contains(letters) && getSize(getPixels(letters.parentElement)) === Number(letters.size))
        letters.removeAttribute("size");
}

/** The engine chooses a table from the end of the line above it. That line and the one below stay two. Whether it was so. */
function leaveLinesAtTable() {
    const range = getSelectionRange();
    const table = range?.endContainer.childNodes[range.endOffset - 1];
    const isAlone = table?.nodeName === "TABLE" && !table.contains(range.startContainer) && range.toString() === table.textContent;
    if (isAlone)
        document.getSelection().setBaseAndExtent(range.endContainer, range.endOffset - 1, range.endContainer, range.endOffset);
    return isAlone;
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

function changeParagraph(name) {
    leaveNextLine();
    const chosen = getLooks();
    if (!changeLists(name))
        document.execCommand(name);
    restoreLooks(chosen);
}

/** The next letter of the line before a place, or behind it: its text and place there. */
function findLetter(text, place, step) {
    const line = document.createTreeWalker(getParagraph(text));
    line.currentNode = text;
    while (!text.data?.[place + step]) {
        text = step < 0 ? line.previousNode() : line.nextNode();
        if (!text || isBlock(text) || /^(BR|IMG|TD|TH)$/.test(text.nodeName))
            return [];
        place = step < 0 ? text.length : -1;
    }
    return [text, place + step];
}

const joint = document.createRange(); // the letter before what is pasted
joint.setStart(editedText, 0);

function markJoint() {
    const { startContainer, startOffset } = document.getSelection().getRangeAt(0);
    if (startContainer.nodeType !== Node.TEXT_NODE || startOffset === 0)
        return;
    joint.setStart(startContainer, startOffset - 1);
    joint.setEnd(startContainer, startOffset);
}

/** The caret stays where it is. */
function replaceLetter(text, place, letter) {
    text.insertData(place, letter);
    text.deleteData(place + 1, 1);
}

/**
 * Where one writes on behind a blank, the engine makes an ordinary one of that at which no line is broken. It doesn't at
 * either end of what is pasted, a link or bold words.
 */
function loosenBlanks() {
    const { focusNode, focusOffset } = document.getSelection();
    const first = [joint.startContainer, joint.startOffset];
    const last = [focusNode, focusOffset - 1];
    for (const [text, place] of [first, findLetter(...first, 1), findLetter(...last, -1), last]) {
        const isBetween = () => [-1, 1].every(step => {
            const [beside, at] = findLetter(text, place, step);
            return /\S/.test(beside?.data[at] ?? "");
        });
        if (text?.data?.[place] === "\u00a0" && isBetween())
            replaceLetter(text, place, " ");
    }
}

/** When what stood behind a blank is undone, nobody would see it any more, and the caret stands before it. */
function keepLastBlank() {
    const { focusNode, focusOffset } = document.getSelection();
    const [text, place] = findLetter(focusNode, focusOffset - 1, 1);
    if (text?.data[place] !== " " || findLetter(text, place, 1).length > 0)
        return;
    replaceLetter(text, place, "\u00a0");
    document.getSelection().collapse(text, place + 1);
}

/** The engine leaves a link in which there is only the caret. */
function unlink() {
    typedLetters = -1; // what he writes next is undone by itself
    const selection = document.getSelection();
    const { focusNode, focusOffset, isCollapsed } = selection;
    const link = isCollapsed && focusNode?.parentElement?.closest("a[href]");
    if (link)
        selection.selectAllChildren(link);
    document.execCommand("unlink");
    if (link)
        selection.collapse(focusNode, focusOffset);
}

/**
 * Who has clicked a line away goes on in its place. Keys that choose up to the next line mean the line's end, too, and an
 * empty line has nothing else.
 */
function leaveClickedLine() {
    if (!isLineClicked || !getSelectionRange()?.toString())
        return;
    leaveNextLine();
    let line = document.getSelection().getRangeAt(0).startContainer;
    while (line.parentNode !== editedText && line !== editedText)
        line = line.parentNode;
    // The first line of a text that was all deleted has no paragraph that would stay.
    if (line.nodeType === Node.TEXT_NODE || getComputedStyle(line).display === "inline")
        document.execCommand("formatBlock", false, document.queryCommandValue("defaultParagraphSeparator"));
}

let keptLine = null;

function releaseFirstLine() {
    keptLine?.removeAttribute("data-kept");
    keptLine = null;
}

/**
 * With all letters the engine would take away the element of their line, unless that has an attribute. What is written next
 * would stand in no line, and whoever replaces it would draw the next line up.
 */
function keepFirstLine() {
    releaseFirstLine();
    keptLine = editedText.firstElementChild;
    keptLine?.setAttribute("data-kept", "");
    setTimeout(releaseFirstLine); // there may be nothing to delete
}

function deleteChosen() {
    if (deleteRows())
        return;
    leaveClickedLine();
    leaveLinesAtTable();
    keepFirstLine();
    document.execCommand("forwardDelete"); // "delete" takes a blank along
}

/** While the engine cuts, it runs no command that takes the text away. */
function cut() {
    document.execCommand("copy");
    deleteChosen();
    heardText = "cut";
}

const sizes = ["x-small", "small", "medium", "large", "x-large", "xx-large", "xxx-large"];
const pixelsOfSizes = [10, 13, 16, 18, 24, 32, 48];
const steppedSizes = new Map(); // from those that the engine makes, which it puts in again when that is done again

/** From 1 to 7. */
function getSize(pixels) {
    const isBelow = (next, i) => 2 * pixels < next + pixelsOfSizes[i - 1];
    const next = pixelsOfSizes.findIndex((size, i) => i > 0 && isBelow(size, i));
    return next < 0 ? sizes.length : next;
}

function getPixels(element) {
    return parseFloat(getComputedStyle(element).fontSize);
}

/** Those that the engine has made become sizes of the web, and what it forgets when it undoes that is put back. */
function takeSteppedSizes() {
    for (const { style } of editedText.querySelectorAll("[style*=font-size], [style*='--size-before']")) {
        style.fontSize ||= style.getPropertyValue("--size-before");
        style.removeProperty("--size-before");
        if (steppedSizes.has(style.fontSize))
            style.fontSize = steppedSizes.get(style.fontSize);
    }
}

/** All that is chosen becomes a step larger or smaller, and a title stays larger than its text. */
function changeSize(step) {
    const getNext = size => Math.min(Math.max(size + step, 1), sizes.length);
    const range = getSelectionRange();
    const texts = document.createTreeWalker(editedText, NodeFilter.SHOW_TEXT);
    const chosen = new Set();
    while (range && texts.nextNode())
        if (texts.currentNode.data.trim() && range.intersectsNode(texts.currentNode))
            chosen.add(getSize(getPixels(texts.currentNode.parentElement)));
    if (chosen.size < 2) {
        const size = Number(document.queryCommandValue("fontSize"));
        document.execCommand("fontSize", false, size ? getNext(size) : 4);
        return;
    }
    const trace = step / 100; // the engine changes all by as many pixels, in one go
    for (const element of [editedText, ...editedText.querySelectorAll("*")]) {
        const pixels = getPixels(element);
        steppedSizes.set(`${+(pixels + trace).toFixed(4)}px`, sizes[getNext(getSize(pixels)) - 1]);
    }
    for (const { style } of editedText.querySelectorAll("[style*=font-size]"))
        style.setProperty("--size-before", style.fontSize);
    document.execCommand("fontSizeDelta", false, String(trace));
    takeSteppedSizes();
}

let isColourChosen = false; // for what is written next

function runEditorCommand(name, value) {
    pastedEnd = {}; // now he has chosen himself
    if (name === "insertHTML")
        insertHtml(value, true);
    else if (name === "insertPassage")
        insertPassage(value);
    else if (name === "changeSize")
        changeSize(Number(value));
    else if (name === "unlink")
        unlink();
    else if (name === "cut")
        cut();
    else if (name === "forwardDelete")
        deleteChosen();
    else if (/^(justify|insert)/.test(name))
        changeParagraph(name);
    else if (!showOtherText(name))
        document.execCommand(name, false, value);
    isColourChosen = /Color$/.test(name);
    if (name === "createLink") // the reader writes on behind it
        document.getSelection().collapseToEnd();
    AdjustDocumentColors();
    showCaret();
    tellEditorState();
    hearLook(name);
}

/** The next one begins at its top, wherever the reader was in this one. */
function leaveText() {
    document.getSelection().removeAllRanges();
    window.scrollTo(0, 0);
}

/** Where one goes on who comes back to a text. */
function goToEnd() {
    document.getSelection().selectAllChildren(editedText);
    document.getSelection().collapseToEnd();
}

function setEditable(editable) {
    editedText.contentEditable = editable;
    if (editable) {
        if (!isReaderIn(editedText))
            goToEnd();
        editedText.setAttribute("role", "textbox");
        editedText.ariaMultiLine = true;
        editedText.ariaLabel = document.title;
        const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection();
        editedText.focus({ preventScroll: true }); // takes the place away where all is chosen
        document.getSelection().setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    } else {
        editedText.removeAttribute("role");
    }
}

/** The engine would undo what was done to another text, and put it into this one. Undoing all of it ends that. */
function forgetChanges() {
    isChanged = false;
    isReplaced = false;
    ownSteps = [];
    if (!document.queryCommandEnabled("undo"))
        return;
    const all = document.createRange();
    all.selectNodeContents(editedText);
    const text = all.extractContents();
    isForgetting = true;
    while (document.queryCommandEnabled("undo"))
        document.execCommand("undo");
    isForgetting = false;
    editedText.replaceChildren(text);
}

function showEditorText(html, pictures, formers = []) {
    const returnToPlace = holdReadersPlace();
    forgetChanges();
    typedLetters = -1;
    releasedReference = "";
    dividedLists = [];
    versions = [...formers, html];
    version = formers.length;
    versionPictures = pictures;
    isTold = true;
    toldText = html;
    pageWords = null;
    // In a colleague's note, a <meta> may lead the page away, and nobody could write any more.
    editedText.innerHTML = html.replace(/<meta\b/gi, "<wbr")
        .replace(/src="<(\d+)>"/g, (all, number) => `src="${pictures[number]}"`);
    forgetSizes(); // that lists have left there in earlier versions
    // What follows a list or heading has the distances of the other lines.
    const line = editedText.querySelector(":scope > :is(p, div)")?.nodeName ?? "div";
    document.execCommand("defaultParagraphSeparator", false, line);
    keepInSight(editedText);
    toldPictures = new Map();
    for (const picture of editedText.querySelectorAll("img"))
        if (pictures.includes(picture.getAttribute("src")))
            toldPictures.set(picture, pictures.indexOf(picture.getAttribute("src")));
    AdjustDocumentColors();
    if (!returnToPlace())
        goToEnd();
    tellEditorState();
}

/** He sees what he has taken back, be it only a look: the caret stands there. */
function goToDifference(before) {
    const now = editedText.innerHTML;
    let [start, removed, added] = getChange(before, now);
    let end = start + added.length;
    // Of "the then", either "the" may be the new one, but it ends where a word does.
    const isInWord = () => /^[\p{L}\p{N}]{2}$/u.test(now.slice(end - 1, end + 1));
    const isLikeNext = () => added ? removed === 0 && now[start - 1] === now[end - 1]
        : now[start - 1] === before[start + removed - 1];
    for (; start > 0 && isInWord() && isLikeNext(); --start)
        --end;
    inert.body.innerHTML = now.slice(0, end);
    let rest = inert.body.textContent.length;
    inert.body.innerHTML = "";
    const texts = document.createTreeWalker(editedText, NodeFilter.SHOW_TEXT);
    while (now !== before && texts.nextNode()) {
        if (rest <= texts.currentNode.length)
            return document.getSelection().collapse(texts.currentNode, rest);
        rest -= texts.currentNode.length;
    }
}

/** Where the engine knows nothing, as the reader has been elsewhere since. */
function showOtherText(name) {
    const next = getOtherText(name);
    if (next === undefined || engineCan(name))
        return false;
    const all = [...versions];
    const before = editedText.innerHTML;
    // What the engine has undone it could do again only in this text.
    isForgetting = true;
    while (name === "undo" && engineCan("redo")) // else it is what was undone in another text
        document.execCommand("redo");
    isForgetting = false;
    all[version] = editedText.innerHTML;
    const place = version + steps[name];
    const known = toldText;
    showEditorText(next, versionPictures);
    goToDifference(before);
    [versions, version, toldText, isTold] = [all, place, known, false];
    external.TouchEditorText();
    showCaret();
    tellEditorState();
    return true;
}

/** The page is there; without a text it brings its own. */
function startEditing(editable, html, pictures, formers) {
    setEditable(editable);
    toldText = "";
    if (html !== null)
        showEditorText(html, pictures, formers);
}

// ---- References

const linkedReferences = new Map(); // what they say, and how far behind them the reader was
const longestReference = 100;
let releasedReference = ""; // plain text while words are put before it

// "Jude 3" is finished by a blank only, as "Jude 1." may go on to "Jude 1.3", and so is "Gen 1:1-2:".
// "Joh 3,35-4," goes on, too.
const finishedVerse = /\d[:.]\d+[a-d]?([-–]\d+[a-d]?|ff?)?([^\p{L}\p{N}:–-]|:\s)$|,\s?\d+[a-d]?([-–]\d+[a-d]?|ff?|ss?)?([^\p{L}\p{N}:,–-]|[:,]\s)$|\p{L}(\.\s?|\s)\d+([-–]\d+|ff?)?[^\p{L}\p{N}\s:–-]*\s$/u;

/** What is behind the caret of a reference in which a number has been corrected, up to what finishes it. */
const restOfReference = /^([\d:.–-]|,(?=\d))*?([^\p{L}\p{N}:,–-]|,(?!\d))/u;

/** In "Jonah 2:1 (RV1909)" the Bible that is named may count verses in its own way. */
function findInNamed(reference, behind) {
    const name = behind.match(/^\s\([^()]+\)/)?.[0];
    const found = name && external.LinkReferenceAtCaret(reference + name);
    return found?.start === 0 ? found.url : null;
}

/** When it is named, the link is there already. */
function countAsNamed(node, caret) {
    const link = node.previousSibling;
    const behind = node.data.slice(0, caret);
    const url = behind.endsWith(")") && link?.matches?.("a[href^='lm://bcv/']") && findInNamed(link.textContent, behind);
    if (url)
        link.setAttribute("href", url);
}

/** One that is finished by a blank, a full stop or the line's end, such as "John 3:16-18", becomes a link. */
function linkTypedReference(lineEnd = "") {
    const selection = document.getSelection();
    const { focusNode: node, focusOffset: caret } = selection;
    if (node?.nodeType !== Node.TEXT_NODE || node.parentElement.closest("a[href]"))
        return;
    countAsNamed(node, caret);
    const before = Math.max(0, caret - longestReference);
    const typed = node.data.slice(before, caret);
    const behindCaret = node.data.slice(caret) + (node.nextSibling?.data?.[0] ?? "");
    const rest = /\d$/.test(typed) && behindCaret.match(restOfReference)?.[0];
    const text = typed + (lineEnd || rest || "");
    const found = finishedVerse.test(text) && external.LinkReferenceAtCaret(text);
    if (!found?.isVerse)
        return;
    const chosen = getLooks();
    selection.setBaseAndExtent(node, before + found.start, node, before + found.end);
    document.execCommand("createLink", false, found.url);
    const gap = typed.length - found.end;
    const link = selection.focusNode.parentElement.closest("a");
    const behind = link?.nextSibling;
    if (gap < 0) {
        selection.collapse(link.firstChild, typed.length - found.start);
    } else if (behind) {
        selection.collapse(behind, gap);
    } else {
        selection.collapseToEnd();
        forgottenLooks = chosen; // in the next line
    }
    linkedReferences.set(text.slice(found.start, found.end), Math.max(0, gap));
    releasedReference = "";
}

/** "Song of Solomon 2:1" and what finishes it, with one letter more: a line that begins with "1. John" may be a list's. */
const writtenVerse = /(^|[^])([1-4]\.?\s?)?\p{Lu}\p{L}*\.?(\s((of|the|de|los)\s)*\p{Lu}\p{L}*\.?){0,3}\s?\d[\d\s:.,–-]*\p{L}{0,2}[^\p{L}\p{N}]\s?$/u;

/** What stands there belongs to the address, such as "ROM.8.28". */
const webAddress = /(:\/\/|\bwww\.|\.[a-z]{2,}\/)\S+/g;

const hide = letters => "|".repeat(letters.length);

const mostPastedQuestions = 500; // each takes the program a moment

/** What in that text looks like a reference and is one. */
function* findReferences(text) {
    const behindVerse = /(?<=\d[:.,]\s?\d+\p{L}{0,2}([-–]\d+\p{L}{0,2})?)[^\p{L}\p{N}]/gu;
    const line = `${text}\n`.replace(webAddress, hide);
    let start = 0;
    let questions = 0;
    for (const { index } of line.matchAll(behindVerse)) {
        for (const end of [index + 1, index + 2]) { // some are finished by the blank behind a comma
            const written = line.slice(Math.max(start, index - longestReference), end).match(writtenVerse)?.[0];
            if (!written || !finishedVerse.test(written))
                continue;
            if (++questions > mostPastedQuestions)
                return;
            const found = external.LinkReferenceAtCaret(written);
            if (!found?.isVerse)
                continue;
            const before = end - written.length;
            start = before + found.end;
            const named = findInNamed(written.slice(found.start, found.end), line.slice(start));
            yield { start: before + found.start, end: start, url: named ?? found.url };
            break;
        }
    }
}

/** The letters of the line before a place, or behind it. */
function getLineBeside(text, place, step) {
    let letters = "";
    let [node, at] = text.data ? findLetter(text, step < 0 ? place : place - 1, step) : [];
    while (node && letters.length < longestReference) {
        letters = step < 0 ? node.data[at] + letters : letters + node.data[at];
        [node, at] = findLetter(node, at, step);
    }
    return letters;
}

/**
 * References in pasted text become links, as typed ones do. Where others are made of them by the words beside them, such as
 * "1 John 4:8", they stay as they are.
 */
function linkReferences(page) {
    const { startContainer, startOffset, endContainer, endOffset } = document.getSelection().getRangeAt(0);
    const nodes = page.createTreeWalker(page.body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    const texts = [];
    let all = getLineBeside(startContainer, startOffset, -1);
    let block = null;
    while (nodes.nextNode()) {
        const node = nodes.currentNode;
        const around = node.parentElement.closest("p, div, h1, h2, h3, h4, h5, h6, li, dt, dd, td, th, blockquote, pre, center, body");
        if (/^(BR|IMG)$/.test(node.nodeName) || (texts.length > 0 && around !== block))
            all += "\n|\n";
        block = around;
        if (node.nodeType !== Node.TEXT_NODE)
            continue;
        texts.push({ node, first: all.length });
        all += node.parentElement.closest("a") ? hide(node.data) : node.data;
    }
    all += getLineBeside(endContainer, endOffset, 1);
    for (const { start, end, url } of [...findReferences(all)].reverse()) {
        const { node, first } = texts.findLast(text => text.first <= start) ?? {};
        if (!node || end > first + node.length)
            continue;
        const words = node.splitText(start - first);
        words.splitText(end - start);
        const link = page.createElement("a");
        link.href = url;
        words.before(link);
        link.append(words);
    }
}

/** One that ends what was written is finished by leaving it. */
function linkLastReference() {
    if (typedLetters < 0 || !isReaderIn(editedText) || !document.getSelection().isCollapsed || getTextBehindCaret())
        return;
    linkTypedReference("\n");
    forgottenLooks = [];
}

/** Words before it may have made another one of it, such as "1 John 4:8". It may also begin the next line by now. */
function linkNextReference() {
    const selection = document.getSelection();
    const { focusNode: node, focusOffset: caret } = selection;
    const text = releasedReference;
    if (!text || !node?.data || /\S/.test(node.data[caret - 1] ?? "") || node.parentElement.closest("a[href]"))
        return;
    const [next, start] = caret < node.length ? [node, caret] : [node.nextSibling, 0];
    const typed = node.data.slice(Math.max(0, caret - longestReference), caret);
    const found = next?.data?.startsWith(text, start) && external.LinkReferenceAtCaret(`${typed}${text} `);
    if (found?.start !== typed.length || found.end !== typed.length + text.length)
        return;
    releasedReference = "";
    selection.setBaseAndExtent(next, start, next, start + text.length);
    document.execCommand("createLink", false, found.url);
    const link = selection.anchorNode.parentElement.closest("a");
    const before = link.previousSibling;
    selection.collapse(before ?? link.firstChild, before?.length ?? 0);
}

/** Words that tell where their link leads are plain text again before they change, and a link once more when finished. */
function releaseReference(event) {
    const [target] = /^(insert(Text|From|Paragraph|LineBreak)|delete)/.test(event.inputType) ? event.getTargetRanges() : [];
    if (!target)
        return;
    const { startContainer: start, startOffset, endContainer: end, endOffset, collapsed } = target;
    const isLink = "a[href^='lm://bcv/']";
    const getLink = node => node.parentElement?.closest(isLink);
    const joins = collapsed && start.nodeType === Node.TEXT_NODE && /^[\p{L}\p{N}–-]/u.test(event.data ?? "");
    let link = null;
    if (getLink(start) && (joins || startOffset < start.length && (startOffset > 0 || !collapsed)))
        link = getLink(start);
    else if (getLink(end) && !collapsed && endOffset > 0)
        link = getLink(end);
    else if (joins)
        link = [startOffset === 0 && start.previousSibling, startOffset === start.length && start.nextSibling]
            .find(node => node && node.matches?.(isLink));
    const text = link?.textContent;
    const found = text && external.LinkReferenceAtCaret(text + " ");
    if (!found || found.start > 0 || found.end < text.length)
        return;
    const selection = document.getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    selection.selectAllChildren(link);
    document.execCommand("unlink");
    selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    linkedReferences.set(text, 0);
    releasedReference = text;
}

/** Undoing the link selects its words, and the next letter would replace them. */
function goBehindReference() {
    const selection = document.getSelection();
    const gap = selection.isCollapsed ? undefined : linkedReferences.get(selection.toString());
    if (gap === undefined)
        return;
    selection.collapseToEnd();
    for (let i = 0; i < gap; ++i)
        selection.modify("move", "forward", "character");
}

// ---- What is copied has the looks of the text. The engine would add those of the page, such as its colours.

/** Puts what is in an element into copies of what gives a place its looks, such as <b>. */
function addLooks(holder, place) {
    for (let around = place; around !== editedText; around = around.parentNode) {
        if (around.nodeType !== Node.ELEMENT_NODE || getComputedStyle(around).display !== "inline")
            continue;
        const copy = around.cloneNode();
        copy.append(...holder.childNodes);
        holder.append(copy);
    }
}

/** The engine leaves out a blank at either end of what it inserts, and the words would stick to their neighbours. */
function keepOuterBlanks(holder) {
    const texts = holder.ownerDocument.createTreeWalker(holder, NodeFilter.SHOW_TEXT);
    const first = texts.firstChild();
    texts.currentNode = holder;
    const last = texts.lastChild();
    if (first)
        first.data = first.data.replace(/^ (?!\s)/, "\u00a0");
    if (last)
        last.data = last.data.replace(/(?<!\s) $/, "\u00a0");
}

/** Three clicks on the line above a list or heading take its start along. */
function dropStartOfNext(text) {
    const next = text.querySelector(":scope > * + :last-child");
    const isBegun = next?.matches("ol, ul, h1, h2, h3, h4, h5, h6") || next?.querySelector("ol, ul");
    if (isBegun && !next.textContent && !next.querySelector("br, img"))
        next.replaceWith(text.ownerDocument.createElement("div"));
}

/** The cell of a table in the text; null where there is none. */
function getCell(node) {
    const cell = (node.closest ? node : node.parentNode).closest("td, th");
    return editedText.contains(cell) ? cell : null;
}

/** Three clicks on the last line of a table's cell reach to the next one. */
function endWithClickedCell(range) {
    const { startContainer: start, endContainer } = range;
    const cell = isLineClicked && getCell(start);
    if (!cell || cell.contains(endContainer))
        return range;
    const text = range.cloneRange();
    text.setEnd(cell, cell.childNodes.length);
    return text;
}

/** A copy of what lies in the range, with its looks. */
function copyText(chosen) {
    const range = endWithClickedCell(chosen);
    const holder = getContents(range);
    dropStartOfNext(holder);
    addLooks(holder, range.commonAncestorContainer);
    return holder;
}

/** Other programs can't follow them. A text that the words are pasted into makes them links again. */
function markOwnLinks(holder) {
    for (const link of holder.querySelectorAll("a[href^='lm:']")) {
        const words = document.createElement("span");
        words.dataset.lmVerse = link.getAttribute("href");
        words.append(...link.childNodes);
        link.replaceWith(words);
    }
}

let isDragged = false; // some of this text

function handOverOwnText(event) {
    const range = getSelectionRange();
    const isPicture = event.type === "dragstart" && event.target.nodeName === "IMG";
    if (!range || isPicture || !editedText.isContentEditable)
        return;
    const holder = copyText(range);
    holder.querySelectorAll("font[face=Default]").forEach(font => font.removeAttribute("face")); // others lack it
    keepOuterBlanks(holder);
    if (event.clipboardData) { // while the engine itself moves what is dragged
        markOwnLinks(holder);
        fitForOthers(holder);
    }
    const html = holder.innerHTML;
    offerText(event.clipboardData ?? event.dataTransfer, html, getLines(holder).replaceAll("\u00a0", " "));
    isDragged = event.type === "dragstart";
    if (event.clipboardData)
        event.preventDefault();
    if (event.type === "cut") {
        deleteChosen();
        heardText = "cut";
    }
    if (event.type === "copy") {
        heardText = "copied";
        external.FireSelectionChange();
    }
}

for (const name of ["copy", "cut", "dragstart"])
    editedText.addEventListener(name, handOverOwnText);

// ---- What is pasted keeps its looks. Nothing in it runs, and nothing is fetched for it.

const unwanted = "script, style, link, meta, base, title, noscript, template, iframe, frame, frameset, object, embed, "
    + "applet, audio, video, source, canvas, svg, math, input, button, select, textarea";
const harmless = new Set(["style", "title", "alt", "width", "height", "align", "valign", "color", "face", "size",
    "bgcolor", "border", "cellpadding", "cellspacing", "span", "colspan", "rowspan", "start", "type", "dir",
    "lang"]);

function isHarmless({ name, value }) {
    if (name === "href")
        return /^\s*(https?|ftp|mailto|lm):/i.test(value);
    if (name === "src")
        return /^\s*(data:image\/|lm:)/i.test(value);
    return harmless.has(name);
}

/** Word processors put the looks into rules at the top of the page. */
function applyRules(page) {
    for (const style of [...page.querySelectorAll("style")].reverse()) {
        const sheet = new CSSStyleSheet();
        sheet.replaceSync(style.textContent.replace(/<!--|-->/g, ""));
        for (const rule of [...sheet.cssRules].reverse()) // the last one counts
            if (rule.selectorText)
                for (const element of page.body.querySelectorAll(rule.selectorText))
                    element.style.cssText = rule.style.cssText + element.style.cssText;
    }
}

/**
 * A browser gives each paragraph that is copied from a dark page, and the words of a line, the ground of the page. Nobody
 * has chosen it for them, as one marks a word.
 */
function dropDarkPage(element) {
    const { color, backgroundColor, cssFloat } = element.style;
    const isOfPage = color && backgroundColor && (isBlock(element) || cssFloat === "none");
    if (isOfPage && isPale(color) && !isPale(backgroundColor))
        element.style.removeProperty("background-color");
}

/** It is how others write down that letters have no colour. Beside those of this program it would look bold. */
function dropBlack(element) {
    const getColour = ({ style, color }) => style.color || color;
    if (!/^(black|windowtext|#0{3,6}|rgb\(0, 0, 0\))$/i.test(getColour(element)))
        return;
    for (let around = element; around?.style; around = around.parentNode)
        if (!/^(transparent)?$/.test(around.style.backgroundColor || around.bgColor || "") || (around !== element && getColour(around)))
            return;
    element.style.removeProperty("color");
    element.removeAttribute("color");
}

function isBlock(node) {
    return /^(P|DIV|H[1-6]|UL|OL|DL|LI|TABLE|BLOCKQUOTE|PRE|HR|CENTER)$/.test(node?.nodeName);
}

function getTexts(page) {
    const texts = [];
    for (const walker = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT); walker.nextNode();)
        texts.push(walker.currentNode);
    return texts;
}

/** Nobody sees a space at either end of a line, until he writes there, or it is pasted: then the engine makes it last. */
function dropSpaceAtLineEnds(page) {
    for (const text of getTexts(page).reverse()) {
        let end = text;
        while (!end.nextSibling && end.parentNode !== page.body && !isBlock(end.parentNode))
            end = end.parentNode;
        const isLast = end.nextSibling ? isBlock(end.nextSibling) || end.nextSibling.nodeName === "BR"
            : isBlock(end.parentNode);
        let start = text;
        while (!start.previousSibling && !isBlock(start.parentNode))
            start = start.parentNode;
        const isFirst = !start.previousSibling && start.parentNode !== page.body;
        const holder = text.parentNode.closest("pre, [style*='white-space']");
        if (!holder || /^(normal|nowrap)$/.test(holder.style.whiteSpace))
            text.data = text.data.replace(isFirst ? /^[ \t\r\n]+/ : "", "").replace(isLast ? /[ \t\r\n]+$/ : "", "");
        if (!text.data)
            text.remove();
    }
}

/** As the engine writes down those that are typed. By this it knows not to go on writing in there. */
const lookOfTabs = "white-space:pre";

/** The engine writes it down in another way when it inserts them. */
function tidyTabs() {
    for (const tabs of editedText.querySelectorAll("span[style='white-space: pre;']"))
        if (/^\t+$/.test(tabs.textContent))
            tabs.setAttribute("style", lookOfTabs);
}

/** Words that a page moves to both ends of a line. */
function partFlexLines(page) {
    for (const line of page.querySelectorAll("[style*=flex]")) {
        const parts = [...line.children];
        if (!/flex$/.test(line.style.display) || /column/.test(line.style.flexDirection) || parts.some(isBlock))
            continue;
        parts.slice(1).forEach(part => part.before("\t"));
        line.style.removeProperty("display");
    }
}

const hasColumns = "pre, pre *, table, tbody, thead, tfoot, tr";

/** A tab between words makes columns. Others only set in what nobody sees. */
function keepTabs(page) {
    const isWord = node => node && !isBlock(node) && node.nodeName !== "BR";
    for (const text of getTexts(page)) {
        if (text.parentNode.matches(hasColumns))
            continue;
        const [before, behind] = [text.previousSibling, text.nextSibling].map(node => isWord(node) ? "x" : "");
        const whole = before + text.data + behind;
        for (const { index, 0: { length } } of [...whole.matchAll(/(?<=\S)\t+(?=\S)/g)].reverse()) {
            const tabs = text.splitText(index - before.length);
            tabs.splitText(length);
            const column = page.createElement("span");
            column.setAttribute("style", lookOfTabs);
            tabs.replaceWith(column);
            column.append(tabs);
        }
    }
}

/** Mails and worksheets on the web keep their lines and gaps by a look that the engine drops. */
function keepLinesAndGaps(page) {
    for (const text of getTexts(page)) {
        const holder = text.parentNode.closest("pre, [style*='white-space']");
        if (holder?.style.whiteSpace !== "pre-wrap" || text.parentNode.matches(hasColumns)
            || (!text.data.trim() && (isBlock(text.previousSibling) || isBlock(text.nextSibling))))
            continue;
        const lines = text.data.replace(/ (?= )/g, "\u00a0").split("\n");
        text.replaceWith(...lines.flatMap(line => [page.createElement("br"), line]).slice(1));
    }
}

/** What goes on behind a word may begin with a blank. */
function keepBlankBehindWord(page) {
    const { startContainer, startOffset } = document.getSelection().getRangeAt(0);
    const first = getTexts(page).find(text => text.data.trim());
    if (first && /\S$/.test(getLineBeside(startContainer, startOffset, -1)))
        first.data = first.data.replace(/^ (?=\S)/, "\u00a0");
}

/** A question that has a number of its own begins a list: else the engine gives its number to the next one, too. */
function beginListsAtNumbers(page) {
    for (const line of page.querySelectorAll("ol > li[value]")) {
        const list = line.parentNode;
        const place = [...list.querySelectorAll(":scope > li")].indexOf(line);
        if (place === 0) {
            list.start = line.value;
        } else if (line.value !== list.start + place) {
            const next = list.cloneNode();
            next.start = line.value;
            const content = [...list.childNodes];
            next.append(...content.slice(content.indexOf(line)));
            list.after(next);
        }
    }
}

// What some letters of a word processor's font of signs stand for. Other systems don't have it.
const signs = new Map(Object.entries({
    J: "☺", K: "😐", L: "☹", C: "👍", D: "👎", E: "☜", F: "☞", G: "☝", H: "☟", "(": "☎", "*": "✉", '"': "✂", T: "❄", V: "✞",
    X: "✠", Y: "✡", l: "●", n: "■", o: "☐", p: "☐", q: "❑", r: "❒", u: "◆", v: "❖", x: "☒", "§": "▪", "¨": "☐", "«": "★",
    "Ø": "➢", "ß": "←", "à": "→", "á": "↑", "â": "↓", "è": "➔", "ð": "⇨", "û": "✗", "ü": "✓", "ý": "☒", "þ": "☑",
}));

function readSigns(page) {
    const getFont = ({ style, face }) => style?.fontFamily || face;
    for (const word of page.querySelectorAll("[style*='Wingdings' i], [face='Wingdings' i]")) {
        if (!/^"?Wingdings"?(,|$)/i.test(getFont(word)))
            continue; // it has them only for letters of other scripts
        const isOwn = text => {
            let around = text.parentElement;
            while (around !== word && !getFont(around))
                around = around.parentElement;
            return around === word;
        };
        for (const texts = page.createTreeWalker(word, NodeFilter.SHOW_TEXT); texts.nextNode();)
            if (isOwn(texts.currentNode))
                texts.currentNode.data = texts.currentNode.data.replace(/./g, letter =>
                    signs.get(letter) ?? signs.get(String.fromCharCode(letter.charCodeAt() - 0xf000)) ?? letter);
    }
}

const bulletSign = /^([^\p{L}\p{N}]|o)$/u;
const usualBullets = /^[·•●▪o]$/; // which the levels of a list have by themselves

/** The type of list that shows this sign, and its number there; null when none does. Letters count on from "a" or "i". */
function readListSign(sign, lettersBefore) {
    if (bulletSign.test(sign))
        return { type: usualBullets.test(sign) ? "" : sign };
    const [, digits, letters] = sign.match(/^(?:(\d+)|([a-z]+))[.)]$/i) ?? [];
    if (digits)
        return { type: "1", number: Number(digits) };
    const type = lettersBefore ?? letters?.match(/^[ai]$/i)?.[0];
    const number = type && countingLetters[type.toLowerCase()].indexOf(letters?.toLowerCase()) + 1;
    return number ? { type, number } : null;
}

/**
 * Some word processors write lists as paragraphs, with signs and numbers in front that they would leave out themselves.
 * Those that no list would show stay as they are, such as "2.1".
 */
function makeListsOfParagraphs(page) {
    let lists = []; // the outermost first
    const firstLetters = new Map();
    for (const line of page.querySelectorAll("p[style*='mso-list:' i]")) {
        const [, name, digits] = line.getAttribute("style").match(/mso-list:\s*(\S+)\s+level(\d+)/i) ?? [];
        const level = Number(digits);
        let sign = line.querySelector("[style*='mso-list:Ignore' i]");
        const place = `${name} ${level}`;
        const found = level && sign && readListSign(sign.textContent.trim(), firstLetters.get(place));
        if (!found)
            continue;
        const { type, number } = found;
        if (/[ai]/i.test(type))
            firstLetters.set(place, type);
        if (line.previousElementSibling !== lists[0]?.list)
            lists = [];
        const goesOn = last => last.name === name && last.type === type
            && (!number || number === last.list.start + last.list.childElementCount);
        while (lists.at(-1)?.level > level || (lists.at(-1)?.level === level && !goesOn(lists.at(-1))))
            lists.pop();
        if (lists.at(-1)?.level !== level) {
            const list = page.createElement(number ? "ol" : "ul");
            if (number > 1)
                list.start = number;
            if (/[ai]/i.test(type))
                list.type = type;
            else if (type && !number) // a box to tick, say
                list.style.listStyleType = `"${type}\u2002"`;
            if (lists.length > 0)
                lists.at(-1).list.lastElementChild.append(list);
            else
                line.before(list);
            lists.push({ list, name, level, type });
        }
        while (sign.parentNode !== line && sign.parentNode.textContent === sign.textContent)
            sign = sign.parentNode;
        sign.remove();
        const item = page.createElement("li");
        item.className = line.className;
        item.style.cssText = line.style.cssText + "; margin: 0px; text-indent: 0px";
        item.append(...line.childNodes);
        lists.at(-1).list.append(item);
        line.remove();
    }
}

/**
 * A line of its own ends the sheet: as a look of the paragraph behind it, the engine would give it to each one that the
 * reader begins there.
 */
function keepPageBreaks(page) {
    const before = page.createRange();
    for (const next of page.body.querySelectorAll("[style*='break-before']")) {
        if (next.style.breakBefore !== "page")
            continue;
        let place = next;
        const isFirst = () => {
            before.setStart(place.parentNode, 0);
            before.setEndBefore(place);
            return !before.toString().trim();
        };
        while (place.parentNode !== page.body && isFirst())
            place = place.parentNode;
        if (!isFirst()) {
            const line = page.createElement("hr");
            line.style.breakAfter = "page";
            place.before(line);
        }
        if (next.matches("br, hr"))
            next.remove();
        if (!place.textContent.trim() && !place.querySelector("br, img"))
            place.remove();
    }
}

const mostLevels = 100;

/** Nobody sees so many, and thousands of them hold the engine for minutes. What lies deeper becomes one text. */
function dropDeepLevels(page) {
    for (const deep of page.querySelectorAll("body" + " > *".repeat(mostLevels))) {
        for (const element of deep.querySelectorAll(":not(img, br, hr)")) {
            if (isBlock(element) || element.nodeName === "TD")
                element.before(" ");
            element.replaceWith(...element.childNodes);
        }
        deep.normalize();
    }
}

/** A worksheet is filled in by hand. */
function keepFields(page) {
    const gap = "_".repeat(12);
    for (const box of page.querySelectorAll("[type=checkbox], img[aria-roledescription=checkbox]"))
        box.replaceWith(box.checked || box.alt === "checked" ? "☑ " : "☐ ");
    for (const choice of page.querySelectorAll("[type=radio]"))
        choice.replaceWith(choice.checked ? "● " : "○ ");
    for (const answers of page.querySelectorAll("select"))
        answers.replaceWith([...answers.options].map(answer => answer.text).filter(text => text).join(" / "));
    for (const field of page.querySelectorAll("textarea, input:is(:not([type]), [type=text], [type=number])"))
        field.replaceWith(field.value || gap);
    for (const line of page.querySelectorAll("span[style*='border-bottom']"))
        if (!line.textContent.trim() && !line.firstElementChild && parseFloat(line.style.borderBottomWidth) > 0)
            line.replaceWith(gap);
    for (const line of page.querySelectorAll("u"))
        if (!line.textContent.trim() && line.textContent.includes("\t") && !line.querySelector("img"))
            line.textContent = "\u00a0".repeat(12);
}

/** Where no column says how wide it is, a fixed layout makes them equal, empty ones, too. */
function spreadColumns(page) {
    const isSized = part => part.style.width || part.width;
    for (const table of page.querySelectorAll("table")) {
        const cells = [...table.rows[0]?.cells ?? []];
        const columns = cells.reduce((sum, cell) => sum + cell.colSpan, 0);
        if (table.style.tableLayout === "fixed" && ![...table.querySelectorAll("col, td, th")].some(isSized))
            cells.forEach(cell => cell.width = `${Math.round(100 * cell.colSpan / columns)}%`);
    }
}

/** Frames to draw in and lines to write on have room, and grow with what is written there. */
function keepRoom(page) {
    for (const { style } of page.querySelectorAll("[style*=border][style*=height]:not(img, table, tr, td, th, hr)"))
        style.minHeight ||= style.height;
}

function cleanHtml(html) {
    // All that follows a <plaintext> would be text, here and where the note is shown, and what can be folded would be gone.
    const lasting = html.replace(/<(\/?)plaintext\b/gi, "<$1pre").replace(/<(\/?)(details|summary|dialog)\b/gi, "<$1div");
    const page = new DOMParser().parseFromString(lasting, "text/html");
    readSigns(page);
    makeListsOfParagraphs(page);
    applyRules(page);
    keepPageBreaks(page);
    for (const heading of page.querySelectorAll("button[aria-expanded], :is(h1, h2, h3, h4, h5, h6, dt) button"))
        heading.replaceWith(...heading.childNodes); // a click on the page opens what stands below
    keepFields(page);
    spreadColumns(page);
    keepRoom(page);
    page.querySelectorAll(unwanted).forEach(element => element.remove());
    for (const element of page.body.querySelectorAll("*"))
        if (element instanceof HTMLUnknownElement) // such as a word processor's <o:p>
            element.replaceWith(...(element.style.display === "none" ? [] : element.childNodes));
    dropDeepLevels(page);
    beginListsAtNumbers(page);
    for (const words of page.querySelectorAll("span[data-lm-verse]")) { // copied from a book of this program
        const link = page.createElement("a");
        link.href = words.dataset.lmVerse;
        link.append(...words.childNodes);
        words.replaceWith(link);
    }
    for (const picture of page.querySelectorAll("img[data-lm-width]"))
        if (picture.dataset.lmWidth)
            picture.setAttribute("width", picture.dataset.lmWidth);
        else
            picture.removeAttribute("width");
    // Word processors name the files of their pictures.
    for (const picture of page.querySelectorAll("img[src^='file:' i]"))
        picture.src = external.ReadPicture(picture.src);
    partFlexLines(page);
    for (const element of page.body.querySelectorAll("*")) {
        if (element.style.display === "none") {
            element.remove();
            continue;
        }
        if (element.matches("[style*='white-space-collapse: preserve;']")) // so newer browsers call it
            element.style.whiteSpace = "pre-wrap";
        dropDarkPage(element);
        dropLooks(element, (...look) => !isLookOfWriting(...look));
        for (const attribute of [...element.attributes])
            if (!isHarmless(attribute))
                element.removeAttribute(attribute.name);
        if (element.matches("[color], [style*=color]")) {
            dropPaleColour(element);
            dropBlack(element);
        }
        if (element.tagName === "IMG" && !element.src)
            element.replaceWith(element.alt);
    }
    const comments = page.createTreeWalker(page.body, NodeFilter.SHOW_COMMENT);
    for (let comment = comments.nextNode(); comment; comment = comments.nextNode())
        comment.data = "";
    keepTabs(page);
    keepLinesAndGaps(page);
    keepBlankBehindWord(page);
    dropSpaceAtLineEnds(page);
    // In a text of paragraphs, an empty line between others would become one, with its distances.
    for (const line of page.querySelectorAll("div + br"))
        if (isBlock(line.previousSibling) && isBlock(line.nextSibling))
            line.outerHTML = "<div><br></div>";
    if (!page.body.querySelector("p, div, h1, h2, h3, h4, h5, h6, li, table, pre")) // some words of a line
        keepOuterBlanks(page.body);
    return page.body.innerHTML.replaceAll("<!---->", "").replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, ""); // a tab's gap stays
}

// The engine's time grows with the square of what it inserts.
const mostAtOnce = 50;
const mostLettersAtOnce = 20_000;

/**
 * Plain text of many lines, or long ones, or for whole lines, as the engine would insert it; nothing for any other. It
 * would put items into an item of a list, and cells into a cell, and it knows neither tabs nor references.
 */
function linesToHtml(text) {
    const lines = text.split(/\r?\n/);
    const isForLines = lines.at(-1) === "" && getSelectionRange();
    const areMany = lines.length >= mostAtOnce || text.length >= mostLettersAtOnce;
    const caret = document.getSelection().getRangeAt(0);
    let place = caret.startContainer;
    let next = place.childNodes[caret.startOffset] ?? place.lastChild;
    for (; next?.firstChild; next = next.firstChild)
        place = next;
    const element = place.closest ? place : place.parentNode;
    const around = element.closest("p, li");
    const isCell = lines.length > 1 && element.closest("p, li, div, td, th")?.matches("td, th");
    const isWhole = lines.length > 1 && isBlockSelected();
    const isItem = lines.length > 1 && around?.nodeName === "LI" && !areMany && !isWhole;
    if (!areMany && !isForLines && !isItem && !isCell && !isWhole && !text.includes("\t") && findReferences(text).next().done)
        return "";
    const isLike = around && editedText.contains(around) && (isItem || around.nodeName === "P");
    const paragraph = isLike ? around.cloneNode()
        : document.createElement(document.queryCommandValue("defaultParagraphSeparator"));
    paragraph.append("-");
    addLooks(paragraph, place);
    let words = paragraph;
    while (words.firstElementChild)
        words = words.firstElementChild;
    const html = lines.map((line, i) => {
        words.textContent = line.replace(/^ | (?= |$)/g, "\u00a0");
        words.innerHTML = words.innerHTML.replace(/\t+/g, `<span style="${lookOfTabs}">$&</span>`);
        if (!line && i < lines.length - 1)
            words.append(document.createElement("br"));
        return paragraph.outerHTML;
    }).join("");
    if (lines.length === 1 && !areMany) // it would leave its list as a paragraph
        return paragraph.innerHTML;
    return isItem ? `<ul>${html}</ul>` : html;
}

let isMoving = false; // what is dropped next was taken out of this text

function insertPictures(pictures) {
    const chosen = getLooks();
    // The engine would take long for all of them.
    document.execCommand("insertHTML", false, "<img class=pasted>".repeat(pictures.length));
    editedText.querySelectorAll(".pasted").forEach((picture, i) => {
        picture.src = pictures[i];
        picture.removeAttribute("class");
    });
    restoreLooks(chosen);
    showCaret();
}

/**
 * One that was copied alone in a browser, which gives its address, too, but nothing is fetched from there. The program has
 * it at once, while reading it here takes time, and the reader may go on to another text.
 */
function pastePicture(event) {
    const html = event.clipboardData.getData("text/html");
    const page = new DOMParser().parseFromString(html, "text/html");
    const address = page.querySelector("img")?.getAttribute("src");
    if (html && (!address || /^data:/.test(address) || page.body.textContent.trim()))
        return;
    const picture = external.ReadCopiedPicture();
    if (!picture)
        return;
    event.preventDefault();
    insertPictures([picture]);
}

let pastedFirst = ""; // plain words that the engine pastes at the start of others

/** Where it makes one text of them and equal ones, such as bold ones, it leaves the caret at either end of it. */
function goBehindPasted() {
    const { focusNode, focusOffset } = document.getSelection();
    const { length } = pastedFirst;
    const unify = words => words?.replace(/\s/g, " ");
    if (length > 0 && focusOffset !== length && unify(focusNode.data?.slice(0, length)) === unify(pastedFirst))
        document.getSelection().collapse(focusNode, length);
}

/** What is copied from a page that is plain text; null for any other. */
function getPlainPage(html) {
    const { body } = new DOMParser().parseFromString(/^[^<]*(<(?!pre)[^>]*>\s*)*<pre\b/i.test(html) ? html : "", "text/html");
    const text = body.firstElementChild;
    const isAlone = text?.nodeName === "PRE" && !text.nextElementSibling && body.textContent.trim() === text.textContent.trim();
    return isAlone && !text.firstElementChild ? text.textContent : null;
}

function pasteClean(event) {
    const isMoved = isMoving;
    isMoving = event.inputType === "deleteByDrag";
    // Only what the engine drops itself is one change with what it took away, and undone at once.
    if (!/^insertFrom(Paste|Drop)$/.test(event.inputType) || !event.dataTransfer || isMoved)
        return;
    markJoint();
    const copied = event.dataTransfer.getData("text/html");
    const plain = getPlainPage(copied);
    const html = plain === null && copied || linesToHtml(plain ?? event.dataTransfer.getData("text/plain"));
    if (!html && plain) {
        event.preventDefault();
        document.execCommand("insertText", false, plain);
        return;
    }
    if (!html) {
        if (event.inputType === "insertFromPaste")
            leaveNextLine();
        forgottenLooks = getLooks();
        const isFirst = document.getSelection().getRangeAt(0).startOffset === 0;
        pastedFirst = isFirst ? event.dataTransfer.getData("text/plain") : "";
        setTimeout(() => [forgottenLooks, pastedFirst] = [[], ""]); // the engine may have nothing to paste either
        return;
    }
    event.preventDefault();
    insertHtml(html, true);
    AdjustDocumentColors();
    showCaret();
}

/** Whether the list or heading in which the selection begins is selected whole, and nothing but whole lines. */
function isBlockSelected() {
    const range = getSelectionRange();
    let around = range?.startContainer;
    for (let next = around?.childNodes[range.startOffset]; next; next = next.firstChild)
        around = next;
    let block = null;
    for (; around && around !== editedText; around = around.parentNode)
        if (/^([OU]L|H[1-6])$/.test(around.nodeName))
            block = around;
    return block !== null && range.toString().trim().startsWith(block.textContent.trim())
        && (endsWithLine("forward") || endsWithLine("backward"));
}

const passedBreaks = new WeakSet(); // of empty lines that the reader has never seen, nor does when he undoes

function getBreakAtCaret() {
    const { focusNode, focusOffset } = document.getSelection();
    return focusNode?.childNodes[focusOffset];
}

/** The engine would put paragraphs into the list or heading whose place they take. */
function clearBlock() {
    const change = name => {
        document.execCommand(name, false, "p");
        const lineBreak = getBreakAtCaret();
        if (lineBreak)
            passedBreaks.add(lineBreak);
    };
    change("delete");
    const mostLists = 10;
    for (let i = 0; i < mostLists && getParagraph(document.getSelection().focusNode).closest("li"); ++i)
        change("outdent");
    change("formatBlock");
}

/** What the engine did in several steps is undone at once, and done again. */
function passBreak(event) {
    if (passedBreaks.has(getBreakAtCaret()))
        queueMicrotask(() => document.execCommand(event.inputType === "historyUndo" ? "undo" : "redo"));
}

/**
 * What was copied with the end of its last line goes on in a new one, and so does a text that ends with a table. The engine
 * would leave that out. What takes the place of whole lines has their end.
 */
function openLastLine(text) {
    const below = text.lastElementChild; // a table: else all that he writes there had the distances of foreign paragraphs
    if (below?.nodeName === "P" && !below.textContent.trim() && below.previousElementSibling?.nodeName === "TABLE"
        && !below.querySelector("img"))
        below.remove();
    let last = text;
    while (last.lastElementChild && last.nodeName !== "TABLE" && !last.lastElementChild.nextSibling?.textContent.trim())
        last = last.lastElementChild;
    if (last.nodeName === "TABLE")
        text.append(text.ownerDocument.createElement("div"));
    const isForLines = leaveNextLine() || (isLineClicked && getSelectionRange()); // the last one has no next
    dropStartOfNext(text);
    if (text.lastChild?.nodeName === "BR" && (isForLines || isBlock(text.lastChild.previousSibling)))
        text.lastChild.replaceWith(text.ownerDocument.createElement("div"));
    let line = text.lastChild;
    while (/^[OU]L$/.test(line?.nodeName))
        line = line.lastElementChild;
    if (!/^(P|DIV|LI)$/.test(line?.nodeName) || line.textContent || line.querySelector("br ~ br, img, hr, table"))
        return;
    if (isForLines && line.previousSibling?.nodeName !== "TABLE") {
        line.remove();
    } else if (!endsWithLine("forward")) {
        line.remove();
        text.insertAdjacentHTML("beforeend", "<br class='Apple-interchange-newline'>"); // for the engine a line's end
    } else {
        while (line.firstElementChild && line.firstElementChild.nodeName !== "BR")
            line = line.firstElementChild;
        line.replaceChildren(line.ownerDocument.createElement("br"));
    }
}

/** The engine writes down the size that letters have in this window. On paper it is another. */
function forgetSizes() {
    for (const text of editedText.querySelectorAll("[style*='--letters']"))
        text.style.removeProperty("font-size");
}

/**
 * The engine takes minutes for a long line, and for thousands of paragraphs. So it inserts marks in their
 * places, and they go into the marks; undoing takes both. The first and the last paragraph join those at the caret.
 */
function insertHtml(html, isPasted = false) {
    markJoint();
    const chosen = getLooks();
    const page = new DOMParser().parseFromString(cleanHtml(html), "text/html");
    if (isPasted)
        linkReferences(page);
    const kept = [];
    const setAside = (first, isEnd, name) => {
        const nodes = [];
        for (let node = first; node && !isEnd(node); node = node.nextSibling)
            nodes.push(node);
        const letters = nodes.reduce((sum, node) => sum + node.textContent.length, 0);
        if (nodes.length < mostAtOnce && letters < mostLettersAtOnce)
            return;
        const mark = page.createElement(name);
        mark.id = `pasted${kept.length}`;
        mark.textContent = "-";
        first.before(mark);
        const content = page.createDocumentFragment();
        nodes.forEach(node => content.append(node));
        kept.push([mark.id, content]);
    };
    let text = page.body;
    while (text.childElementCount === 1 && text.firstElementChild.nodeName === "DIV")
        text = text.firstElementChild;
    if (isPasted && pasteCells(text))
        return;
    takeWordsOfCells(text);
    openLastLine(text);
    if ([...text.children].some(isBlock) && isBlockSelected())
        clearBlock();
    const paragraphs = [...text.children].filter(isBlock);
    setAside(paragraphs[0]?.nextSibling, node => node === paragraphs.at(-1), "div");
    let start = page.body;
    while (isBlock(start.firstChild) && start.firstChild.nodeName !== "TABLE") // its rows can't be parted from it
        start = start.firstChild;
    setAside(start.firstChild, isBlock, "a");
    document.execCommand("insertHTML", false, page.body.innerHTML);
    forgetSizes();
    tidyTabs();
    for (const [id, content] of kept) {
        const place = document.getElementById(id);
        const isAtCaret = place.contains(document.getSelection().focusNode);
        place.replaceChildren(content);
        place.removeAttribute("id");
        if (isAtCaret) {
            document.getSelection().selectAllChildren(place);
            document.getSelection().collapseToEnd();
        }
    }
    leavePastedLooks(chosen);
}

/** One of several lines has them for itself. */
function insertPassage(html) {
    const hasLines = /<(br|p)\b/.test(html);
    if (hasLines && !getSelectionRange() && !endsWithLine("backward"))
        document.execCommand("insertParagraph");
    insertHtml(hasLines ? `${html}<div></div>` : html, true);
}

let pastedEnd = {};

/** What he writes behind red words isn't red, also when he has looked elsewhere first. */
function leavePastedLooks(chosen) {
    const place = document.getSelection().focusNode;
    pastedEnd = { place, looks: getLooks(), chosen };
    restoreLooks(chosen);
}

function writeBehindPasted(event) {
    const { focusNode, focusOffset } = document.getSelection();
    const { place, looks, chosen } = pastedEnd;
    if (/^insert(Text|Paragraph|LineBreak)$/.test(event.inputType) && focusNode === place && focusOffset === place.length
        && looks.length > 0 && getLooks().join() === looks.join()) // else he has chosen others
        restoreLooks(chosen);
}

function getParagraph(node) {
    while (node !== editedText && !isBlock(node))
        node = node.parentNode;
    return node;
}

/** Below the last one, of the same looks. */
function addRow(table) {
    const last = [...table.rows].at(-1);
    const row = last.cloneNode(true);
    for (const cell of row.cells) {
        let line = cell;
        while (line.firstChild?.matches?.("p, div, font, span, b, i, u")) {
            line.replaceChildren(line.firstChild);
            line = line.firstChild;
        }
        line.replaceChildren(document.createElement("br"));
    }
    doStep(() => last.after(row));
    return row;
}

/** From a table's cell, Up and Down lead to the one above and below. The engine goes on to the next in the row. */
function stepInColumn(event) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const selection = document.getSelection();
    const { focusNode, focusOffset } = selection;
    const cell = step && focusNode && getCell(focusNode);
    const isOther = event.shiftKey || event.ctrlKey || event.altKey || !selection.isCollapsed;
    if (!cell || isOther || !editedText.isContentEditable)
        return;
    event.preventDefault();
    const { left, height } = getCaretBox();
    selection.modify("move", step > 0 ? "forward" : "backward", "line");
    const isInCell = cell.contains(selection.focusNode);
    if (isInCell && (selection.focusNode !== focusNode || selection.focusOffset !== focusOffset))
        return; // to its next line
    selection.collapse(focusNode, focusOffset);
    const table = cell.closest("table");
    const own = cell.getBoundingClientRect();
    const column = Math.max(own.left + 1, Math.min(left, own.right - 1));
    const { rowIndex } = cell.parentNode;
    const rows = step > 0 ? [...table.rows].slice(rowIndex + 1) : [...table.rows].slice(0, rowIndex).reverse();
    const there = rows.flatMap(row => [...row.cells]).find(other => { // one may reach over several rows or columns
        const box = other.getBoundingClientRect();
        return box.left <= column && (column < box.right || !other.nextElementSibling);
    });
    const getNext = node => step > 0 ? node.nextSibling : node.previousSibling;
    let beside = getNext(table);
    while (beside?.nodeType === Node.TEXT_NODE && !beside.data.trim())
        beside = getNext(beside);
    if (there) {
        there.scrollIntoView({ block: "nearest" });
        const box = there.getBoundingClientRect();
        const x = Math.max(box.left + 1, Math.min(left, box.right - 1));
        const place = document.caretRangeFromPoint(x, step > 0 ? box.top + height / 2 + 2 : box.bottom - height / 2 - 2);
        const isThere = place && there.contains(place.startContainer);
        isThere ? selection.collapse(place.startContainer, place.startOffset) : selection.collapse(there, 0);
    } else if (beside) {
        const words = document.createRange();
        words.selectNodeContents(beside);
        words.collapse(step > 0);
        selection.collapse(words.startContainer, words.startOffset);
    } else { // what follows may stand around the table
        const end = [...table.querySelectorAll("td, th")].at(step > 0 ? -1 : 0);
        selection.collapse(end, step > 0 ? end.childNodes.length : 0);
        selection.modify("move", step > 0 ? "forward" : "backward", "line");
        if (table.contains(selection.focusNode))
            selection.collapse(focusNode, focusOffset);
    }
    showCaret();
}

/** What is pasted, when it is one table; else null. */
function getTableAlone(text) {
    const table = text.childElementCount === 1 && text.querySelector(":scope > table");
    return table && !table.caption && text.textContent.trim() === table.textContent.trim() ? table : null;
}

/**
 * Cells alone go into empty cells from the given one on, or become rows before it. Answers what puts them there, which tells the
 * place behind them; null where there is no room.
 */
function findRoomForCells(text, cell) {
    const pasted = getTableAlone(text);
    if (!pasted || !cell)
        return null;
    const rows = [...pasted.rows].map(row => [...row.cells]);
    const table = cell.closest("table");
    const places = rows.map((cells, i) => cells.map((_, j) => table.rows[cell.parentNode.rowIndex + i]?.cells[cell.cellIndex + j]));
    const isFree = place => place && !place.textContent.trim() && !place.querySelector("img, table");
    const areFree = places.flat().every(isFree);
    const isRow = cells => cells.length > 1 && cells.length === cell.parentNode.cells.length; // one may be a frame
    if (!areFree && !rows.every(isRow))
        return null;
    return () => {
        const filled = rows.flatMap((cells, i) => {
            const row = areFree ? null : cell.parentNode.cloneNode(true);
            row && cell.parentNode.before(row);
            return cells.map((from, j) => {
                const to = row?.cells[j] ?? places[i][j];
                to.replaceChildren(...(from.hasChildNodes() ? from.childNodes : [document.createElement("br")]));
                return to;
            });
        });
        const end = [filled.at(-1), filled.at(-1).childNodes.length];
        return [...end, ...end];
    };
}

function pasteCells(text) {
    const { anchorNode, focusNode } = document.getSelection();
    const cell = getCell(focusNode);
    const fill = cell?.contains(anchorNode) ? findRoomForCells(text, cell) : null;
    fill && doStep(fill);
    return Boolean(fill);
}

/** One cell that is pasted at words means its own, and so do those of a column that has no room in a table. */
function takeWordsOfCells(text) {
    const table = getTableAlone(text);
    const cells = table ? [...table.querySelectorAll("td, th")] : [];
    const { startContainer, startOffset } = document.getSelection().getRangeAt(0);
    const isAtWords = cells.length === 1 && [-1, 1].some(step => getLineBeside(startContainer, startOffset, step).trim());
    if (!(isAtWords || getCell(startContainer)) || cells.length !== table?.rows.length)
        return;
    const lines = cells.map(cell => {
        const line = text.ownerDocument.createElement("div");
        line.append(...cell.childNodes);
        return line;
    });
    table.replaceWith(...(lines.length > 1 ? lines : lines[0].childNodes));
}

/** Of a row with one cell, which looks like a paragraph. Lines to write on are deleted one by one, as anywhere, and whoever
 * holds the key down deletes letters. */
function getEmptyRow() {
    const { isCollapsed, focusNode } = document.getSelection();
    const cell = isCollapsed && getCell(focusNode);
    const isEmpty = cell && /^\n?$/.test(cell.innerText) && !cell.querySelector("img, hr, table");
    return isEmpty && !lastKey?.repeat && cell.parentNode.cells.length === 1 && cell.parentNode;
}

/** The engine would take cells away, and what is written next would stand in another column. */
function emptyCells(range, cells) {
    const getRests = cell => {
        const marked = cutRange(range, cell);
        const [before, behind] = [marked.cloneRange(), marked.cloneRange()];
        before.collapse(true);
        before.setStart(cell, 0);
        behind.collapse();
        behind.setEnd(cell, cell.childNodes.length);
        return [before, behind].map(rest => rest.cloneContents());
    };
    const marked = cells.filter(cell => !cutRange(range, cell).collapsed);
    if (marked.length < 2)
        return false;
    const rests = marked.map(getRests); // a step moves the range
    let last = rests[0][0];
    while (last.lastChild)
        last = last.lastChild;
    const getCaret = () => {
        if (!last.isConnected)
            return [marked[0], 0];
        const [words] = last.nodeType === Node.TEXT_NODE ? findLetter(last, last.length, -1) : []; // in his line
        if (words) {
            words.data = words.data.replace(/ $/, "\u00a0"); // the engine would take the blank away
            return [words, words.length];
        }
        const line = document.createElement("br"); // he writes on in the line that he has emptied
        last.nodeType === Node.TEXT_NODE ? last.replaceWith(line) : last.after(line);
        return [line.parentNode, [...line.parentNode.childNodes].indexOf(line)];
    };
    doStep(() => {
        marked.forEach((cell, i) => cell.replaceChildren(...rests[i]));
        marked.filter(cell => !cell.textContent && !cell.querySelector("img, br"))
            .forEach(cell => cell.replaceChildren(document.createElement("br")));
        const caret = getCaret();
        return [...caret, ...caret];
    });
    return true;
}

/** Whole rows that are marked are emptied first, then they go. The engine would leave one, and empty ones for ever. */
function deleteRows() {
    const range = getSelectionRange();
    const empty = getEmptyRow();
    if (!empty && !/^T(R|ABLE|BODY|HEAD)$/.test(range?.commonAncestorContainer.nodeName))
        return false;
    const table = (empty || range.commonAncestorContainer).closest("table");
    const rows = empty ? [empty] : [...table.rows].filter(row => range.intersectsNode(row));
    const cells = rows.flatMap(row => [...row.cells]);
    const text = cells.map(cell => cell.textContent).join("");
    const isWhole = empty
        || (cells.every(cell => range.intersectsNode(cell)) && range.toString().trim() === text.trim());
    if (!isWhole)
        return emptyCells(range, cells);
    if (rows.length === table.rows.length)
        return false;
    doStep(() => {
        if (text.trim() || cells.some(cell => cell.querySelector("img"))) {
            cells.forEach(cell => cell.replaceChildren(document.createElement("br")));
            return [cells[0], 0, cells.at(-1), 0];
        }
        const below = table.rows[rows.at(-1).rowIndex + 1];
        const cell = below ? below.cells[0] : [...table.rows[rows[0].rowIndex - 1].cells].at(-1);
        const place = [cell, below ? 0 : cell.childNodes.length];
        rows.forEach(row => row.remove());
        return [...place, ...place];
    });
    return true;
}

/** In the last one, who goes on needs another row. */
function goToNextCell(cell, step) {
    const table = cell.closest("table");
    const cells = [...table.querySelectorAll("td, th")];
    const next = cells[cells.indexOf(cell) + step] ?? (step > 0 && addRow(table).cells[0]);
    if (!next)
        return false;
    document.getSelection().selectAllChildren(next);
    document.getSelection().collapseToEnd();
    showCaret();
    return true;
}

/** To the next column. A reference is finished by it, too. */
function insertTab() {
    const chosen = getLooks();
    document.execCommand("insertText", false, "\t");
    const selection = document.getSelection();
    const { focusNode, focusOffset } = selection;
    selection.modify("move", "backward", "character");
    linkTypedReference("\t");
    selection.collapse(focusNode, focusOffset);
    restoreLooks(chosen);
}

/** It would leave the text, and the letters behind it would go elsewhere. Who only reads goes from link to link. */
function indent(event) {
    if (event.key !== "Tab" || event.ctrlKey || event.altKey || !editedText.isContentEditable)
        return;
    event.preventDefault();
    const { focusNode: place, focusOffset } = document.getSelection();
    const around = (place?.closest ? place : place?.parentElement)?.closest("li, td, th"); // when empty the place itself
    const isInList = around?.matches("li");
    const isItemBegun = isInList && getLineBeside(place, focusOffset, -1).trim() !== "";
    if (around && !isInList && goToNextCell(around, event.shiftKey ? -1 : 1))
        return;
    if ((isInList && !isItemBegun) || event.shiftKey || getSelectionRange()) // what is marked stays
        changeParagraph(event.shiftKey ? "outdent" : "indent");
    else
        insertTab();
}

/** The engine would leave the caret where it is, and keys would change what the reader doesn't look at. */
function selectPicture(event) {
    if (event.target.nodeName !== "IMG" || !editedText.isContentEditable || event.shiftKey)
        return;
    const picture = document.createRange();
    picture.selectNode(event.target);
    document.getSelection().removeAllRanges();
    document.getSelection().addRange(picture);
}

/** What is typed next stands behind the picture that was clicked, not in its place. */
function keepPicture(event) {
    const selection = document.getSelection();
    const isLetter = /^insert(Text|Paragraph|LineBreak)$/.test(event.inputType);
    if (!isLetter || selection.isCollapsed || selection.toString())
        return;
    const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
    if (startContainer === endContainer && endOffset - startOffset === 1
        && startContainer.childNodes[startOffset]?.nodeName === "IMG")
        selection.collapseToEnd();
}

/** The caret goes to the letter that is nearest to a place in the window. */
function goToPlace(x, y) {
    const { left, right, top, bottom } = editedText.getBoundingClientRect();
    const within = (place, least, most) => Math.max(least + 1, Math.min(place, most - 1));
    const caret = document.caretRangeFromPoint(within(x, left, right), within(y, top, bottom));
    if (!caret || !editedText.contains(caret.startContainer))
        return;
    document.getSelection().collapse(caret.startContainer, caret.startOffset);
    if (y >= bottom) // there he writes on, wherever in the last line the pointer is
        document.getSelection().modify("move", "forward", "lineboundary");
}

/** The reader has clicked there before the page could hear it. */
function goToEarlyPlace(x, y) {
    if (!getSelectionRange()) // what he has chosen since
        goToPlace(x, y);
}

/** The caret goes there, and what he marks with the button down begins there. */
function markFrom(event) {
    const selection = document.getSelection();
    const isLonger = event.shiftKey && editedText.contains(selection.anchorNode);
    let start = isLonger && [selection.anchorNode, selection.anchorOffset];
    const mark = ({ clientX, clientY, buttons }) => {
        if (!buttons)
            return document.removeEventListener("mousemove", mark);
        goToPlace(clientX, clientY);
        start ||= [selection.anchorNode, selection.anchorOffset];
        selection.setBaseAndExtent(...start, selection.focusNode, selection.focusOffset);
    };
    editedText.focus();
    mark(event);
    document.addEventListener("mousemove", mark);
}

/** Below the text and beside it there is nothing that keys could go to. What is marked may begin and end there. */
function stayInText(event) {
    const isOnScrollBar = event.clientX >= document.documentElement.clientWidth;
    if (!editedText.isContentEditable || editedText.contains(event.target) || isOnScrollBar)
        return;
    event.preventDefault();
    markFrom(event);
}

/** What takes the place of a whole line doesn't draw the next one up. What is pasted is cared for where that is done. */
function keepNextLine(event) {
    if (/^insert(Text|Paragraph|LineBreak)$/.test(event.inputType)) {
        if (leaveLinesAtTable())
            document.execCommand("insertHTML", false, "<div><br></div>");
        else
            leaveNextLine();
    } else if (/^delete(?!By)/.test(event.inputType)) {
        if (deleteRows())
            return event.preventDefault();
        leaveClickedLine();
        leaveLinesAtTable();
    }
}

let dividedLists = [];

/** Who leaves a numbered list for a line in its midst goes on counting below. */
function countOn(event) {
    const place = event.inputType === "insertParagraph" && document.getSelection().focusNode;
    const line = place && (place.closest ? place : place.parentNode).closest("ol > li");
    const next = line?.nextElementSibling;
    const before = line?.previousElementSibling;
    if (!next || !before || line.textContent || line.querySelector("img") || line.parentNode.parentNode.closest("li"))
        return;
    const { start } = line.parentNode;
    const number = start + [...line.parentNode.children].indexOf(line);
    editedText.addEventListener("input", () => {
        dividedLists.push({ list: next.parentNode, before, number, start });
        countLists();
    }, { once: true });
}

/** The engine undoes the division only. */
function countLists() {
    for (const { list, before, number, start } of dividedLists)
        list.start = list.contains(before) ? start : number;
}

/** Backspace would take away the line of an empty text. */
function stayInFirstLine(event) {
    if (!/^delete/.test(event.inputType) || event.defaultPrevented)
        return;
    const line = editedText.firstChild;
    const isOnly = /^(P|DIV)$/.test(line?.nodeName) && !line.nextSibling && line.querySelectorAll("br").length < 2;
    if (isOnly && !line.textContent && !line.querySelector("img, hr, li, table"))
        event.preventDefault();
    else
        keepFirstLine();
}

const lettersToUndo = 40;
let typedLetters = 0; // since then; -1 when the reader has been elsewhere

/**
 * The engine would undo all that was written in one go, and the first letter of a line with the line before, and leave that
 * letter of what is undone now.
 */
function beginStep(event) {
    const selection = document.getSelection();
    if (event.inputType !== "insertText")
        return;
    if (!selection.isCollapsed) { // the engine begins one by itself
        const leastWritten = 30;
        const [marked, all] = [String(selection), editedText.innerText].map(text => text.replace(/\s/g, "").length);
        isReplaced ||= all >= leastWritten && marked === all;
        typedLetters = 0;
        return;
    }
    const { focusNode, focusOffset } = selection;
    const isWithinLine = focusNode.nodeType === Node.TEXT_NODE && typedLetters >= 0;
    if (isWithinLine && (++typedLetters < lettersToUndo || !/\s/.test(focusNode.data[focusOffset - 1] ?? "")))
        return;
    typedLetters = 0;
    const chosen = getLooks();
    selection.removeAllRanges();
    selection.collapse(focusNode, focusOffset);
    restoreLooks(chosen);
}

/** However often he clicks behind a line or below the text, he wants to write on there. The engine would mark the line. */
function stayBehindWords(event) {
    const place = event.detail > 1 && event.button === 0 ? document.caretRangeFromPoint(event.clientX, event.clientY) : null;
    const { startContainer: text, startOffset } = place ?? {};
    if (text?.nodeType !== Node.TEXT_NODE || !editedText.isContentEditable)
        return;
    const [before, behind] = [startOffset - 1, startOffset].map(start => {
        const letter = document.createRange();
        letter.setStart(text, Math.max(0, start));
        letter.setEnd(text, Math.min(text.length, start + 1));
        return letter.getBoundingClientRect();
    });
    const isBelow = event.clientY > Math.max(before.bottom, behind.bottom) + before.height;
    const isBehind = event.clientX > before.right && (event.clientX > behind.right || event.clientY < behind.top);
    if (!isBelow && !isBehind)
        return;
    event.preventDefault();
    markFrom(event);
}

/** Who follows a link while he writes goes on where he was, not in its words. */
function keepCaret(event) {
    if (event.ctrlKey && event.target.closest("a[href]"))
        event.preventDefault();
}

document.addEventListener("mousedown", stayInText);
editedText.addEventListener("mousedown", keepCaret);
editedText.addEventListener("mousedown", stayBehindWords);
for (const name of ["mousedown", "click"]) // between them the engine puts the caret somewhere
    editedText.addEventListener(name, selectPicture);
editedText.addEventListener("beforeinput", keepPicture);
editedText.addEventListener("beforeinput", releaseReference);
editedText.addEventListener("beforeinput", keepNextLine);
editedText.addEventListener("beforeinput", stayInFirstLine);
editedText.addEventListener("beforeinput", countOn);
editedText.addEventListener("beforeinput", writeBehindPasted);
editedText.addEventListener("beforeinput", beginStep);
editedText.addEventListener("input", event => isReplaced &&= event.inputType !== "historyUndo");
editedText.addEventListener("focus", () => typedLetters = -1);
editedText.addEventListener("blur", linkLastReference);
editedText.addEventListener("keydown", indent);
editedText.addEventListener("keydown", stepInColumn);
editedText.addEventListener("keydown", event => {
    if (staysAtLineStart(event))
        event.preventDefault();
});
editedText.addEventListener("keydown", event => {
    if (isLineClicked && /^(End|Home|Arrow)/.test(event.key)) {
        leaveNextLine();
        isLineClicked = false;
    }
});
editedText.addEventListener("keydown", event => {
    const key = event.ctrlKey && !event.altKey && event.key.toLowerCase();
    const name = key === "y" || (key === "z" && event.shiftKey) ? "redo" : key === "z" && "undo";
    if (showOtherText(name))
        event.preventDefault();
});
editedText.addEventListener("paste", pastePicture);
editedText.addEventListener("beforeinput", pasteClean);
document.addEventListener("keydown", takePlaceAlong, true); // before the program has told what the page is for
editedText.addEventListener("dragend", () => isDragged = false);
editedText.addEventListener("drop", moveDragged);
editedText.addEventListener("beforeinput", event => {
    if (event.inputType === "historyRedo" && !isChanged)
        event.preventDefault();
});
editedText.addEventListener("input", event => {
    isLineClicked = false; // what is chosen next may be chosen by keys
    pageWords = null;
    releaseFirstLine();
    if (/^history/.test(event.inputType))
        followSteps();
    if (isForgetting)
        return;
    if (!isChanged) // the first letter has come into sight, and stays there when the window gets its buttons
        readingPlace = "";
    isChanged = true;
    if (!/^history/.test(event.inputType))
        versions.splice(version + 1); // as the engine does with what was undone
    if (isTold)
        external.TouchEditorText();
    isTold = false;
    if (/^history/.test(event.inputType)) {
        takeSteppedSizes();
        goBehindReference();
        countLists();
        keepLastBlank();
        passBreak(event);
    }
    if (event.inputType === "insertFromPaste")
        goBehindPasted();
    if (!/^(delete|historyUndo)/.test(event.inputType))
        loosenBlanks();
    if (/^(delete|insertFromDrop|historyRedo)/.test(event.inputType)) // lines may have been joined
        forgetSizes();
    if (event.inputType === "insertFromDrop")
        document.getSelection().collapseToEnd(); // else the next letter would replace what was moved
    if (isColourChosen)
        AdjustDocumentColors();
    if (isSizeRestored && event.inputType === "insertText")
        dropNeedlessSize();
    isColourChosen = isSizeRestored = false;
    if (/^(history|insertFrom)/.test(event.inputType)) {
        showCaret();
        OnBodySelect(); // the engine tells of a new place only where the caret has another text
    }
    if (event.inputType !== "insertText") // it moves the caret, see below
        tellEditorState();
    // The browser lets nobody edit the text while it does.
    if (/^insert(Paragraph|LineBreak)$/.test(event.inputType))
        queueMicrotask(linkNextReference);
    if (event.inputType === "insertText")
        queueMicrotask(() => {
            linkTypedReference();
            linkNextReference();
        });
    else if (forgottenLooks.length > 0 && event.inputType.startsWith("insert"))
        queueMicrotask(() => restoreLooks(forgottenLooks.splice(0)));
});
editedText.addEventListener("keydown", event => {
    if (event.key !== "Enter" || event.isComposing)
        return;
    linkTypedReference("\n");
    if (event.ctrlKey) // no line follows, but the reader the link
        forgottenLooks = [];
});
document.addEventListener("selectionchange", tellEditorState);

/** Who has copied what is marked, and comes back from another tab, is done with it: his next key leaves it there. */
let isCopied = false;
document.addEventListener("copy", () => isCopied = true);
document.addEventListener("selectionchange", () => isCopied = false);
document.addEventListener("visibilitychange", () => {
    if (document.hidden && isCopied && editedText.isContentEditable && getSelectionRange())
        document.getSelection().collapseToEnd();
});

let signTime = -Infinity; // of the last letter or blank
let placeOfSlip = null; // of the caret

/** Ctrl hit in place of Shift, its neighbour, marks all the text at a capital A. The next letter would take its place. */
function passSlip(event) {
    if (/^(Control|Shift)$/.test(event.key))
        return;
    const longestStep = 600; // within a sentence, in milliseconds
    const isInFlow = event.timeStamp - signTime < longestStep;
    const isSign = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    const { focusNode, focusOffset, isCollapsed } = document.getSelection();
    if (isSign && isInFlow && placeOfSlip && !isCollapsed)
        document.getSelection().collapse(...placeOfSlip);
    placeOfSlip = null;
    const isAtWord = !/\S/.test(focusNode?.data?.[focusOffset - 1] ?? ""); // that begins here
    if (isInFlow && isAtWord && event.ctrlKey && /^a$/i.test(event.key))
        placeOfSlip = [focusNode, focusOffset];
    if (isSign || placeOfSlip)
        signTime = event.timeStamp;
}

editedText.addEventListener("keydown", passSlip);

/** What Ctrl and a click do, for the link in which the caret stands. */
function followLinkAtCaret(event) {
    const link = document.getSelection().focusNode?.parentElement?.closest("a[href]");
    if (event.key !== "Enter" || !event.ctrlKey || !link)
        return;
    event.preventDefault();
    link.dispatchEvent(new MouseEvent("click", { ctrlKey: true, bubbles: true, cancelable: true }));
}

// With Ctrl a click on a link follows it.
editedText.addEventListener("keydown", followLinkAtCaret);
for (const name of ["mousemove", "keydown", "keyup"])
    document.addEventListener(name, event => editedText.classList.toggle("following", event.ctrlKey));

// ---- Screen readers aren't told where the caret is.

let lastKey = null;
document.addEventListener("keydown", event => {
    if (event.key === "F24")
        return;
    lastKey = event;
    if (event.ctrlKey && !event.altKey && !event.shiftKey && editedText.isContentEditable)
        hearLook({ b: "bold", i: "italic", u: "underline" }[event.key.toLowerCase()]);
}, true);

const heardLooks = {
    bold: "bold", italic: "italic", underline: "underline", strikeThrough: "strikethrough", justifyLeft: "left",
    justifyCenter: "centered", justifyRight: "right", insertUnorderedList: "bullets", insertOrderedList: "numbering",
};
let changedLook = "";

/** Commands that switch it, and their keys, don't change what stands there. */
function hearLook(name) {
    if (!heardLooks[name])
        return;
    changedLook = name;
    typedLetters = -1; // what is written with it is undone by itself
    OnBodySelect();
}

/** Whether it is on now; once. */
function takeChangedLook() {
    const look = changedLook;
    changedLook = "";
    return look && `${heardLooks[look]} ${document.queryCommandState(look) ? "on" : "off"}`;
}

// Readers who come back to a text hear the line in which they go on writing, as far as the program knows it.
editedText.addEventListener("focus", () => {
    lastKey = { key: "End", isArrival: true };
    OnBodySelect();
});

/** Between two elements it has no box of its own. */
function getCaretBox() {
    const caret = document.getSelection().getRangeAt(0).cloneRange();
    const next = caret.startContainer.childNodes[caret.startOffset];
    let beside = next ?? caret.startContainer;
    while (beside.firstChild)
        beside = next ? beside.firstChild : beside.lastChild;
    const text = document.createRange();
    text.selectNode(beside);
    // Behind a line that only the window breaks, the engine tells of the next one.
    if (lastKey?.key === "End" && !lastKey.isArrival && caret.startContainer.data && caret.startOffset > 0)
        caret.setStart(caret.startContainer, caret.startOffset - 1);
    return caret.getClientRects()[0] ?? [...text.getClientRects()].at(next ? 0 : -1)
        ?? (beside.parentElement ?? beside).getBoundingClientRect();
}

function getCaretLine() {
    showCaret(); // out of sight, the engine finds no letters
    const { top, bottom } = getCaretBox();
    const { left, right } = editedText.getBoundingClientRect();
    const [start, end] = [left + 1, right - 1].map(x => document.caretRangeFromPoint(x, (top + bottom) / 2));
    if (!start || !end)
        return "";
    start.setEnd(end.startContainer, end.startOffset);
    return start.toString().trim() || "blank";
}

let toldLine = "";

/** For the program, before the keys go elsewhere. */
function getLineToComeBackTo() {
    const line = isReaderIn(editedText) ? getCaretLine().replace(/\s/g, " ") : "";
    toldLine = line === "blank" ? "\n" : line;
    return toldLine;
}

/** What readers say by themselves when the keys come to the text; it may be another one by then. */
function getLineOfArrival() {
    if (toldLine === "\n") // of an empty one they say nothing
        return "";
    const text = editedText.innerText;
    return toldLine && text.replace(/\s/g, " ").includes(toldLine) ? toldLine : text.trim().split("\n")[0];
}

let erased = "";

/** Before anything else in the page changes the text. */
function noteErased(event) {
    if (!/^delete/.test(event.inputType))
        return;
    pastedEnd = {};
    OnBodySelect(); // as above
    const text = document.createRange();
    for (const { startContainer, startOffset, endContainer, endOffset } of event.getTargetRanges()) {
        text.setStart(startContainer, startOffset);
        text.setEnd(endContainer, endOffset);
    }
    erased = document.getSelection().toString() || text.toString();
}

editedText.addEventListener("beforeinput", noteErased, true);

/** To the end of the line. Links and bold words are parts of their own. */
function getTextBehindCaret() {
    const { focusNode, focusOffset } = document.getSelection();
    const paragraph = getParagraph(focusNode);
    const text = document.createRange();
    text.selectNodeContents(paragraph);
    text.setStart(focusNode, focusOffset);
    const isEnd = element => (isBlock(element) || /^(BR|TD)$/.test(element.nodeName)) && text.comparePoint(element, 0) === 0;
    const end = [...paragraph.querySelectorAll("*")].find(isEnd);
    if (end)
        text.setEndBefore(end);
    return text.toString();
}

/** Ctrl+Right goes to its end, and what is typed then stands behind it. */
function getPassedWord() {
    const { focusNode, focusOffset } = document.getSelection();
    const text = document.createRange();
    text.selectNodeContents(getParagraph(focusNode));
    text.setEnd(focusNode, focusOffset);
    return text.toString().match(/\S+\s*$/)?.[0].trim() ?? "";
}

/** Readers pass over signs that stand alone. */
const signNames = {
    " ": "space", "\u00a0": "space", ".": "dot", ",": "comma", ":": "colon", ";": "semicolon", "?": "question mark",
    "!": "exclamation mark", "-": "hyphen", "–": "dash", "—": "long dash", "…": "ellipsis", "'": "apostrophe", "’": "apostrophe",
    "‘": "left single quote", '"': "quote", "“": "left quote", "”": "right quote", "(": "left paren", ")": "right paren",
    "[": "left bracket", "]": "right bracket", "/": "slash", "*": "star", "•": "bullet",
};

/** The line that the arrows have led to or that was pasted, the letter or word; what Backspace or Delete took away. */
function getTextAtCaret() {
    const getName = letters => signNames[letters] ?? letters;
    if (/^(Backspace|Delete)$/.test(lastKey?.key))
        return getName(erased);
    if (lastKey?.isArrival && getLineOfArrival().includes(getCaretLine()))
        return "";
    const isOtherText = lastKey?.ctrlKey && /^[vxyz]$/i.test(lastKey.key); // pasted, cut, undone
    if (!isReaderIn(editedText) || !(isOtherText || /^(Arrow|Home|End|Page)/.test(lastKey?.key)))
        return "";
    if (!/Left|Right/.test(lastKey.key))
        return getCaretLine();
    if (lastKey.ctrlKey && lastKey.key === "ArrowRight")
        return getPassedWord();
    return getName(getTextBehindCaret().match(lastKey.ctrlKey ? /^\s*\S+/ : /^./su)?.[0] ?? "");
}
