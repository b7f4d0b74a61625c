// Belongs to lmedit.js: lists, and whatever else the engine can't do with marked lines.

// ---- Steps of our own. The engine undoes only what it has done itself, such as putting in a picture.

const stepSigns = document.createElement("span"); // those pictures, as long as their steps are done
stepSigns.contentEditable = true;
stepSigns.style = "position: fixed; top: 0; visibility: hidden";
document.documentElement.append(stepSigns);
let ownSteps = [];

/** What stands in each element. */
function getTree() {
    return new Map([editedText, ...editedText.querySelectorAll("*")].map(element => [element, [...element.childNodes]]));
}

function areSame(nodes, others) {
    return nodes?.length === others?.length && nodes.every((node, i) => node === others[i]);
}

function putTree(tree) {
    for (const [element, nodes] of tree)
        if (!areSame(nodes, element.childNodes))
            element.replaceChildren(...nodes);
}

/** The words, line breaks and pictures in it. */
function getLeaves(node) {
    return node.firstChild ? [...node.childNodes].flatMap(getLeaves) : [node];
}

/** A place between elements as one beside what stands there, wherever that goes. */
function holdPlace(node, offset) {
    const next = node.childNodes[offset];
    const leaf = next ? getLeaves(next)[0] : getLeaves(node).at(-1);
    if (leaf === node)
        return () => [node, offset];
    return () => [leaf.parentNode, [...leaf.parentNode.childNodes].indexOf(leaf) + (next ? 0 : 1)];
}

function selectPlaces(places) {
    joint.setStart(editedText, 0); // it may have gone with its paragraph
    document.getSelection().setBaseAndExtent(...places);
}

/** The change moves elements and words and puts in new ones, no more than that. It may answer what is marked then. */
function doStep(change) {
    const selection = document.getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    const before = { tree: getTree(), places: [anchorNode, anchorOffset, focusNode, focusOffset] };
    const start = selection.getRangeAt(0).startContainer;
    const getLength = ({ length = 0 }) => length; // of a text
    const rests = [getLength(anchorNode) - anchorOffset, getLength(focusNode) - focusOffset];
    const line = getParagraph(start);
    const cell = (start.closest ? start : start.parentNode).closest("td, th");
    selection.collapse(getLeaves(line.contains(cell) ? cell : line)[0], 0); // where the engine parts no words
    if (!document.execCommand("insertHTML", false, "<img class=step>")) // the text is only read
        return;
    const between = { tree: getTree() };
    const sign = editedText.querySelector("img.step");
    stepSigns.append(sign);
    putTree(before.tree);
    // The engine takes away the blanks with which the line begins.
    const places = [anchorNode, focusNode].map((node, i) => holdPlace(node, Math.max(0, getLength(node) - rests[i])));
    const newPlaces = change() ?? places.flatMap(getPlaceNow => getPlaceNow());
    const after = { tree: getTree(), places: newPlaces };
    selectPlaces(after.places);
    const all = [before, between, after].map(({ tree }) => tree);
    const isTouched = ([element, nodes]) => all.some(tree => !areSame(nodes, tree.get(element)));
    for (const state of [before, after])
        state.tree = [...state.tree].filter(isTouched);
    ownSteps.push({ sign, before, after, isDone: true });
}

/** The engine has taken the sign of a step away, or put it in again. */
function followSteps() {
    for (const step of ownSteps) {
        const isDone = step.sign.isConnected;
        if (isDone === step.isDone)
            continue;
        step.isDone = isDone;
        if (isDone)
            stepSigns.append(step.sign);
        const { tree, places } = isDone ? step.after : step.before;
        putTree(tree);
        selectPlaces(places);
    }
}

// ---- Lists. The engine would take marked lines apart, and write the size of their letters into the text.

function isList(node) {
    return /^[OU]L$/.test(node?.nodeName);
}

/** Whether paragraphs and lists stand in it, or may. */
function holdsLines(element) {
    return element === editedText || /^T[DH]$/.test(element.nodeName) || (!element.closest("li") && !isList(element)
        && (/^(BLOCKQUOTE|D[DT])$/.test(element.nodeName) || [...element.children].some(isBlock)));
}

function canBeItem(element) {
    return /^(P|DIV|H\d|PRE|CENTER)$/.test(element.nodeName) && !holdsLines(element);
}

/** An item instead of a paragraph, or the other way round. A heading stays one. */
function remakeLine(line, name) {
    const made = document.createElement(name);
    const { style } = line.cloneNode();
    style.textAlign ||= line.align;
    for (const look of ["margin", "padding", "text-indent", "list-style"])
        style.removeProperty(look);
    if (style.length > 0)
        made.style.cssText = style.cssText;
    if (line.dir)
        made.dir = line.dir;
    made.append(...(/^H\d$/.test(line.nodeName) ? [line] : line.childNodes));
    return made;
}

/** Marked lines that only a break parts from others become paragraphs of their own. */
function partLines(paragraph, isMarked) {
    const lines = [[]];
    for (const leaf of getLeaves(paragraph)) {
        if (lines.at(-1).at(-1)?.nodeName === "BR")
            lines.push([]);
        lines.at(-1).push(leaf);
    }
    const parts = [paragraph];
    for (let i = lines.length - 1; i > 0; --i) {
        if (![...lines[i - 1], ...lines[i]].some(isMarked))
            continue;
        const rest = document.createRange();
        rest.selectNodeContents(paragraph);
        rest.setStartBefore(lines[i][0]);
        const part = paragraph.cloneNode();
        part.append(rest.extractContents());
        parts.splice(1, 0, part);
    }
    return parts;
}

/** Takes the marked lines out, and the lists beside them. Each line tells in which lists it stands, from the outermost. */
function takeLines(holder, isMarked) {
    const lines = [];
    const add = (element, lists) =>
        lines.push({ elements: [element], lists, isMarked: (lists.length > 0 || canBeItem(element)) && hasMark(element) });
    const hasMark = node => getLeaves(node).some(isMarked);
    const takeList = (list, around) => {
        const lists = [...around, list];
        const hasWords = item => getLeaves(item).some(leaf => leaf !== item && leaf.data?.trim() !== "");
        const takeItem = (item, isFirst) => {
            const inner = [...item.children].find(isList);
            const rest = item.cloneNode(); // words behind an inner list stay there, as an item of their own
            while (inner?.nextSibling)
                rest.append(inner.nextSibling);
            inner?.remove();
            if (isFirst || hasWords(item))
                add(item, lists);
            if (inner)
                takeList(inner, lists);
            if (hasWords(rest))
                takeItem(rest, false);
        };
        for (const item of [...list.children])
            isList(item) ? takeList(item, lists) : takeItem(item, true);
        list.replaceChildren();
    };
    let words = null; // that stand in no paragraph
    for (const node of [...holder.childNodes]) {
        if (isBlock(node)) {
            words = null;
        } else if (words || node.nodeType === Node.ELEMENT_NODE || node.data.trim()) {
            if (!words)
                node.before(words = document.createElement("div"));
            words.append(node);
        }
    }
    const nodes = [...holder.children];
    const first = nodes.findIndex(hasMark);
    const last = nodes.findLastIndex(hasMark);
    const end = nodes[last + (isList(nodes[last + 1]) ? 1 : 0)].nextSibling;
    for (const node of nodes.slice(isList(nodes[first - 1]) ? first - 1 : first, last + 2)) {
        if (isList(node))
            takeList(node, []);
        else if (nodes.indexOf(node) > last)
            break;
        else
            (canBeItem(node) ? partLines(node, isMarked) : [node]).forEach(part => add(part, []));
        node.remove();
    }
    return { holder, end, lines };
}

/** Puts them back, in the lists that they tell. Numbers go on below lines that aren't of the list. */
function putLines({ holder, end, lines }) {
    const text = document.createDocumentFragment();
    const parts = new Map(); // the last one of each list
    let open = [];
    for (const { elements, lists } of lines) {
        const isOpen = (list, i) => open[i] === list;
        open = lists.slice(0, lists.every(isOpen) ? lists.length : lists.findIndex((...list) => !isOpen(...list)));
        for (const list of lists.slice(open.length)) {
            const around = parts.get(open.at(-1)) ?? text;
            const before = parts.get(list);
            const part = before ? list.cloneNode() : list;
            const between = [...around.children].slice([...around.children].indexOf(before) + 1);
            if (before && before.parentNode === around && between.every(({ nodeName }) => nodeName !== "LI"))
                part.start = before.start + before.querySelectorAll(":scope > li").length;
            else if (before)
                part.removeAttribute("start");
            around.append(part);
            parts.set(list, part);
            open.push(list);
        }
        (parts.get(open.at(-1)) ?? text).append(...elements);
    }
    holder.insertBefore(text, end);
}

/** What an item becomes that leaves its list. */
function getParagraphs(item, holder) {
    if ([...item.children].some(isBlock))
        return [...item.childNodes];
    const isInCell = /^T[DH]$/.test(holder.nodeName);
    return [remakeLine(item, isInCell ? "div" : document.queryCommandValue("defaultParagraphSeparator"))];
}

/** The list at that depth in which a line's neighbours stand, or a new one. */
function findList(lines, i, around, name, isAnyKind) {
    const getList = line => {
        const list = line?.lists[around.length];
        return around.every((each, depth) => each === line?.lists[depth]) && (isAnyKind || list?.nodeName === name) && list;
    };
    return getList(lines[i - 1]) || getList(lines.slice(i + 1).find(line => !line.isMarked || getList(line)))
        || document.createElement(name);
}

/** Where a line has joined a list, and the next line's is of the same kind, they are one now. */
function uniteLists(lines) {
    lines.slice(1).forEach((line, i) => {
        const before = lines[i];
        const depth = line.lists.findIndex((list, at) => list !== before.lists[at]);
        const [list, next] = [before.lists[depth], line.lists[depth]];
        if (!list || list.nodeName !== next.nodeName || (before.joined !== list && line.joined !== next))
            return;
        for (const each of lines)
            each.lists = each.lists.map(other => other === next ? list : other);
    });
}

const kindsOfLists = { insertOrderedList: "OL", insertUnorderedList: "UL" };

/** Makes marked lines items of such a list, or of none, or sets them in or out. False where it isn't about lists. */
function changeLists(name) {
    const kind = kindsOfLists[name];
    const range = document.getSelection().getRangeAt(0);
    const next = range.startContainer.childNodes[range.startOffset];
    const first = next ? getLeaves(next)[0] : getLeaves(range.startContainer).at(-1); // behind all lines stands who comes back
    const marked = new Set([first, ...getLeaves(editedText).filter(leaf => range.intersectsNode(leaf))]);
    const isInList = leaf => (leaf.closest ? leaf : leaf.parentNode).closest("li");
    if (!editedText.firstChild || !(kind || (/^(in|out)dent$/.test(name) && [...marked].some(isInList))))
        return false;
    doStep(() => {
        const holders = new Set();
        for (let { parentNode } of marked) {
            while (!holdsLines(parentNode))
                parentNode = parentNode.parentNode;
            holders.add(parentNode);
        }
        const texts = [...holders].map(holder => takeLines(holder, leaf => marked.has(leaf)));
        const chosen = texts.flatMap(({ lines }) => lines).filter(({ isMarked }) => isMarked);
        const areOutermost = chosen.every(({ lists }) => lists.length < 2);
        const isEnd = kind ? chosen.every(({ lists }) => lists.at(-1)?.nodeName === kind)
            : name === "outdent" && areOutermost;
        for (const { holder, lines } of texts) {
            lines.forEach((line, i) => {
                const { elements: [element], lists, isMarked } = line;
                line.formerLists = lists;
                const list = lists.at(-1);
                if (!isMarked || (kind ? list?.nodeName === kind && !isEnd : !list))
                    return;
                if (isEnd) {
                    line.elements = getParagraphs(element, holder);
                    line.lists = [];
                } else if (name === "outdent") {
                    line.lists = lists.slice(0, Math.max(1, lists.length - 1));
                } else {
                    const { formerLists, lists: newLists } = lines[i - 1] ?? {};
                    const follow = (each, depth) => formerLists?.[depth] === each && newLists[depth] || each;
                    const around = kind ? lists.slice(0, -1).map(follow) : lists;
                    line.joined = findList(lines, i, around, kind ?? list.nodeName, !kind);
                    line.lists = [...around, line.joined];
                    if (kind) // its own sign goes, too
                        line.elements = [remakeLine(element, "li")];
                }
            });
            uniteLists(lines);
        }
        texts.forEach(putLines);
    });
    return true;
}

// ---- What is dragged within the text. The engine would join the lines between which it stood, and may lose the place to
// which it goes. So all that lies around the three places is parted there, put in order, and joined again.

const partedFrom = new WeakMap();
const getWhole = part => partedFrom.get(part) ?? part;

/** The text, or a cell of it. */
function getArea(node) {
    const cell = (node.closest ? node : node.parentNode).closest("td, th");
    return editedText.contains(cell) ? cell : editedText;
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
function moveText(places) {
    const [start, end, goal] = putMarks(places);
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

/** The engine still does it where a table's cells are marked together with other text, and between two windows. */
function moveDragged(event) {
    const place = document.caretRangeFromPoint(event.clientX, event.clientY);
    const isOwn = isDragged;
    isDragged = false; // the words in which the drag began may be others now, and nobody would hear of its end
    if (!isOwn || event.ctrlKey || !getSelectionRange() || !editedText.contains(place?.startContainer))
        return;
    leaveNextLine();
    const text = getSelectionRange();
    if (!text || getArea(text.startContainer) !== getArea(text.endContainer))
        return;
    event.preventDefault();
    if (text.isPointInRange(place.startContainer, place.startOffset))
        return;
    const places = [[text.startContainer, text.startOffset], [text.endContainer, text.endOffset],
        [place.startContainer, place.startOffset]];
    const lengths = places.map(([{ length = 0 }]) => length);
    // The engine takes away the blanks with which the line begins.
    doStep(() => moveText(places.map(([node, offset], i) => [node, Math.max(0, offset + (node.length ?? 0) - lengths[i])])));
    showCaret();
}
