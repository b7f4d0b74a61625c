"use strict";

// Words, counted from 1 through the text. Verse numbers, notes and Strong's numbers stand raised and don't count,
// so a highlight stays on its words whether they are shown or not.

const wordPattern = /[\p{L}\p{M}\p{N}]+(?:['’-][\p{L}\p{M}\p{N}]+)*/gu;
let pageWords = null;

function getTextElement() {
    return document.getElementById("BookView") || document.body;
}

/** The lemma or the form of a tagged word, which stands hidden behind it. */
function isHiddenForm(element) {
    return /^(morpho|morphology|lemma)$/.test(element?.id);
}

/** All words as {node, start, end}; number 0 is none. Reset `pageWords` after changing the text's nodes. */
function getPageWords() {
    if (pageWords)
        return pageWords;
    pageWords = [null];
    const filter = node => {
        if (node.nodeType === Node.TEXT_NODE)
            return NodeFilter.FILTER_ACCEPT;
        const isCounted = !/^(SUP|SCRIPT|STYLE)$/.test(node.tagName) && !isHiddenForm(node);
        return isCounted ? NodeFilter.FILTER_SKIP : NodeFilter.FILTER_REJECT;
    };
    const texts = document.createTreeWalker(getTextElement(), NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, filter);
    for (let node = texts.nextNode(); node; node = texts.nextNode())
        for (const word of node.data.matchAll(wordPattern))
            pageWords.push({ node, start: word.index, end: word.index + word[0].length });
    return pageWords;
}

/** From the first word to the last; null when there are no such words. */
function getWordRange(first, last = first) {
    if (!(first > 0))
        return null; // without counting them, which takes a long page a while
    const words = getPageWords();
    if (!words[first] || !words[last])
        return null;
    const range = document.createRange();
    range.setStart(words[first].node, words[first].start);
    range.setEnd(words[last].node, words[last].end);
    return range;
}

/** The first word for which the test holds, when it holds for all that follow too; the number behind the last if none. */
function findWord(test) {
    let low = 1;
    let high = getPageWords().length;
    while (low < high) {
        const middle = (low + high) >> 1;
        if (test(middle))
            high = middle;
        else
            low = middle + 1;
    }
    return low;
}
