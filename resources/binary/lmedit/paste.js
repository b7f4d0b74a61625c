// What is copied, and what is pasted.

let isDragged = false; // some of this text

function handOverOwnText(event) {
    const range = getSelectionRange();
    const isPicture = event.type === "dragstart" && event.target.nodeName === "IMG";
    if (!range || isPicture || !editedText.isContentEditable)
        return;
    isDragged = event.type === "dragstart"; // the engine itself moves that
    const [html, text] = getOwnCopy(range, !isDragged);
    // The reader's other texts have the same sizes however large he reads.
    const isNoteInOtherSize = !isDragged && getPixels(editedText) !== usualPixels;
    offerText(event.clipboardData ?? event.dataTransfer, isNoteInOtherSize ? external.FitLetters(html, toldText) : html, text);
    if (event.clipboardData)
        event.preventDefault();
    if (event.type === "cut") {
        deleteChosen();
        heardText = "cut";
    }
    if (event.type === "copy") {
        heardText = "copied";
        external.FireSelectionChange();
    }
}

// ---- What is pasted

// The engine's time grows with the square of what it inserts.
const mostAtOnce = 50;
const mostLettersAtOnce = 20_000;

/**
 * Plain text of many lines, or long ones, or for whole lines, as the engine would insert it; nothing for any other. It
 * would put items into an item of a list, and cells into a cell, and it knows neither tabs nor references.
 */
function linesToHtml(text) {
    const lines = text.split(/\r?\n/);
    const isForLines = lines.at(-1) === "" && getSelectionRange();
    const areMany = lines.length >= mostAtOnce || text.length >= mostLettersAtOnce;
    const caret = document.getSelection().getRangeAt(0);
    let place = caret.startContainer;
    let next = place.childNodes[caret.startOffset] ?? place.lastChild;
    for (; next?.firstChild; next = next.firstChild)
        place = next;
    const element = place.closest ? place : place.parentNode;
    const around = element.closest("p, li");
    const isCell = lines.length > 1 && element.closest("p, li, div, td, th")?.matches("td, th");
    const isWhole = lines.length > 1 && (isBlockSelected() || isInEmptiedHeading());
    const isItem = lines.length > 1 && around?.nodeName === "LI" && !areMany && !isWhole;
    const [number] = getNumberAtCaret();
    if (!areMany && !isForLines && !isItem && !isCell && !isWhole && !number && !text.includes("\t") && findReferences(text).next().done)
        return "";
    const isLike = around && editedText.contains(around) && (isItem || around.nodeName === "P");
    const paragraph = isLike ? around.cloneNode()
        : document.createElement(document.queryCommandValue("defaultParagraphSeparator"));
    paragraph.append("-");
    addLooks(paragraph, (number ?? element.closest("a[href]"))?.parentNode ?? place); // they have links of their own
    let words = paragraph;
    while (words.firstElementChild)
        words = words.firstElementChild;
    const html = lines.map((line, i) => {
        words.textContent = line.replace(/^ | (?= |$)/g, "\u00a0");
        words.innerHTML = words.innerHTML.replace(/\t+/g, `<span style="${lookOfTabs}">$&</span>`);
        if (!line && i < lines.length - 1)
            words.append(document.createElement("br"));
        return paragraph.outerHTML;
    }).join("");
    if (lines.length === 1 && !areMany) // it would leave its list as a paragraph
        return paragraph.innerHTML;
    return isItem ? `<ul>${html}</ul>` : html;
}

/** In a quotation, the engine would put them between paragraphs, unless they are one. */
function insertWords(html) {
    const line = getParagraph(document.getSelection().focusNode);
    const isInQuotation = /^(P|DIV|H[1-6])$/.test(line.nodeName) && line.parentNode.closest("blockquote");
    const all = isInQuotation ? line.cloneNode().outerHTML.replace(/(?=<\/)/, () => html) : html;
    document.execCommand("insertHTML", false, all);
}

let isMoving = false; // what is dropped next was taken out of this text

function insertPictures(pictures) {
    const chosen = getLooks();
    // The engine would take long for all of them.
    insertWords("<img class=pasted>".repeat(pictures.length));
    editedText.querySelectorAll(".pasted").forEach((picture, i) => {
        picture.src = pictures[i];
        picture.removeAttribute("class");
    });
    restoreLooks(chosen);
    showCaret();
}

let isKeptPasted = false; // in place of what the engine is about to paste

function isPictureAlone(html) {
    const page = new DOMParser().parseFromString(html, "text/html");
    const address = page.querySelector("img")?.getAttribute("src");
    return !html || (address && !/^data:/.test(address) && !page.body.textContent.trim());
}

/**
 * One that was copied alone in a browser, which gives its address, too, but nothing is fetched from there. The program has
 * it at once, while reading it here takes time, and the reader may go on to another text.
 */
function pastePicture(event) {
    if (isKeptPasted) {
        event.preventDefault();
        isKeptPasted = false;
        return;
    }
    if (!isPictureAlone(event.clipboardData.getData("text/html")))
        return;
    const picture = external.ReadCopiedPicture();
    if (!picture)
        return;
    event.preventDefault();
    insertPictures([picture]);
}

let pastedFirst = ""; // plain words that the engine pastes at the start of others

/** Where it makes one text of them and equal ones, such as bold ones, it leaves the caret at either end of it. */
function goBehindPasted() {
    const { focusNode, focusOffset } = document.getSelection();
    const { length } = pastedFirst;
    const unify = words => words?.replace(/\s/g, " ");
    if (length > 0 && focusOffset !== length && unify(focusNode.data?.slice(0, length)) === unify(pastedFirst))
        document.getSelection().collapse(focusNode, length);
}

/** What is copied from a page that is plain text; null for any other. */
function getPlainPage(html) {
    const { body } = new DOMParser().parseFromString(/^[^<]*(<(?!pre)[^>]*>\s*)*<pre\b/i.test(html) ? html : "", "text/html");
    const text = body.firstElementChild;
    const isAlone = text?.nodeName === "PRE" && !text.nextElementSibling && body.textContent.trim() === text.textContent.trim();
    return isAlone && !text.firstElementChild ? text.textContent : null;
}

function insertCopied(html, plain) {
    if (html) {
        if (html.includes('<div class="passage">')) // as this program copies them
            insertPassage(html);
        else
            insertHtml(html, true);
        AdjustDocumentColors();
        showCaret();
    } else if (plain) {
        document.execCommand("insertText", false, plain);
    }
}

/** What the engine pastes at the end of a link becomes a part of it. What is typed there doesn't. */
function isAtLinkEnd() {
    const rest = document.getSelection().getRangeAt(0).cloneRange();
    const place = rest.endContainer;
    const link = (place.closest ? place : place.parentNode).closest("a[href]");
    if (!link || !rest.collapsed)
        return false;
    rest.setEndAfter(link);
    return !rest.toString();
}

function pasteClean(event) {
    const isMoved = isMoving && event.inputType === "insertFromDrop";
    isMoving = event.inputType === "deleteByDrag";
    // Only what the engine drops itself is one change with what it took away, and undone at once.
    if (!/^insertFrom(Paste|Drop)$/.test(event.inputType) || !event.dataTransfer || isMoved)
        return;
    markJoint();
    const copied = event.dataTransfer.getData("text/html");
    const plain = getPlainPage(copied);
    const text = plain ?? event.dataTransfer.getData("text/plain");
    const html = plain === null && copied || linesToHtml(text);
    if (html || plain || (text && isAtLinkEnd())) {
        event.preventDefault();
        insertCopied(html, text);
    } else {
        if (event.inputType === "insertFromPaste")
            leaveNextLine();
        forgottenLooks = getChosenLooks();
        const isFirst = document.getSelection().getRangeAt(0).startOffset === 0;
        pastedFirst = isFirst ? text : "";
        setTimeout(() => [forgottenLooks, pastedFirst] = [[], ""]); // the engine may have nothing to paste either
    }
}

/** What lay on the clipboard when he pasted. This page was busy, and now the engine would paste what was copied since. */
function pasteKept(copied, text, picture) {
    isKeptPasted = true;
    setTimeout(() => isKeptPasted = false, 1000);
    if (picture && isPictureAlone(copied)) {
        insertPictures([picture]);
        return;
    }
    markJoint();
    const plain = copied ? getPlainPage(copied) : text;
    insertCopied(plain === null ? copied : linesToHtml(plain), plain);
}

/** Whether the list or heading in which the selection begins is selected whole, and nothing but whole lines. */
function isBlockSelected() {
    const range = getSelectionRange();
    let around = range?.startContainer;
    for (let next = around?.childNodes[range.startOffset]; next; next = next.firstChild)
        around = next;
    let block = null;
    for (; around && around !== editedText; around = around.parentNode)
        if (/^([OU]L|H[1-6])$/.test(around.nodeName))
            block = around;
    return block !== null && range.toString().trim().startsWith(block.textContent.trim())
        && (endsWithLine("forward") || endsWithLine("backward"));
}

/** Its look stays there, and isn't meant for paragraphs. */
function isInEmptiedHeading() {
    const line = getParagraph(document.getSelection().focusNode);
    return /^H[1-6]$/.test(line.nodeName) && !line.textContent.trim() && !line.querySelector("img");
}

/** The engine would put paragraphs into the list or heading whose place they take. */
function clearBlock() {
    const change = name => {
        document.execCommand(name, false, "p");
        const lineBreak = getBreakAtCaret();
        if (lineBreak)
            passedBreaks.add(lineBreak);
    };
    if (getSelectionRange())
        change("delete");
    const mostLists = 10;
    for (let i = 0; i < mostLists && getParagraph(document.getSelection().focusNode).closest("li"); ++i)
        change("outdent");
    change("formatBlock");
}

/**
 * What was copied with the end of its last line goes on in a new one, and so does a text that ends with a table. The engine
 * would leave that out. What takes the place of whole lines has their end.
 */
function openLastLine(text) {
    const below = text.lastElementChild; // a table: else all that he writes there had the distances of foreign paragraphs
    if (below?.nodeName === "P" && !below.textContent.trim() && below.previousElementSibling?.nodeName === "TABLE"
        && !below.querySelector("img"))
        below.remove();
    let last = text;
    while (last.lastElementChild && last.nodeName !== "TABLE" && !last.lastElementChild.nextSibling?.textContent.trim())
        last = last.lastElementChild;
    if (last.nodeName === "TABLE")
        text.append(text.ownerDocument.createElement("div"));
    const isForLines = leaveNextLine() || (isLineClicked && getSelectionRange()); // the last one has no next
    dropStartOfNext(text);
    if (text.lastChild?.nodeName === "BR" && (isForLines || isBlock(text.lastChild.previousSibling)))
        text.lastChild.replaceWith(text.ownerDocument.createElement("div"));
    let line = text.lastChild;
    while (/^[OU]L$/.test(line?.nodeName))
        line = line.lastElementChild;
    if (!/^(P|DIV|LI)$/.test(line?.nodeName) || line.textContent || line.querySelector("br ~ br, img, hr, table"))
        return;
    if (isForLines && line.previousSibling?.nodeName !== "TABLE") {
        line.remove();
    } else if (!endsWithLine("forward")) {
        line.remove();
        text.insertAdjacentHTML("beforeend", "<br class='Apple-interchange-newline'>"); // for the engine a line's end
    } else {
        while (line.firstElementChild && line.firstElementChild.nodeName !== "BR")
            line = line.firstElementChild;
        line.replaceChildren(line.ownerDocument.createElement("br"));
    }
}

/** What he writes behind parts that stand beside each other would stand beside them, too. */
function openLineBelowRow() {
    const place = document.getSelection().focusNode;
    let row = null;
    for (let around = place; around && around !== editedText; around = around.parentNode)
        if (around.style?.display === "flex" && !/column/.test(around.style.flexDirection))
            row = around;
    if (!row)
        return;
    joinNextStep();
    doStep(() => {
        const line = document.createElement("div");
        line.append(document.createElement("br"));
        row.after(line);
        return [line, 0, line, 0];
    });
}

/** Where all have a size, as in notes, those of none would differ from them as soon as he reads in another one. */
function takeSizeOfText(page) {
    const place = document.getSelection().getRangeAt(0).startContainer;
    const letters = (place.closest ? place : place.parentNode).closest("font[size], [style*=font-size]");
    if (!letters || letters === editedText || !editedText.contains(letters) || isBlock(letters)) // else it gives its size to all
        return;
    const isInUsualSize = getPixels(editedText) === usualPixels; // as all texts but notes always are
    const size = isInUsualSize ? getSize(usualPixels) : external.GetBegunSize(toldText); // behind a title, too
    const added = new Set();
    for (const text of getTexts(page)) {
        if (!text.data.trim() || text.parentNode.closest("font[size], [style*=font-size], h1, h2, h3, h4, h5, h6"))
            continue;
        let words = text;
        while (words.parentNode !== page.body && !isBlock(words.parentNode) && !/^(T[DH]|D[TD])$/.test(words.parentNode.nodeName))
            words = words.parentNode;
        const beside = words.previousSibling;
        const font = added.has(beside) ? beside : page.createElement("font");
        font.size = size;
        if (font !== beside)
            words.before(font);
        font.append(words);
        added.add(font);
    }
}

/**
 * The engine takes minutes for a long line, and for thousands of paragraphs. So it inserts marks in their
 * places, and they go into the marks; undoing takes both. The first and the last paragraph join those at the caret.
 */
function insertHtml(html, isPasted = false) {
    markJoint();
    const releaseBlank = holdNextBlank();
    const isInHeading = () => /^H[1-6]$/.test(getParagraph(document.getSelection().focusNode).nodeName);
    const wasInHeading = isInHeading();
    const chosen = getChosenLooks();
    const page = new DOMParser().parseFromString(cleanHtml(html), "text/html");
    if (isPasted) {
        linkReferences(page);
        takeSizeOfText(page);
    }
    const isInWords = !getSelectionRange() && !(endsWithLine("backward") && endsWithLine("forward"));
    const kept = [];
    const setAside = (first, isEnd, name) => {
        const nodes = [];
        for (let node = first; node && !isEnd(node); node = node.nextSibling)
            nodes.push(node);
        const letters = nodes.reduce((sum, node) => sum + node.textContent.length, 0);
        const wouldPart = name === "a" && isInWords && nodes.some(({ nodeName }) => nodeName === "BR"); // the engine, its line
        if (nodes.length < mostAtOnce && letters < mostLettersAtOnce && !wouldPart)
            return;
        const mark = page.createElement(name);
        mark.id = `pasted${kept.length}`;
        mark.textContent = "-";
        first.before(mark);
        const content = page.createDocumentFragment();
        nodes.forEach(node => content.append(node));
        kept.push([mark.id, content]);
    };
    let text = page.body;
    while (text.childElementCount === 1 && text.firstElementChild.nodeName === "DIV")
        text = text.firstElementChild;
    if (isPasted && pasteCells(text))
        return;
    takeWordsOfCells(text);
    openLastLine(text);
    const paragraphs = [...text.children].filter(isBlock);
    if ((paragraphs.length > 0 || text.querySelector("br")) && (isBlockSelected() || isInEmptiedHeading()))
        clearBlock();
    setAside(paragraphs[0]?.nextSibling, node => node === paragraphs.at(-1), "div");
    let start = page.body;
    while (isBlock(start.firstChild) && start.firstChild.nodeName !== "TABLE") // its rows can't be parted from it
        start = start.firstChild;
    setAside(start.firstChild, node => isBlock(node) || node.className === "Apple-interchange-newline", "a");
    if ([...page.body.children].some(isBlock))
        document.execCommand("insertHTML", false, page.body.innerHTML);
    else
        insertWords(page.body.innerHTML);
    forgetSizes();
    tidyTabs();
    for (const [id, content] of kept) {
        const place = document.getElementById(id);
        const isAtCaret = place.contains(document.getSelection().focusNode);
        place.replaceChildren(content);
        place.removeAttribute("id");
        if (isAtCaret) {
            document.getSelection().selectAllChildren(place);
            document.getSelection().collapseToEnd();
        }
    }
    if (page.querySelector("[style*=flex]"))
        openLineBelowRow();
    releaseBlank();
    leavePastedLooks(isInHeading() === wasInHeading ? chosen : []); // its letters are none that he has chosen
}

/** One of several lines has them for itself, and he writes on below it. In a list it belongs to its item. */
function insertPassage(html) {
    const hasLines = /<(br|p)\b/.test(html);
    const isInLine = hasLines && !getSelectionRange();
    const selection = document.getSelection();
    const getLine = () => getParagraph(selection.focusNode);
    const isInItem = getLine().closest("li") !== null;
    const beginLine = () => document.execCommand(isInItem ? "insertLineBreak" : "insertParagraph");
    if (isInLine && !endsWithLine("backward")) {
        beginLine();
        joinNextStep();
    }
    const isBeforeWords = isInLine && !endsWithLine("forward");
    const rest = document.createRange();
    if (isBeforeWords) { // else its last line would become one with them
        beginLine();
        rest.setStart(selection.focusNode, selection.focusOffset);
        selection.modify("move", "backward", "character");
        joinNextStep();
    }
    const look = getLine().getAttribute("style");
    insertHtml(html, true);
    if (isBeforeWords) {
        selection.collapse(rest.startContainer, rest.startOffset);
    } else if (isInLine && !(isInItem && endsWithLine("forward"))) {
        joinNextStep();
        beginLine();
        const kind = document.queryCommandValue("defaultParagraphSeparator");
        if (/^(P|DIV)$/.test(getLine().nodeName) && getLine().localName !== kind) { // with the distances of the others
            joinNextStep();
            document.execCommand("formatBlock", false, kind);
        }
        look ? getLine().setAttribute("style", look) : getLine().removeAttribute("style"); // the verses may be set in
    }
}
