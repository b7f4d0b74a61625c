// Lists. The engine would take marked lines apart, and write the size of their letters into the text.

function isList(node) {
    return /^[OU]L$/.test(node?.nodeName);
}

/** Whether paragraphs and lists stand in it, or may. */
function holdsLines(element) {
    return element === editedText || /^T[DH]$/.test(element.nodeName) || (!element.closest("li") && !isList(element)
        && (/^(BLOCKQUOTE|D[DT])$/.test(element.nodeName) || [...element.children].some(isBlock)));
}

/** In which the engine puts pasted lines. It has no look of its own, and would part a list. */
function isBareBox(element) {
    return element !== editedText && element.nodeName === "DIV" && element.attributes.length === 0 && holdsLines(element)
        && [...element.childNodes].every(isBlock);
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

/** Lines that were numbered by hand have the list's numbers now. Answers what is marked then, if they were. */
function dropTypedNumbers(items, isCaret) {
    const texts = items.map(item => getLeaves(item).find(({ data }) => data?.trim()));
    const getNumber = text => !text?.parentNode.closest("a[href]") && text?.data.match(/^\s*(\d+)[.)]\s/)?.[1];
    const first = Number(getNumber(texts[0])); // questions may go on below a table
    const isNumber = (text, i) => Number(getNumber(text)) === first + i && items[i].previousElementSibling === (items[i - 1] ?? null);
    const isYear = first > 999;
    if (items.length === 0 || isYear || !texts.every(isNumber)) // behind other items they would get other ones
        return undefined;
    const rests = texts.map(text => new Text(text.data.replace(/^\s*\d+[.)]\s+/, "")));
    texts.forEach((text, i) => text.replaceWith(rests[i]));
    if (first !== 1)
        items[0].parentNode.start = first;
    const end = [items.at(-1), items.at(-1).childNodes.length];
    return [...(isCaret ? end : [rests[0], 0]), ...end];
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
    const isCaret = range.collapsed;
    doStep(() => {
        const made = [];
        const holders = new Set();
        for (let { parentNode: holder } of marked) {
            while (isBareBox(holder) || !holdsLines(holder)) {
                const around = holder.parentNode;
                if (isBareBox(holder))
                    holder.replaceWith(...holder.childNodes);
                holder = around;
            }
            holders.add(holder);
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
                    if (kind) { // its own sign goes, too
                        line.elements = [remakeLine(element, "li")];
                        made.push(...line.elements);
                    }
                }
            });
            uniteLists(lines);
        }
        texts.forEach(putLines);
        return kind === "OL" ? dropTypedNumbers(made, isCaret) : undefined;
    });
    findUpperPartsAnew();
    countLists();
    findDividedLists();
    return true;
}

/** They are as large as the words behind them, whose size lies within the item. */
function sizeNumbers() {
    for (const item of editedText.querySelectorAll("li")) {
        const words = getLeaves(item).find(({ data }) => data?.trim());
        const letters = words?.parentElement.closest("font[size], [style*=font-size]");
        const size = item.contains(letters) ? +(getPixels(letters) / getPixels(item)).toFixed(2) : 1;
        if (size === (parseFloat(item.style.getPropertyValue("--number")) || 1))
            continue;
        item.style.setProperty("--number", size === 1 ? "" : `${size}em`);
        if (!item.style.length)
            item.removeAttribute("style");
    }
}

let dividedLists = []; // lower parts of lists, each with the upper one, whose last item it had then, and its first number

function countItems(list) {
    return list.querySelectorAll(":scope > li").length;
}

/** Whoever leaves a numbered list for a line in its midst goes on counting below. */
function countOn(event) {
    const place = event.inputType === "insertParagraph" && document.getSelection().focusNode;
    const line = place && (place.closest ? place : place.parentNode).closest("ol > li");
    const next = line?.nextElementSibling;
    const before = line?.previousElementSibling;
    if (!next || !before || line.textContent || line.querySelector("img") || line.parentNode.parentNode.closest("li"))
        return;
    const { start } = line.parentNode;
    editedText.addEventListener("input", () => {
        dividedLists.push({ list: next.parentNode, upper: before.parentNode, last: before, start });
        countLists();
    }, { once: true });
}

const mostParts = 20; // of one list

/** Where the upper part is now; it may have joined another. */
function findUpperPart({ upper, last }, depth = 0) {
    if (last.isConnected)
        return last.parentNode;
    const part = upper.isConnected || depth === mostParts ? null : dividedLists.find(({ list }) => list === upper);
    return part ? findUpperPart(part, depth + 1) : upper;
}

function getFirstNumber(part, depth = 0) {
    const above = findUpperPart(part);
    if (above !== part.list)
        return above.isConnected ? above.start + countItems(above) : part.start;
    const upper = depth < mostParts && dividedLists.find(({ list }) => list === part.upper); // undone, they are one again
    return upper ? getFirstNumber(upper, depth + 1) : part.start;
}

/** Those that count on do so whatever is added, taken out or joined above. The engine knows nothing of that. */
function countLists() {
    const isAbove = ({ list }, other) => list.compareDocumentPosition(other.list) & Node.DOCUMENT_POSITION_FOLLOWING;
    const parts = dividedLists.filter(({ list }) => list.isConnected).sort((one, other) => isAbove(one, other) ? -1 : 1);
    for (const part of parts) {
        const { list } = part;
        const number = getFirstNumber(part);
        if (list.start !== number)
            number === 1 ? list.removeAttribute("start") : list.start = number;
    }
}

function findListAbove(list) {
    let upper = list.previousElementSibling;
    while (upper && upper.nodeName !== "OL")
        upper = upper.previousElementSibling;
    return upper;
}

/** Made anew, they are other elements. */
function findUpperPartsAnew() {
    for (const part of dividedLists) {
        const upper = findUpperPart(part).isConnected ? null : findListAbove(part.list);
        if (upper)
            Object.assign(part, { upper, last: upper.lastElementChild });
    }
}

function findDividedLists() {
    for (const list of editedText.querySelectorAll("ol[start]")) {
        const upper = findListAbove(list);
        if (upper && list.start === upper.start + countItems(upper) && !dividedLists.some(part => part.list === list))
            dividedLists.push({ list, upper, last: upper.lastElementChild, start: upper.start });
    }
}

/** Where the line between two parts was taken out again, they are one list. */
function joinDividedLists() {
    const isBeside = ({ list, upper }) => upper.isConnected && upper.nextElementSibling === list && !upper.nextSibling.data?.trim();
    for (const { list, upper } of dividedLists.filter(isBeside)) {
        joinNextStep();
        doStep(() => {
            upper.append(...list.childNodes);
            list.remove();
        });
    }
}
