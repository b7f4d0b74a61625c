"use strict";

// Put into a page whose text the reader may change. What the program wants comes in the stream of his keys, as a key that
// no keyboard has: the page tells what has changed in the text, and does the next things that the program has for it. With
// Shift this key only asks whether the page hears it.
//
// The scripts in lmedit/ belong to it, each with a subject of its own; they are one program to the page.

const editedText = getTextElement();
let toldText = ""; // what the program knows
let isTold = true;
let lastStep = ""; // "undo" or "redo", when that was the last change
let changesToTell = 0;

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
    const change = [...getChange(toldText, now), lastStep, changesToTell];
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

function changeParagraph(name) {
    leaveNextLine();
    const chosen = getLooks();
    if (!changeLists(name))
        document.execCommand(name);
    restoreLooks(chosen);
}

/** The engine leaves a link in which there is only the caret. */
function unlink() {
    typedLetters = -1; // what he writes next is undone by itself
    const selection = document.getSelection();
    const { focusNode, focusOffset, isCollapsed } = selection;
    const link = isCollapsed && focusNode?.parentElement?.closest("a[href]");
    if (link)
        selection.selectAllChildren(link);
    for (const chosen of editedText.querySelectorAll("a[href]"))
        if (selection.containsNode(chosen, true))
            plainReferences.add(chosen.textContent); // they stay plain text, also when he moves them
    document.execCommand("unlink");
    if (link)
        selection.collapse(focusNode, focusOffset);
    for (const range of [changedWords, lastTyped])
        range.selectNodeContents(document);
}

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

function showEditorText(html, pictures, formers = [], takenBack = [], isByOthers = false) {
    const returnToPlace = holdReadersPlace(isByOthers);
    forgetChanges();
    typedLetters = -1;
    isBelowText = false;
    releasedReference = "";
    changedWords.selectNodeContents(document);
    dividedLists = [];
    versions = [...formers, html, ...takenBack];
    version = formers.length;
    versionPictures = pictures;
    isTold = true;
    toldText = html;
    pageWords = null;
    // In a colleague's note, a <meta> may lead the page away, and nobody could write any more.
    editedText.innerHTML = html.replace(/<meta\b/gi, "<wbr")
        .replace(/src="<(\d+)>"/g, (all, number) => `src="${pictures[number]}"`);
    for (const mark of editedText.querySelectorAll("a:not([href], [name], [id])")) // around what was pasted
        mark.replaceWith(...mark.childNodes);
    forgetSizes(); // that lists have left there in earlier versions
    sizeNumbers(); // a note's letters may have another size by now
    findDividedLists();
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

/** The page is there; without a text it brings its own. */
function startEditing(editable, html, pictures, ...formers) {
    setEditable(editable);
    toldText = "";
    if (html !== null)
        showEditorText(html, pictures, ...formers);
}

// ---- What changes in the text

/** The program asks for it soon. */
function noteChange(step) {
    lastStep = step;
    if (!isChanged) // the first letter has come into sight, and stays there when the window gets its buttons
        readingPlace = "";
    isChanged = true;
    if (!step)
        versions.splice(version + 1); // as the engine does with what was undone
    if (isTold) {
        changesToTell = 0;
        external.TouchEditorText();
    }
    ++changesToTell;
    isTold = false;
}

/** The engine leaves things that nobody would want, or that are in his way when he writes on. */
function mendChange(event) {
    const { inputType } = event;
    if (/^history/.test(inputType)) {
        takeSteppedSizes();
        goBehindReference(inputType);
        keepLastBlank();
        passBreak(event);
    }
    if (inputType === "insertFromPaste")
        goBehindPasted();
    if (inputType === "insertParagraph" && getLineBehindCaret().toString().trim())
        forgetLooks(); // of the line above, which may be a heading
    if (!/^(delete|historyUndo)/.test(inputType))
        loosenBlanks();
    if (/^(delete|insertFromDrop|historyRedo)/.test(inputType)) // lines may have been joined
        forgetSizes();
    if (inputType === "insertFromDrop")
        document.getSelection().collapseToEnd(); // else the next letter would replace what was moved
    if (isColourChosen)
        AdjustDocumentColors();
    if (restoredPixels && inputType === "insertText")
        restoreSize();
    isColourChosen = false;
    restoredPixels = 0;
}

/** The browser lets nobody edit the text while it does. */
function changeMoreLater({ inputType }) {
    if (/^insert(Paragraph|LineBreak)$/.test(inputType))
        queueMicrotask(() => {
            clearLineBesideNumber();
            linkNextReference();
        });
    if (/^delete/.test(inputType))
        queueMicrotask(joinDividedLists);
    if (inputType === "insertText")
        queueMicrotask(() => {
            linkTypedReference();
            linkNextReference();
        });
    else if (forgottenLooks.length > 0 && inputType.startsWith("insert"))
        queueMicrotask(() => restoreLooks(forgottenLooks.splice(0)));
}

function followChange(event) {
    const isHistory = /^history/.test(event.inputType);
    isBelowText = false;
    isLineClicked &&= getSelectionRange() !== null; // else he may choose by keys what he chooses next
    pageWords = null;
    releaseFirstLine();
    followReplacement(event);
    if (isHistory)
        followSteps();
    if (isForgetting)
        return;
    noteChange({ historyUndo: "undo", historyRedo: "redo" }[event.inputType] ?? "");
    mendChange(event);
    if (event.inputType !== "insertText") {
        sizeNumbers();
        countLists();
        findDividedLists();
    }
    if (isHistory || event.inputType.startsWith("insertFrom")) {
        showCaret();
        OnBodySelect(); // the engine tells of a new place only where the caret has another text
    }
    if (event.inputType !== "insertText") // it moves the caret, which tells that, too
        tellEditorState();
    changeMoreLater(event);
}

// Before the engine changes the text, each of them may do so in its place; those behind it have nothing to do then.
for (const step of [noteErased, writeBelowBox, keepPicture, releaseReference, keepNextLine, stayInFirstLine, keepNextBlank,
    countOn, goBelowHeading, writeBesideNumber, leaveNumber, writeInBox, partBehindTab, writeBehindPasted, beginStep, writeInLink,
    goOnBehindAccent, pasteClean, stayInThisText])
    editedText.addEventListener("beforeinput", event => event.defaultPrevented || step(event));
editedText.addEventListener("input", followChange);

// ---- Keys

/** What Ctrl and a click do, for the link in which the caret stands. */
function followLinkAtCaret(event) {
    const link = document.getSelection().focusNode?.parentElement?.closest("a[href]");
    if (event.key !== "Enter" || !event.ctrlKey || !link)
        return;
    event.preventDefault();
    link.dispatchEvent(new MouseEvent("click", { ctrlKey: true, bubbles: true, cancelable: true }));
}

document.addEventListener("keydown", takePlaceAlong, true); // before the program has told what the page is for
document.addEventListener("keydown", hearKey, true);
editedText.addEventListener("keydown", event => isBelowText &&= !/^(End|Home|Arrow|Page|Tab|Backspace|Delete)/.test(event.key));
for (const name of ["keydown", "mousedown"])
    document.addEventListener(name, leaveReplacedLink, true);
editedText.addEventListener("keydown", indent);
editedText.addEventListener("keydown", stepInColumn);
editedText.addEventListener("keydown", stepToParagraph);
editedText.addEventListener("keydown", keepTableAhead);
editedText.addEventListener("keydown", event => {
    if (staysAtLineStart(event))
        event.preventDefault();
});
editedText.addEventListener("keydown", event => {
    const key = event.ctrlKey && !event.altKey && event.key.toLowerCase();
    const name = key === "y" || (key === "z" && event.shiftKey) ? "redo" : key === "z" && "undo";
    if (showOtherText(name))
        event.preventDefault();
});
editedText.addEventListener("keydown", event => {
    if (event.key !== "Enter" || event.isComposing)
        return;
    linkTypedReference("\n");
    if (event.ctrlKey) // no line follows, but the reader the link
        forgottenLooks = [];
});
editedText.addEventListener("keydown", passSlip);
editedText.addEventListener("keydown", followLinkAtCaret);
for (const name of ["mousemove", "keydown", "keyup"]) // with Ctrl a click on a link follows it
    document.addEventListener(name, event => editedText.classList.toggle("following", event.ctrlKey));

// ---- The mouse, and other places

document.addEventListener("mousedown", noticeClickBelow, true);
for (const name of ["mousedown", "click"]) // between them the engine puts the caret somewhere
    editedText.addEventListener(name, selectPicture);
editedText.addEventListener("mousedown", keepCaret);
document.addEventListener("mousedown", stayInText);
document.addEventListener("mousedown", stayBehindWords); // a text that is only shown ends with its last line
editedText.addEventListener("dblclick", stayBetweenWords);

editedText.addEventListener("focus", () => typedLetters = -1);
editedText.addEventListener("focus", hearArrival);
editedText.addEventListener("blur", () => {
    linkChangedReference(true);
    linkLastReference();
});
document.addEventListener("selectionchange", () => linkChangedReference());
document.addEventListener("selectionchange", linkLeftReference);
document.addEventListener("selectionchange", tellEditorState);

// ---- What is copied, pasted and dragged

for (const name of ["copy", "cut", "dragstart"])
    editedText.addEventListener(name, handOverOwnText);
editedText.addEventListener("paste", pastePicture);
editedText.addEventListener("dragend", () => isDragged = false);
editedText.addEventListener("drop", moveDragged);

/** Who has copied what is marked, and comes back from another tab, is done with it: his next key leaves it there. */
let isCopied = false;
document.addEventListener("copy", () => isCopied = true);
document.addEventListener("selectionchange", () => isCopied = false);
document.addEventListener("visibilitychange", () => {
    if (document.hidden && isCopied && editedText.isContentEditable && getSelectionRange())
        document.getSelection().collapseToEnd();
});
