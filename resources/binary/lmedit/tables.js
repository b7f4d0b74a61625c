// Tables, and the keys that lead from cell to cell and from column to column.

/** The cell of a table in the text; null where there is none. */
function getCell(node) {
    const cell = (node.closest ? node : node.parentNode).closest("td, th");
    return editedText.contains(cell) ? cell : null;
}

/** Below the last one, of the same looks. */
function addRow(table) {
    const last = [...table.rows].at(-1);
    const row = last.cloneNode(true);
    for (const cell of row.cells) {
        let line = cell;
        while (line.firstChild?.matches?.("p, div, font, span, b, i, u")) {
            line.replaceChildren(line.firstChild);
            line = line.firstChild;
        }
        line.replaceChildren(document.createElement("br"));
    }
    doStep(() => last.after(row));
    return row;
}

/** From a table's cell, Up and Down lead to the one above and below. The engine goes on to the next in the row. */
function stepInColumn(event) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const selection = document.getSelection();
    const { focusNode, focusOffset } = selection;
    const cell = step && focusNode && getCell(focusNode);
    const isOther = event.shiftKey || event.ctrlKey || event.altKey || !selection.isCollapsed;
    if (!cell || isOther || !editedText.isContentEditable)
        return;
    event.preventDefault();
    const { left, height } = getCaretBox();
    selection.modify("move", step > 0 ? "forward" : "backward", "line");
    const isInCell = cell.contains(selection.focusNode);
    if (isInCell && (selection.focusNode !== focusNode || selection.focusOffset !== focusOffset))
        return; // to its next line
    selection.collapse(focusNode, focusOffset);
    const table = cell.closest("table");
    const own = cell.getBoundingClientRect();
    const column = Math.max(own.left + 1, Math.min(left, own.right - 1));
    const { rowIndex } = cell.parentNode;
    const rows = step > 0 ? [...table.rows].slice(rowIndex + 1) : [...table.rows].slice(0, rowIndex).reverse();
    const there = rows.flatMap(row => [...row.cells]).find(other => { // one may reach over several rows or columns
        const box = other.getBoundingClientRect();
        return box.left <= column && (column < box.right || !other.nextElementSibling);
    });
    const getNext = node => step > 0 ? node.nextSibling : node.previousSibling;
    let beside = getNext(table);
    while (beside?.nodeType === Node.TEXT_NODE && !beside.data.trim())
        beside = getNext(beside);
    if (there) {
        there.scrollIntoView({ block: "nearest" });
        const box = there.getBoundingClientRect();
        const x = Math.max(box.left + 1, Math.min(left, box.right - 1));
        const place = document.caretRangeFromPoint(x, step > 0 ? box.top + height / 2 + 2 : box.bottom - height / 2 - 2);
        const isThere = place && there.contains(place.startContainer);
        isThere ? selection.collapse(place.startContainer, place.startOffset) : selection.collapse(there, 0);
    } else if (beside) {
        const words = document.createRange();
        words.selectNodeContents(beside);
        words.collapse(step > 0);
        selection.collapse(words.startContainer, words.startOffset);
    } else { // what follows may stand around the table
        const end = [...table.querySelectorAll("td, th")].at(step > 0 ? -1 : 0);
        selection.collapse(end, step > 0 ? end.childNodes.length : 0);
        selection.modify("move", step > 0 ? "forward" : "backward", "line");
        if (table.contains(selection.focusNode))
            selection.collapse(focusNode, focusOffset);
    }
    showCaret();
}

/** What is pasted, when it is one table; else null. */
function getTableAlone(text) {
    const table = text.childElementCount === 1 && text.querySelector(":scope > table");
    return table && !table.caption && text.textContent.trim() === table.textContent.trim() ? table : null;
}

/**
 * Cells alone go into empty cells from the given one on, or become rows before it. Answers what puts them there, which tells the
 * place behind them; null where there is no room.
 */
function findRoomForCells(text, cell) {
    const pasted = getTableAlone(text);
    if (!pasted || !cell)
        return null;
    const rows = [...pasted.rows].map(row => [...row.cells]);
    const table = cell.closest("table");
    const places = rows.map((cells, i) => cells.map((_, j) => table.rows[cell.parentNode.rowIndex + i]?.cells[cell.cellIndex + j]));
    const isFree = place => place && !place.textContent.trim() && !place.querySelector("img, table");
    const areFree = places.flat().every(isFree);
    const isRow = cells => cells.length > 1 && cells.length === cell.parentNode.cells.length; // one may be a frame
    if (!areFree && !rows.every(isRow))
        return null;
    return () => {
        const filled = rows.flatMap((cells, i) => {
            const row = areFree ? null : cell.parentNode.cloneNode(true);
            row && cell.parentNode.before(row);
            return cells.map((from, j) => {
                const to = row?.cells[j] ?? places[i][j];
                to.replaceChildren(...(from.hasChildNodes() ? from.childNodes : [document.createElement("br")]));
                return to;
            });
        });
        const end = [filled.at(-1), filled.at(-1).childNodes.length];
        return [...end, ...end];
    };
}

function pasteCells(text) {
    const { anchorNode, focusNode } = document.getSelection();
    const cell = getCell(focusNode);
    const fill = cell?.contains(anchorNode) ? findRoomForCells(text, cell) : null;
    fill && doStep(fill);
    return Boolean(fill);
}

/** One cell that is pasted at words means its own, and so do those of a column that has no room in a table. */
function takeWordsOfCells(text) {
    const table = getTableAlone(text);
    const cells = table ? [...table.querySelectorAll("td, th")] : [];
    const { startContainer, startOffset } = document.getSelection().getRangeAt(0);
    const isAtWords = cells.length === 1 && [-1, 1].some(step => getLineBeside(startContainer, startOffset, step).trim());
    if (!(isAtWords || getCell(startContainer)) || cells.length !== table?.rows.length)
        return;
    const lines = cells.map(cell => {
        const line = text.ownerDocument.createElement("div");
        line.append(...cell.childNodes);
        return line;
    });
    table.replaceWith(...(lines.length > 1 ? lines : lines[0].childNodes));
}

/** Of a row with one cell, which looks like a paragraph. Lines to write on are deleted one by one, as anywhere, and whoever
 * holds the key down deletes letters. */
function getEmptyRow() {
    const { isCollapsed, focusNode } = document.getSelection();
    const cell = isCollapsed && getCell(focusNode);
    const isEmpty = cell && /^\n?$/.test(cell.innerText) && !cell.querySelector("img, hr, table");
    return isEmpty && !lastKey?.repeat && cell.parentNode.cells.length === 1 && cell.parentNode;
}

/** The engine would take cells away, and what is written next would stand in another column. */
function emptyCells(range, cells) {
    const getRests = cell => {
        const marked = cutRange(range, cell);
        const [before, behind] = [marked.cloneRange(), marked.cloneRange()];
        before.collapse(true);
        before.setStart(cell, 0);
        behind.collapse();
        behind.setEnd(cell, cell.childNodes.length);
        return [before, behind].map(rest => rest.cloneContents());
    };
    const marked = cells.filter(cell => !cutRange(range, cell).collapsed);
    if (marked.length < 2)
        return false;
    const rests = marked.map(getRests); // a step moves the range
    let last = rests[0][0];
    while (last.lastChild)
        last = last.lastChild;
    const getCaret = () => {
        if (!last.isConnected)
            return [marked[0], 0];
        const [words] = last.nodeType === Node.TEXT_NODE ? findLetter(last, last.length, -1) : []; // in his line
        if (words) {
            words.data = words.data.replace(/ $/, "\u00a0"); // the engine would take the blank away
            return [words, words.length];
        }
        const line = document.createElement("br"); // he writes on in the line that he has emptied
        last.nodeType === Node.TEXT_NODE ? last.replaceWith(line) : last.after(line);
        return [line.parentNode, [...line.parentNode.childNodes].indexOf(line)];
    };
    doStep(() => {
        marked.forEach((cell, i) => cell.replaceChildren(...rests[i]));
        marked.filter(cell => !cell.textContent && !cell.querySelector("img, br"))
            .forEach(cell => cell.replaceChildren(document.createElement("br")));
        const caret = getCaret();
        return [...caret, ...caret];
    });
    return true;
}

/** The rows in which marked words of several cells stand. */
function getMarkedRows(range) {
    const around = range?.commonAncestorContainer;
    const table = /^T(R|ABLE|BODY|HEAD)$/.test(around?.nodeName) ? around.closest("table") : null;
    return [...table?.rows ?? []].filter(row => range.intersectsNode(row));
}

/** What is typed over marked words of several cells stands where the first ones did. */
function typeOverCells() {
    const range = getSelectionRange();
    const isEmptied = emptyCells(range, getMarkedRows(range).flatMap(row => [...row.cells]));
    if (isEmptied)
        passedText = editedText.innerHTML;
    return isEmptied;
}

/** Whole rows that are marked are emptied first, then they go. The engine would leave one, and empty ones for ever. */
function deleteRows() {
    const range = getSelectionRange();
    const empty = getEmptyRow();
    const rows = empty ? [empty] : getMarkedRows(range);
    if (rows.length === 0)
        return false;
    const table = rows[0].closest("table");
    const cells = rows.flatMap(row => [...row.cells]);
    const text = cells.map(cell => cell.textContent).join("");
    const isWhole = empty
        || (cells.every(cell => range.intersectsNode(cell)) && range.toString().trim() === text.trim());
    if (!isWhole)
        return emptyCells(range, cells);
    if (rows.length === table.rows.length)
        return false;
    doStep(() => {
        if (text.trim() || cells.some(cell => cell.querySelector("img"))) {
            cells.forEach(cell => cell.replaceChildren(document.createElement("br")));
            return [cells[0], 0, cells.at(-1), 0];
        }
        const below = table.rows[rows.at(-1).rowIndex + 1];
        const cell = below ? below.cells[0] : [...table.rows[rows[0].rowIndex - 1].cells].at(-1);
        const place = [cell, below ? 0 : cell.childNodes.length];
        rows.forEach(row => row.remove());
        return [...place, ...place];
    });
    return true;
}

/** In the last one, who goes on needs another row. */
function goToNextCell(cell, step) {
    linkLastReference();
    const table = cell.closest("table");
    const cells = [...table.querySelectorAll("td, th")];
    const next = cells[cells.indexOf(cell) + step] ?? (step > 0 && addRow(table).cells[0]);
    if (!next)
        return false;
    document.getSelection().selectAllChildren(next);
    document.getSelection().collapseToEnd();
    showCaret();
    return true;
}

/** Behind a tab the engine would part no line that has looks of its own, and go on at its end. By another name it isn't one. */
function partBehindTab(event) {
    const { focusNode, focusOffset } = document.getSelection();
    if (event.inputType !== "insertParagraph" || !focusNode)
        return;
    const isAtStart = focusNode.nodeType === Node.TEXT_NODE && focusOffset === 0;
    const around = (focusNode.closest ? focusNode : focusNode.parentElement).closest(`span[style='${lookOfTabs}']`);
    const tab = around ?? (isAtStart ? focusNode.previousSibling : focusNode.childNodes[focusOffset - 1]);
    if (!tab?.matches?.(`span[style='${lookOfTabs}']`))
        return;
    tab.setAttribute("style", "white-space: pre;");
    editedText.addEventListener("input", tidyTabs, { once: true });
}

/** To the next column. A reference is finished by it, too. */
function insertTab() {
    const chosen = getLooks();
    document.execCommand("insertText", false, "\t");
    const selection = document.getSelection();
    const { focusNode, focusOffset } = selection;
    selection.modify("move", "backward", "character");
    linkTypedReference("\t");
    selection.collapse(focusNode, focusOffset);
    restoreLooks(chosen);
}

/** It would leave the text, and the letters behind it would go elsewhere. Who only reads goes from link to link. */
function indent(event) {
    if (event.key !== "Tab" || event.ctrlKey || event.altKey || !editedText.isContentEditable)
        return;
    event.preventDefault();
    const { focusNode: place, focusOffset } = document.getSelection();
    const around = (place?.closest ? place : place?.parentElement)?.closest("li, td, th"); // when empty the place itself
    const isInList = around?.matches("li");
    const isItemBegun = isInList && getLineBeside(place, focusOffset, -1).trim() !== "";
    if (around && !isInList && goToNextCell(around, event.shiftKey ? -1 : 1))
        return;
    if ((isInList && !isItemBegun) || event.shiftKey || getSelectionRange()) // what is marked stays
        changeParagraph(event.shiftKey ? "outdent" : "indent");
    else
        insertTab();
}
