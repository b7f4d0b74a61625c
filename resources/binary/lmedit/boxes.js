// Frames and quotations: lines are written in them, below them and behind them.

const linesOfReturn = new WeakSet(); // others may have come as room to write in

/** Whether it has a frame, a ground or quotes, or letters of its own, or is a list of explained words. */
function isBox(element) {
    const { borderTopWidth, borderInlineStartWidth, paddingLeft, backgroundColor } = getComputedStyle(element);
    if (element.nodeName === "BLOCKQUOTE")
        return element.style.borderStyle !== "none"; // else it is only set in
    return /^(DL|PRE)$/.test(element.nodeName) || parseFloat(borderTopWidth) > 0 || parseFloat(borderInlineStartWidth) > 0
        || (parseFloat(paddingLeft) > 0 && backgroundColor !== "rgba(0, 0, 0, 0)");
}

/** The outermost element that ends with the line, in the text or a cell, if there is a box among them. */
function getBoxAround(line) {
    let hasBox = false;
    for (let around = line; around !== editedText; around = around.parentNode) {
        hasBox ||= isBox(around);
        const isLast = !around.nextElementSibling && !around.nextSibling?.data?.trim();
        if (!isLast || around.parentNode === editedText || /^T[DH]$/.test(around.parentNode.nodeName))
            return hasBox ? around : null;
    }
    return null;
}

/** The caret goes to a plain line below a box. */
function openLineBelow(box, emptyLine = []) {
    doStep(() => {
        const line = document.createElement(document.queryCommandValue("defaultParagraphSeparator"));
        line.append(document.createElement("br"));
        box.after(line);
        emptyLine.forEach(part => part.remove());
        return [line, 0, line, 0];
    });
}

/** That Return has opened, at the caret: a paragraph, or the breaks at the end of one. */
function getEmptyLine(paragraph) {
    const lineBreaks = getLeaves(paragraph).slice(-2);
    const behind = document.createRange();
    behind.selectNodeContents(paragraph);
    behind.setStart(document.getSelection().focusNode, document.getSelection().focusOffset);
    if (linesOfReturn.has(lineBreaks.at(-1)) && lineBreaks.every(({ nodeName }) => nodeName === "BR")
        && behind.cloneContents().querySelectorAll("br").length < 2)
        return lineBreaks;
    const isEmpty = linesOfReturn.has(paragraph) && !paragraph.textContent && !paragraph.closest("li")
        && !paragraph.querySelector("img, hr, table, li, br ~ br");
    return isEmpty ? [paragraph] : [];
}

/** As one leaves a list. A box that has but one line gets another: the engine would begin a second box. */
function writeInBox(event) {
    if (event.inputType !== "insertParagraph")
        return;
    const paragraph = getParagraph(document.getSelection().focusNode);
    const emptyLine = getEmptyLine(paragraph);
    const box = emptyLine.length > 0 && getBoxAround(paragraph);
    if (box) {
        event.preventDefault();
        openLineBelow(box, emptyLine);
        showCaret();
    } else if (/^(P|DIV|BLOCKQUOTE)$/.test(paragraph.nodeName) && isBox(paragraph)) {
        event.preventDefault();
        document.execCommand("insertLineBreak");
        linesOfReturn.add(getLeaves(paragraph).at(-1));
    } else {
        editedText.addEventListener("input", () => {
            const opened = getParagraph(document.getSelection().focusNode);
            if (!/^(LI|TABLE)$/.test(opened.nodeName))
                linesOfReturn.add(opened);
        }, { once: true });
    }
}

let isBelowText = false; // where he has clicked last

function noticeClickBelow(event) {
    const last = editedText.lastElementChild;
    isBelowText = event.button === 0 && !event.shiftKey && last !== null && event.clientY > last.getBoundingClientRect().bottom;
}

/** There he writes below a box with which the text ends, not in it. */
function goBelowBox() {
    const last = isBelowText && getLeaves(editedText).findLast(({ data }) => data?.trim() !== "");
    const box = last && document.getSelection().isCollapsed && getBoxAround(getParagraph(last));
    isBelowText = false;
    if (box?.parentNode === editedText)
        openLineBelow(box);
}

function writeBelowBox(event) {
    if (/^insert(Text|Paragraph|LineBreak|FromPaste)$/.test(event.inputType)) // what is being composed can't be moved
        goBelowBox();
}
