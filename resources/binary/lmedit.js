"use strict";

// Put into a page whose text the reader may change. Whatever he does is told at once: the program never has to ask for
// the text, or for what the buttons of the editor show.

const editedText = getTextElement();

function getEditorState() {
    const state = { link: Boolean(document.getSelection().focusNode?.parentElement?.closest("a[href]")) };
    for (const name of ["bold", "italic", "underline", "strikeThrough", "justifyLeft", "justifyCenter", "justifyRight"])
        state[name] = document.queryCommandState(name);
    for (const name of ["fontName", "fontSize", "foreColor", "backColor"])
        state[name] = document.queryCommandValue(name);
    for (const name of ["undo", "redo"])
        state[name] = document.queryCommandEnabled(name);
    return state;
}

function runEditorCommand(name, value) {
    document.execCommand(name, false, value);
    external.SetEditorState(getEditorState());
}

function setEditable(editable) {
    editedText.contentEditable = editable;
    if (editable)
        editedText.focus();
}

editedText.addEventListener("input", () => external.SetEditorText(editedText.innerHTML));
document.addEventListener("selectionchange", () => external.SetEditorState(getEditorState()));
