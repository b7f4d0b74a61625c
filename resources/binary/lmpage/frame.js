"use strict";

// Another text in this page's frame.

// What a text leaves behind, some 25 times its size, may stay as long as the page is there.
const mostLettersOfPage = 2.5e6;
let lettersShown = 0;

let isClickedAnew = false; // since this text is there

/** The second half of a double click on a link would mark a word, or follow a link, where the first half has led. */
function endClickOfTextBefore(event) {
    isClickedAnew ||= event.detail < 2;
    if (isClickedAnew)
        return;
    event.preventDefault();
    event.stopImmediatePropagation();
}

/** Videos and other pages of the web aren't shown amidst a text. Each leaves the way to it. */
function linkWebFrames(element) {
    for (const frame of element.querySelectorAll("iframe, embed, object, video, audio")) {
        const address = frame.src || frame.data || frame.querySelector("source, embed")?.src || "";
        const link = document.createElement("a");
        link.href = address;
        link.textContent = frame.title || frame.getAttribute("aria-label") || address;
        frame.replaceWith(.../^https?:/.test(address) ? [link] : []);
    }
}

/** That around a word which the reader has looked for. */
function removeWordFrame() {
    document.querySelector("html > .onScreen")?.remove();
}

/** Answers false when the page must be loaded: since the text belongs into another frame, or it is time to clean up. */
function showText(address, frame, html, state) {
    window.tellChange?.();
    lettersShown += html.length;
    isClickedAnew = false;
    const hasFrame = window.showBookText ? frame !== "simple" : document.body.className === frame;
    if (!hasFrame || lettersShown > mostLettersOfPage)
        return false;
    document.body.className = frame;
    const addressBefore = location.href;
    history.replaceState(null, "", address);
    if (location.href !== addressBefore)
        removeWordFrame();
    const element = getTextElement();
    if (element.isContentEditable)
        element.contentEditable = false; // else the engine puts a caret at the start of the next text
    element.innerHTML = html;
    // A text on its own brings along the element that it stands in.
    const inner = element.querySelector("#BookView");
    if (inner && element !== document.body) {
        element.className = inner.className;
        inner.replaceWith(...inner.childNodes);
    }
    linkWebFrames(element);
    document.getSelection().removeAllRanges();
    pageWords = selectedText = null;
    isPlaceClicked = false;
    readingPlace = writingPlace = "";
    placedAt = -1;
    window.scrollTo(0, 0);
    if (frame === "simple")
        AdjustDocumentColors();
    else
        window.showBookText(state);
    scrollToAnchor(decodeURIComponent(new URL(address).hash.slice(1)));
    if (frame !== "simple")
        window.noteFirstLines();
    return true;
}

/** Some programs take HTML that doesn't say otherwise for Latin. */
function offerText(data, html, text) {
    // Word processors know tabs by this only.
    const columns = html.replace(/(?<=<span style="white-space: ?pre;?">\t*)\t/g, "&#9;");
    data.setData("text/html", `<meta http-equiv="Content-Type" content="text/html; charset=utf-8">${columns}`);
    data.setData("text/plain", text);
}
