// Undo and redo. The engine knows only what it has done itself since the text came. All else is here: what the reader wrote at
// earlier visits, steps of our own, and what it takes for several steps.

let isChanged = false; // since the text came; what the engine could do again before that belongs to another one
let isForgetting = false; // what the engine undoes now, the reader never sees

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

/** Then nothing may change by itself: what he has taken back would be lost. */
function canRedo() {
    return engineCan("redo") || getOtherText("redo") !== undefined;
}

function stayInThisText(event) {
    if (event.inputType === "historyUndo" && !isTold && !lastStep)
        tellChange(); // else only the engine could do it again, and it forgets that when another one writes here
    if (event.inputType === "historyRedo" && !isChanged)
        event.preventDefault();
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
    all[version] = before;
    // What the engine has undone it could do again only in this text.
    const undone = [];
    isForgetting = true;
    while (name === "undo" && engineCan("redo")) { // else it is what was undone in another text
        document.execCommand("redo");
        undone.push(editedText.innerHTML);
    }
    isForgetting = false;
    if (undone.length)
        all.splice(version + 1, Infinity, ...undone);
    const place = version + steps[name];
    const known = toldText;
    showEditorText(next, versionPictures);
    goToDifference(before);
    [versions, version, toldText, isTold, lastStep] = [all, place, known, false, name];
    external.TouchEditorText();
    showCaret();
    tellEditorState();
    return true;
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
    forgetLooks();
    restoreLooks(chosen);
}

/** A letter made with two keys, such as "é". The engine would end a step behind it. */
function goOnBehindAccent(event) {
    if (event.inputType !== "insertText" || event.data === lastKey?.key)
        return;
    event.preventDefault();
    document.execCommand("insertText", false, event.data);
    showCaret();
}

// ---- Steps of our own. The engine undoes only what it has done itself, such as putting in a picture.

const stepSigns = document.createElement("span"); // those pictures, as long as their steps are done
stepSigns.contentEditable = true;
stepSigns.style = "position: fixed; top: 0; visibility: hidden";
document.documentElement.append(stepSigns);
let ownSteps = [];

/** What stands in each element. */
function getTree() {
    return new Map([editedText, ...editedText.querySelectorAll("*")].map(element => [element, [...element.childNodes]]));
}

function areSame(nodes, others) {
    return nodes?.length === others?.length && nodes.every((node, i) => node === others[i]);
}

function putTree(tree) {
    const { scrollX, scrollY } = window;
    for (const [element, nodes] of tree)
        if (!areSame(nodes, element.childNodes))
            element.replaceChildren(...nodes);
    window.scrollTo(scrollX, scrollY); // one element may hold the whole text, and the page was short for a moment
}

/** A place between elements as one beside what stands there, wherever that goes. */
function holdPlace(node, offset) {
    const next = node.childNodes[offset];
    const leaf = next ? getLeaves(next)[0] : getLeaves(node).at(-1);
    if (leaf === node)
        return () => [node, offset];
    return () => [leaf.parentNode, [...leaf.parentNode.childNodes].indexOf(leaf) + (next ? 0 : 1)];
}

function selectPlaces(places) {
    joint.setStart(editedText, 0); // it may have gone with its paragraph
    document.getSelection().setBaseAndExtent(...places);
}

/** The change moves elements and words and puts in new ones, no more than that. It may answer what is marked then. */
function doStep(change) {
    const selection = document.getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    const before = { tree: getTree(), places: [anchorNode, anchorOffset, focusNode, focusOffset] };
    const start = selection.getRangeAt(0).startContainer;
    const getLength = ({ length = 0 }) => length; // of a text
    const rests = [getLength(anchorNode) - anchorOffset, getLength(focusNode) - focusOffset];
    const line = getParagraph(start);
    const cell = getCell(start);
    selection.collapse(getLeaves(line.contains(cell) ? cell : line)[0], 0); // where the engine parts no words
    if (!document.execCommand("insertHTML", false, "<img class=step>")) // the text is only read
        return;
    const between = { tree: getTree() };
    const sign = editedText.querySelector("img.step");
    stepSigns.append(sign);
    putTree(before.tree);
    // The engine takes away the blanks with which the line begins.
    const places = [anchorNode, focusNode].map((node, i) => holdPlace(node, Math.max(0, getLength(node) - rests[i])));
    const newPlaces = change() ?? places.flatMap(getPlaceNow => getPlaceNow());
    const after = { tree: getTree(), places: newPlaces };
    selectPlaces(after.places);
    const all = [before, between, after].map(({ tree }) => tree);
    const isTouched = ([element, nodes]) => all.some(tree => !areSame(nodes, tree.get(element)));
    for (const state of [before, after])
        state.tree = [...state.tree].filter(isTouched);
    ownSteps.push({ sign, before, after, isDone: true });
}

/** The engine has taken the sign of a step away, or put it in again. */
function followSteps() {
    for (const step of ownSteps) {
        const isDone = step.sign.isConnected;
        if (isDone === step.isDone)
            continue;
        step.isDone = isDone;
        if (isDone)
            stepSigns.append(step.sign);
        const { tree, places } = isDone ? step.after : step.before;
        putTree(tree);
        selectPlaces(places);
    }
}

// ---- Steps of the engine that are one to the reader

let passedTexts = []; // as nobody has seen them, between steps that are one to him; the last ones
const passedBreaks = new WeakSet(); // of empty lines that the reader has never seen, nor does when he undoes

/** The last blank of a line is another one, until words follow. */
function getTextWithBlanks() {
    return editedText.innerHTML.replaceAll("&nbsp;", " ");
}

/** To him, what is done next is one step with what was done last. */
function joinNextStep() {
    const mostSteps = 20;
    passedTexts = [...passedTexts.slice(1 - mostSteps), getTextWithBlanks()];
}

function getBreakAtCaret() {
    const { focusNode, focusOffset } = document.getSelection();
    return focusNode?.childNodes[focusOffset];
}

/** What was done in several steps is undone at once, and done again. */
function passBreak(event) {
    if (passedBreaks.has(getBreakAtCaret()) || passedTexts.includes(getTextWithBlanks()))
        queueMicrotask(() => document.execCommand(event.inputType === "historyUndo" ? "undo" : "redo"));
}
