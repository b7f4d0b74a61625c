// Where clicks lead.

/** The engine would leave the caret where it is, and keys would change what the reader doesn't look at. */
function selectPicture(event) {
    const isForWriting = editedText.isContentEditable || (isOwnText && !event.target.closest("a[href]"));
    if (event.target.nodeName !== "IMG" || !isForWriting || event.shiftKey)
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
