"use strict";

// The reader's notes on a book: a sign at each section that has one, the comment bar to the right of the text, and the
// editor that opens over the page. They go by their index in the program's list, which is fetched again after each
// change.

const commentBar = document.getElementById("CommentBar");
const editor = document.getElementById("editor");
const editorBody = document.getElementById("editorbody");
let g_ActiveAnnotation = -1; // the note in the editor; -1 for a new one

// The signs are a matter of style, so the text stays what it is. On paper they would lead nowhere.
const noteSigns = document.head.appendChild(document.createElement("style"));
noteSigns.media = "screen";
const signWidth = 14;
let notePlaces = []; // names of the anchors of the notes' sections

function LoadAnnotations(places = external.GetNotePlaces(), areShown = external.CommentsEnabled()) {
    notePlaces = places;
    const selectors = places.map(name => CSS.escape(name))
        .flatMap(name => [`a[name=${name}]`, `a[name=SyncTree][id=${name}]`]);
    // A picture of its own could stay behind at the end of the line before.
    const signs = selectors.map(selector => selector + "::before").join()
        + `{ content: "\\2060" / "Annotation "; padding-left: ${signWidth}px; `
        + "background: var(--note-sign) no-repeat left center; }";
    if (noteSigns.textContent !== signs) // not at each pause of whoever writes one
        noteSigns.textContent = signs;
    if (areShown || commentBar.className === "commentBarShown")
        ShowCommentBar(true);
}

/** On his verse, or on the chapter that he has come to. */
function hasReaderNote() {
    return [last, opened].some(index => notePlaces.includes(getAnchorName(index)));
}

/** The notes whose sign lies at the pointer. */
function findNotes(event) {
    const anchor = event.target.closest("a[name]");
    const place = anchor?.getClientRects()[0];
    const isOnSign = place && event.clientX < place.left + signWidth && event.clientY < place.bottom;
    const name = isOnSign ? getAnchorName(anchors.indexOf(anchor)) : null;
    return notePlaces.flatMap((other, index) => other === name ? index : []);
}

let noteAtPointer = -1;
// Each click on a sign opens the next of its notes, from the last: the notes pane has the first.
let notesOpened = 0;
let firstNoteOfSign = -1;

function showNoteAtPointer(event) {
    const notes = findNotes(event);
    if (notes.length && notes[0] !== firstNoteOfSign) {
        firstNoteOfSign = notes[0];
        notesOpened = 0;
    }
    const turn = notes.length - 1 - notesOpened % notes.length;
    const index = notes[turn] ?? -1;
    if (index === noteAtPointer)
        return;
    noteAtPointer = index;
    if (index < 0)
        document.getElementById("popup").style.display = "none";
    else
        showPopup(event.target, external.GetNoteName(index) + (notes.length > 1 ? ` (${turn + 1} of ${notes.length})` : ""),
            external.GetNoteDatetime(index),
            getLine(new DOMParser().parseFromString(external.GetNoteText(index), "text/html").body));
}

bookView.addEventListener("mousemove", showNoteAtPointer);
bookView.addEventListener("click", event => {
    showNoteAtPointer(event);
    if (noteAtPointer < 0)
        return;
    external.FireEditNote(noteAtPointer);
    isClickedAnew = false;
    ++notesOpened;
    document.getElementById("popup").style.display = "none"; // the notes pane may now cover the pointer, which then never leaves
});

// ---- The comment bar

/** A note whose section is on another page isn't shown. */
function LoadAnnotation(index, html) {
    const anchor = findAnchor(external.GetNoteAnchor(index));
    if (anchor < 0)
        return;
    const container = document.createElement("div");
    container.className = "annotationContainer";
    container.id = "annotContainer" + index;
    container.dataset.anchor = anchor;
    container.innerHTML = `<table class="annotationbackground" role="presentation">
        <tr><td class="annotation_top"><div class="flattoolbar">
            <img class="edit" src="lm://internal/image_annedit.png" title="Edit Annotation">
            <img class="delete" src="lm://internal/image_anndelete.png" title="Delete Annotation"> <span></span></div></td></tr>
        <tr><td class="annotation_middle"><div class="annotation" id="ann${index}"></div></td></tr>
        <tr><td class="annotation_bottom"></td></tr></table>`;
    container.querySelector("span").textContent = external.GetNoteDatetime(index);
    container.querySelector(".annotation").innerHTML = html;
    keepInSight(container);
    container.querySelector(".edit").addEventListener("click", () => EditAnnotation(index));
    container.querySelector(".delete").addEventListener("click", () => removeAnnotation(index));
    commentBar.append(container);
}

/** Each note stands beside its section, or below the note before it where that is too long. */
function calcAnnotationYPositions() {
    let free = 0;
    for (const container of commentBar.children) {
        const top = Math.max(free, getTop(anchors[container.dataset.anchor]));
        container.style.top = top + "px";
        free = top + container.offsetHeight;
    }
}

function ShowCommentBar(show) {
    commentBar.textContent = "";
    for (let index = 0, count = show ? external.GetNotesCount() : 0; index < count; ++index)
        LoadAnnotation(index, external.GetNoteText(index));
    commentBar.className = show ? "commentBarShown" : "commentBarHidden";
    document.getElementById("Layout").className = show ? "withNotes" : "";
    if (!show)
        closeEditorWindow();
    external.FireToggleCommentBar(String(Boolean(show)));
    calcAnnotationYPositions();
}

/** The number of notes before this one. */
function AddAnnotation(html) {
    const count = external.GetNotesCount();
    external.AddNote(html);
    LoadAnnotations();
    calcAnnotationYPositions();
    return count;
}

function UpdateAnnotation(index, html) {
    const note = document.getElementById("ann" + index);
    if (note)
        note.innerHTML = html;
    external.UpdateNoteText(index, html);
    calcAnnotationYPositions();
}

function removeAnnotation(index) {
    if (!window.confirm("Are you sure, you want to delete this annotation?"))
        return;
    external.RemoveNote(index);
    LoadAnnotations();
    calcAnnotationYPositions();
}

function NewAnnotation() {
    if (external.EnableInplaceEditor())
        openEditor(-1, "<p></p>");
    else
        EditAnnotation(AddAnnotation("<p></p>"));
}

function EditAnnotation(index) {
    external.FireEditNote(index);
    if (external.EnableInplaceEditor())
        openEditor(index, document.getElementById("ann" + index).innerHTML);
}

// ---- The editor grows out of the comment bar, and goes back into it.

const growth = [{ left: "95%", width: "5%", height: "5%" }, {}];

function openEditor(index, html) {
    g_ActiveAnnotation = index;
    editorBody.innerHTML = html;
    editor.style.top = window.scrollY + window.innerHeight / 20 + "px";
    editor.style.display = "block";
    editor.animate(growth, 200);
    editorBody.focus();
    external.FireToggleEditor("true");
}

function closeEditorWindow() {
    if (editor.style.display !== "block")
        return;
    editor.animate(growth, { duration: 200, direction: "reverse" }).onfinish = () => {
        editor.style.display = "none";
        external.FireToggleEditor("false");
    };
}

function keepEditedNote() {
    if (g_ActiveAnnotation < 0)
        AddAnnotation(editorBody.innerHTML);
    else
        UpdateAnnotation(g_ActiveAnnotation, editorBody.innerHTML);
}

function SaveEditor() {
    keepEditedNote();
    external.FireSaveEditor(editorBody.innerHTML);
}

/** Saves when told "true", as a text. */
function CloseEditor(save) {
    if (save === "true") {
        ShowCommentBar(true);
        keepEditedNote();
        external.FireSaveEditor("");
    }
    closeEditorWindow();
}

document.getElementById("editorAccept").addEventListener("click", () => CloseEditor("true"));
document.getElementById("editorCancel").addEventListener("click", () => CloseEditor("false"));
