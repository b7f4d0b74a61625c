"use strict";

// Put into a page whose text the reader may change. What the program wants comes in the stream of his keys, as a key that
// no keyboard has: the page tells what has changed in the text, and does the next things that the program has for it. With
// Shift this key only asks whether the page hears it.
//
// The scripts in lmedit/ belong to it, each with a subject of its own; they are one program to the page.

const editedText = getTextElement();
let toldText = ""; // what the program knows
let isChanged = false; // what can be done again before that belongs to another text
let isReplaced = false; // all that stood here, by letters: who hits Ctrl for Shift at a capital A may not have seen it
let isGivenBack = false; // the same, undone: all of it stands marked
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

/** Those of a link are not what he has chosen for his next letters. */
function getChosenLooks() {
    return document.getSelection().focusNode?.parentElement?.closest("a[href]") ? [] : getLooks();
}

let forgottenLooks = []; // by what the engine does next
let isSizeRestored = false; // for what is written next

/** A box keeps its ground, and the colour of its letters. The engine would take them from all of it to give them to others. */
function isLookOfBox(look, value) {
    let around = document.getSelection().focusNode;
    while (around !== editedText && !around.style?.backgroundColor)
        around = around.parentNode;
    const isBox = around !== editedText && (isBlock(around) || /^T[DH]$/.test(around.nodeName));
    return isBox && (look === "backColor" ? value === "rgba(0, 0, 0, 0)" : look === "foreColor" && around.style.color !== "");
}

function restoreLooks(chosen, isPasted = false) {
    chosen.forEach((value, i) => {
        if (document.queryCommandValue(looks[i]) === value || (isPasted && isLookOfBox(looks[i], value)))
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

function getParagraph(node) {
    while (node !== editedText && !isBlock(node) && !/^D[DT]$/.test(node.nodeName))
        node = node.parentNode;
    return node;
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

/**
 * Where a line begins with a blank, and what follows is bold or a link, the engine takes that blank away, or puts another
 * one beside it.
 */
function keepFirstBlank({ startContainer, startOffset, endContainer, endOffset }, isNewLine) {
    if (!endContainer.data || (!isNewLine && findLetter(startContainer, startOffset, -1).length > 0))
        return;
    const [text, place] = findLetter(endContainer, endOffset - 1, 1);
    if (text?.data[place] === " " && (text !== endContainer || place === text.length - 1))
        replaceLetter(text, place, "\u00a0");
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
    keepFirstBlank(document.getSelection().getRangeAt(0));
    document.execCommand("forwardDelete"); // "delete" takes a blank along
}

/** While the engine cuts, it runs no command that takes the text away. */
function cut() {
    document.execCommand("copy");
    deleteChosen();
    heardText = "cut";
}

let isColourChosen = false; // for what is written next

function runEditorCommand(name, value) {
    pastedEnd = {}; // now he has chosen himself
    if (/^insert/.test(name))
        goBelowBox();
    isBelowText = false;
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
    document.getSelection().collapse(...findEnd());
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
    isBelowText = false;
    releasedReference = "";
    changedWords.selectNodeContents(document);
    dividedLists = [];
    const known = formers.lastIndexOf(html); // he has taken back what came behind it, and may want that again
    versions = [...formers, html, ...(known < 0 ? [] : formers.slice(known + 1))];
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
function goToDifference(textBefore) {
    // The last blank of a line is another one, until words follow.
    const [before, now] = [textBefore, editedText.innerHTML].map(html => html.replaceAll("&nbsp;", " "));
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

/** The reader has clicked there before the page could hear it. A link that he has followed is no place to write. */
function goToEarlyPlace(x, y) {
    const isOnLink = !editedText.isContentEditable && document.elementFromPoint(x, y)?.closest("a[href]");
    if (!isOnLink && !getSelectionRange()) // what he has chosen since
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
        else if (!typeOverCells())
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

function countLetters(text) {
    return text.replace(/\s/g, "").length;
}

function isAllMarked() {
    return countLetters(String(document.getSelection())) === countLetters(editedText.innerText);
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
        isReplaced ||= countLetters(editedText.innerText) >= leastWritten && isAllMarked();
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
    const isElsewhere = event.clientX >= document.documentElement.clientWidth // the bar that scrolls it
        || (editedText.isContentEditable && !editedText.contains(event.target)); // see stayInText()
    const place = event.detail > 1 && event.button === 0 && !isElsewhere ? document.caretRangeFromPoint(event.clientX, event.clientY) : null;
    const { startContainer: text, startOffset } = place ?? {};
    if (text?.nodeType !== Node.TEXT_NODE)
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
    if (editedText.isContentEditable) // else his first letter begins where the first click was
        markFrom(event);
}

/** The engine has marked the blank between two words, and the next one would join them. */
function stayBetweenWords() {
    const selection = document.getSelection();
    if (/^\s+$/.test(selection.toString()))
        selection.collapseToEnd();
}

/** Who follows a link while he writes goes on where he was, not in its words. */
function keepCaret(event) {
    if (event.ctrlKey && event.target.closest("a[href]"))
        event.preventDefault();
}

document.addEventListener("mousedown", stayInText);
editedText.addEventListener("mousedown", keepCaret);
document.addEventListener("mousedown", stayBehindWords); // a text that is only shown ends with its last line
editedText.addEventListener("dblclick", stayBetweenWords);
for (const name of ["mousedown", "click"]) // between them the engine puts the caret somewhere
    editedText.addEventListener(name, selectPicture);
document.addEventListener("mousedown", noticeClickBelow, true);
editedText.addEventListener("keydown", event => isBelowText &&= !/^(End|Home|Arrow|Page|Tab|Backspace|Delete)/.test(event.key));
editedText.addEventListener("beforeinput", writeBelowBox);
editedText.addEventListener("input", () => { isBelowText = false; }); // he is where that has led
editedText.addEventListener("beforeinput", keepPicture);
editedText.addEventListener("beforeinput", releaseReference);
editedText.addEventListener("beforeinput", keepNextLine);
editedText.addEventListener("beforeinput", stayInFirstLine);
editedText.addEventListener("beforeinput", event => {
    const [range] = event.getTargetRanges();
    const isNewLine = /^insert(Paragraph|LineBreak)$/.test(event.inputType);
    if (range && (isNewLine || /^delete/.test(event.inputType)))
        keepFirstBlank(range, isNewLine);
});
editedText.addEventListener("beforeinput", countOn);
editedText.addEventListener("beforeinput", writeInBox);
editedText.addEventListener("beforeinput", partBehindTab);
editedText.addEventListener("beforeinput", writeBehindPasted);
editedText.addEventListener("beforeinput", beginStep);
editedText.addEventListener("input", event => {
    const isUndone = event.inputType === "historyUndo";
    isGivenBack ||= isReplaced && isUndone;
    isReplaced &&= !isUndone;
});
editedText.addEventListener("focus", () => typedLetters = -1);
document.addEventListener("selectionchange", () => linkChangedReference());
editedText.addEventListener("blur", () => {
    linkChangedReference(true);
    linkLastReference();
});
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
let pace = 0; // from one to the next, in milliseconds
let isSignLast = false; // no other key was hit since
let slip = null; // Ctrl and a letter that may be meant as a capital

/**
 * Ctrl hit in place of Shift, its neighbour, marks all the text at a capital A, and takes back what was written last at a Z.
 * With the next letter that would be gone for good. At an "I" the rest of the text would be slanting.
 */
function passSlip(event) {
    if (/^(Control|Shift)$/.test(event.key))
        return;
    const longestRest = 2000; // before the next sentence, in milliseconds
    const longestStep = Math.max(600, 2 * pace); // within it
    const time = event.timeStamp - signTime;
    const isInFlow = time < longestStep;
    const isSign = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    const { focusNode, focusOffset, isCollapsed } = document.getSelection();
    if (isSign && isInFlow && slip?.capital === "A" && !isCollapsed) {
        document.getSelection().collapse(...slip.place);
        document.execCommand("insertText", false, "A");
    }
    // Who takes back a link, or a look, writes on at once. Who takes back words looks first, however quick he is.
    const quickStep = Math.max(350, 1.5 * pace);
    if (time < quickStep && slip?.capital === "Z" && /^\p{Ll}$/u.test(event.key) && isSign
        && editedText.textContent.length < slip.length) {
        document.execCommand("redo");
        document.execCommand("insertText", false, "Z");
    }
    // Who wants another look begins with no blank. But a small letter may be meant, also behind a full stop: "Gk. agape".
    if (time < quickStep && slip?.capital === "I" && event.key === " " && isSign && document.queryCommandState("italic")) {
        document.execCommand("italic");
        document.execCommand("insertText", false, "I");
    }
    if (isGivenBack && isSign && !isCollapsed && isAllMarked()) // he writes on, and not over it
        document.getSelection().collapseToEnd();
    isGivenBack = false;
    slip = null;
    const isAtWord = !/\S/.test(focusNode?.data?.[focusOffset - 1] ?? ""); // that begins here
    const capital = event.ctrlKey && isAtWord && event.key.toUpperCase();
    if ((/^[AI]$/.test(capital) && isInFlow) || (capital === "Z" && isSignLast && isCollapsed && time < longestRest))
        slip = { capital, place: [focusNode, focusOffset], length: editedText.textContent.length };
    const longestBeat = 1000; // who stops to think, mostly between two words, isn't slow
    if (isSign && isSignLast && !isAtWord && time < longestBeat)
        pace += (time - pace) / 4;
    isSignLast = isSign;
    if (isSign || slip)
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

for (const name of ["copy", "cut", "dragstart"])
    editedText.addEventListener(name, handOverOwnText);
document.addEventListener("keydown", hearKey, true);
editedText.addEventListener("focus", hearArrival);
editedText.addEventListener("beforeinput", noteErased, true);
