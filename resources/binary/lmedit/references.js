// Verses that are written down become links to them.

const linkedReferences = new Map(); // what they say, and how far behind them the reader was
const plainReferences = new Set(); // their links he has taken off
const longestReference = 100;
let releasedReference = ""; // plain text while words are put before it
const placesInLinks = new WeakMap(); // where the reader was in those that became plain text
const changedWords = document.createRange(); // what it has become since; the document when there is none
const lastTyped = document.createRange(); // where that was

// "Jude 3" is finished by a blank only, as "Jude 1." may go on to "Jude 1.3", and so is "Gen 1:1-2:".
// "Joh 3,35-4," goes on, too.
const finishedVerse = /\d(\.|\s?:\s?)\d+[a-d]?([-–]\d+[a-d]?|ff?)?([^\p{L}\p{N}:–-]|:\s)$|,\s?\d+[a-d]?([-–]\d+[a-d]?|ff?|ss?)?([^\p{L}\p{N}:,–-]|[:,]\s)$|\p{L}(\.\s?|\s)\d+([-–]\d+|ff?)?[^\p{L}\p{N}\s:–-]*\s$/u;

/** A comma or colon leaves open whether a verse follows, until a letter does. */
const wordBehindChapter = /(?<=\d)\s?[,:]\s\p{L}$/u;

/** What is behind the caret of a reference in which a number has been corrected, up to what finishes it. */
const restOfReference = /^([\d:.–-]|,(?=\d))*?([^\p{L}\p{N}:,–-]|,(?!\d))/u;

/** In "Jonah 2:1 (RV1909)" the Bible that is named may count verses in its own way. */
function findInNamed(reference, behind) {
    const name = behind.match(/^\s\([^()]+\)/)?.[0];
    const found = name && external.LinkReferenceAtCaret(reference + name);
    return found?.start === 0 ? found.url : null;
}

/** When it is named, the link is there already. */
function countAsNamed(node, caret) {
    const link = node.previousSibling;
    const behind = node.data.slice(0, caret);
    const url = behind.endsWith(")") && link?.matches?.("a[href^='lm://bcv/']") && findInNamed(link.textContent, behind);
    if (url)
        link.setAttribute("href", url);
}

/** So many letters before another one in the line. */
function getPlaceBefore(node, offset, letters) {
    while (letters > offset) {
        letters -= offset;
        [node, offset] = findLetter(node, 0, -1);
        ++offset;
    }
    return [node, offset - letters];
}

/** One that is finished by a blank, a full stop or the line's end, such as "John 3:16-18", becomes a link. */
function linkTypedReference(lineEnd = "") {
    const selection = document.getSelection();
    const { focusNode: node, focusOffset: caret } = selection;
    if (node?.nodeType !== Node.TEXT_NODE || node.parentElement.closest("a[href]"))
        return;
    countAsNamed(node, caret);
    const typed = getLineBeside(node, caret, -1);
    const behindCaret = node.data.slice(caret) + (node.nextSibling?.data?.[0] ?? "");
    const rest = /\d$/.test(typed) && behindCaret.match(restOfReference)?.[0];
    const text = lineEnd ? typed.replace(/\s?[,:–-]\s*$/, "") + lineEnd : typed.replace(wordBehindChapter, " ") + (rest || "");
    const found = finishedVerse.test(text) && external.LinkReferenceAtCaret(text);
    const start = found?.isVerse && getPlaceBefore(node, caret, typed.length - found.start);
    if (!start || start[0].parentElement.closest("a[href]"))
        return;
    const chosen = getLooks();
    selection.setBaseAndExtent(...start, ...getPlaceBefore(node, caret, typed.length - found.end));
    document.execCommand("createLink", false, found.url);
    const gap = typed.length - found.end;
    const link = selection.focusNode.parentElement.closest("a[href]");
    let behind = isBlock(link?.nextSibling) ? null : link?.nextSibling; // the points below are lines of their own
    while (behind?.firstChild) // a long passage stands in an element, which the link has parted
        behind = behind.firstChild;
    if (gap < 0) {
        selection.collapse(link.firstChild, typed.length - found.start);
    } else if (gap >= caret) { // words in bold, and none behind them
        selection.collapse(node, caret);
    } else if (behind) {
        selection.collapse(behind, gap);
    } else {
        selection.collapseToEnd();
        forgottenLooks = chosen; // in the next line
    }
    linkedReferences.set(text.slice(found.start, found.end), Math.max(0, gap));
    releasedReference = "";
}

/** "Song of Solomon 2:1" and what finishes it, with one letter more: a line that begins with "1. John" may be a list's. */
const writtenVerse = /(^|[^])([1-5]\.?\s?)?\p{Lu}\p{L}*\.?(\s((of|the|de|los)\s)*\p{Lu}\p{L}*\.?){0,3}\s?\d[\d\s:.,–-]*\p{L}{0,2}[^\p{L}\p{N}]\s?$/u;

/** The second one of "Ps 23; 24:1" and of "Gal 2,16.20". */
const nextVerse = /^(;\s\d+[:.,]\d[\d:.,–-]*|\.\d+([–-]\d+)?)\p{L}{0,2}[^\p{L}\p{N}]$/u;

/** What stands there belongs to the address, such as "ROM.8.28". */
const webAddress = /(:\/\/|\bwww\.|\.[a-z]{2,}\/)\S+/g;

const hide = letters => "|".repeat(letters.length);

const longestLinking = 2500; // in milliseconds: the page stands still meanwhile
const mostPastedNames = 100; // and these take longer

/** What in that text looks like a reference and is one. */
function* findReferences(text) {
    const behindNumber = /(?<=\d\p{L}{0,2})(?!\s?:\s?\d)[^\p{L}\p{N}]/gu;
    const line = `${text}\n`.replace(webAddress, hide)
        .replace(/(?<=\d)([,:](?=\s\p{L})|[–-](?=\n))/gu, ";"); // no verse follows
    let start = 0;
    let reference = ""; // the last one, up to there
    const lastMoment = performance.now() + longestLinking;
    const names = new Map(); // and whether they are books: many a text is full of words with numbers
    for (const { index } of line.matchAll(behindNumber)) {
        for (const end of [index + 1, index + 2]) { // some are finished by the blank behind a comma
            const next = line.slice(start, end).match(nextVerse)?.[0]; // of the same book
            const written = next ? reference + next
                : line.slice(Math.max(start, index - longestReference), end).match(writtenVerse)?.[0];
            if (!written || !finishedVerse.test(written))
                continue;
            const name = written.match(/^([^:,]*?)\d+([–-]\d+)?\P{N}*$/u)?.[1]; // of a chapter
            if (name && !names.has(name) && names.size < mostPastedNames)
                names.set(name, Boolean(external.LinkReferenceAtCaret(`${name}1:1 `)));
            if (name && !names.get(name))
                continue;
            if (performance.now() > lastMoment) {
                external.TellReferencesLeft();
                return;
            }
            const found = external.LinkReferenceAtCaret(written);
            if (!found?.isVerse)
                continue;
            const before = end - written.length;
            start = before + found.end;
            reference = written.slice(0, found.end);
            const named = findInNamed(written.slice(found.start, found.end), line.slice(start));
            yield { start: before + found.start, end: start, url: named ?? found.url };
            break;
        }
    }
}

/** The letters of the line before a place, or behind it. */
function getLineBeside(text, place, step) {
    let letters = "";
    let [node, at] = text.data ? findLetter(text, step < 0 ? place : place - 1, step) : [];
    while (node && letters.length < longestReference) {
        letters = step < 0 ? node.data[at] + letters : letters + node.data[at];
        [node, at] = findLetter(node, at, step);
    }
    return letters;
}

/**
 * References in pasted text become links, as typed ones do. Where others are made of them by the words beside them, such as
 * "1 John 4:8", they stay as they are.
 */
function linkReferences(page) {
    const { startContainer, startOffset, endContainer, endOffset } = document.getSelection().getRangeAt(0);
    const nodes = page.createTreeWalker(page.body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    const texts = [];
    let all = getLineBeside(startContainer, startOffset, -1);
    let block = null;
    while (nodes.nextNode()) {
        const node = nodes.currentNode;
        const around = node.parentElement.closest("p, div, h1, h2, h3, h4, h5, h6, li, dt, dd, td, th, blockquote, pre, center, body");
        if (/^(BR|IMG)$/.test(node.nodeName) || (texts.length > 0 && around !== block))
            all += "\n|\n";
        block = around;
        if (node.nodeType !== Node.TEXT_NODE)
            continue;
        texts.push({ node, first: all.length });
        all += node.parentElement.closest("a[href]") ? hide(node.data) : node.data;
    }
    all += getLineBeside(endContainer, endOffset, 1);
    for (const { start, end, url } of [...findReferences(all)].reverse()) {
        const { node, first } = texts.findLast(text => text.first <= start) ?? {};
        if (!node || end > first + node.length || plainReferences.has(all.slice(start, end)))
            continue;
        const words = node.splitText(start - first);
        words.splitText(end - start);
        const link = page.createElement("a");
        link.href = url;
        words.before(link);
        link.append(words);
    }
}

/** One that ends what was written is finished by leaving it. */
function linkLastReference() {
    if (typedLetters < 0 || canRedo() || !isReaderIn(editedText) || !document.getSelection().isCollapsed || getLineBehindCaret().toString().trim())
        return;
    linkTypedReference("\n");
    forgottenLooks = [];
}

/** He closes the text, or the program. */
function finishWriting() {
    linkLastReference();
    if (isOwnText)
        tellWritingPlace();
}

/** What stands beside a text in its line, whatever element it is in. */
function getNeighbour(node, side) {
    while (!node[side] && node.parentNode !== editedText && !isBlock(node.parentNode))
        node = node.parentNode;
    return node[side];
}

/** Words before it may have made another one of it, such as "1 John 4:8". It may also begin the next line by now. */
function linkNextReference() {
    const selection = document.getSelection();
    const { focusNode: node, focusOffset: caret } = selection;
    const text = releasedReference;
    if (!text || !node?.data || /\S/.test(node.data[caret - 1] ?? "") || node.parentElement.closest("a[href]"))
        return;
    let [next, start] = caret < node.length ? [node, caret] : [getNeighbour(node, "nextSibling"), 0];
    while (next?.firstChild)
        next = next.firstChild;
    const typed = node.data.slice(Math.max(0, caret - longestReference), caret);
    const found = next?.data?.startsWith(text, start) && external.LinkReferenceAtCaret(`${typed}${text} `);
    if (found?.start !== typed.length || found.end !== typed.length + text.length)
        return;
    releasedReference = "";
    joinNextStep();
    selection.setBaseAndExtent(next, start, next, start + text.length);
    document.execCommand("createLink", false, found.url);
    const link = selection.anchorNode.parentElement.closest("a[href]");
    let before = link.previousSibling;
    while (before?.lastChild)
        before = before.lastChild;
    selection.collapse(before ?? link.firstChild, before?.length ?? 0);
}

/** Of more than the link. */
function isPartOf(link, { startContainer, startOffset, endContainer, endOffset }) {
    const chosen = document.createRange();
    chosen.setStart(startContainer, startOffset);
    chosen.setEnd(endContainer, endOffset);
    const words = document.createRange();
    words.selectNodeContents(link);
    if (chosen.compareBoundaryPoints(Range.START_TO_START, words) > 0)
        words.setStart(startContainer, startOffset);
    if (chosen.compareBoundaryPoints(Range.END_TO_END, words) < 0)
        words.setEnd(endContainer, endOffset);
    return words.toString() === link.textContent && chosen.toString() !== link.textContent;
}

const isPassageLink = "a[href^='lm://bcv/']";

/** Whether its words tell where it leads, maybe with those before it, as in "Ps 23; 24:1". */
function isWritten(link) {
    const text = link.textContent;
    return ["", getLineBeside(link.firstChild, 0, -1)].some(before => {
        const found = external.LinkReferenceAtCaret(`${before}${text} `);
        return found?.start === before.length && found.end === before.length + text.length;
    });
}

/** The last of those that lead elsewhere when this one changes, such as the second one of "Ps 23; 24:1". */
function getLastThatFollows(link) {
    const next = /^(\.|;\s)$/.test(link.nextSibling?.data) && link.nextSibling.nextSibling;
    return next?.matches?.(isPassageLink) && /^\d/.test(next.textContent) ? getLastThatFollows(next) : link;
}

/** Words that tell where their link leads are plain text again before they change, and a link once more when finished. */
function releaseReference(event) {
    const [target] = /^(insert(Text|From|Paragraph|LineBreak)|delete)/.test(event.inputType) ? event.getTargetRanges() : [];
    if (!target)
        return;
    const { startContainer: start, startOffset, endContainer: end, endOffset, collapsed } = target;
    const getLink = node => node.parentElement?.closest(isPassageLink);
    const joins = collapsed && start.nodeType === Node.TEXT_NODE && /^[\p{L}\p{N}:.,–-]/u.test(event.data ?? "");
    let link = null;
    if (getLink(start) && (joins || startOffset < start.length && (startOffset > 0 || !collapsed)))
        link = getLink(start);
    else if (getLink(end) && !collapsed && endOffset > 0)
        link = getLink(end);
    else if (event.data === ":" && /^\s$/.test(start.data?.slice(0, startOffset)) && start.previousSibling?.matches?.(isPassageLink))
        link = start.previousSibling; // "Romans 8 : 28"
    else if (joins)
        link = [startOffset === 0 && getNeighbour(start, "previousSibling"), startOffset === start.length && getNeighbour(start, "nextSibling")]
            .find(node => node && node.matches?.(isPassageLink));
    const isTyped = /^(insertText|delete)/.test(event.inputType);
    if (isTyped && start.data) {
        lastTyped.setStart(start, startOffset);
        lastTyped.collapse(true);
    }
    if (!link && isTyped && changedWords.startContainer === document && start.data && getLineBeside(end, endOffset, 1).trim()) {
        changedWords.setStart(start, startOffset); // a slip in them may have left them plain text
        changedWords.collapse(true);
    }
    if (link && isPartOf(link, target)) // it goes, or comes back, as a whole
        return;
    if (!link || !isWritten(link))
        return;
    const text = link.textContent;
    const selection = document.getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    const words = link.firstChild;
    const last = getLastThatFollows(link);
    selection.setBaseAndExtent(link, 0, last, last.childNodes.length);
    linkedReferences.set(selection.toString(), 0);
    document.execCommand("unlink");
    joinNextStep();
    selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    placesInLinks.set(link, focusNode === words ? focusOffset : focusNode === words.nextSibling ? text.length : 0);
    releasedReference = text;
    changedWords.selectNodeContents(words);
    if (event.inputType.startsWith("delete")) // keepNextBlank() is told other places now
        keepFirstBlank(target);
}

/** Nothing parts the place from the words. */
function isBesideWords({ startContainer, startOffset, endContainer, endOffset }, node, offset) {
    const [before, behind] = [document.createRange(), document.createRange()]; // one of them is empty
    before.setStart(node, offset);
    before.setEnd(startContainer, startOffset);
    behind.setEnd(node, offset);
    behind.setStart(endContainer, endOffset);
    const between = `${before}${behind}`.replace(/^\s?:\s?/, ""); // "Romans 8 : 28"
    return getParagraph(node) === getParagraph(startContainer) && !/\s/.test(between);
}

/** Who slips into a reference and takes that back, or shortens it, finds a link there when he has gone elsewhere. */
function linkChangedReference(isLeaving = false) {
    const { startContainer: node, startOffset, endOffset } = changedWords;
    const selection = document.getSelection();
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    if (node === document || canRedo() || (!isLeaving && editedText.contains(focusNode) && isBesideWords(changedWords, focusNode, focusOffset)))
        return;
    changedWords.selectNodeContents(document);
    if (!node.data || !editedText.contains(node) || node.parentElement.closest("a[href]"))
        return;
    const before = getLineBeside(node, 0, -1);
    const line = before + node.data + getLineBeside(node, node.length, 1);
    const found = [...findReferences(line)].map(({ start, end, url }) => [start - before.length, end - before.length, url])
        .find(([start, end]) => start <= endOffset && end >= startOffset);
    const [index, end, url] = found ?? [];
    const [first] = index < 0 ? findLetter(node, 0, -1) : [node]; // where a "1" was written before the words
    const start = index < 0 ? first?.length + index : index;
    if (!first?.data || !(start >= 0) || end > node.length)
        return;
    joinNextStep();
    selection.setBaseAndExtent(first, start, node, end);
    document.execCommand("createLink", false, url);
    linkedReferences.set(selection.toString(), 0);
    const link = selection.focusNode.parentElement.closest("a[href]");
    const getPlace = (place, offset) => place === first && offset <= start ? [link.previousSibling ?? link.firstChild, offset]
        : place === node && offset > end ? [link.nextSibling, offset - end]
        : place === first ? [link.firstChild, offset - start]
        : place === node ? [link.lastChild, offset] : [place, offset];
    selection.setBaseAndExtent(...getPlace(anchorNode, anchorOffset), ...getPlace(focusNode, focusOffset));
}

/** One at a paragraph's end is finished by going to another one. */
function linkLeftReference() {
    const { startContainer: node, startOffset } = lastTyped;
    const { focusNode } = document.getSelection();
    if (!node.data || !editedText.contains(focusNode) || !editedText.contains(node) || getParagraph(node) === getParagraph(focusNode))
        return;
    lastTyped.selectNodeContents(document);
    changedWords.setStart(node, startOffset);
    changedWords.collapse(true);
    linkChangedReference(true);
}

/** Undoing the link, or that it became plain text, selects its words, and the next letter would replace them. */
function goBehindReference(inputType) {
    const selection = document.getSelection();
    const text = selection.isCollapsed ? "" : selection.toString();
    const link = text && inputType === "historyUndo" && selection.getRangeAt(0).endContainer.parentElement?.closest("a[href]");
    const place = link && link.textContent === text ? placesInLinks.get(link) : undefined;
    const gap = place === undefined ? linkedReferences.get(text) : place;
    if (gap === undefined)
        return;
    place === undefined ? selection.collapseToEnd() : selection.collapseToStart();
    for (let i = 0; i < gap; ++i)
        selection.modify("move", "forward", "character");
}
