// Texts from elsewhere. They keep their looks; nothing in them runs, and nothing is fetched for them.

const unwanted = "script, style, link, meta, base, title, noscript, template, iframe, frame, frameset, object, embed, "
    + "applet, audio, video, source, canvas, svg, math, input, button, select, textarea";
const harmless = new Set(["style", "title", "alt", "width", "height", "align", "valign", "color", "face", "size",
    "bgcolor", "border", "cellpadding", "cellspacing", "span", "colspan", "rowspan", "start", "type", "dir",
    "lang"]);

function isHarmless({ name, value }) {
    if (name === "href")
        return /^\s*(https?|ftp|mailto|lm):/i.test(value);
    if (name === "src")
        return /^\s*(data:image\/|lm:)/i.test(value);
    return harmless.has(name);
}

/** Word processors put the looks into rules at the top of the page. */
function applyRules(page) {
    for (const style of [...page.querySelectorAll("style")].reverse()) {
        const sheet = new CSSStyleSheet();
        sheet.replaceSync(style.textContent.replace(/<!--|-->/g, ""));
        for (const rule of [...sheet.cssRules].reverse()) // the last one counts
            if (rule.selectorText)
                for (const element of page.body.querySelectorAll(rule.selectorText))
                    element.style.cssText = rule.style.cssText + element.style.cssText;
    }
}

/**
 * A browser gives each paragraph that is copied from a dark page, and the words of a line, the ground of the page. Nobody
 * has chosen it for them, as one marks a word.
 */
function dropDarkPage(element) {
    const { color, backgroundColor, cssFloat, paddingLeft, paddingTop } = element.style;
    const isBox = parseFloat(paddingLeft) > 0 && parseFloat(paddingTop) > 0; // lists are only set in
    const isOfPage = color && backgroundColor && (isBlock(element) ? !isBox : cssFloat === "none");
    if (isOfPage && isPale(color) && !isPale(backgroundColor))
        element.style.removeProperty("background-color");
}

/** It is how others write down that letters have no colour. Beside those of this program it would look bold. */
function dropBlack(element) {
    const getColour = ({ style, color }) => style.color || color;
    if (!/^(black|windowtext|#0{3,6}|rgb\(0, 0, 0\))$/i.test(getColour(element)))
        return;
    for (let around = element; around?.style; around = around.parentNode)
        if (!/^(transparent)?$/.test(around.style.backgroundColor || around.bgColor || "") || (around !== element && getColour(around)))
            return;
    element.style.removeProperty("color");
    element.removeAttribute("color");
}

/** Links have a colour of their own. On a dark ground, nobody could read it. */
function keepColourOfButton(element) {
    if (!element.matches("a[href]") || !isPale(element.style.color))
        return;
    const words = document.createElement("span");
    words.style.color = element.style.color;
    words.append(...element.childNodes);
    element.append(words);
    element.style.removeProperty("color");
}

/** As a size of all that stands in it, the engine would give it to the headings, too, as soon as he writes on. */
function keepSizeOfHeadings(element) {
    const size = element.style.fontSize;
    const headings = "h1, h2, h3, h4, h5, h6";
    if (!size || !isBlock(element) || !element.querySelector(headings))
        return;
    element.style.removeProperty("font-size");
    for (let part of [...element.childNodes]) {
        if (part.data?.trim()) {
            const words = document.createElement("span");
            part.replaceWith(words);
            words.append(part);
            part = words;
        }
        if (part.style && !part.matches(headings))
            part.style.fontSize ||= size;
    }
}

function getTexts(page) {
    const texts = [];
    for (const walker = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT); walker.nextNode();)
        texts.push(walker.currentNode);
    return texts;
}

/**
 * Nobody sees a space at either end of a line, or more than one between words, until he writes there, or it is pasted: then the
 * engine makes it last.
 */
function dropUnseenSpace(page) {
    for (const text of getTexts(page).reverse()) {
        let end = text;
        while (!end.nextSibling && end.parentNode !== page.body && !isBlock(end.parentNode))
            end = end.parentNode;
        const isLast = end.nextSibling ? isBlock(end.nextSibling) || end.nextSibling.nodeName === "BR"
            : isBlock(end.parentNode);
        let start = text;
        while (!start.previousSibling && !isBlock(start.parentNode))
            start = start.parentNode;
        const isFirst = !start.previousSibling && start.parentNode !== page.body;
        const holder = text.parentNode.closest("pre, [style*='white-space']");
        if (!holder || /^(normal|nowrap)$/.test(holder.style.whiteSpace))
            text.data = text.data.replace(isFirst ? /^[ \t\r\n]+/ : "", "").replace(isLast ? /[ \t\r\n]+$/ : "", "")
                .replace(/[ \t\r\n]{2,}/g, " ");
        if (!text.data)
            text.remove();
    }
}

/** As the engine writes down those that are typed. By this it knows not to go on writing in there. */
const lookOfTabs = "white-space:pre";

/** The engine writes it down in another way when it inserts them. */
function tidyTabs() {
    for (const tabs of editedText.querySelectorAll("span[style='white-space: pre;']"))
        if (/^\t+$/.test(tabs.textContent))
            tabs.setAttribute("style", lookOfTabs);
        else if (!tabs.textContent) // the next line, which has it from a tab at the end of this one
            tabs.removeAttribute("style");
}

/** Words that a page moves to both ends of a line. */
function partFlexLines(page) {
    for (const line of page.querySelectorAll("[style*=flex], [style*=grid]")) {
        const parts = [...line.children];
        if (!/flex$/.test(line.style.display) || /column/.test(line.style.flexDirection) || parts.some(isBlock)) {
            if (/flex|grid/.test(line.style.display)) // its words would run together
                parts.filter(({ nodeName, style }) => nodeName === "SPAN" && style.display !== "none")
                    .forEach(({ style }) => style.display = "block");
            continue;
        }
        parts.slice(1).forEach(part => part.before("\t"));
        line.style.removeProperty("display");
    }
}

/**
 * Cards that float beside each other are as wide as they were in another window, and what follows would stand beside the last one.
 */
function keepCardsInRow(page) {
    const isCard = element => isBlock(element) && /^(left|right)$/.test(element.style.cssFloat) && element.nodeName !== "LI"
        && element.style.width !== "100%"; // such stand below each other
    for (const first of page.querySelectorAll("[style*=float]")) {
        const cards = [first];
        while (isCard(cards.at(-1).nextElementSibling))
            cards.push(cards.at(-1).nextElementSibling);
        if (!isCard(first) || cards.length < 2)
            continue;
        const row = page.createElement("div");
        row.style.cssText = "display: flex; flex-wrap: wrap";
        first.before(row);
        for (const card of cards) {
            card.style.removeProperty("float");
            card.style.flex = `${parseFloat(card.style.width) || 1} 1 8em`; // of many, some in each row
            row.append(card);
        }
    }
}

const hasColumns = "pre, pre *, table, tbody, thead, tfoot, tr";

/** Word writes a row of blanks for each. */
function readTabsOfWord(page) {
    const before = page.createRange();
    for (const tabs of page.querySelectorAll("[style*='mso-tab-count' i]")) {
        before.setStart(tabs.closest("p, li, td") ?? page.body, 0);
        before.setEndBefore(tabs);
        if (before.toString().trim()) // else it only sets the line in
            tabs.replaceWith("\t".repeat(tabs.getAttribute("style").match(/mso-tab-count:\s*(\d+)/i)?.[1] ?? 1));
    }
}

/** A tab between words makes columns. Others only set in what nobody sees. */
function keepTabs(page) {
    const isWord = node => node && !isBlock(node) && node.nodeName !== "BR";
    for (const text of getTexts(page)) {
        if (text.parentNode.matches(hasColumns))
            continue;
        const [before, behind] = [text.previousSibling, text.nextSibling].map(node => isWord(node) ? "x" : "");
        const whole = before + text.data + behind;
        for (const { index, 0: { length } } of [...whole.matchAll(/(?<=\S)\t+(?=\S)/g)].reverse()) {
            const tabs = text.splitText(index - before.length);
            tabs.splitText(length);
            const column = page.createElement("span");
            column.setAttribute("style", lookOfTabs);
            tabs.replaceWith(column);
            column.append(tabs);
        }
    }
}

/** Mails and worksheets on the web keep their lines and gaps by a look that the engine drops. */
function keepLinesAndGaps(page) {
    for (const text of getTexts(page)) {
        const holder = text.parentNode.closest("pre, [style*='white-space']");
        if (holder?.style.whiteSpace !== "pre-wrap" || text.parentNode.matches(hasColumns)
            || (!text.data.trim() && (isBlock(text.previousSibling) || isBlock(text.nextSibling))))
            continue;
        const lines = text.data.replace(/ (?= )/g, "\u00a0").split("\n");
        text.replaceWith(...lines.flatMap(line => [page.createElement("br"), line]).slice(1));
    }
}

/** What goes on behind a word may begin with a blank. */
function keepBlankBehindWord(page) {
    const { startContainer, startOffset } = document.getSelection().getRangeAt(0);
    const first = getTexts(page).find(text => text.data.trim());
    if (first && /\S$/.test(getLineBeside(startContainer, startOffset, -1)))
        first.data = first.data.replace(/^ (?=\S)/, "\u00a0");
}

/** Some pages raise the numbers of verses by a look. */
function readRaisedNumbers(page) {
    for (const words of page.querySelectorAll("span[style*=super]")) {
        if (words.style.verticalAlign !== "super")
            continue;
        const number = page.createElement("sup");
        number.style.color = words.style.color;
        number.append(...words.childNodes);
        words.replaceWith(number);
    }
}

/** A question that has a number of its own begins a list: else the engine gives its number to the next one, too. */
function beginListsAtNumbers(page) {
    for (const line of page.querySelectorAll("ol > li[value]")) {
        const list = line.parentNode;
        const place = [...list.querySelectorAll(":scope > li")].indexOf(line);
        if (place === 0) {
            list.start = line.value;
        } else if (line.value !== list.start + place) {
            const next = list.cloneNode();
            next.start = line.value;
            const content = [...list.childNodes];
            next.append(...content.slice(content.indexOf(line)));
            list.after(next);
        }
    }
}

const pairUp = (letters, signs) => Object.fromEntries([...letters].map((letter, i) => [letter, [...signs][i]]));

// What some letters of a word processor's fonts of signs stand for. Other systems don't have them.
const signsOfFonts = {
    "wingdings 2": pairUp("£RSPOQ", "☐☑☒✓✗☒"),
    webdings: pairUp("carYgn", "☐✓✗♥■●"),
    symbol: {
        ...pairUp("abgdezhqiklmnxoprsVtufcyw", "αβγδεζηθικλμνξοπρσςτυφχψω"),
        ...pairUp("ABGDEZHQIKLMNXOPRSTUFCYW", "ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ"),
        ...pairUp("®¬\u00ad¯«ÞÛ£³¹»´¸¥Ö", "→←↑↓↔⇒⇔≤≥≠≈×÷∞√"),
    },
    wingdings: {
        J: "☺", K: "😐", L: "☹", C: "👍", D: "👎", E: "☜", F: "☞", G: "☝", H: "☟", "(": "☎", "*": "✉", '"': "✂", T: "❄", V: "✞",
        X: "✠", Y: "✡", l: "●", n: "■", o: "☐", p: "☐", q: "❑", r: "❒", u: "◆", v: "❖", x: "☒", "§": "▪", "¨": "☐", "«": "★",
        "Ø": "➢", "ß": "←", "à": "→", "á": "↑", "â": "↓", "è": "➔", "ð": "⇨", "û": "✗", "ü": "✓", "ý": "☒", "þ": "☑",
    },
};

function readSigns(page) {
    const getFont = ({ style, face }) => style?.fontFamily || face;
    for (const word of page.querySelectorAll("[style*=font], [face]")) {
        const signs = signsOfFonts[getFont(word)?.split(",")[0].replace(/["']/g, "").trim().toLowerCase()];
        if (!signs)
            continue; // or has them only for letters of other scripts
        const isOwn = text => {
            let around = text.parentElement;
            while (around !== word && !getFont(around))
                around = around.parentElement;
            return around === word;
        };
        for (const texts = page.createTreeWalker(word, NodeFilter.SHOW_TEXT); texts.nextNode();)
            if (isOwn(texts.currentNode))
                texts.currentNode.data = texts.currentNode.data.replace(/./g, letter =>
                    signs[letter] ?? signs[String.fromCharCode(letter.charCodeAt() - 0xf000)] ?? letter);
        word.removeAttribute("face"); // words that are written there, and copied again, are no signs
        word.style.fontFamily = "";
    }
}

const bulletSign = /^([^\p{L}\p{N}]|o)$/u;
const usualBullets = /^[·•●▪o]$/; // which the levels of a list have by themselves

/** The type of list that shows this sign, and its number there; null when none does. Letters count on from "a", "i" or "iv". */
function readListSign(sign, lettersBefore) {
    if (bulletSign.test(sign))
        return { type: usualBullets.test(sign) ? "" : sign };
    const [, digits, letters] = sign.match(/^(?:(\d+)|([a-z]+))[.)]$/i) ?? [];
    if (digits)
        return { type: "1", number: Number(digits) };
    const roman = letters?.length > 1 ? (/[a-z]/.test(letters) ? "i" : "I") : undefined;
    const type = lettersBefore ?? letters?.match(/^[ai]$/i)?.[0] ?? roman;
    const number = type && countingLetters[type.toLowerCase()].indexOf(letters?.toLowerCase()) + 1;
    return number ? { type, number } : null;
}

/**
 * Some word processors write lists as paragraphs, with signs and numbers in front that they would leave out themselves.
 * Those that no list would show stay as they are, such as "2.1".
 */
function makeListsOfParagraphs(page) {
    let lists = []; // the outermost first
    const firstLetters = new Map();
    for (const line of page.querySelectorAll("p[style*='mso-list:' i]")) {
        const [, name, digits] = line.getAttribute("style").match(/mso-list:\s*(\S+)\s+level(\d+)/i) ?? [];
        const level = Number(digits);
        let sign = line.querySelector("[style*='mso-list:Ignore' i]");
        const place = `${name} ${level}`;
        const found = level && sign && readListSign(sign.textContent.trim(), firstLetters.get(place));
        if (!found)
            continue;
        const { type, number } = found;
        if (/[ai]/i.test(type))
            firstLetters.set(place, type);
        if (line.previousElementSibling !== lists[0]?.list)
            lists = [];
        const goesOn = last => last.name === name && last.type === type
            && (!number || number === last.list.start + last.list.childElementCount);
        while (lists.at(-1)?.level > level || (lists.at(-1)?.level === level && !goesOn(lists.at(-1))))
            lists.pop();
        if (lists.at(-1)?.level !== level) {
            const list = page.createElement(number ? "ol" : "ul");
            if (number > 1)
                list.start = number;
            if (/[ai]/i.test(type))
                list.type = type;
            else if (type && !number) // a box to tick, say
                list.style.listStyleType = `"${type}\u2002"`;
            if (lists.length > 0)
                lists.at(-1).list.lastElementChild.append(list);
            else
                line.before(list);
            lists.push({ list, name, level, type });
        }
        while (sign.parentNode !== line && sign.parentNode.textContent === sign.textContent)
            sign = sign.parentNode;
        sign.remove();
        const item = page.createElement("li");
        item.className = line.className;
        item.style.cssText = line.style.cssText + "; margin: 0px; text-indent: 0px";
        item.append(...line.childNodes);
        lists.at(-1).list.append(item);
        line.remove();
    }
}

/**
 * A line of its own ends the sheet: as a look of the paragraph behind it, the engine would give it to each one that the
 * reader begins there.
 */
function keepPageBreaks(page) {
    const before = page.createRange();
    for (const next of page.body.querySelectorAll("[style*='break-before']")) {
        if (next.style.breakBefore !== "page")
            continue;
        let place = next;
        const isFirst = () => {
            before.setStart(place.parentNode, 0);
            before.setEndBefore(place);
            return !before.toString().trim();
        };
        while (place.parentNode !== page.body && isFirst())
            place = place.parentNode;
        if (!isFirst()) {
            const line = page.createElement("hr");
            line.style.breakAfter = "page";
            place.before(line);
        }
        if (next.matches("br, hr"))
            next.remove();
        if (!place.textContent.trim() && !place.querySelector("br, img"))
            place.remove();
    }
}

const mostLevels = 100;

/** Nobody sees so many, and thousands of them hold the engine for minutes. What lies deeper becomes one text. */
function dropDeepLevels(page) {
    for (const deep of page.querySelectorAll("body" + " > *".repeat(mostLevels))) {
        for (const element of deep.querySelectorAll(":not(img, br, hr)")) {
            if (isBlock(element) || element.nodeName === "TD")
                element.before(" ");
            element.replaceWith(...element.childNodes);
        }
        deep.normalize();
    }
}

/**
 * As lists that are made here. Where the list below a question stands in the same item, a click behind the question leads to
 * its beginning.
 */
function partInnerLists(page) {
    for (const list of page.querySelectorAll("li > :is(ol, ul):last-child")) {
        const item = list.parentNode;
        const isLast = !list.nextSibling?.data?.trim();
        if (isLast && item.firstChild.textContent.trim() && item.firstChild !== list)
            item.after(list);
    }
}

/** Writer names a distance above its lines only where there is one. */
function keepLinesOfWriter(page) {
    if (page.querySelector("meta[name=generator i][content*=LibreOffice i]"))
        page.querySelectorAll("p").forEach(({ style }) => { style.marginTop ||= "0px"; });
}

/** Some put each item's words into a paragraph, in which the engine would begin a list within the list. */
function dropParagraphsOfItems(page) {
    for (const line of page.querySelectorAll("li > p:first-child")) {
        const item = line.parentNode;
        if ([...item.childNodes].some(node => node !== line && !isList(node) && node.textContent.trim()))
            continue;
        item.style.textAlign ||= line.style.textAlign;
        line.replaceWith(...line.childNodes);
    }
}

/** A worksheet is filled in by hand. */
function keepFields(page) {
    const gap = "_".repeat(12);
    for (const box of page.querySelectorAll("[type=checkbox], img[aria-roledescription=checkbox]"))
        box.replaceWith(box.checked || box.alt === "checked" ? "☑ " : "☐ ");
    for (const choice of page.querySelectorAll("[type=radio]"))
        choice.replaceWith(choice.checked ? "● " : "○ ");
    for (const answers of page.querySelectorAll("select"))
        answers.replaceWith([...answers.options].map(answer => answer.text).filter(text => text).join(" / "));
    for (const field of page.querySelectorAll("textarea, input:not([type=button], [type=submit], [type=reset], [type=image], [type=hidden], [type=file])"))
        field.replaceWith(field.value || gap);
    for (const box of page.querySelectorAll(":not(a)[style*='inline-block']")) { // a link is the sign of a spreadsheet's comment
        const { width, height, borderLeftWidth, borderTopWidth } = box.style;
        const isBorder = size => parseFloat(size) > 0;
        const isSmall = size => parseFloat(size) > 0 && parseFloat(size) < 40; // an arrow is drawn by borders alone
        const isBox = [borderLeftWidth, borderTopWidth].every(isBorder) && [width, height].every(isSmall);
        if (isBox && !box.textContent.trim() && !box.firstElementChild)
            box.replaceWith(/^\s/.test(box.nextSibling?.textContent ?? "") ? "☐" : "☐ ");
    }
    for (const line of page.querySelectorAll("span[style*='border-bottom']"))
        if (!line.textContent.trim() && !line.firstElementChild && parseFloat(line.style.borderBottomWidth) > 0)
            line.replaceWith(gap);
    for (const line of page.querySelectorAll("u"))
        if (!line.textContent.trim() && line.textContent.includes("\t") && !line.querySelector("img"))
            line.textContent = "\u00a0".repeat(12);
}

/** A browser hands over the sizes of its own window, and the table may become narrower here. */
function keepProportions(table) {
    const isMeasured = ({ style }) => /px$/.test(style.width) && parseFloat(style.width) > 0;
    const whole = parseFloat(table.style.width);
    for (const { style } of [...table.rows].flatMap(row => [...row.cells]).filter(isMeasured))
        if (isMeasured(table))
            style.width = `${Math.ceil(100 * parseFloat(style.width) / whole)}%`;
}

/** Where no column says how wide it is, a fixed layout makes them equal, empty ones, too. */
function spreadColumns(page) {
    const isSized = part => part.style.width || part.width;
    for (const table of page.querySelectorAll("table")) {
        keepProportions(table);
        const cells = [...table.rows[0]?.cells ?? []];
        const columns = cells.reduce((sum, cell) => sum + cell.colSpan, 0);
        if (table.style.tableLayout === "fixed" && ![...table.querySelectorAll("col, td, th")].some(isSized))
            cells.forEach(cell => cell.width = `${Math.round(100 * cell.colSpan / columns)}%`);
    }
}

/** Frames to draw in and lines to write on have room, and grow with what is written there. */
function keepRoom(page) {
    for (const { style } of page.querySelectorAll("[style*=border][style*=height]:not(img, table, tr, td, th, hr)"))
        style.minHeight ||= style.height;
}

/** They tell what a part is for, and nothing else. */
const otherBlocks = /<(\/?)(details|summary|dialog|main|article|section|aside|header|footer|figure|figcaption)(?=[\s>])/gi;

/** Word writes a blank into empty lines and cells, with which all that is written there would begin. */
function emptyLinesOfWord(page) {
    for (const text of getTexts(page)) {
        const line = text.data === "\u00a0" && text.parentNode.closest("p, div, li, td, th");
        if (line && line.textContent.replace(/[ \t\r\n]/g, "") === "\u00a0" && !line.querySelector("img, hr, br, table"))
            text.replaceWith(page.createElement("br"));
    }
}

/** There are gaps between them in notes, and in most own books there are none. */
function joinLinesOfNotes(page) {
    if (document.queryCommandValue("defaultParagraphSeparator") === "p")
        return;
    for (const paragraph of page.querySelectorAll("p[data-lm-line]")) {
        const line = page.createElement("div");
        for (const { name, value } of paragraph.attributes)
            line.setAttribute(name, value);
        line.append(...paragraph.childNodes);
        paragraph.replaceWith(line);
    }
}

function cleanHtml(html) {
    // All that follows a <plaintext> would be text, here and where the note is shown, and what can be folded would be gone.
    const lasting = html.replace(/<(\/?)plaintext\b/gi, "<$1pre").replace(otherBlocks, "<$1div");
    const page = new DOMParser().parseFromString(lasting, "text/html");
    dropControls(page);
    keepLinesOfWriter(page);
    readTabsOfWord(page);
    readSigns(page);
    makeListsOfParagraphs(page);
    applyRules(page);
    readRaisedNumbers(page);
    keepPageBreaks(page);
    keepWhatIsDrawn(page);
    keepFields(page);
    spreadColumns(page);
    keepRoom(page);
    page.querySelectorAll(unwanted).forEach(element => element.remove());
    for (const element of page.body.querySelectorAll("*"))
        if (element instanceof HTMLUnknownElement || (element.matches(":not([style])") && element.localName.includes("-"))) // <o:p>, say
            element.replaceWith(...(element.style.display === "none" ? [] : element.childNodes));
    dropDeepLevels(page);
    dropParagraphsOfItems(page);
    partInnerLists(page);
    beginListsAtNumbers(page);
    for (const words of page.querySelectorAll("span[data-lm-verse]")) { // copied from a book of this program
        const link = page.createElement("a");
        link.href = words.dataset.lmVerse;
        link.append(...words.childNodes);
        words.replaceWith(link);
    }
    joinLinesOfNotes(page);
    for (const picture of page.querySelectorAll("img[data-lm-width]"))
        if (picture.dataset.lmWidth)
            picture.setAttribute("width", picture.dataset.lmWidth);
        else
            picture.removeAttribute("width");
    // Word processors name the files of their pictures.
    for (const picture of page.querySelectorAll("img[src^='file:' i]"))
        picture.src = external.ReadPicture(picture.src);
    partFlexLines(page);
    keepCardsInRow(page);
    for (const element of page.body.querySelectorAll("*")) {
        if (element.style.display === "none") {
            element.remove();
            continue;
        }
        if (element.matches("[style*='white-space-collapse: preserve;']")) // so newer browsers call it
            element.style.whiteSpace = "pre-wrap";
        dropDarkPage(element);
        dropLooks(element, (...look) => !isLookOfWriting(...look));
        for (const attribute of [...element.attributes])
            if (!isHarmless(attribute))
                element.removeAttribute(attribute.name);
        keepSizeOfHeadings(element);
        if (element.matches("[color], [style*=color]")) {
            dropPaleColour(element);
            dropBlack(element);
            keepColourOfButton(element);
        }
        if (element.tagName === "IMG" && !element.src)
            element.replaceWith(element.alt);
        if (element.matches("a:not([href])")) // its colour would promise a link
            element.replaceWith(...element.childNodes);
    }
    for (const words of page.body.querySelectorAll("span")) { // Word puts what its spelling doesn't know into one, such as "Mk"
        const isBlank = words.textContent === "\u00a0" && words.parentNode.textContent.trim(); // by which a browser keeps those beside links
        if (!words.hasAttributes())
            words.replaceWith(...(isBlank ? [" "] : words.childNodes));
    }
    const comments = page.createTreeWalker(page.body, NodeFilter.SHOW_COMMENT);
    for (let comment = comments.nextNode(); comment; comment = comments.nextNode())
        comment.data = "";
    keepTabs(page);
    keepLinesAndGaps(page);
    keepBlankBehindWord(page);
    dropUnseenSpace(page);
    emptyLinesOfWord(page);
    // In a text of paragraphs, an empty line between others would become one, with its distances.
    for (const line of page.querySelectorAll("div + br"))
        if (isBlock(line.previousSibling) && isBlock(line.nextSibling))
            line.outerHTML = "<div><br></div>";
    if (!page.body.querySelector("p, div, h1, h2, h3, h4, h5, h6, li, table, pre")) // some words of a line
        keepOuterBlanks(page.body);
    return page.body.innerHTML.replaceAll("<!---->", "").replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, ""); // a tab's gap stays
}
