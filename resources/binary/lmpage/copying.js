"use strict";

// What is selected, whatever way it leaves the page by.

/** Verse numbers, notes and Strong's numbers. Outside of Bibles, raised text without a link may be text. */
function isRaisedNumber(raised) {
    const link = "a[href], a[name]"; // what was pasted stands in one without either
    return document.body.className === "bible" || raised.closest(link) !== null || raised.querySelector(link) !== null;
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

/** The cells before the first one, without which its row would begin in another column than those below. */
function keepColumns(holder, { startContainer, endContainer }) {
    const cells = [];
    let cell = (startContainer.closest ? startContainer : startContainer.parentNode).closest("td, th");
    for (; cell && !cell.parentNode.contains(endContainer); cell = cell.parentNode.closest("td, th"))
        cells.unshift(cell);
    const rows = holder.querySelectorAll("tr");
    cells.forEach(({ parentNode, cellIndex }, i) =>
        rows[i]?.prepend(...[...parentNode.cells].slice(0, cellIndex).map(other => other.cloneNode())));
}

/** Half of a verse's number would be that of another one. Who begins in it means the verse. */
function withWholeNumbers(range) {
    const { startContainer: start, startOffset, endContainer: end, endOffset } = range;
    const getNumber = ({ data, parentElement }, offset) =>
        document.body.className === "bible" && offset > 0 && offset < data?.length && parentElement.closest("sup");
    const [first, last] = [getNumber(start, startOffset), getNumber(end, endOffset)];
    const whole = range.cloneRange();
    if (first)
        whole.setStartBefore(first);
    if (last)
        first === last ? whole.setEndAfter(last) : whole.setEndBefore(last);
    return whole;
}

/** A copy of what lies in the range, as far as it is text. */
function getContents(range) {
    const holder = document.createElement("div");
    const hasNames = document.querySelectorAll(".parallel h4").length > 1; // that of a single column is its heading
    const texts = getSelectedTexts(range).filter(({ isName }) => !isName || !hasNames);
    if (texts.length) {
        holder.append(...getColumns(texts));
        return holder;
    }
    holder.append(withWholeNumbers(range).cloneContents());
    keepColumns(holder, range);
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
        cell.prepend(`${names.cells[cell.cellIndex].textContent.replace(/^.*\d \((.*)\)$/, "$1")}: `);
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

/** Those of inner lists are set in. */
function writeItemSigns(holder) {
    for (const list of holder.querySelectorAll("ol, ul")) {
        let room = "";
        for (let around = list.parentElement.closest("ol, ul"); around; around = around.parentElement.closest("ol, ul"))
            room += "\u00a0".repeat(4);
        let number = list.start ?? 1;
        const items = [...list.children].filter(item => item.nodeName === "LI");
        const isFilled = item => item.textContent.trim() || item.querySelector("img");
        const [first, last] = [items.findIndex(isFilled), items.findLastIndex(isFilled)]; // he may have begun behind an item
        items.forEach((item, i) => {
            number = item.value || number;
            let line = item;
            while (/^(P|DIV)$/.test(line.firstElementChild?.nodeName) && !line.firstChild.data?.trim())
                line = line.firstElementChild;
            if (i >= first && i <= last)
                line.prepend(room + getItemSign(item, number));
            ++number;
        });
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
    return holder.innerText.replace(/\n{3,}/g, "\n\n").replace(/^\u00a0+/gm, room => " ".repeat(room.length));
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

/** As formatted text, and as plain text with its lines. */
function getBookCopy(range) {
    const holder = document.createElement("div");
    const contents = getContents(range);
    if (window.isPartOfVerse?.())
        contents.querySelectorAll("a[name]").forEach(verse => verse.replaceWith(...verse.childNodes));
    holder.innerHTML = external.CleanCopy(contents.innerHTML);
    fitForOthers(holder);
    const html = holder.innerHTML;
    return [html, getLines(holder)];
}

/** Empty for nothing, such as the gap between two words. */
function getCopy(range) {
    const [html, text] = isOwnText ? getOwnCopy(range) : getBookCopy(range);
    return text.trim() || /<img\b/.test(html) ? [html, text] : [];
}

/** What is selected, whatever way it leaves the page by. What the reader is writing is his own. */
function getSelectionToCopy() {
    const range = getSelectionRange();
    const place = range?.startContainer;
    if (!range || (place.nodeType === Node.TEXT_NODE ? place.parentElement : place).isContentEditable)
        return null;
    return getCopy(range);
}

function getTextToCopy() {
    const text = document.createRange();
    text.selectNodeContents(getTextElement());
    return getCopy(text);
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
