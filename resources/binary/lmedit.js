"use strict";

// Put into a page whose text the reader may change. Whatever he does is told at once: the program never has to ask for
// the text, or for what the buttons of the editor show.

const editedText = getTextElement();
let textNumber = 0; // of the text shown: what is told about the one before it comes too late
let isChanged = false; // what can be undone before that belongs to another text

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
        state[name] = isChanged && document.queryCommandEnabled(name);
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

function runEditorCommand(name, value) {
    document.execCommand(name, false, name === "insertHTML" ? cleanHtml(value) : value);
    AdjustDocumentColors();
    tellEditorState();
}

function setEditable(editable, number = 0) {
    textNumber = number;
    editedText.contentEditable = editable;
    if (editable)
        editedText.focus();
}

function showEditorText(html, number) {
    textNumber = number;
    isChanged = false;
    editedText.innerHTML = html;
    AdjustDocumentColors();
    // Whoever comes back to a text goes on at its end.
    document.getSelection().selectAllChildren(editedText);
    document.getSelection().collapseToEnd();
    tellEditorState();
}

// ---- References

/** One that is finished by a blank or a full stop, such as "John 3:16-18", becomes a link. */
function linkTypedReference() {
    const selection = document.getSelection();
    const { focusNode: node, focusOffset: caret } = selection;
    if (node?.nodeType !== Node.TEXT_NODE || node.parentElement.closest("a"))
        return;
    const text = node.data.slice(0, caret);
    const found = /[:.]\d+([-–]\d+)?[^\p{L}\p{N}:–-]$/u.test(text) && external.LinkReferenceAtCaret(text);
    if (!found)
        return;
    selection.setBaseAndExtent(node, found.start, node, found.end);
    document.execCommand("createLink", false, found.url);
    const behind = selection.focusNode.parentElement.closest("a")?.nextSibling;
    if (behind)
        selection.collapse(behind, caret - found.end);
}

// ---- What is pasted keeps its looks. Nothing in it runs, and nothing is fetched for it.

const unwanted = "script, style, link, meta, base, title, noscript, template, iframe, frame, frameset, object, embed, "
    + "applet, audio, video, source, canvas, svg, math, input, button, select, textarea";
const harmless = new Set(["style", "title", "alt", "width", "height", "align", "valign", "color", "face", "size",
    "bgcolor", "border", "cellpadding", "cellspacing", "colspan", "rowspan", "start", "type", "dir", "lang"]);

function isHarmless({ name, value }) {
    if (name === "href")
        return /^\s*(https?|ftp|mailto|lm):/i.test(value);
    if (name === "src")
        return /^\s*(data:image\/|lm:)/i.test(value);
    return harmless.has(name);
}

/** Word processors put the looks into rules at the top of the page. */
function applyRules(page) {
    for (const style of page.querySelectorAll("style")) {
        const sheet = new CSSStyleSheet();
        sheet.replaceSync(style.textContent.replace(/<!--|-->/g, ""));
        for (const rule of sheet.cssRules)
            if (rule.selectorText)
                for (const element of page.body.querySelectorAll(rule.selectorText))
                    element.style.cssText = rule.style.cssText + element.style.cssText;
    }
}

function cleanStyle(style) {
    for (const name of [...style])
        if (name === "position" || /url\(|^initial$/i.test(style.getPropertyValue(name)))
            style.removeProperty(name);
}

function cleanHtml(html) {
    const page = new DOMParser().parseFromString(html, "text/html");
    applyRules(page);
    page.querySelectorAll(unwanted).forEach(element => element.remove());
    for (const element of page.body.querySelectorAll("*")) {
        cleanStyle(element.style);
        for (const attribute of [...element.attributes])
            if (!isHarmless(attribute))
                element.removeAttribute(attribute.name);
        if (element.tagName === "IMG" && !element.src)
            element.replaceWith(element.alt);
    }
    const comments = page.createTreeWalker(page.body, NodeFilter.SHOW_COMMENT);
    for (let comment = comments.nextNode(); comment; comment = comments.nextNode())
        comment.data = "";
    return page.body.innerHTML.replaceAll("<!---->", "").trim();
}

function pasteClean(event) {
    const html = /^insertFrom(Paste|Drop)$/.test(event.inputType) && event.dataTransfer?.getData("text/html");
    if (!html)
        return;
    event.preventDefault();
    document.execCommand("insertHTML", false, cleanHtml(html));
}

editedText.addEventListener("beforeinput", pasteClean);
editedText.addEventListener("input", event => {
    isChanged = true;
    external.SetEditorText(editedText.innerHTML, textNumber);
    tellEditorState();
    // The browser lets nobody edit the text while it does.
    if (event.inputType === "insertText")
        queueMicrotask(linkTypedReference);
});
document.addEventListener("selectionchange", tellEditorState);

// With Ctrl a click on a link follows it.
for (const name of ["mousemove", "keydown", "keyup"])
    document.addEventListener(name, event => editedText.classList.toggle("following", event.ctrlKey));
