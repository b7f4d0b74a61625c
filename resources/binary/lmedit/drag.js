// What is dragged within the text. The engine would join the lines between which it stood, and may lose the place to which
// it goes. So all that lies around the three places is parted there, put in order, and joined again.

const partedFrom = new WeakMap();
const getWhole = part => partedFrom.get(part) ?? part;

/** The text, or a cell of it. */
function getArea(node) {
    return getCell(node) ?? editedText;
}

/** The paragraph, or the area where words stand in none. */
function getLineHolder(node) {
    const area = getArea(node);
    const paragraph = getParagraph(node);
    return area.contains(paragraph) ? paragraph : area;
}

/** Words that nobody sees, at these places. */
function putMarks(places) {
    const marks = places.map(() => new Text());
    const nodes = [...new Set(places.map(([node]) => node))].sort((a, b) => a.nodeType - b.nodeType); // elements first
    for (const node of nodes) {
        const own = places.flatMap(([place, offset], i) => place === node ? [{ offset, mark: marks[i] }] : [])
            .sort((a, b) => b.offset - a.offset);
        if (node.nodeType !== Node.TEXT_NODE) {
            own.forEach(({ offset, mark }) => node.insertBefore(mark, node.childNodes[offset] ?? null));
            continue;
        }
        const parts = [];
        let end = node.length;
        for (const { offset, mark } of own) {
            parts.unshift(mark, new Text(node.data.slice(offset, end)));
            end = offset;
        }
        parts.unshift(new Text(node.data.slice(0, end)));
        node.replaceWith(...parts.filter(part => part.data || marks.includes(part)));
    }
    return marks;
}

/** The last that belongs to the mark's line on that side, when nobody sees anything there. */
function findLineEnd(mark, step) {
    const leaves = getLeaves(getArea(mark));
    const line = getLineHolder(mark);
    let end = mark;
    for (let i = leaves.indexOf(mark) + step; leaves[i] && getLineHolder(leaves[i]) === line; i += step) {
        const { nodeName, data } = leaves[i];
        if (nodeName === "BR")
            return step > 0 ? leaves[i] : end;
        if (nodeName === "IMG" || data?.trim())
            return null;
        end = leaves[i];
    }
    return end;
}

/** All around the mark is parted before it. The part of the text, or of its cell, that begins there. */
function partBefore(mark) {
    const area = getArea(mark);
    let node = mark;
    while (node.parentNode !== area) {
        const around = node.parentNode;
        const nodes = [...around.childNodes];
        const place = nodes.indexOf(node);
        if (place > 0) {
            const rest = around.cloneNode();
            partedFrom.set(rest, getWhole(around));
            if (around.nodeName === "OL")
                rest.start = around.start + nodes.slice(0, place).filter(({ nodeName }) => nodeName === "LI").length;
            rest.append(...nodes.slice(place));
            around.after(rest);
            node = rest;
        } else {
            node = around;
        }
    }
    return node;
}

/** Without the items that began it. */
function countAnew(list) {
    const start = getWhole(list).getAttribute("start");
    start ? list.setAttribute("start", start) : list.removeAttribute("start");
}

/** Of two neighbours, what was one before. */
function rejoin(before, next, areListsAlike = () => false) {
    if (!before?.parentNode || !next?.parentNode || !(getWhole(before) === getWhole(next) || areListsAlike(before, next)))
        return;
    const [last, first] = [before.lastChild, next.firstChild];
    before.append(...next.childNodes);
    next.remove();
    rejoin(last, first, areListsAlike);
}

/** And what is around it, when that has nothing else. Lines that it has parted may stay two. */
function removeEmpty(node, isParting = false) {
    const area = getArea(node);
    const isWord = beside => beside && !isBlock(beside) && beside.nodeName !== "BR";
    while (node !== area && !node.hasChildNodes()) {
        const { parentNode, previousSibling, nextSibling } = node;
        const parts = isParting && isBlock(node) && isWord(previousSibling) && isWord(nextSibling);
        node.replaceWith(...(parts ? [document.createElement("br")] : []));
        node = parentNode;
    }
    if (!area.hasChildNodes())
        area.append(document.createElement("br"));
}

/** The last line of one part and the first of the next. */
function joinLines(before, next) {
    if (!before?.parentNode || !next?.parentNode)
        return;
    const line = getLineHolder(getLeaves(before).at(-1));
    let word = getLeaves(next)[0];
    const from = getLineHolder(word);
    if (getWhole(line) === getWhole(from))
        return rejoin(before, next);
    while (word.parentNode !== from)
        word = word.parentNode;
    const words = [];
    for (; word && !isBlock(word) && words.at(-1)?.nodeName !== "BR"; word = word.nextSibling)
        words.push(word);
    before.contains(line) ? line.append(...words) : before.after(...words);
    removeEmpty(from);
}

/** Words around a mark are one text again, in which it had this place. */
function removeMark(mark) {
    const texts = [mark];
    while (texts[0].previousSibling?.nodeType === Node.TEXT_NODE)
        texts.unshift(texts[0].previousSibling);
    while (texts.at(-1).nextSibling?.nodeType === Node.TEXT_NODE)
        texts.push(texts.at(-1).nextSibling);
    const join = nodes => nodes.map(({ data }) => data).join("");
    const text = new Text(join(texts));
    const place = join(texts.slice(0, texts.indexOf(mark))).length;
    mark.after(text);
    texts.forEach(node => node.remove());
    return [text, place];
}

/** With what they leave empty. Answers the place of the last one. */
function removeMarks(marks, close) {
    const items = [...editedText.querySelectorAll("li")].filter(item => marks.some(mark => item.contains(mark)));
    for (const mark of marks) {
        const around = mark.parentNode; // others may have taken it along
        const [text] = around ? removeMark(mark) : [];
        if (text?.data !== "")
            continue;
        text.remove();
        removeEmpty(around, true);
    }
    const words = getLeaves(getArea(close));
    const lastWord = words[words.indexOf(close) - 1];
    const caret = new Text();
    lastWord?.data ? lastWord.after(caret) : close.before(caret);
    const around = close.parentNode;
    close.remove();
    removeEmpty(around);
    const place = removeMark(caret);
    for (const item of items) {
        const parts = [...item.childNodes];
        const words = parts.findIndex(part => !isList(part) && part.data?.trim() !== "");
        if (words < 0 && isList(parts[0])) // they have gone
            item.replaceWith(...parts);
        else if (isList(parts[0])) // they stand below its own list now
            item.before(...parts.slice(0, words));
    }
    return [...place, ...place];
}

/** From the first place to the second it goes to the third. Whole lines stay lines, unless they go into another one. */
function moveText(places, missingBlank) {
    const [start, end, goal] = putMarks(places);
    if (missingBlank)
        missingBlank === "before" ? start.after(" ") : end.before(" ");
    const isBefore = (mark, next) => Boolean(mark.compareDocumentPosition(next) & Node.DOCUMENT_POSITION_FOLLOWING);
    const [close, before] = [document.createElement("span"), new Text()]; // no text, to stay when others are united
    end.before(close);
    const endAbove = !findLineEnd(start, -1) && findLineEnd(start, 1);
    const leaves = getLeaves(getArea(end));
    const below = endAbove && leaves[leaves.indexOf(endAbove) + 1];
    // Who marks on from a line's end means the next ones.
    if (below && getArea(below) === getArea(end) && isBefore(below, end))
        below.before(start);
    const [first, last] = [findLineEnd(start, -1), findLineEnd(end, 1)];
    const [goalStart, goalEnd] = [findLineEnd(goal, -1), findLineEnd(goal, 1)];
    const isEmptyCell = goalStart && goalEnd && getArea(goal) !== editedText;
    const areLines = first && last && !isEmptyCell && (goalStart || goalEnd);
    if (first && last) { // nothing is left of them, not even an empty one
        first.before(start);
        last.after(end);
        if (!areLines && last.nodeName === "BR")
            last.remove();
    }
    if (areLines)
        goalStart ? goalStart.before(goal) : goalEnd.after(goal);
    else
        goal.before(before);
    if (isBefore(start, goal) && isBefore(goal, end)) // beside it in its own line
        return removeMarks([start, end, goal, before], close);
    const moved = [partBefore(start)];
    const rest = partBefore(end);
    const next = partBefore(goal);
    const gap = moved[0].previousSibling;
    while (moved.at(-1).nextSibling !== rest)
        moved.push(moved.at(-1).nextSibling);
    next.before(...moved);
    if (areLines) {
        const areListsAlike = (list, other) => isList(list) && list.nodeName === other.nodeName;
        if (isList(moved[0]) && partedFrom.has(moved[0]))
            moved[0].removeAttribute("start");
        rejoin(gap, rest);
        rejoin(moved[0].previousSibling, moved[0], areListsAlike);
        rejoin(next.previousSibling, next, areListsAlike);
        for (const mark of [start, end, goal])
            if (!findLineEnd(mark, -1))
                mark.before(document.createElement("br"));
    } else {
        first || last ? rejoin(gap, rest) : joinLines(gap, rest);
        joinLines(moved[0].previousSibling, moved[0]);
        joinLines(next.previousSibling, next);
    }
    for (let list = end.parentNode?.closest("ol"); editedText.contains(list); list = list.parentNode.closest("ol"))
        if (partedFrom.has(list) && !(list.previousSibling && getWhole(list.previousSibling) === getWhole(list)))
            countAnew(list);
    return removeMarks([start, end, goal, before], close);
}

/**
 * A word goes with one of the blanks beside it: before another word with the one behind it, else with the one before. Where it
 * has none there, tells on which side it's missing.
 */
function takeBlankAlong(words, { startContainer: goal, startOffset }) {
    const { startContainer: text, startOffset: start, endContainer, endOffset: end } = words;
    const isBlank = letter => /\s/.test(letter ?? "");
    const isWord = letter => /[\p{L}\p{N}]/u.test(letter ?? "");
    const [left, right] = [text.data?.[start - 1], text.data?.[end]];
    if (text !== endContainer || !(isBlank(left) || isBlank(right)) || /^\s|\s$/.test(text.data.slice(start, end)))
        return "";
    const [before, behind] = [goal.data?.[startOffset - 1], goal.data?.[startOffset]];
    if (isWord(behind) && !isWord(before)) {
        if (!isBlank(right))
            return "behind";
        words.setEnd(text, end + 1);
    } else if (!isWord(behind) && before && !isBlank(before)) {
        if (!isBlank(left))
            return "before";
        words.setStart(text, start - 1);
    }
    return "";
}

/** Whole cells, as if they had been cut and pasted. Answers false where they have no room, or others are marked with them. */
function moveCells(text, place) {
    const [first, last, goal] = [text.startContainer, text.endContainer, place.startContainer].map(getCell);
    const table = first?.closest("table");
    if (!goal || table !== last?.closest("table") || text.intersectsNode(goal))
        return false;
    const marked = [...table.querySelectorAll("td, th")].filter(cell => text.intersectsNode(cell));
    const isWhole = cell => cutRange(text, cell).toString().trim() === cell.textContent.trim();
    const fill = marked.every(isWhole) && findRoomForCells(getContents(text), goal);
    fill && doStep(() => {
        marked.forEach(cell => cell.replaceChildren(document.createElement("br")));
        return fill();
    });
    return Boolean(fill);
}

/** The engine still does it where a table's cells are marked together with other text, and between two windows. */
function moveDragged(event) {
    const place = document.caretRangeFromPoint(event.clientX, event.clientY);
    const isOwn = isDragged;
    isDragged = false; // the words in which the drag began may be others now, and nobody would hear of its end
    if (!isOwn || event.ctrlKey || !getSelectionRange() || !editedText.contains(place?.startContainer))
        return;
    leaveNextLine();
    const text = getSelectionRange();
    if (!text)
        return;
    if (getArea(text.startContainer) !== getArea(text.endContainer)) {
        if (moveCells(text, place)) {
            event.preventDefault();
            showCaret();
        }
        return;
    }
    event.preventDefault();
    const missingBlank = takeBlankAlong(text, place);
    if (text.isPointInRange(place.startContainer, place.startOffset))
        return;
    const places = [[text.startContainer, text.startOffset], [text.endContainer, text.endOffset],
        [place.startContainer, place.startOffset]];
    const lengths = places.map(([{ length = 0 }]) => length);
    // The engine takes away the blanks with which the line begins.
    const getPlaceNow = ([node, offset], i) => [node, Math.max(0, offset + (node.length ?? 0) - lengths[i])];
    doStep(() => moveText(places.map(getPlaceNow), missingBlank));
    showCaret();
}
