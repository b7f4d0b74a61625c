// What screen readers say while somebody writes. They aren't told where the caret is.

let lastKey = null;

function hearKey(event) {
    if (event.key === "F24")
        return;
    lastKey = event;
    const look = { b: "bold", i: "italic", u: "underline" }[event.key.toLowerCase()];
    if (!look || !event.ctrlKey || event.altKey || event.shiftKey || !editedText.isContentEditable)
        return;
    hearLook(look);
    setTimeout(tellEditorState); // the engine switches it after this, and tells nobody
}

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

/** Readers who come back to a text hear the line in which they go on writing, as far as the program knows it. */
function hearArrival() {
    lastKey = { key: "End", isArrival: true };
    OnBodySelect();
}

/** Between two elements it has no box of its own, nor where the window breaks a line before a link or a bold word. */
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
    const behind = caret.startContainer.data ? getLineBehindCaret().getClientRects()[0] : null;
    return caret.getClientRects()[0] ?? behind ?? [...text.getClientRects()].at(next ? 0 : -1)
        ?? (beside.parentElement ?? beside).getBoundingClientRect();
}

function getRangeOfLine() {
    showCaret(); // out of sight, the engine finds no letters
    const { top, bottom } = getCaretBox();
    const { focusNode } = document.getSelection();
    const cell = (focusNode.closest ? focusNode : focusNode.parentElement).closest("td, th");
    const { left, right } = (cell ?? editedText).getBoundingClientRect();
    const [start, end] = [left + 1, right - 1].map(x => document.caretRangeFromPoint(x, (top + bottom) / 2));
    if (!start || !end)
        return null;
    start.setEnd(end.startContainer, end.startOffset);
    return start;
}

function getCaretLine() {
    const line = getRangeOfLine();
    return line ? line.toString().trim() || "blank" : "";
}

/** With what others see there: the sign of a list, and which words are links. */
function describeCaretLine() {
    const line = getRangeOfLine();
    if (!line)
        return "";
    const words = document.createElement("div");
    words.append(line.cloneContents());
    const first = line.startContainer.parentElement.closest("a[href]");
    const isAllLink = first?.contains(line.endContainer);
    for (const link of isAllLink ? [words] : words.querySelectorAll("a[href]"))
        link.append(" link");
    const paragraph = getParagraph(line.startContainer);
    const before = document.createRange();
    before.selectNodeContents(paragraph);
    before.setEnd(line.startContainer, line.startOffset);
    return (before.toString().trim() ? "" : getListSign(paragraph)) + (words.textContent.trim() || "blank");
}

let toldLine = "";

/** For the program, before the keys go elsewhere. */
function getLineToComeBackTo() {
    const { scrollX, scrollY } = window;
    const line = isReaderIn(editedText) ? getCaretLine().replace(/\s/g, " ") : "";
    window.scrollTo(scrollX, scrollY); // he may be looking at other lines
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
    const nameGap = () => text.cloneContents().querySelector("img") ? "picture" : "\n";
    erased = document.getSelection().toString() || text.toString() || (text.collapsed ? "" : nameGap());
}

/** Up to its end. Links and bold words are parts of their own. */
function getLineBehindCaret() {
    const { focusNode, focusOffset } = document.getSelection();
    const paragraph = getParagraph(focusNode);
    const text = document.createRange();
    text.selectNodeContents(paragraph);
    text.setStart(focusNode, focusOffset);
    const isEnd = element => (isBlock(element) || /^(BR|TD|TH)$/.test(element.nodeName)) && text.comparePoint(element, 0) === 0;
    const end = [...paragraph.querySelectorAll("*")].find(isEnd);
    if (end)
        text.setEndBefore(end);
    return text;
}

function getTextBeforeCaret() {
    const { focusNode, focusOffset } = document.getSelection();
    const text = document.createRange();
    text.selectNodeContents(getParagraph(focusNode));
    text.setEnd(focusNode, focusOffset);
    return text.toString();
}

/** Ctrl+Right goes to its end, and what is typed then stands behind it. */
function getPassedWord() {
    return getTextBeforeCaret().match(/\S+\s*$/)?.[0].trim() ?? "";
}

/** Readers pass over signs that stand alone. */
const signNames = {
    " ": "space", "\u00a0": "space", "\t": "tab", "\n": "new line", ".": "dot", ",": "comma", ":": "colon", ";": "semicolon",
    "?": "question mark", "!": "exclamation mark", "-": "hyphen", "–": "dash", "—": "long dash", "…": "ellipsis",
    "'": "apostrophe", "’": "apostrophe", "‘": "left single quote", '"': "quote", "“": "left quote", "”": "right quote",
    "(": "left paren", ")": "right paren",
    "[": "left bracket", "]": "right bracket", "/": "slash", "*": "star", "•": "bullet",
};

/** The line that the arrows have led to or that was pasted, the letter or word; what Backspace or Delete took away. */
function getTextAtCaret() {
    const getName = letters => signNames[letters] ?? letters;
    if (/^(Backspace|Delete)$/.test(lastKey?.key))
        return getName(erased);
    if (lastKey?.key === "Tab" && isReaderIn(editedText) && getTextBeforeCaret().endsWith("\t"))
        return "tab"; // elsewhere it leads on
    if (lastKey?.isArrival && getLineOfArrival().includes(getCaretLine()))
        return "";
    const isOtherText = lastKey?.ctrlKey && /^[vxyz]$/i.test(lastKey.key); // pasted, cut, undone
    if (!isReaderIn(editedText) || !(isOtherText || /^(Arrow|Home|End|Page)/.test(lastKey?.key)))
        return "";
    if (!/Left|Right/.test(lastKey.key))
        return describeCaretLine();
    if (lastKey.ctrlKey && lastKey.key === "ArrowRight")
        return getPassedWord();
    return getName(getLineBehindCaret().toString().match(lastKey.ctrlKey ? /^\s*\S+/ : /^./su)?.[0] ?? "");
}
