// Lines: where they begin and end, and what stays of them when words go or others take their place.

function isBlock(node) {
    return /^(P|DIV|H[1-6]|UL|OL|DL|LI|TABLE|BLOCKQUOTE|PRE|HR|CENTER)$/.test(node?.nodeName);
}

/** The words, line breaks and pictures in it. */
function getLeaves(node) {
    return node.firstChild ? [...node.childNodes].flatMap(getLeaves) : [node];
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

/** The engine chooses a table from the end of the line above it. That line and the one below stay two. Whether it was so. */
function leaveLinesAtTable() {
    const range = getSelectionRange();
    const table = range?.endContainer.childNodes[range.endOffset - 1];
    const isAlone = table?.nodeName === "TABLE" && !table.contains(range.startContainer) && range.toString() === table.textContent;
    if (isAlone)
        document.getSelection().setBaseAndExtent(range.endContainer, range.endOffset - 1, range.endContainer, range.endOffset);
    return isAlone;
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

/** Whoever puts another text in the place of all doesn't begin it as a heading, which he couldn't change. */
function leaveHeadingOfAll() {
    const range = getSelectionRange();
    if (!range || !/^H\d$/.test(getParagraph(getLeaves(editedText)[0]).nodeName) || !isAllMarked())
        return;
    doStep(() => {
        const line = document.createElement(document.queryCommandValue("defaultParagraphSeparator"));
        line.append("-");
        editedText.prepend(line);
        return [line, 0, editedText, editedText.childNodes.length];
    });
    joinNextStep();
}

/**
 * With all letters the engine would take away the element of their line, unless that has an attribute. What is written next
 * would stand in no line, and whoever replaces it would draw the next line up.
 */
function keepFirstLine() {
    releaseFirstLine();
    leaveHeadingOfAll();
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

let isChosenByDelete = false;

/**
 * At the end of the line above a table, Delete chooses it, and deletes it when it's pressed again. Who holds the key down, or
 * writes on, means the line.
 */
function keepTableAhead(event) {
    if (/^(Shift|AltGraph|CapsLock)$/.test(event.key))
        return;
    const wasChosen = isChosenByDelete;
    isChosenByDelete = event.key === "Delete" && (!getSelectionRange() || (wasChosen && event.repeat));
    const isWriting = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
    if (!wasChosen || !(isChosenByDelete || isWriting) || !getSelectionRange())
        return;
    const { startContainer, startOffset } = getSelectionRange();
    if (!leaveLinesAtTable())
        return;
    if (isWriting)
        document.getSelection().collapse(startContainer, startOffset);
    else
        event.preventDefault();
}

function isEmptyLine(line) {
    return /^(P|DIV)$/.test(line?.nodeName) && !line.textContent.trim() && line.querySelectorAll("br").length < 2
        && !line.querySelector("img, hr, li, table");
}

/**
 * Delete takes an empty line above a table away, but whoever holds the key down doesn't go on in the table. The engine would
 * draw the line below into the last cell. Whether it was so.
 */
function deleteBesideTable(event) {
    const { isCollapsed, focusNode } = document.getSelection();
    const line = getParagraph(focusNode);
    const isBackward = event.inputType.endsWith("Backward");
    const table = isBackward ? line.previousElementSibling : line.nextElementSibling;
    if (!isCollapsed || line === editedText || table?.nodeName !== "TABLE")
        return false;
    if (isBackward)
        return !isEmptyLine(line) && !line.contains(event.getTargetRanges()[0]?.startContainer);
    if (!isEmptyLine(line))
        return false;
    if (!lastKey?.repeat)
        doStep(() => {
            line.remove();
            return [table.rows[0].cells[0], 0, table.rows[0].cells[0], 0];
        });
    return true;
}

/** What takes the place of a whole line doesn't draw the next one up. What is pasted is cared for where that is done. */
function keepNextLine(event) {
    if (/^insert(Text|Paragraph|LineBreak)$/.test(event.inputType)) {
        if (leaveLinesAtTable())
            document.execCommand("insertHTML", false, "<div><br></div>");
        else if (!typeOverCells())
            leaveNextLine();
        leaveHeadingOfAll();
    } else if (/^delete(?!By)/.test(event.inputType)) {
        if (deleteRows() || deleteBesideTable(event))
            return event.preventDefault();
        leaveClickedLine();
        leaveLinesAtTable();
    }
}

/** Backspace would take away the line of an empty text. */
function stayInFirstLine(event) {
    if (!/^delete/.test(event.inputType))
        return;
    const line = editedText.firstChild;
    if (isEmptyLine(line) && !line.nextSibling && !line.textContent)
        event.preventDefault();
    else
        keepFirstLine();
}

/** Behind a heading, he goes on in the letters of the text below. */
function goBelowHeading(event) {
    const heading = event.inputType === "insertParagraph" && getParagraph(document.getSelection().focusNode);
    if (!/^H\d$/.test(heading?.nodeName) || !heading.textContent.trim() || getSelectionRange() || !endsWithLine("forward"))
        return;
    event.preventDefault();
    doStep(() => {
        let like = heading.nextElementSibling;
        while (like && !(/^(P|DIV)$/.test(like.nodeName) && canBeItem(like) && like.textContent.trim()))
            like = like.nextElementSibling;
        const line = like?.cloneNode() ?? document.createElement(document.queryCommandValue("defaultParagraphSeparator"));
        let words = line;
        while ((like = like?.firstElementChild)?.matches("span, font")) {
            words.append(like.cloneNode());
            words = words.firstChild;
        }
        words.append(document.createElement("br"));
        heading.after(line);
        return [words, 0, words, 0];
    });
}

/**
 * The number of a verse, or its link, and the way out of it, where the caret stands at one of its ends. Whoever reads the verse is
 * no part of it: it is small and raised.
 */
function getNumberAtCaret() {
    const { focusNode, focusOffset, isCollapsed } = document.getSelection();
    if (!isCollapsed || !focusNode?.data)
        return [];
    const getNumber = text => text?.parentElement.closest("sup");
    const before = getNumber(findLetter(focusNode, focusOffset, -1)[0]);
    const behind = getNumber(findLetter(focusNode, focusOffset - 1, 1)[0]);
    const number = before !== behind && (before ?? getNumber(focusNode));
    return number ? [number.closest("a[href]") ?? number, before ? "after" : "before"] : [];
}

function writeBesideNumber(event) {
    const [number, side] = event.inputType === "insertText" && event.data ? getNumberAtCaret() : [];
    const { focusNode, focusOffset } = document.getSelection();
    if (!number || /^\d\d/.test(focusNode.data[focusOffset - 1] + event.data)) // or a number is corrected
        return;
    event.preventDefault();
    const chosen = getLooks();
    forgetLooks();
    getLooks().forEach((usual, i) => usual === chosen[i] && delete chosen[i]); // the number's own
    doStep(() => {
        const words = new Text(event.data);
        number[side](words);
        return [words, 0, words, words.length];
    });
    joinNextStep();
    restoreLooks(chosen);
    document.getSelection().collapseToEnd();
}

/** What he writes in place of a number isn't small either. */
function leaveNumber(event) {
    if (/^delete/.test(event.inputType) && document.getSelection().focusNode?.parentElement?.closest("sup"))
        editedText.addEventListener("input", forgetLooks, { once: true });
}

/** Return leaves the letters of a number to the line that it opens beside it. */
function clearLineBesideNumber() {
    const lineBreak = [...editedText.querySelectorAll("sup > br")].find(at => !at.previousSibling || !at.nextSibling);
    if (!lineBreak)
        return;
    joinNextStep();
    doStep(() => {
        const number = lineBreak.closest("a[href]") ?? lineBreak.parentNode;
        number[lineBreak.previousSibling ? "after" : "before"](lineBreak);
        if (!number.textContent)
            number.remove();
    });
}

/** As word processors do: to its beginning. The engine would go on in the midst of a word. */
function stepToParagraph(event) {
    if (!event.ctrlKey || event.altKey || !/^Arrow(Up|Down)$/.test(event.key) || !editedText.isContentEditable)
        return;
    event.preventDefault();
    const selection = document.getSelection();
    const step = (direction, unit) => selection.modify(event.shiftKey ? "extend" : "move", direction, unit);
    if (event.key === "ArrowDown") {
        step("forward", "paragraphboundary");
        step("forward", "character");
    } else {
        const { focusNode, focusOffset } = selection;
        step("backward", "paragraphboundary");
        if (selection.focusNode === focusNode && selection.focusOffset === focusOffset) {
            step("backward", "character");
            step("backward", "paragraphboundary");
        }
    }
    showCaret();
}
