"use strict";

// Books side by side. The engine selects line by line through all columns; the reader means those from where the
// selection begins to where it ends.

const columnCells = ".simple > .parallel > * > tr > td, .parallel .parallel > * > tr > td";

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

/** Thousands of ranges would make each later change of the page slow, so whole cells go without. */
function copyPart(range, cell) {
    const isWhole = [0, cell.childNodes.length].every(end => range.comparePoint(cell, end) === 0);
    return isWhole ? [...cell.cloneNode(true).childNodes] : [cutRange(range, cell).cloneContents()];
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
    const touched = [];
    for (const cell of document.querySelectorAll(columnCells)) {
        if (!range.intersectsNode(cell) || cell.querySelector(".parallel"))
            continue;
        const text = document.createElement("td");
        text.append(...copyPart(range, cell));
        const isName = text.textContent.trim() === text.querySelector("h4")?.textContent.trim();
        const name = cell.querySelector("h4") ?? cell.closest("table").rows[0].cells[cell.cellIndex].querySelector("h4");
        touched.push({ cell, text, isName, column: names.indexOf(name), row: cell.contains(name) ? 0 : cell.parentElement.rowIndex });
    }
    const texts = touched.filter(({ text }) => text.textContent.trim());
    const isInCell = node => (node.parentElement ?? document.body).closest(columnCells);
    if (!texts.length || !isInCell(range.startContainer) || !isInCell(range.endContainer))
        return texts;
    // To the gap, it ends before the first word of the lower one; after three clicks, before that of another column.
    const start = touched[0];
    const end = touched.at(-1).column === start.column ? touched.at(-1) : texts.at(-1);
    const [first, last] = [start.column, end.column].sort((a, b) => a - b);
    // In the gap between two verses, it begins behind the last word of the upper one, whose row isn't meant.
    const isInGap = start.row < end.row && start !== texts[0] && start.cell.textContent.trim();
    const meant = texts.filter(({ column, row }) =>
        first <= column && column <= last && !(isInGap && row === start.row));
    // Of the column beside, a selection may have touched the number of a verse.
    const columns = new Set(meant.filter(({ text }) => hasWords(text)).map(({ column }) => column));
    return columns.size ? meant.filter(({ column }) => columns.has(column)) : meant;
}

/** "John 3:16-18", or "Psalm 92,1-4" after "Psalm 92,1-2". */
function joinVerses(first, last) {
    const start = first.replace(/(?<=\d)-.*$/, "");
    const chapter = start.match(/^.*\d[:,.]/)?.[0];
    const end = chapter && last.startsWith(chapter) ? last.match(/\d+$/)?.[0] : last;
    return first === last ? first : `${start}-${end}`;
}

/** Which verses they are; some Bibles have the end of Romans in chapter 14. Empty for other texts. */
function getPassage(texts) {
    const verses = texts.map(({ cell }) => cell.dataset.name).filter(name => name);
    const getChapter = name => Number(name.match(/(\d+)[:,.]\d/)?.[1]);
    const starts = verses.map((_, i) => i).filter(i => i === 0 || getChapter(verses[i]) < getChapter(verses[i - 1]));
    return starts.map((start, i) => joinVerses(verses[start], verses[(starts[i + 1] ?? verses.length) - 1])).join("; ");
}

/** "John 3:16 (KJV)", as all copied passages are headed: so a text that they are pasted into knows whose verses they are. */
function getColumnName(heading, texts) {
    const passage = getPassage(texts);
    return passage ? `${passage} (${heading.innerHTML.replace(/, chapter \d+$/, "")})` : heading.innerHTML;
}

/** One book's text as it is; of several a table that says which is which. */
function getColumns(texts) {
    const names = [...document.querySelectorAll(".parallel h4")];
    const sort = numbers => [...new Set(numbers)].sort((a, b) => a - b);
    const columns = sort(texts.map(({ column }) => column));
    if (columns.length === 1)
        return texts.flatMap(({ text }) => [...text.childNodes, " "]).slice(0, -1);
    const table = document.createElement("table");
    table.className = "columnsOfBooks";
    table.cellPadding = 6;
    const heads = table.insertRow();
    for (const column of columns)
        heads.insertCell().innerHTML = `<b>${getColumnName(names[column], texts.filter(text => text.column === column))}</b>`;
    for (const row of sort(texts.map(({ row }) => row))) {
        table.insertRow().append(...columns.map(column => {
            const found = texts.find(text => text.row === row && text.column === column);
            found?.text.querySelector("h4")?.remove();
            return found?.text ?? document.createElement("td");
        }));
    }
    return [table];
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
