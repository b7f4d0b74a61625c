// Blanks at which no line is broken, which the engine writes at the end of a line.

const joint = document.createRange(); // the letter before what is pasted
joint.setStart(getTextElement(), 0);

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

/** Behind a link or bold words, the engine would take it away when something is pasted before it. */
function holdNextBlank() {
    const { focusNode, focusOffset, isCollapsed } = document.getSelection();
    const [text, place] = isCollapsed && focusNode.data ? findLetter(focusNode, focusOffset - 1, 1) : [];
    if (text === focusNode || text?.data[place] !== " ")
        return () => {};
    replaceLetter(text, place, "\u00a0");
    return () => text.data[place] === "\u00a0" && replaceLetter(text, place, " ");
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
 * Where a line begins with a blank, or two stand beside each other, and what follows is bold or a link, the engine takes that
 * blank away, or puts another one beside it.
 */
function keepFirstBlank({ startContainer, startOffset, endContainer, endOffset }, isNewLine) {
    const [before, at] = findLetter(startContainer, startOffset, -1);
    if (!endContainer.data || (!isNewLine && /\S/.test(before?.data[at] ?? "")))
        return;
    const [text, place] = findLetter(endContainer, endOffset - 1, 1);
    if (text?.data[place] === " " && (text !== endContainer || place === text.length - 1))
        replaceLetter(text, place, "\u00a0");
}

function keepNextBlank(event) {
    const [range] = event.getTargetRanges();
    const isNewLine = /^insert(Paragraph|LineBreak)$/.test(event.inputType);
    if (range && (isNewLine || /^delete/.test(event.inputType)))
        keepFirstBlank(range, isNewLine);
}
