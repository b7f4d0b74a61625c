// Keys that were hit in place of those beside them.

let isReplaced = false; // all that stood here, by letters: who hits Ctrl for Shift at a capital A may not have seen it
let isGivenBack = false; // the same, undone: all of it stands marked

function followReplacement({ inputType }) {
    const isUndone = inputType === "historyUndo";
    isGivenBack ||= isReplaced && isUndone;
    isReplaced &&= !isUndone;
}

function countLetters(text) {
    return text.replace(/\s/g, "").length;
}

function isAllMarked() {
    return countLetters(String(document.getSelection())) === countLetters(editedText.innerText);
}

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
