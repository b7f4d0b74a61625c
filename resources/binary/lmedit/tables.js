// Tables, and the keys that lead from cell to cell and from column to column.

/** For each row the cells that stand there, column by column. One that reaches over several rows stands in each of them. */
function getGrid(table) {
    const rows = [...table.rows];
    const grid = rows.map(() => []);
    rows.forEach((row, top) => {
        for (const cell of row.cells) {
            let left = 0;
            while (grid[top][left])
                ++left;
            const end = cell.rowSpan > 0 ? top + cell.rowSpan : rows.length;
            for (let i = top; i < end && rows[i]?.parentNode === row.parentNode; ++i)
                for (let j = left; j < left + cell.colSpan; ++j)
                    grid[i][j] ??= cell;
        }
    });
    return grid;
}

/** Each of a row of the grid, once. */
function getCellsOnce(cells) {
    return [...new Set(cells)].filter(cell => cell);
}

function countRows(grid, cell) {
    return grid.filter(cells => cells.includes(cell)).length;
}

/** Another one with its words: a step changes no attributes. */
function reachOverRows(cell, count) {
    const other = cell.cloneNode(false);
    other.removeAttribute("rowspan");
    if (count > 1)
        other.rowSpan = count;
    other.append(...cell.childNodes);
    cell.replaceWith(other);
    return other;
}

/** Below the last one, of the same looks. */
function addRow(table) {
    const last = [...table.rows].at(-1);
    const grid = getGrid(table);
    const above = getCellsOnce(grid.at(-1));
    const row = last.cloneNode(false);
    row.append(...above.map(cell => cell.cloneNode(true)));
    for (const cell of row.cells) {
        cell.removeAttribute("rowspan");
        let line = cell;
        while (line.firstChild?.matches?.("p, div, font, span, b, i, u")) {
            line.replaceChildren(line.firstChild);
            line = line.firstChild;
        }
        line.replaceChildren(document.createElement("br"));
    }
    doStep(() => {
        for (const cell of above) // not into the new one
            if (cell.rowSpan !== countRows(grid, cell))
                reachOverRows(cell, countRows(grid, cell));
        last.after(row);
    });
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

/** As many as are pasted, of its looks. Answers their cells; one that reaches over the row from above reaches over them, too. */
function addRowsBefore(row, grid, pastedGrid) {
    getCellsOnce(grid[row.rowIndex]).filter(cell => cell.parentNode !== row)
        .forEach(cell => reachOverRows(cell, countRows(grid, cell) + pastedGrid.length));
    return pastedGrid.flatMap((cells, i) => {
        const added = row.cloneNode(true);
        row.before(added);
        const places = [...added.cells];
        getCellsOnce(cells).forEach((from, j) => {
            if (pastedGrid[i - 1]?.includes(from))
                places[j].remove();
            else
                reachOverRows(places[j], from.rowSpan === 1 ? 1 : countRows(pastedGrid, from));
        });
        return [...added.cells];
    });
}

/**
 * Cells alone go into empty cells from the given one on, or become rows before it. Answers what puts them there, which tells the
 * place behind them; null where there is no room.
 */
function findRoomForCells(text, cell) {
    const pasted = getTableAlone(text);
    if (!pasted || !cell)
        return null;
    const row = cell.parentNode;
    const [grid, pastedGrid] = [cell.closest("table"), pasted].map(getGrid);
    const top = row.rowIndex;
    const left = grid[top].indexOf(cell);
    const cells = [...pasted.rows].map(from => [...from.cells]);
    const places = cells.flatMap((each, i) => each.map(from => grid[top + i]?.[left + pastedGrid[i].indexOf(from)]));
    const isFree = place => place && !place.textContent.trim() && !place.querySelector("img, table");
    const areFree = places.every(isFree) && new Set(places).size === places.length;
    const isRow = each => each.length > 1 && each.length === row.cells.length; // one may be a frame
    if (!areFree && !pastedGrid.map(getCellsOnce).every(isRow))
        return null;
    return () => {
        const filled = areFree ? places : addRowsBefore(row, grid, pastedGrid);
        cells.flat().forEach((from, i) => {
            const to = filled[i];
            to.replaceChildren(...(from.hasChildNodes() ? from.childNodes : [document.createElement("br")]));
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
    const isAlone = () => getCellsOnce(getGrid(cell.closest("table"))[cell.parentNode.rowIndex]).length === 1;
    return isEmpty && !lastKey?.repeat && isAlone() && cell.parentNode;
}

/** An empty line as its first words looked, in which he writes on like that. */
function makeLineLike(cell) {
    const first = getLeaves(cell).find(({ data }) => data?.trim());
    let line = document.createElement("br");
    for (let around = first?.parentNode; around && around !== cell; around = around.parentNode) {
        if (!around.matches("p, div, span, font, b, strong, i, em, u"))
            continue;
        const part = around.cloneNode();
        part.append(line);
        line = part;
    }
    return line;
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
    const lines = new Map(marked.map(cell => [cell, makeLineLike(cell)]));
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
            .forEach(cell => cell.replaceChildren(lines.get(cell)));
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
        joinNextStep();
    return isEmptied;
}

/** Cells that reach over others, too, stay beside these. */
function removeRows(table, rows) {
    const grid = getGrid(table);
    const first = rows[0].rowIndex;
    const next = first + rows.length;
    const below = table.rows[next];
    const rest = grid.filter((_, i) => i < first || i >= next);
    for (const cell of getCellsOnce([...grid[first], ...grid[next - 1]])) {
        const count = countRows(rest, cell);
        if (count === 0)
            continue;
        const kept = reachOverRows(cell, count);
        if (!rows.includes(kept.parentNode))
            continue;
        const behind = grid[next].slice(grid[next].indexOf(cell));
        below.insertBefore(kept, behind.find(other => other?.parentNode === below) ?? null);
    }
    rows.forEach(row => row.remove());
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
            cells.forEach(cell => cell.replaceChildren(makeLineLike(cell)));
            return [cells[0], 0, cells.at(-1), 0];
        }
        const { rowIndex } = rows[0];
        removeRows(table, rows);
        const below = table.rows[rowIndex];
        const cell = below ? below.cells[0] : [...table.rows[rowIndex - 1].cells].at(-1);
        const place = [cell, below ? 0 : cell.childNodes.length];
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
    document.getSelection().collapse(...findEnd(next));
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
