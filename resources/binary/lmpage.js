"use strict";

// Every page of the program. It speaks to the program as `external`, hands over the links that are followed, and tells
// what lies under the pointer. Words are counted here and nowhere else: bookmarks and highlights are kept as numbers
// of words. What only some pages have, such as verses, it calls by `window.name?.()`: their scripts may not be there.

// ---- The program. A prompt is the one question that a page gets an answer to at once.

function callProgram(method, ...values) {
    const answer = window.prompt(method, JSON.stringify(values));
    return answer ? JSON.parse(answer) : undefined;
}

Object.defineProperty(window, "external", {
    value: new Proxy({}, { get: (nothing, method) => (...values) => callProgram(method, ...values) }),
});

// ---- Words, counted from 1 through the text. Verse numbers, notes and Strong's numbers stand raised and don't count,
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

// ---- Books side by side. The engine selects line by line through all columns; the reader means those from where the
// selection begins to where it ends.

const columnCells = ".simple > .parallel > tbody > tr > td, .parallel .parallel > tbody > tr > td";

/** The part of the range that lies in the element. */
function cutRange(range, element) {
    const part = document.createRange();
    part.selectNodeContents(element);
    if (range.compareBoundaryPoints(Range.START_TO_START, part) > 0)
        part.setStart(range.startContainer, range.startOffset);
    if (range.compareBoundaryPoints(Range.END_TO_END, part) < 0)
        part.setEnd(range.endContainer, range.endOffset);
    return part;
}

/** More than raised numbers. */
function hasWords(text) {
    const words = text.cloneNode(true);
    words.querySelectorAll("sup").forEach(raised => raised.remove());
    return words.textContent.trim() !== "";
}

/** What is selected in each cell. The name of its book stands in the cell itself or at the top of the column. */
function getSelectedTexts(range) {
    const names = [...document.querySelectorAll(".parallel h4")];
    const texts = [];
    for (const cell of document.querySelectorAll(columnCells)) {
        if (!range.intersectsNode(cell) || cell.querySelector(".parallel"))
            continue;
        const text = document.createElement("td");
        text.append(cutRange(range, cell).cloneContents());
        const isName = text.textContent.trim() === text.querySelector("h4")?.textContent.trim();
        const name = cell.querySelector("h4") ?? cell.closest("table").rows[0].cells[cell.cellIndex].querySelector("h4");
        if (text.textContent.trim())
            texts.push({ cell, text, isName, column: names.indexOf(name), row: cell.contains(name) ? 0 : cell.parentElement.rowIndex });
    }
    const isInCell = node => (node.parentElement ?? document.body).closest(columnCells);
    if (!texts.length || !isInCell(range.startContainer) || !isInCell(range.endContainer))
        return texts;
    const [first, last] = [texts[0].column, texts.at(-1).column].sort((a, b) => a - b);
    const meant = texts.filter(({ column }) => first <= column && column <= last);
    // Of the column beside, a selection may have touched the number of a verse.
    const columns = new Set(meant.filter(({ text }) => hasWords(text)).map(({ column }) => column));
    return columns.size ? meant.filter(({ column }) => columns.has(column)) : meant;
}

/** One book's text as it is; of several a table that says which is which. */
function getColumnsHtml(texts) {
    const names = [...document.querySelectorAll(".parallel h4")];
    const sort = numbers => [...new Set(numbers)].sort((a, b) => a - b);
    const columns = sort(texts.map(({ column }) => column));
    if (columns.length === 1)
        return texts.map(({ text }) => text.innerHTML).join(" ");
    const rows = sort(texts.map(({ row }) => row)).map(row => columns.map(column => {
        const found = texts.find(text => text.row === row && text.column === column);
        found?.text.querySelector("h4")?.remove();
        return found?.text.outerHTML ?? "<td></td>";
    }));
    rows.unshift(columns.map(column => `<td><b>${names[column].innerHTML}</b></td>`));
    return `<table class="columnsOfBooks" cellpadding="6">${rows.map(cells => `<tr>${cells.join("")}</tr>`).join("")}</table>`;
}

function showSelectedColumns() {
    const range = getSelectionRange();
    const selected = range ? getSelectedTexts(range).map(({ cell }) => cell) : [];
    for (const cell of document.querySelectorAll(columnCells))
        cell.classList.toggle("unselected", selected.length > 0 && !cell.querySelector(".parallel") && !selected.includes(cell));
}

/** For the engine, what stands between is selected, too: it would drag that, and select nothing new. */
function pressOtherColumn(event) {
    if (!event.shiftKey && event.target.closest?.(".unselected"))
        document.getSelection().removeAllRanges();
}

// ---- The selection

function getSelectionRange() {
    const selection = document.getSelection();
    return selection.rangeCount && !selection.isCollapsed ? selection.getRangeAt(0) : null;
}

/** Takes one more word, or one less: for the engine, blanks and raised numbers are words, too. Answers to which it goes. */
function selectOn([first, last], step) {
    const selection = document.getSelection();
    const { startContainer, startOffset } = selection.getRangeAt(0);
    const isBackward = selection.focusNode === startContainer && selection.focusOffset === startOffset;
    const [from, to] = isBackward ? [last, first + step] : [first, last + step];
    const [start, end] = [getWordRange(from), getWordRange(to)];
    if (end && from <= to)
        selection.setBaseAndExtent(start.startContainer, start.startOffset, end.endContainer, end.endOffset);
    else if (end)
        selection.setBaseAndExtent(start.endContainer, start.endOffset, end.startContainer, end.startOffset);
    return end;
}

let isOwnText = false; // where keys lead the reader's caret, and letters would take the place of a selected word

/** Without a mouse, Ctrl with Left or Right selects a word, and then the one beside it, with Shift both. Shift with an arrow
 * alone takes letters or lines, and with End the rest of the line: the browser itself goes on from there. The first word is that
 * of the reader's verse, or where the window begins. Escape ends it. */
function beginSelection(event, getVerse = () => null) {
    if (event.key === "Escape" && !event.target.isContentEditable)
        document.getSelection().removeAllRanges();
    const isStep = event.ctrlKey && !event.altKey && !isOwnText;
    const step = isStep && { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const isToEnd = event.key === "End" && !isOwnText && !event.target.matches?.("input, textarea");
    const isBegun = event.shiftKey && (event.key.startsWith("Arrow") || isToEnd) && !getSelectionRange();
    if (!(step || isBegun) || event.target.isContentEditable)
        return;
    const verse = getVerse();
    const isThere = i => verse ? verse.comparePoint(getPageWords()[i].node, getPageWords()[i].start) >= 0
        : getWordRange(i).getBoundingClientRect().top >= 0;
    const selected = getSelectedWords();
    const isLonger = selected && event.shiftKey;
    const word = isLonger ? selectOn(selected, step)
        : getWordRange(selected ? selected[step > 0 ? 1 : 0] + step : findWord(isThere));
    if (!word)
        return;
    if (!isToEnd)
        event.preventDefault();
    if (!isLonger) {
        document.getSelection().removeAllRanges();
        document.getSelection().addRange(word);
    }
    const place = word.getBoundingClientRect();
    if (place.top < 0 || place.bottom > window.innerHeight)
        window.scrollBy(0, place.top - window.innerHeight / 2);
}

const typingTime = 1000; // from one letter to the next, at most, in milliseconds
let letterTime = -typingTime;

/** The blank key turns pages, but not within a sentence that somebody types who takes the keys to be in his note. */
function stayInSentence(event) {
    const isSign = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (!isSign || event.target !== document.body || event.target.isContentEditable)
        return;
    if (event.key !== " ")
        letterTime = event.timeStamp;
    else if (event.timeStamp - letterTime < typingTime)
        event.preventDefault();
}

/** Verse numbers, notes and Strong's numbers. Outside of Bibles, raised text without a link may be text. */
function isRaisedNumber(raised) {
    return document.body.className === "bible" || raised.closest("a") !== null || raised.querySelector("a") !== null;
}

/** The line ends of preformatted text would be blanks elsewhere, where its words come without what stands around them. */
function breakCopiedLines(holder, place) {
    const { whiteSpace } = getComputedStyle(place.closest ? place : place.parentNode);
    if (!/^(pre|break)/.test(whiteSpace) || !holder.textContent.includes("\n"))
        return;
    const texts = [];
    for (const walker = document.createTreeWalker(holder, NodeFilter.SHOW_TEXT); walker.nextNode();)
        texts.push(walker.currentNode);
    const isInTable = text => /^(T[RDH]|TBODY|THEAD|TFOOT)$/.test((text.nextSibling ?? text.previousSibling)?.nodeName);
    for (const text of texts.filter(text => text.data.trim() || !isInTable(text))) { // nobody sees those between cells
        const words = whiteSpace === "pre-line" ? text.data : text.data.replace(/ (?= )|(?<=\n) /g, "\u00a0");
        text.replaceWith(...words.split("\n").flatMap(line => [document.createElement("br"), line]).slice(1));
    }
}

/** A copy of what lies in the range, as far as it is text. */
function getContents(range) {
    const holder = document.createElement("div");
    const hasNames = document.querySelectorAll(".parallel h4").length > 1; // that of a single column is its heading
    const texts = getSelectedTexts(range).filter(({ isName }) => !isName || !hasNames);
    if (texts.length) {
        holder.innerHTML = getColumnsHtml(texts);
        return holder;
    }
    holder.append(range.cloneContents());
    holder.querySelectorAll(".onPaper").forEach(part => part.remove());
    breakCopiedLines(holder, range.commonAncestorContainer);
    // Rows without their table, or items without their list, would be words in a line.
    for (let around = range.commonAncestorContainer; /^(TR|TBODY|THEAD|TFOOT|TABLE|OL|UL)$/.test(around.nodeName);
        around = around.parentNode) {
        const copy = around.cloneNode();
        copy.append(...holder.childNodes);
        holder.append(copy);
    }
    return holder.querySelector("#BookView") ?? holder;
}

/** The words in one line. */
function getLine(holder) {
    holder.querySelectorAll("p, div, br, tr, td, li, h1, h2, h3, h4").forEach(element => element.before(" "));
    return holder.textContent.replace(/\s+/g, " ").trim();
}

/** In a line, the words of each book need its name before them. */
function nameCells(table) {
    const [names, ...rows] = table.rows;
    for (const cell of rows.flatMap(row => [...row.cells]).filter(hasWords))
        cell.prepend(`${names.cells[cell.cellIndex].textContent}: `);
    names.remove();
}

function getRangeText(range, isLeftOut = isRaisedNumber) {
    const holder = getContents(range);
    holder.querySelectorAll(":scope > .columnsOfBooks").forEach(nameCells);
    holder.querySelectorAll("#lemma, #morphology").forEach(form => form.remove());
    [...holder.querySelectorAll("sup")].filter(isLeftOut).forEach(raised => raised.remove());
    return getLine(holder);
}

let selectedText = null; // until the selection changes: the program asks whenever the pointer rests

function GetSelectedText() {
    if (selectedText === null) {
        const range = getSelectionRange();
        selectedText = range ? getRangeText(range) : "";
    }
    return selectedText;
}

/** As the page has it. */
function GetSelectedHtml() {
    const range = getSelectionRange();
    return range ? getContents(range).innerHTML : "";
}

const countingLetters = {
    a: [..."abcdefghijklmnopqrstuvwxyz"],
    i: "i ii iii iv v vi vii viii ix x xi xii xiii xiv xv xvi xvii xviii xix xx".split(" "),
};

/** What the page shows before an item's words. */
function getItemSign(item, number) {
    const type = getComputedStyle(item).listStyleType;
    const [, size, kind] = type.match(/^(lower|upper)-(alpha|latin|roman)$/) ?? [];
    const letters = kind && countingLetters[kind === "roman" ? "i" : "a"][number - 1];
    if (letters)
        return `${size === "upper" ? letters.toUpperCase() : letters}. `;
    if (type === "none")
        return "";
    return item.parentNode.nodeName === "OL" ? `${number}. ` : `${type.match(/^"(.*?)\s*"$/)?.[1] ?? "•"} `;
}

function writeItemSigns(holder) {
    for (const list of holder.querySelectorAll("ol, ul")) {
        let number = list.start ?? 1;
        for (const item of [...list.children].filter(item => item.nodeName === "LI" && item.textContent.trim())) {
            number = item.value || number;
            let line = item;
            while (/^(P|DIV)$/.test(line.firstElementChild?.nodeName) && !line.firstChild.data?.trim())
                line = line.firstElementChild;
            line.prepend(getItemSign(item, number++));
        }
    }
}

/** Paragraphs would part the cells of a row. */
function joinCells(holder) {
    const cells = [...holder.querySelectorAll("td, th")];
    const texts = cells.map(cell => cell.innerText.trim().replace(/\n{2,}/g, "\n"));
    cells.forEach((cell, i) => { cell.innerText = texts[i]; });
}

/** As plain text. What stands in columns follows one after the other. */
function getLines(holder) {
    if (!holder.isConnected) { // only what is laid out has lines
        holder.style.cssText = "position: absolute; opacity: 0";
        document.documentElement.append(holder);
        const text = getLines(holder);
        holder.remove();
        return text;
    }
    const columns = holder.querySelector(":scope > .columnsOfBooks");
    if (columns) {
        const getColumn = (name, i) => [...columns.rows].map(row => row.cells[i].innerText.trim()).filter(text => text).join("\n");
        return [...columns.rows[0].cells].map(getColumn).join("\n\n");
    }
    // Paragraphs that the page shows close together are lines.
    const isLine = paragraph => {
        const { marginTop, marginBottom, fontSize } = getComputedStyle(paragraph);
        return parseFloat(marginTop) + parseFloat(marginBottom) < parseFloat(fontSize);
    };
    for (const paragraph of [...holder.querySelectorAll("p")].filter(isLine)) {
        const line = document.createElement("div");
        line.append(...paragraph.childNodes);
        paragraph.replaceWith(line);
    }
    writeItemSigns(holder);
    joinCells(holder);
    return holder.innerText.replace(/\n{3,}/g, "\n\n");
}

/** Other programs would show a large picture as it is stored, wider than their sheets. */
function keepWidths(holder) {
    const shown = [...document.images];
    for (const picture of holder.querySelectorAll("img")) {
        const { width, naturalWidth } = shown.find(other => other.getAttribute("src") === picture.getAttribute("src")) ?? {};
        if (width < naturalWidth) {
            if (!picture.style.width)
                picture.dataset.lmWidth = picture.getAttribute("width") ?? ""; // in a text of this program it fits by itself
            picture.width = width;
            picture.removeAttribute("height");
            picture.style.width = picture.style.height = "";
        }
    }
}

let whitePaper = null;

/** Whether it can hardly be told from white paper. One that the engine doesn't know counts as black. */
function isPale(colour) {
    whitePaper ??= new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
    for (const next of ["white", colour]) {
        whitePaper.fillStyle = "black";
        whitePaper.fillStyle = next;
        whitePaper.fillRect(0, 0, 1, 1);
    }
    return Math.min(...whitePaper.getImageData(0, 0, 1, 1).data) > 190;
}

/** Letters of a dark page come without the ground that they stood on. Those that bring one along keep theirs. */
function dropPaleColour(element) {
    const ground = element.closest(":is([bgcolor], [style*=background]):not(body)");
    const colour = element.style.color || element.getAttribute("color");
    if (!isPale(colour) || (ground && !isPale(ground.style.backgroundColor || ground.getAttribute("bgcolor") || "white")))
        return;
    for (const inner of element.querySelectorAll("[bgcolor], [style*=background]"))
        inner.style.color ||= inner.getAttribute("color") || colour;
    element.style.removeProperty("color");
    element.removeAttribute("color");
}

/** What goes to other programs. */
function fitForOthers(holder) {
    keepWidths(holder);
    holder.querySelectorAll("[color], [style*=color]").forEach(dropPaleColour);
}

/** What is selected, whatever way it leaves the page by: as formatted text, and as plain text with its lines. What the
 *  reader is writing is his own. Empty for nothing, such as the gap between two words. */
function getSelectionToCopy() {
    const range = getSelectionRange();
    const place = range?.startContainer;
    if (!range || (place.nodeType === Node.TEXT_NODE ? place.parentElement : place).isContentEditable)
        return null;
    const holder = document.createElement("div");
    const contents = getContents(range);
    if (window.isPartOfVerse?.())
        contents.querySelectorAll("a[name]").forEach(verse => verse.replaceWith(...verse.childNodes));
    holder.innerHTML = external.CleanCopy(contents.innerHTML);
    fitForOthers(holder);
    const html = holder.innerHTML;
    const text = getLines(holder);
    return text.trim() || holder.querySelector("img") ? [html, text] : [];
}

/** Numbers of the first and last word that the selection touches, or null. */
function getSelectedWords() {
    const range = getSelectionRange();
    if (!range)
        return null;
    const words = getPageWords();
    const first = findWord(i => range.comparePoint(words[i].node, words[i].end - 1) >= 0);
    const last = findWord(i => range.comparePoint(words[i].node, words[i].start + 1) > 0) - 1;
    return first <= last ? [first, last] : null;
}

/** The first selected word when asked for it, else the last; -1 without one. */
function getWordNumberBySelectionRangeCOMOBJ(isFirst) {
    const words = getSelectedWords();
    return words ? words[isFirst ? 0 : 1] : -1;
}

/** Letters from the start of the text to the selection's start or end. */
function getSelectedOffset(atEnd) {
    const range = getSelectionRange();
    if (!range)
        return 0;
    const before = document.createRange();
    before.selectNodeContents(getTextElement());
    if (atEnd)
        before.setEnd(range.endContainer, range.endOffset);
    else
        before.setEnd(range.startContainer, range.startOffset);
    return before.toString().length;
}

function GetSelectedTextStart() {
    return getSelectedOffset(false);
}

function GetSelectedTextEnd() {
    return getSelectedOffset(true);
}

// ---- What lies at a point of the window

/** A single word in the face for Greek and Hebrew, whose letters may be signs elsewhere. Texts without a face of their
 *  own have this one too: where there are Latin letters, it is none of them. */
function isGreekOrHebrewWord(element) {
    return element && /^"?LMGreekHebrew/.test(getComputedStyle(element).fontFamily) &&
        !/\S\s+\S|\p{Script=Latin}/u.test(element.textContent);
}

function cleanWord(text) {
    const word = text.replace(/[\s,.;·]/g, "");
    return /^\d+\D+$/.test(word) ? word.replace(/\d/g, "") : word;
}

function getWordAt(x, y) {
    const range = document.caretRangeFromPoint(x, y);
    if (range?.startContainer.nodeType !== Node.TEXT_NODE)
        return null;
    for (const word of range.startContainer.data.matchAll(wordPattern)) {
        range.setStart(range.startContainer, word.index);
        range.setEnd(range.startContainer, word.index + word[0].length);
        const isAtPoint = box => box.left <= x && x <= box.right && box.top <= y && y <= box.bottom;
        if ([...range.getClientRects()].some(isAtPoint))
            return range;
    }
    return null;
}

function GetWordUnderCursor(x, y) {
    const element = document.elementFromPoint(x, y);
    // The number of a verse is none of its words.
    if (!element || (element.closest("a[name]") && /^\s*\d+\s*$/.test(element.textContent)))
        return "";
    if (isApostrophe(element))
        return cleanWord(element.previousElementSibling?.textContent ?? "");
    if (isGreekOrHebrewWord(element) || isGreekOrHebrewWord(element.parentElement))
        return cleanWord(element.textContent);
    return cleanWord(getWordAt(x, y)?.toString() ?? "");
}

/** Where the raised number leads to that the word is, or that stands right behind it, as Strong's numbers do. */
function getNumberLink(x, y) {
    const word = getWordAt(x, y);
    const getLink = text => text.parentElement.closest("sup a[href]")?.getAttribute("href") ?? "";
    if (!word)
        return "";
    const ownLink = getLink(word.endContainer);
    if (ownLink || word.endContainer.data.slice(word.endOffset).trim())
        return ownLink;
    const texts = document.createTreeWalker(getTextElement(), NodeFilter.SHOW_TEXT);
    texts.currentNode = word.endContainer;
    while (texts.nextNode() && !texts.currentNode.data.trim());
    return getLink(texts.currentNode);
}

/** Of a word that lost its last letter. */
function isApostrophe(element) {
    return /^['’]$/.test(element?.textContent);
}

function getElementBehind(word) {
    const next = word?.nextElementSibling;
    return isApostrophe(next) ? next.nextElementSibling : next;
}

/** "inflected form,morphology,lemma" of a word that carries them, else the word alone. */
function GetMorphoInfo(x, y) {
    let element = document.elementFromPoint(x, y);
    if (isApostrophe(element))
        element = element.previousElementSibling ?? element;
    while (/^(SPAN|FONT|B|I)$/.test(element?.tagName) && !isHiddenForm(getElementBehind(element)))
        element = element.parentElement; // of a mark on the word
    const parts = {};
    for (let next = getElementBehind(element); isHiddenForm(next); next = next.nextElementSibling)
        parts[next.id === "lemma" ? "lemma" : "morphology"] = next.innerHTML.replace(/<!--|-->/g, "");
    if (parts.morphology === undefined || parts.lemma === undefined)
        return GetWordUnderCursor(x, y);
    return [cleanWord(element.textContent), parts.morphology, parts.lemma].join(",");
}

function getLinkAt(x, y) {
    return document.elementFromPoint(x, y)?.closest("a[href]") ?? null;
}

function IsCursorOverLink(x, y) {
    return getLinkAt(x, y) !== null;
}

/**
 * Where verses of several books stand: the one in which the reader has clicked or to which he was led, as long as he sees it,
 * else the first in sight. The address tells its place in its book. Beside a list of hits, where he means the hit unless he
 * has clicked, it's the anchor.
 */
function getReadersVerse() {
    const find = places => [...document.querySelectorAll(places)].filter(verse => verse.textContent.trim());
    const named = find("a[data-verse]");
    const verses = !named.length && document.body.className === "simple" ? find("a[name]") : named;
    if (!verses.length)
        return "";
    const isInSight = place => {
        const { top, bottom } = place.getBoundingClientRect();
        return bottom > 0 && top < window.innerHeight;
    };
    const selection = document.getSelection();
    const clicked = selection.rangeCount ? selection.getRangeAt(0) : null;
    if (clicked && isInSight(clicked)) {
        const { startContainer: start } = clicked;
        const column = (start.parentElement ?? start).closest("td, .columns > div") ?? document.body;
        const there = verses.filter(verse => column.contains(verse));
        const verse = there.findLast(verse => clicked.comparePoint(verse, 0) <= 0) ?? there[0];
        if (verse)
            return verse.dataset.verse ?? `#${verse.name === "SyncTree" ? verse.id : verse.name}`;
    }
    const start = destination && isInSight(destination) ? destination : null;
    const isBehindStart = verse => !(start?.compareDocumentPosition(verse) & Node.DOCUMENT_POSITION_PRECEDING);
    return named.find(verse => isInSight(verse) && isBehindStart(verse))?.dataset.verse ?? "";
}

/** What the program keeps of the point. Only the pages of books have sections and bookmarks. */
function getHit(x, y) {
    return {
        word: GetWordUnderCursor(x, y),
        morphology: GetMorphoInfo(x, y),
        numberLink: getNumberLink(x, y),
        verse: getReadersVerse(),
        selection: GetSelectedText(),
        selectedWords: getSelectedWords() ?? window.getHighlightAtCaret?.() ?? [-1, -1], // of which a highlight can be deleted
        highlight: window.getHighlightAt?.(x, y) ?? [-1, -1],
        selectedAnchors: [window.GetFirstSelectionAnchor?.() ?? "", window.GetLastSelectionAnchor?.() ?? ""],
        link: getLinkAt(x, y)?.getAttribute("href") ?? "",
        bookmark: window.GetBookmarkUnderCursor?.(x, y) ?? -1,
    };
}

// Where the last address with "#name" behind it led to, and whether the reader still sees it.
let destination = null;
let isDestinationInSight = false;
let watchedSize = "";

function getWindowSize() {
    return [window.innerWidth, window.innerHeight].join();
}

function watchDestination() {
    // What moves because the window changes isn't the reader's doing.
    if (!destination || watchedSize !== getWindowSize() || !window.innerHeight || Math.abs(window.scrollY - placedAt) < 1)
        return;
    const { top } = destination.getBoundingClientRect();
    isDestinationInSight = top > -2 && top < window.innerHeight;
}

/** Of a chapter in several Bibles, the verse that the reader asked for is marked "wanted". */
function findDestination(name) {
    destination = document.getElementById(name || "wanted") || document.getElementsByName(name)[0];
    watchedSize = getWindowSize();
}

/** Where lines change, what was found stays in sight. */
function keepDestination() {
    watchedSize = getWindowSize();
    if (isDestinationInSight && destination?.isConnected)
        destination.scrollIntoView();
}

/** The words that a search has found. */
function getMarks() {
    return [...document.querySelectorAll(":is(span, font)[style*='#0A246A']")];
}

/** What a search has found there may stand far below, as in a long article. */
function goToMark() {
    const isThere = mark => !destination || destination.compareDocumentPosition(mark) & Node.DOCUMENT_POSITION_FOLLOWING;
    const mark = getMarks().find(isThere);
    if (mark && isBelowWindow(mark))
        showMark(mark);
}

function isBelowWindow(mark) {
    return mark.getBoundingClientRect().bottom > window.innerHeight;
}

function showMark(mark) {
    destination = mark;
    mark.scrollIntoView({ block: "center" });
}

/**
 * Goes to the next hit out of sight, or with -1 to the one before, as long as it belongs to the section between the two
 * names. Answers whether there was one.
 */
function goToNextMark(by, section, next) {
    const [start, end] = [section, next].map(name => document.getElementById(name) || document.getElementsByName(name)[0]);
    const isBehind = (mark, place) => place.compareDocumentPosition(mark) & Node.DOCUMENT_POSITION_FOLLOWING;
    const marks = getMarks().filter(mark => (!start || isBehind(mark, start)) && (!end || !isBehind(mark, end)));
    const mark = by > 0 ? marks.find(isBelowWindow) : marks.filter(mark => mark.getBoundingClientRect().top < 0).pop();
    const before = window.scrollY;
    if (mark)
        showMark(mark);
    return window.scrollY !== before;
}

/** To where an address with "#name" behind it leads. */
function scrollToAnchor(name) {
    findDestination(name);
    destination?.scrollIntoView();
    goToMark();
    watchDestination();
}

/** The engine leads a page that is loaded again to where it was, whatever stands there now. */
function beginAnew() {
    window.scrollTo(0, 0);
    scrollToAnchor("");
}

// ---- Where the reader is

function isBible() {
    return document.body.className === "bible";
}

function getTop(element) {
    return element.getBoundingClientRect().top + window.scrollY;
}

// The first word in sight, and how far below the window's upper edge its line stands: "WORD,DISTANCE". The program keeps
// it for the next time that the page is shown. Above all words it is "0,0".
let readingPlace = "";
let placedAt = -1; // where the page came to stand by itself when it went there; -1 once the reader has scrolled
let scrollingEnds = 0;
let isPrinting = false;
let shownSize = "";

/** Windows are squeezed to nothing while others find their places or have the room. Nobody reads there. */
function isFolded() {
    return !window.innerWidth || window.innerHeight < 10;
}

/** Pages hear later that their lines are others. */
function isChangingSize() {
    return isFolded() || getWindowSize() !== shownSize;
}

/** While the reader writes, they are others each time. */
function countWrittenWords() {
    if (getTextElement().isContentEditable || document.querySelector(".simple [contenteditable]"))
        pageWords = null;
}

/** Or did the page come to stand there by itself? */
function hasReaderScrolled() {
    return !isPrinting && !isChangingSize() && Math.abs(window.scrollY - placedAt) >= 1;
}

function noteReadingPlace() {
    if (!hasReaderScrolled())
        return;
    countWrittenWords();
    placedAt = -1;
    const isInSight = i => getWordRange(i).getBoundingClientRect().top > -2;
    const word = window.scrollY > 0 ? findWord(isInSight) : 0;
    const range = getWordRange(word);
    readingPlace = range ? [word, Math.round(range.getBoundingClientRect().top)].join()
        : window.scrollY > 0 ? "" : "0,0";
    clearTimeout(scrollingEnds);
    scrollingEnds = setTimeout(() => {
        if (!isChangingSize())
            window.keepMarkerInSight?.();
        external.ReadingPlaceChanged(readingPlace);
    }, 100);
}

function goToReadingPlace(place) {
    const [word, distance] = place.split(",").map(Number);
    const range = getWordRange(word);
    if (range || !word)
        window.scrollTo(0, range ? Math.round(getTop(range) - distance) : 0);
}

/** To where the reader was. Only he makes another place of it: else he would be a line further up after each start. */
function returnToReadingPlace() {
    goToReadingPlace(readingPlace);
    window.keepVerseInSight?.();
    placedAt = window.scrollY;
}

function beforeprint() {
    isPrinting = true;
}

/** The paper had other lines than the window. */
function afterprint() {
    isPrinting = false;
    window.keepReadingPlace();
}

/** Each kind of page has its own keepReadingPlace(), for when its lines have changed. */
function watchReadingPlace() {
    shownSize = getWindowSize();
    window.addEventListener("resize", window.keepReadingPlace);
    window.addEventListener("scroll", noteReadingPlace, { passive: true });
    window.addEventListener("beforeprint", beforeprint);
    window.addEventListener("afterprint", afterprint);
}

function keepPlaceInReading() {
    if (isPrinting || isFolded())
        return;
    shownSize = getWindowSize();
    countWrittenWords();
    if (readingPlace)
        returnToReadingPlace();
    else if (getTextElement().isContentEditable)
        noteReadingPlace(); // his first letter has led there, while the window got its buttons
}

/** A reading has neither verses nor marks, but a place that the reader comes back to. */
function beginReading(place, isOwn = false) {
    isOwnText = isOwn;
    readingPlace = place;
    window.keepReadingPlace = keepPlaceInReading;
    watchReadingPlace();
    document.addEventListener("keydown", takePlaceAlong, true);
    document.addEventListener("mousedown", noteClick);
    keepPlaceInReading();
    if (!place && window.scrollY > 0)
        noteReadingPlace(); // the way back led to it
}

/** Of all other texts, such as articles: what was asked for stays in sight, else the first line. */
function keepLines() {
    keepDestination();
    shownSize = getWindowSize();
    if (!isDestinationInSight && !document.activeElement?.isContentEditable)
        keepPlaceInReading();
}

// ---- What the reader does

const pointer = { x: 0, y: 0, rest: 0 };

function reportHit() {
    clearTimeout(pointer.rest);
    window.followScrolling?.();
    external.SetHitInfo(getHit(pointer.x, pointer.y));
}

function followPointer(event) {
    pointer.x = event.clientX;
    pointer.y = event.clientY;
    clearTimeout(pointer.rest);
    pointer.rest = setTimeout(reportHit, 100);
}

let topAtKey = 0; // the engine scrolls to the head of what has the keys, here the whole page, before it opens the menu

/**
 * What the menu is about: null when a key opened it and neither a link nor words are chosen, nor is there a caret. The
 * engine's place for the menu of chosen words lies below them.
 */
function getMenuPlace(event) {
    const selection = document.getSelection();
    if (event.button >= 0 || document.activeElement?.closest("a"))
        return event;
    const boxes = selection.isCollapsed ? [] : [...selection.getRangeAt(0).getClientRects()];
    const first = boxes.find(box => box.width > 1);
    if (first)
        return { clientX: first.left + 1, clientY: first.top + first.height / 2 };
    return document.activeElement === document.body && !document.body.isContentEditable ? null : event;
}

/** The address as it is written: the browser would spoil those of older books. A verse's number leads to it in its book. */
function followLink(event) {
    const link = event.target.closest("a[href], a[data-verse]");
    const address = link?.getAttribute("href") ?? link?.dataset.verse;
    if (!link || (link.dataset.verse && getSelectionRange()) || address.startsWith("#") || (link.isContentEditable && !event.ctrlKey))
        return;
    event.preventDefault();
    if (event.detail && !link.isContentEditable && document.getSelection().isCollapsed)
        document.getSelection().removeAllRanges(); // it leads elsewhere, and is no place to write
    external.OpenLink(address);
}

let linkUnderPointer = null;

function watchLinks(event) {
    const link = event.target.closest("a[href]");
    if (link === linkUnderPointer)
        return;
    linkUnderPointer = link;
    external.HoverLink(link ? link.getAttribute("href") : "");
}

/** To another pane: no link there tells that it has ended. */
function leavePage() {
    if (linkUnderPointer)
        external.HoverLink("");
    linkUnderPointer = null;
}

let selectionSettles = 0;

function OnBodySelect() {
    selectedText = null;
    showSelectedColumns();
    clearTimeout(selectionSettles);
    selectionSettles = setTimeout(() => {
        reportHit();
        external.FireSelectionChange();
    }, 100);
}

// ---- Colours that books and notes bring along. Where they can't be read on this page's paper or the printer's, rules put
// others in their place. The texts stay as they are, for copies and for the editor.

// To the engine, a change of the page's elements would end what one undoes at once.
const ownColours = new CSSStyleSheet();
document.adoptedStyleSheets.push(ownColours);
const coloured = ":is([style*=color], [style*=background], [style*=border]):not(a, .highlight, [style*='#0A246A']), " +
    "[color], [bgcolor]"; // what a search has found is in the page's own colours
const grounded = ":is([style*=background], [bgcolor], [background]):not(.highlight)";

const eye = 2.2;

/** From 0 to 1, as the eye sees it. */
function getLightness(colour) {
    const [red, green, blue] = colour.map(part => (part / 255) ** eye);
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The colour, or as much lighter as it takes. */
function lighten(colour, least) {
    const lightness = getLightness(colour);
    const white = lightness < least ? (least - lightness) / (1 - lightness) : 0;
    const mix = part => Math.round(255 * (part + (1 - part) * white) ** (1 / eye));
    return `rgb(${colour.map(part => mix((part / 255) ** eye)).join()})`;
}

function darken(colour, most) {
    const share = Math.min(1, (most / getLightness(colour)) ** (1 / eye));
    return `rgb(${colour.map(part => Math.round(part * share)).join()})`;
}

function parseColour(colour) {
    return colour.match(/[\d.]+/g).map(Number);
}

/** Null where nothing but the page is behind the text, or a picture. */
function getGround(element) {
    const [red, green, blue, isThere] = parseColour(getComputedStyle(element).backgroundColor);
    return isThere === 0 ? null : [red, green, blue];
}

const mostOfDarkGround = 0.045;

/** Most colours are meant for white paper. */
function getRuleForDark(element, usual, paper) {
    const leastOfText = 4.5 * (Math.max(paper, mostOfDarkGround) + 0.05) - 0.05;
    const isBlack = colour => Math.max(...colour) < 40; // what books and word processors mean by "no colour"
    const looks = getComputedStyle(element);
    const text = parseColour(looks.color).slice(0, 3);
    const ground = getGround(element);
    let rule = "";
    if (looks.color !== usual && getLightness(text) < leastOfText)
        rule += `color: ${isBlack(text) ? usual : lighten(text, leastOfText)} !important; `;
    const line = parseColour(looks.borderBottomColor).slice(0, 3);
    if (looks.borderBottomStyle !== "none" && getLightness(line) < leastOfText)
        rule += `border-color: ${lighten(line, leastOfText)} !important; `;
    if (ground && getLightness(ground) > mostOfDarkGround)
        rule += `background-color: ${darken(ground, mostOfDarkGround)} !important; `;
    return rule;
}

/** Letters that the reader chose on a dark page may be too pale here, and a marker too dark for what stands on it. */
function getRuleForLight(element, usual, paper) {
    const leastContrast = 3.5; // pure red has more on white
    const leastOfGround = 0.6;
    const isWhite = colour => Math.min(...colour) > 230; // on a dark page, the letters around it look like that
    const getText = place => {
        const { color } = getComputedStyle(place);
        return color === usual ? [0, 0, 0] : parseColour(color).slice(0, 3);
    };
    const text = getText(element);
    const marked = element.closest(grounded);
    let rule = "";
    if (marked) {
        const ground = getGround(marked);
        if (!ground) // there may be a picture
            return "";
        paper = getLightness(ground);
        if (paper < 0.3) {
            const first = [...marked.querySelectorAll("*")].find(inner => !inner.firstElementChild) ?? marked;
            if (getLightness(getText(first)) + 0.05 > leastContrast * (paper + 0.05))
                return marked === element ? `color: rgb(${text.join()}) !important; ` : ""; // also within pale letters
            paper = leastOfGround;
            if (marked === element)
                rule = `background-color: ${lighten(ground, leastOfGround)} !important; `;
        }
    }
    const mostOfText = (paper + 0.05) / leastContrast - 0.05;
    if (getLightness(text) > mostOfText)
        rule += `color: ${isWhite(text) ? "inherit" : darken(text, mostOfText)} !important; `;
    return rule;
}

/** Elements of the same colours have one, unless they stand within others. */
function makeColourRules(getRule, usual, paper) {
    const attributes = ["style", "color", "bgcolor"];
    const getValues = element => attributes.map(name => element.getAttribute(name));
    const getSelector = element =>
        getValues(element).map((value, i) => value === null ? "" : `[${attributes[i]}=${CSS.escape(value)}]`).join("");
    const rules = new Map();
    for (const element of getTextElement().querySelectorAll(coloured)) {
        const outer = element.parentElement.closest(coloured);
        const key = [...getValues(element), ...outer ? getValues(outer) : []].join("|");
        if (rules.has(key))
            continue;
        const rule = getRule(element, usual, paper);
        const selector = outer ? `${getSelector(outer)} ${getSelector(element)}` : `${getSelector(element)}:not(:is(${coloured}) *)`;
        rules.set(key, rule && `${selector} { ${rule}}`);
    }
    return [...rules.values()].join("");
}

function AdjustDocumentColors() {
    ownColours.replaceSync("");
    const isDark = getComputedStyle(document.documentElement).getPropertyValue("--is-dark");
    const isReaders = !window.showBookText; // books are right on white paper
    if (!isDark && !isReaders)
        return;
    const paper = getLightness(getGround(document.body) ?? [255, 255, 255]);
    const usual = getComputedStyle(getTextElement()).color;
    const onScreen = makeColourRules(isDark ? getRuleForDark : getRuleForLight, usual, paper);
    const inPrint = isReaders ? makeColourRules(getRuleForLight, usual, 1) : "";
    ownColours.replaceSync(`@media screen { ${onScreen} } @media print { ${inPrint} }`);
}

/** The page stays as it is, with all that is being written in it. */
function takeNewStyles(version) {
    const before = document.querySelectorAll("link[href*=lmstyle]"); // the last one may still be on its way
    const last = before[before.length - 1];
    const sheet = last.cloneNode();
    sheet.href = `${last.href.split("?")[0]}?${version}`;
    sheet.addEventListener("load", () => {
        before.forEach(older => older.remove());
        AdjustDocumentColors();
        window.keepReadingPlace?.();
        window.tellEditorState?.(); // the letters at the caret have another size
    });
    last.after(sheet);
}

// ---- For readers who don't see the page

/** In the text of a book, headings are paragraphs of larger letters than most. */
function nameHeadings() {
    const getSize = paragraph =>
        parseFloat(getComputedStyle(paragraph.querySelector("[style*=font-size], font") ?? paragraph).fontSize);
    const paragraphs = [...getTextElement().querySelectorAll("p")].map(element => ({ element, size: getSize(element) }));
    const letters = new Map();
    for (const { element, size } of paragraphs)
        letters.set(size, (letters.get(size) ?? 0) + element.textContent.length);
    const sizes = [...letters.keys()].sort((a, b) => b - a);
    const usual = sizes.reduce((most, size) => letters.get(size) > letters.get(most) ? size : most, sizes[0]);
    for (const { element, size } of paragraphs.filter(paragraph => paragraph.size > usual)) {
        element.setAttribute("role", "heading");
        element.setAttribute("aria-level", Math.min(sizes.indexOf(size) + 1, 6));
    }
}

/** Of a word with several numbers, each belongs to it. */
function getWordBefore(number) {
    const texts = document.createTreeWalker(getTextElement(), NodeFilter.SHOW_TEXT);
    texts.currentNode = number;
    const isWord = ({ data, parentElement }) => /\p{L}/u.test(data) && !parentElement.closest("sup");
    while (texts.previousNode())
        if (isWord(texts.currentNode))
            return texts.currentNode.data.match(/[\p{L}\p{M}'’]+(?=[^\p{L}\p{M}]*$)/u)[0];
    return "";
}

/** The sign of a note says nothing, and a Strong's number not which word it belongs to. */
function nameNotes() {
    let name = "Note";
    for (const link of getTextElement().querySelectorAll("a")) {
        const text = link.textContent.trim();
        if (link.name && /^\d+$/.test(text))
            name = `Note on verse ${text}`;
        else if (link.hasAttribute("href") && /^[*†‡]+$/.test(text))
            link.ariaLabel = name;
        else if (/^[GH]\d+$/.test(text))
            link.ariaLabel = `${getWordBefore(link)} ${text}`;
    }
}

let describedText = null; // its first element

/** They hear where they are, in which language, and go from heading to heading. */
function describePage(title, language) {
    document.title = document.body.ariaLabel = title;
    document.documentElement.lang = language;
    const text = getTextElement();
    if (text.isContentEditable) {
        text.ariaLabel = title;
    } else if (text.firstElementChild !== describedText) {
        describedText = text.firstElementChild;
        nameNotes();
        if (document.getElementById("BookView"))
            nameHeadings();
    }
}

/** Of a reading plan, in one Bible, or of the Gospels side by side. */
function isReading() {
    return document.querySelector(".gospels") || (document.querySelector(".bookView > h1") && !document.querySelector(".parallel"));
}

/** In several books side by side. */
function isPassage() {
    return document.querySelector(".bookView") && !document.querySelector(".bookView > h1");
}

/** Of a Bible, a search has found verses, and not all that follows. The reading of a day goes on verse by verse, too. */
function endBehindVerse(text) {
    const isVerse = anchor => /^\d+$/.test(anchor.textContent.trim()) && text.comparePoint(anchor, 0) === 0;
    const [first, next] = [...document.querySelectorAll("a[name]")].filter(isVerse);
    if (next && (first === destination || isReading()))
        text.setEndBefore(next);
}

/** Nothing else tells which verse it is when a page is called after what was found, or after a day. */
function getNumber(stop) {
    return stop?.name ? `${stop.textContent.trim()}: ` : "";
}

/** Whoever is led into a long text hears it from there on. */
function getTextFromDestination() {
    const text = getTextElement();
    const whole = document.createRange();
    whole.selectNodeContents(text);
    if (destination && text.contains(destination) && !destination.closest(".parallel"))
        whole.setStartBefore(destination.name ? destination : destination.closest("p") ?? destination);
    return whole;
}

/** All that follows from the reader's place on. */
function getTextToReadOn() {
    const text = getTextElement();
    if (text.isContentEditable)
        return "";
    const rest = getTextFromDestination();
    const verse = window.getHeardVerse?.();
    if (verse)
        rest.setStart(verse.startContainer, verse.startOffset);
    return getRangeText(rest);
}

/** What a screen reader says when the reader comes to a place: his verse in a Bible, elsewhere the text. */
function getPlaceText() {
    const text = getTextElement();
    if (text.isContentEditable)
        return "";
    const whole = getTextFromDestination();
    if (destination?.id === "wanted" && destination.closest(".parallel"))
        whole.selectNode(destination);
    const marks = getMarks();
    if (marks.length > 0 || isReading())
        endBehindVerse(whole);
    const found = new Set(marks.filter(mark => whole.intersectsNode(mark)).map(mark => mark.textContent.toLowerCase()));
    const signs = (window.hasReaderNote?.() ? ", with notes" : "") + (window.hasBookmark?.() ? ", with a bookmark" : "")
        + (window.hasHighlight?.() ? ", with a highlight" : "") + (found.size > 0 ? `, found ${[...found].join(", ")}` : "");
    const hasGoneOn = found.size === 0 && (marks.length > 0 || isReading());
    const number = hasGoneOn ? getNumber(destination) : "";
    return `${document.title}${signs}: ${number}${getRangeText(window.getHeardVerse?.() ?? whole)}`;
}

let lastHeardBlock = null; // the last paragraph of what the reader has gone on to

/** Where a key leads in a text that is no Bible: to another heading or verse, else another paragraph. Answers what it says. */
function stepInReading(key) {
    const text = getTextElement();
    const isInSight = stop => {
        const { top } = stop.getBoundingClientRect();
        return top > -2 && top < window.innerHeight;
    };
    const find = names => [...text.querySelectorAll(names)].filter(stop => stop.textContent.trim() && !stop.closest(".onPaper"));
    const rows = isPassage() ? find(".parallel > * > tr").filter(row => !row.querySelector("h4")) : [];
    const numbers = find("h2, a[name]");
    const paragraphs = find("p, div, li, h1, h2, h3").filter(block => !block.querySelector("p, div, li"));
    const stops = rows.length > 1 ? rows // a row is a verse in all the books
        : numbers.length > 1 ? numbers : paragraphs;
    const page = stops.filter(isInSight).length || 1;
    const here = stops.findIndex(stop => stop === destination && isInSight(stop));
    // Near the end of a page, what he was led to can't be at its top.
    const { DOCUMENT_POSITION_PRECEDING: before, DOCUMENT_POSITION_CONTAINS: around } = Node;
    const isHeard = stop => destination && isInSight(destination)
        && (destination.compareDocumentPosition(stop) & (before | around)) === before;
    const start = here < 0 ? stops.findIndex(stop => isInSight(stop) && !isHeard(stop)) : here;
    const next = {
        ArrowDown: here < 0 ? start : here + 1,
        ArrowUp: here < 0 ? start : Math.max(here - 1, isOwnText ? 0 : -1), // the engine would go to the line's start
        PageDown: Math.min(start + page, stops.length - 1),
        PageUp: Math.max(start - page, 0),
        Home: 0,
        End: stops.length - 1,
    }[key];
    if (!stops[next])
        return "";
    destination = stops[next];
    destination.scrollIntoView();
    const heard = document.createRange();
    if (next === 0 && stops === paragraphs)
        heard.setStart(text, 0); // a text may begin without one
    else
        heard.setStartBefore(destination);
    if (stops[next + 1])
        heard.setEndBefore(stops[next + 1]);
    else
        heard.setEndAfter(text.lastChild);
    lastHeardBlock = paragraphs.findLast(block => heard.comparePoint(block, block.childNodes.length) === 0);
    return getNumber(destination) + getRangeText(heard);
}

let isPlaceClicked = false; // in his own text: from there, keys lead on as for everybody

function noteClick() {
    isPlaceClicked = isOwnText;
}

/** Whoever listens goes from verse to verse. A few lines further down, one may have passed by, or none begun. */
function goByEar(event, goOn) {
    const isStep = (event.ctrlKey ? /^(Home|End)$/ : /^(Arrow(Up|Down)|Page(Up|Down)|Home|End)$/).test(event.key);
    const isOther = event.shiftKey || event.altKey || event.target.matches("input, textarea, select");
    if (!isStep || isOther || isPlaceClicked || event.target.isContentEditable || !describedText)
        return;
    if (!isOwnText)
        document.getSelection().removeAllRanges(); // the next word that he chooses is one of those that he hears then
    if (goOn(event.key))
        event.preventDefault();
}

let heardText = ""; // a piece of the text that the reader has gone on to

function goOnInText(key) {
    heardText = stepInReading(key);
    if (!heardText)
        return false;
    if (isOwnText) { // what he types next goes on from there
        document.getSelection().selectAllChildren(lastHeardBlock ?? destination);
        document.getSelection().collapseToEnd();
    } else {
        external.FireSelectionChange();
    }
    return true;
}

/** Of verses side by side, a page may show one, and the program knows the next. */
function readOn(key) {
    const isOfProgram = isPassage() && key.startsWith("Arrow");
    if ((!isOfProgram || isReading()) && goOnInText(key))
        return true;
    if (!isOfProgram)
        return false;
    if (key === "ArrowDown")
        external.GoNextPage();
    else
        external.GoPrevPage();
    return true;
}

/** What the reader has gone on to, changed, chosen, or has come to with the caret. */
function getHeardSelection() {
    const text = heardText;
    heardText = "";
    const selected = GetSelectedText();
    return text || window.takeChangedLook?.() || (selected ? `${selected} selected` : window.getTextAtCaret?.() ?? "");
}

// ---- Paper

const paperWidth = 620; // 165 mm

/**
 * Tables from elsewhere have widths of their own. A sheet can't be scrolled: it would lose their last columns. Tables that
 * are as wide as the window lets them fit on it as they are.
 */
function isWiderThanPaper(text) {
    text.style.maxWidth = paperWidth + "px";
    const tables = [...text.querySelectorAll("table:not(:is(.wide, .parallel), :is(.wide, .parallel) *)")];
    const isWider = tables.some(table => table.offsetWidth > paperWidth);
    text.style.maxWidth = "";
    return isWider;
}

/** Where a page lists texts, a sheet has them themselves, and nothing about the book's file. */
function addTextsForPaper(texts) {
    const page = getTextElement();
    page.querySelector(":scope > .onPaper")?.remove();
    page.querySelectorAll(":scope > ul, :scope > p").forEach(line => line.classList.add("onScreen"));
    const all = document.createElement("div");
    all.className = "onPaper";
    for (const [title, html] of texts) {
        const text = document.createElement("div");
        text.innerHTML = html;
        if (!isHeadedBy(text.textContent, title)) {
            const heading = document.createElement("h3");
            heading.textContent = title;
            text.prepend(heading);
        }
        all.append(text);
    }
    page.append(all);
    keepInSight(all);
}

function isHeadedBy(text, title) {
    const start = text.trimStart();
    return start.toLowerCase().startsWith(title.toLowerCase())
        && !/^ ?\p{Ll}/u.test(start.slice(title.length)); // a sentence that begins so
}

/** Books have headings. What the reader writes is often called something in the window only. */
function setPaperTitle(title) {
    const text = getTextElement();
    const hasHeading = isHeadedBy(text.innerText, title);
    text.toggleAttribute("data-wide", isWiderThanPaper(text));
    text.toggleAttribute("data-long", /\S{40}/.test(text.textContent)); // an address, say
    const last = text.lastChild;
    text.toggleAttribute("data-open-end", Boolean(last?.querySelector?.("br")) && !last.textContent.trim()
        && !last.querySelector("img, hr, table, svg"));
    text.toggleAttribute("data-title", false);
    if (title && !hasHeading && document.body.classList.contains("simple"))
        text.dataset.title = title;
}

/** In books, and in what the reader writes, headings are paragraphs in bold letters. */
function isHeading(paragraph) {
    const texts = document.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
        const text = texts.currentNode;
        if (text.data.trim() && getComputedStyle(text.parentElement).fontWeight < 600)
            return false;
    }
    return paragraph.textContent.trim() !== "";
}

// The text stays as it is, also for whoever writes it: see `ownColours`.
const stylesOnPaper = new CSSStyleSheet();
document.adoptedStyleSheets.push(stylesOnPaper);

const mostRoomOnSheet = 850; // it has a little more

/** For what stands between a heading and a picture just below it, and for the picture; 0 where there is none. */
function getRoomForPicture(heading, pictures) {
    const fewWords = 200;
    const next = pictures.find(picture => heading.compareDocumentPosition(picture) & Node.DOCUMENT_POSITION_FOLLOWING);
    if (!next)
        return 0;
    const { top, width, height } = next.getBoundingClientRect();
    const gap = Math.max(0, top - heading.getBoundingClientRect().bottom);
    const between = document.createRange();
    between.setStartAfter(heading);
    between.setEndBefore(next);
    if (gap > mostRoomOnSheet || between.toString().trim().length > fewWords)
        return 0;
    return Math.min(mostRoomOnSheet, Math.ceil(gap + height * Math.min(1, paperWidth / Math.max(width, 1))));
}

/** See lmprint.css. */
function layOutForPaper(title) {
    setPaperTitle(title);
    const text = getTextElement();
    const getPath = element => element === text ? (text === document.body ? "body" : "#BookView")
        : `${getPath(element.parentNode)} > :nth-child(${[...element.parentNode.children].indexOf(element) + 1})`;
    const headings = [...text.querySelectorAll("p, div")]
        .filter(block => !block.querySelector("p, div, li, table") && isHeading(block));
    const behind = document.createRange();
    behind.selectNodeContents(text);
    while (headings.length > 0) { // what ends the text is no heading, and needs no room below
        behind.setStartAfter(headings.at(-1));
        if (behind.toString().trim() || behind.cloneContents().querySelector("img, hr"))
            break;
        behind.setEndBefore(headings.pop());
    }
    const rules = headings.map((heading, i) => `${getPath(heading)} { --below-heading: ""; break-inside: avoid; `
        + `padding-bottom: 1px; ${heading.nextElementSibling === headings[i + 1] ? "--room: 160px; " : ""}}`);
    const pictures = [...text.querySelectorAll("img")];
    for (const heading of pictures.length > 0 ? [...text.querySelectorAll("h1, h2, h3, h4"), ...headings] : []) {
        const room = getRoomForPicture(heading, pictures);
        // On a sheet that is too low for both, the picture has the next one, and the heading stays with its words.
        const roomOnSheet = `max(160px, min(${room}px, (90vh - ${room}px) * 99))`;
        if (room > 0)
            rules.push(`${getPath(heading)} { --room: calc(${roomOnSheet} / var(--letters, 1)); }`);
    }
    for (const frame of text.querySelectorAll("[style*=min-height]")) // to draw in: a part of it is of no use
        if (frame.offsetHeight <= mostRoomOnSheet)
            rules.push(`${getPath(frame)} { break-inside: avoid; }`);
    for (const picture of pictures) // each may stand on a sheet of its own
        rules.push(`${getPath(picture.parentNode)} { orphans: 1; widows: 1; }`);
    const isWide = ({ style, width }) => /^[\d.]+(px)?$/.test(style.width || width) && parseFloat(style.width || width) > paperWidth;
    for (const table of [...text.querySelectorAll("table")].filter(isWide))
        rules.push(`${getPath(table)} { width: 100% !important; }`);
    stylesOnPaper.replaceSync(`@media print { ${rules.join(" ")} }`);
}

/** All that the page shows, for a letter; that needs the title as much as paper does. */
function getTextToSend(title) {
    setPaperTitle(title);
    const heading = document.createElement("h2");
    heading.textContent = getTextElement().dataset.title ?? "";
    const page = document.body.cloneNode(true);
    page.querySelectorAll(".onScreen").forEach(part => part.remove());
    // Whoever gets it doesn't write in it.
    page.querySelectorAll("[contenteditable]").forEach(text => text.replaceWith(...text.childNodes));
    return (heading.textContent && heading.outerHTML) + page.innerHTML;
}

// ---- The reader's place in a text is what is selected there, mostly a mere caret where he has clicked or written last. It
// stays with its words when the text comes anew, and whoever begins to write goes on there.

function isReaderIn(text) {
    const { anchorNode, focusNode } = document.getSelection();
    return text.contains(anchorNode) && text.contains(focusNode);
}

// Marks of a search, which pages have that are only read.
const markNames = "span, font";
const textsAndElements = NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT;

/** A place as a number that holds as long as the text is the same: so many letters and elements begin before it. */
function getPlace(node, offset) {
    const before = document.createRange();
    before.selectNodeContents(getTextElement());
    before.setEnd(node, offset);
    const elements = [...getTextElement().querySelectorAll(`:not(${markNames})`)];
    return before.toString().length + elements.filter(element => before.intersectsNode(element)).length;
}

function findPlace(place) {
    const nodes = document.createTreeWalker(getTextElement(), textsAndElements);
    for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
        const isText = node.nodeType === Node.TEXT_NODE;
        if (isText && place <= node.length)
            return [node, place];
        if (!isText && !node.matches(markNames) && place === 0)
            return [node.parentNode, [...node.parentNode.childNodes].indexOf(node)];
        place -= isText ? node.length : Number(!node.matches(markNames));
        if (place === 0 && !isText && node.matches("td:empty, th:empty"))
            return [node, 0];
    }
    return [getTextElement(), getTextElement().childNodes.length];
}

/** The letters of the text, and a sign for each element, so that places are numbers in it. */
function getLetters() {
    const nodes = document.createTreeWalker(getTextElement(), textsAndElements);
    let letters = "";
    while (nodes.nextNode())
        letters += nodes.currentNode.data ?? (nodes.currentNode.matches(markNames) ? "" : "\n");
    return letters;
}

/** Where two texts differ: from which letter on, how many letters of the former, and what stands there now. */
function getChange(before, now) {
    // How many letters are the same, by halves, as comparing long texts at once costs next to nothing.
    const countSame = (most, isSame) => {
        let same = 0;
        for (let step = most; step > 0;)
            if (same + step <= most && isSame(same, same + step))
                same += step;
            else
                step >>= 1;
        return same;
    };
    const shorter = Math.min(before.length, now.length);
    let start = countSame(shorter, (from, to) => before.slice(from, to) === now.slice(from, to));
    if (/[\ud800-\udbff]/.test(now[start - 1]))
        --start; // half a letter
    let end = countSame(shorter - start, (from, to) =>
        before.slice(before.length - to, before.length - from) === now.slice(now.length - to, now.length - from));
    if (end > 0 && /[\udc00-\udfff]/.test(now[now.length - end]))
        --end;
    return [start, before.length - end - start, now.slice(start, now.length - end)];
}

/** Where a place is once others have changed the text: the words around it tell that. When they have gone, it is the end. */
function followPlace(place, before, now) {
    if (place === before.length) // whoever wrote at the end goes on there
        return now.length;
    const [start, removed, added] = getChange(before, now);
    if (place >= start + removed)
        return place + added.length - removed;
    if (place <= start)
        return place;
    for (let most = 64; most >= 4; most >>= 1) {
        for (const [left, right] of [[most, most], [most, 0], [0, most]]) {
            const from = Math.max(0, place - left);
            const found = now.indexOf(before.slice(from, place + right), Math.max(0, start - left));
            if (found >= 0)
                return found + place - from;
        }
    }
    return now.length;
}

/** Before the text comes anew. What this answers leads the reader back then; false when he hasn't been in its words. */
function holdReadersPlace() {
    const before = getLetters();
    if (!isReaderIn(getTextElement()) || !before.trim())
        return () => false;
    const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection();
    const places = [getPlace(anchorNode, anchorOffset), getPlace(focusNode, focusOffset)];
    const { scrollX, scrollY } = window;
    return () => {
        const now = getLetters();
        const [anchor, focus] = places.map(place => followPlace(place, before, now));
        const getWords = (text, from, to) => text.slice(Math.min(from, to), Math.max(from, to));
        const isSame = getWords(now, anchor, focus) === getWords(before, ...places); // else he hasn't selected them
        document.getSelection().setBaseAndExtent(...findPlace(isSame ? anchor : focus), ...findPlace(focus));
        window.scrollTo(scrollX, scrollY);
        return true;
    };
}

/** What the program keeps until he comes back: the text's address, the lines in sight, where he goes on, and the letters. */
function tellReadersPlace() {
    const { focusNode, focusOffset } = document.getSelection();
    const letters = getLetters();
    const isInWords = isReaderIn(getTextElement()) && letters.trim();
    return [location.href, readingPlace, isInWords ? getPlace(focusNode, focusOffset) : null, isInWords ? letters : ""];
}

/** There, or behind a word that he has looked for. */
function goOnAt(place, letters, word) {
    const found = getWordRange(word);
    if (found)
        document.getSelection().collapse(found.endContainer, found.endOffset);
    else if (place !== null && !isReaderIn(getTextElement()))
        document.getSelection().collapse(...findPlace(followPlace(place, letters, getLetters())));
}

// ---- What a reader writes is in sight

// What is pasted brings these along. Others could hide words, and what is written after them, too: pages let theirs fade in,
// or stand behind a picture.
const looksOfWriting = new RegExp("^(color|background-color|font|text-(align|decoration|indent|transform|wrap)"
    + "|white-space|vertical-align|list-style|direction|unicode-bidi|margin|padding|border|width|float|clear|display|flex)");
const hidingLooks = /^(position|top|left|right|bottom|inset|visibility|opacity|clip|filter|mask|transform|z-index|animation|overflow)/;

function isHiding(name, value) {
    return hidingLooks.test(name) || (name === "font-size" && parseFloat(value) === 0)
        || (name === "text-indent" && parseFloat(value) < -200) || (/^margin/.test(name) && value.startsWith("-"))
        || (name === "display" && value === "none") || (name === "flex-shrink" && value === "0"); // cards beyond the edge
}

function isLookOfWriting(name, value, element) {
    if (name === "height" || (name === "width" && !/^(left|right)$/.test(element.style.cssFloat))) // words have their own
        return parseFloat(value) !== 0 && element.matches("img, table, tr, td, th, col, colgroup, hr");
    if (name === "min-height")
        return parseFloat(value) > 0 && (parseFloat(element.style.borderTopWidth) > 0 // a frame to draw in
            || (parseFloat(element.style.borderBottomWidth) > 0 && !element.textContent.trim())); // a line to write on
    if (name === "break-after")
        return element.matches("hr"); // see keepPageBreaks() in lmedit.js
    return looksOfWriting.test(name) && !isHiding(name, value) && !/url\(|^initial$/i.test(value);
}

function dropLooks(element, isDropped) {
    const { style } = element;
    for (const name of [...style])
        if (isDropped(name, style.getPropertyValue(name), element))
            style.removeProperty(name);
}

/** A note or a book from elsewhere may bring looks that hide it, or all that stands around it. */
function keepInSight(text = getTextElement()) {
    text.querySelectorAll("style, link").forEach(sheet => sheet.remove());
    text.querySelectorAll("[hidden]").forEach(element => element.hidden = false);
    text.querySelectorAll("[style]").forEach(element => dropLooks(element, (name, value) =>
        isHiding(name, value) || (/^(max-)?height$/.test(name) && parseFloat(value) === 0)));
    AdjustDocumentColors(); // knows its words by their looks
}

/** Somebody has changed it in another window. Whoever writes here has that already. */
function renewText(html) {
    if (getTextElement().isContentEditable)
        return;
    const returnToPlace = holdReadersPlace();
    getTextElement().innerHTML = html;
    keepInSight();
    pageWords = selectedText = null;
    AdjustDocumentColors();
    if (!returnToPlace())
        document.getSelection().removeAllRanges(); // the engine would put one at the start
}

/**
 * Whether Home has no way to go, as nothing stands before the caret in its line. From an empty line the engine would go to
 * the start of the whole text, or choose all up to there.
 */
function staysAtLineStart(event) {
    const selection = document.getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    if (event.key !== "Home" || event.ctrlKey || event.altKey || !isReaderIn(getTextElement()))
        return false;
    const letter = focusNode.data?.[focusOffset - 1];
    if (letter && letter !== "\n") // where a long line is broken, only the engine knows on which side the caret is
        return false;
    selection.collapse(focusNode, focusOffset);
    selection.modify("extend", "backward", "paragraphboundary");
    const isAtStart = selection.isCollapsed;
    if (isAtStart && !event.shiftKey)
        selection.collapse(focusNode, focusOffset);
    else
        selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    return isAtStart;
}

/**
 * Whoever comes to his own text by keys is at its end, where letters would go, too. Whether they lead on from there: in
 * a long text some only turn the page, and others mark the words that follow in sight.
 */
function comeToEnd({ key, shiftKey }) {
    const { scrollHeight } = document.documentElement;
    const turnsPage = scrollHeight > window.innerHeight && /^Arrow(Up|Down)$/.test(key);
    const leadsOn = shiftKey ? /^(Arrow(Left|Up)|Home)$/.test(key) : /^(Arrow|Home|End)/.test(key) && !turnsPage;
    if (!isOwnText || !leadsOn)
        return false;
    document.getSelection().selectAllChildren(getTextElement());
    document.getSelection().collapseToEnd();
    if (shiftKey)
        window.scrollTo(0, scrollHeight);
    return true;
}

/** Keys lead on from there, and choose words, as they do while he writes. */
function takePlaceAlong(event) {
    const steps = { Home: ["backward", "lineboundary"], End: ["forward", "lineboundary"], ArrowUp: ["backward", "line"],
        ArrowDown: ["forward", "line"], ArrowLeft: ["backward", "character"], ArrowRight: ["forward", "character"] };
    const [direction, unit] = steps[event.key] ?? [];
    const selection = document.getSelection();
    const text = getTextElement();
    const isPlaced = isReaderIn(text);
    if (event.altKey || text.isContentEditable || !(isPlaced || comeToEnd(event)))
        return;
    if (["PageUp", "PageDown", " "].includes(event.key)) // what he types next doesn't replace words that he has left
        selection.collapseToEnd();
    const isStep = event.ctrlKey && !event.shiftKey && unit === "character" && !isOwnText; // see beginSelection()
    if (!unit || isStep || (event.ctrlKey && unit === "line"))
        return;
    if (event.shiftKey && !selection.isCollapsed) // the engine goes on from there
        return;
    if (unit === "lineboundary" && (event.ctrlKey || !(isPlaced || event.shiftKey))) { // as they do in pages
        const isEnd = event.key === "End";
        const end = isEnd ? text.childNodes.length : 0;
        event.shiftKey ? selection.extend(text, end) : selection.collapse(text, end);
        window.scrollTo(0, isEnd ? document.documentElement.scrollHeight : 0);
        event.preventDefault(); // the engine would scroll on its own way, and stop half-way
    } else if (!staysAtLineStart(event)) {
        selection.modify(event.shiftKey ? "extend" : "move", direction, event.ctrlKey ? "word" : unit);
    }
    if (event.shiftKey) {
        event.preventDefault();
        event.stopImmediatePropagation();
    }
}

// ---- Another text in the frame of this page

// What a text leaves behind, some 25 times its size, may stay as long as the page is there.
const mostLettersOfPage = 2.5e6;
let lettersShown = 0;

/** Answers false when the page must be loaded: since the text belongs into another frame, or it is time to clean up. */
function showText(address, frame, html, state) {
    window.tellChange?.();
    lettersShown += html.length;
    const hasFrame = window.showBookText ? frame !== "simple" : document.body.className === frame;
    if (!hasFrame || lettersShown > mostLettersOfPage)
        return false;
    document.body.className = frame;
    history.replaceState(null, "", address);
    const element = getTextElement();
    if (element.isContentEditable)
        element.contentEditable = false; // else the engine puts a caret at the start of the next text
    element.innerHTML = html;
    // A text on its own brings along the element that it stands in.
    const inner = element.querySelector("#BookView");
    if (element !== document.body)
        inner?.replaceWith(...inner.childNodes);
    document.getSelection().removeAllRanges();
    pageWords = selectedText = null;
    isPlaceClicked = false;
    readingPlace = "";
    placedAt = -1;
    window.scrollTo(0, 0);
    if (frame === "simple")
        AdjustDocumentColors();
    else
        window.showBookText(state);
    scrollToAnchor(decodeURIComponent(new URL(address).hash.slice(1)));
    return true;
}

/** Some programs take HTML that doesn't say otherwise for Latin. */
function offerText(data, html, text) {
    // Word processors know tabs by this only.
    const columns = html.replace(/(?<=<span style="white-space: ?pre;?">\t*)\t/g, "&#9;");
    data.setData("text/html", `<meta http-equiv="Content-Type" content="text/html; charset=utf-8">${columns}`);
    data.setData("text/plain", text);
}

/** Of copies and drags that the engine makes by itself. What is chosen may be seized behind a line's last word, too. */
function handOver(event) {
    const isSelection = event.clipboardData || !/^(A|IMG)$/.test(event.target.nodeName);
    const forms = isSelection && getSelectionToCopy();
    if (!forms)
        return;
    if (!forms.length) {
        document.getSelection().removeAllRanges(); // else the engine would copy it, and what was copied before were lost
        return;
    }
    offerText(event.clipboardData ?? event.dataTransfer, ...forms);
    if (event.clipboardData)
        event.preventDefault(); // else it takes its own
}

// ---- The engine begins no selection in the left half of a link's first letter, which is where the word before it ends, nor on
// an enlarged page between two letters: it looks for the mouse at the one, and finds the selection at the other.

let drawnFrom = null;

/** What it takes for the place of the mouse is a corner of the pixel on the screen. */
function isBetweenLetters({ target, clientX, clientY }, place) {
    const corner = [clientX, clientY].map(at => Math.floor(at * devicePixelRatio) / devicePixelRatio);
    if (corner[0] === clientX && corner[1] === clientY || target === document.documentElement) // which has the scroll bar
        return false;
    const other = document.caretRangeFromPoint(...corner);
    return other?.startContainer !== place.startContainer || other.startOffset !== place.startOffset;
}

let pressedChosen = null; // a place in what is chosen, which may be dragged away
let isLineClicked = false; // three clicks choose it, for the engine up to the start of the next one

function pressText(event) {
    if (event.button === 0)
        isLineClicked = event.detail > 2;
    const link = event.target.closest?.("a[href]");
    const isAlone = event.button === 0 && event.detail === 1 && !event.shiftKey;
    const place = isAlone && document.caretRangeFromPoint(event.clientX, event.clientY);
    drawnFrom = pressedChosen = null;
    if (place?.startContainer?.nodeType !== Node.TEXT_NODE)
        return;
    const isAtStart = link && !link.isContentEditable && (place.startOffset === 0 || !link.contains(place.startContainer));
    const isWritten = event.target.isContentEditable && !document.activeElement.isContentEditable; // from now on
    const isHeld = getSelectionRange()?.isPointInRange(place.startContainer, place.startOffset);
    if (isHeld && !event.target.isContentEditable)
        pressedChosen = place;
    if (!isAtStart && (isWritten || isHeld || !isBetweenLetters(event, place)))
        return;
    drawnFrom = place;
    event.preventDefault();
    document.getSelection().collapse(place.startContainer, place.startOffset);
}

function selectFromThere(event) {
    const end = drawnFrom && event.buttons & 1 ? document.caretRangeFromPoint(event.clientX, event.clientY) : null;
    if (end)
        document.getSelection().setBaseAndExtent(drawnFrom.startContainer, drawnFrom.startOffset,
            end.startContainer, end.startOffset);
}

/** It wasn't dragged. The engine would leave no place where the reader clicked. */
function leaveChosen(event) {
    if (!pressedChosen || event.defaultPrevented)
        return;
    event.preventDefault();
    document.getSelection().collapse(pressedChosen.startContainer, pressedChosen.startOffset);
}

/** To the engine, a raised number and the word beside it are one. */
function leaveNumbersBesideWord() {
    const range = getSelectionRange();
    const [first, last] = range ? [[range.startContainer, range.startOffset], [range.endContainer, range.endOffset]] : [];
    if (!range || range.commonAncestorContainer.isContentEditable || first[0] === last[0])
        return;
    const isChosen = text => range.intersectsNode(text) && !(text === first[0] && first[1] === text.length) &&
        !(text === last[0] && last[1] === 0);
    const texts = [];
    for (const walker = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT); walker.nextNode();) {
        const raised = walker.currentNode.parentElement.closest("sup");
        if (isChosen(walker.currentNode) && !(raised && isRaisedNumber(raised)))
            texts.push(walker.currentNode);
    }
    if (!texts.length)
        return;
    const [start, end] = [texts[0], texts.at(-1)];
    document.getSelection().setBaseAndExtent(start, start === first[0] ? first[1] : 0,
        end, end === last[0] ? last[1] : end.length);
}

document.addEventListener("click", leaveChosen);
document.addEventListener("dblclick", leaveNumbersBesideWord);
document.addEventListener("mousedown", pressOtherColumn);
document.addEventListener("mousedown", pressText);
document.addEventListener("mousemove", selectFromThere);

document.addEventListener("copy", handOver);
document.addEventListener("dragstart", handOver);
document.addEventListener("click", followLink, true);
document.addEventListener("mouseover", watchLinks);
document.documentElement.addEventListener("mouseleave", leavePage);
document.addEventListener("mousemove", followPointer);
document.addEventListener("keydown", () => topAtKey = window.scrollY, true);
document.addEventListener("keydown", stayInSentence);
document.addEventListener("contextmenu", event => {
    if (event.button < 0 && document.activeElement === document.body)
        window.scrollTo(0, topAtKey);
    const place = event.button >= 0 && document.caretRangeFromPoint(event.clientX, event.clientY);
    if (place && !getSelectionRange() && document.querySelector("a[data-verse]")) // the menu is about that verse
        document.getSelection().collapse(place.startContainer, place.startOffset);
    followPointer(getMenuPlace(event) ?? { clientX: 0, clientY: 0 });
    reportHit();
}, true);
document.addEventListener("selectionchange", OnBodySelect);
// The pages of books keep the reader's place by themselves.
if (document.body.className === "simple") {
    AdjustDocumentColors();
    document.addEventListener("keydown", event => beginSelection(event));
    document.addEventListener("keydown", event => goByEar(event, readOn));
    window.keepReadingPlace = keepLines;
    watchReadingPlace();
    window.addEventListener("scroll", watchDestination, { passive: true });
    window.addEventListener("load", async () => {
        await document.fonts.ready; // a page that is loaded again has other lines before
        findDestination(decodeURIComponent(location.hash.slice(1)));
        goToMark();
        watchDestination();
        // The engine goes to names only, and first to where a page was that is loaded again. The reader may have gone on.
        const wanted = destination;
        if (!location.hash)
            setTimeout(() => window.scrollY || destination !== wanted || scrollToAnchor(""));
    });
}
