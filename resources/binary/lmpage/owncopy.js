"use strict";

// What the reader has written is copied with the looks of the text, whether he writes there or only reads. The engine would
// add those of the page, such as its colours.

/** Puts what is in an element into copies of what gives a place its looks, such as <b>. */
function addLooks(holder, place) {
    const text = getTextElement();
    for (let around = place; around !== text && text.contains(around); around = around.parentNode) {
        if (around.nodeType !== Node.ELEMENT_NODE || getComputedStyle(around).display !== "inline")
            continue;
        const copy = around.cloneNode();
        copy.append(...holder.childNodes);
        holder.append(copy);
    }
}

/** The engine leaves out a blank at either end of what it inserts, and the words would stick to their neighbours. */
function keepOuterBlanks(holder) {
    const texts = holder.ownerDocument.createTreeWalker(holder, NodeFilter.SHOW_TEXT);
    const first = texts.firstChild();
    texts.currentNode = holder;
    const last = texts.lastChild();
    if (first)
        first.data = first.data.replace(/^ (?!\s)/, "\u00a0");
    if (last)
        last.data = last.data.replace(/(?<!\s) $/, "\u00a0");
}

/** Three clicks on the line above a list or heading take its start along. */
function dropStartOfNext(text) {
    const next = text.querySelector(":scope > * + :last-child");
    const isBegun = next?.matches("ol, ul, h1, h2, h3, h4, h5, h6") || next?.querySelector("ol, ul");
    if (isBegun && !next.textContent && !next.querySelector("br, img"))
        next.replaceWith(text.ownerDocument.createElement("div"));
}

/** The cell of a table in the text; null where there is none. */
function getCell(node) {
    const cell = (node.closest ? node : node.parentNode).closest("td, th");
    return getTextElement().contains(cell) ? cell : null;
}

/** Three clicks on the last line of a table's cell reach to the next one. */
function endWithClickedCell(range) {
    const { startContainer: start, endContainer } = range;
    const cell = isLineClicked && getCell(start);
    if (!cell || cell.contains(endContainer))
        return range;
    const text = range.cloneRange();
    text.setEnd(cell, cell.childNodes.length);
    return text;
}

/** Three clicks on the last line have no next one to reach to, but choose a whole line as well. */
function endClickedLine(holder, { startContainer: start, endContainer, endOffset }) {
    const line = isLineClicked && !getCell(start) && (start.closest ? start : start.parentNode).closest("p, div, li, h1, h2, h3, h4, h5, h6");
    if (!line || line === getTextElement() || !line.contains(endContainer))
        return;
    const rest = document.createRange();
    rest.selectNodeContents(line);
    rest.setStart(endContainer, endOffset);
    if (rest.toString() || holder.querySelector("p, div, li"))
        return;
    const [copy, next] = [line.cloneNode(), line.cloneNode()];
    copy.append(...holder.childNodes);
    holder.append(copy, next);
    if (line.nodeName === "LI") {
        const list = line.parentNode.cloneNode();
        list.append(copy, next);
        holder.append(list);
    }
}

/** A copy of what lies in the range, with its looks. */
function copyText(chosen) {
    const range = endWithClickedCell(chosen);
    const holder = getContents(range);
    addLooks(holder, range.commonAncestorContainer);
    endClickedLine(holder, range);
    dropStartOfNext(holder);
    getMarks(holder).forEach(mark => mark.replaceWith(...mark.childNodes));
    holder.querySelectorAll("font[face=Default]").forEach(font => font.removeAttribute("face")); // others lack it
    keepOuterBlanks(holder);
    return holder;
}

/** Other programs can't follow them. A text that the words are pasted into makes them links again. */
function markOwnLinks(holder) {
    for (const link of holder.querySelectorAll("a:is([href^='lm:'], [href^='http://lanternist/'])")) {
        const words = document.createElement("span");
        words.dataset.lmVerse = link.getAttribute("href");
        words.append(...link.childNodes);
        link.replaceWith(words);
    }
}

/** As formatted text, and as plain text with its lines. */
function getOwnCopy(range, isForOthers = true) {
    const holder = copyText(range);
    if (isForOthers) {
        markOwnLinks(holder);
        if (document.queryCommandValue("defaultParagraphSeparator") === "p") // as in notes
            holder.querySelectorAll("p").forEach(line => { line.dataset.lmLine = ""; });
        fitForOthers(holder);
    }
    const html = holder.innerHTML;
    return [html, getLines(holder).replaceAll("\u00a0", " ")];
}
