"use strict";

// Put into a page that no window shows, behind lmpage.js, to copy, to measure, to colour and to print it.

/** Formatted and plain. Word processors would show a map wider than their sheets. */
function getCopy() {
    const sheet = document.createElement("style");
    sheet.textContent = "img { max-width: 165mm; height: auto; }"; // as on paper
    document.head.append(sheet);
    keepWidths(document.body);
    return [document.body.innerHTML, getLines(document.body)];
}

/** How many words begin before each of these letters of the text. */
function countWordsBefore(...letters) {
    const counts = letters.map(() => 0);
    const texts = document.createTreeWalker(getTextElement(), NodeFilter.SHOW_TEXT);
    const starts = new Map();
    for (let length = 0; texts.nextNode(); length += texts.currentNode.length)
        starts.set(texts.currentNode, length);
    for (const word of getPageWords().slice(1))
        letters.forEach((letter, i) => counts[i] += starts.get(word.node) + word.start < letter);
    return counts;
}

function countLettersBefore(element) {
    const before = document.createRange();
    before.selectNodeContents(getTextElement());
    before.setEndBefore(element);
    return before.toString().length;
}

/** Of a selection whose ends count each anchor before them as a letter. */
function getWordOffsets(start, end) {
    const places = [...document.anchors].map(countLettersBefore);
    const before = places.filter(place => place < start).length;
    const within = places.filter(place => start < place && place < end).length;
    return countWordsBefore(start - before, end - before - within);
}

function getAnchorWords(name) {
    const anchor = [...document.anchors].find(anchor => anchor.name === name);
    const start = countLettersBefore(anchor);
    return countWordsBefore(start, start + anchor.textContent.length);
}

/** Writes the user's colours into the text itself: where it goes, no style sheet follows. */
function InlineDocumentColors(colours) {
    for (const link of document.getElementsByTagName("a"))
        if (Object.hasOwn(colours.links, link.className))
            Object.assign(link.style, colours.links[link.className]);
    for (const span of document.getElementsByTagName("span")) {
        span.style.backgroundColor = colours.background;
        if (span.parentElement.tagName === "A")
            continue;
        if (span.style.color === "rgb(255, 0, 0)")
            span.style.color = colours.jesus;
        else if (colours.text)
            span.style.color = colours.text;
    }
}

/** On paper, all pages are alike. */
function layOutAsInWindows({ style }) {
    const sheet = document.createElement("style");
    sheet.media = "print";
    sheet.textContent = style;
    document.head.append(sheet);
    document.body.classList.add("simple");
    layOutForPaper("");
}
