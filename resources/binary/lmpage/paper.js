"use strict";

// The page on paper.

const paperWidth = 620; // 165 mm

/**
 * Tables from elsewhere have widths of their own. A sheet can't be scrolled: it would lose their last columns. Tables that
 * are as wide as the window lets them fit on it as they are.
 */
function isWiderThanPaper(text) {
    text.style.maxWidth = paperWidth + "px";
    const tables = [...text.querySelectorAll("table:not(:is(.wide, .parallel), :is(.wide, .parallel) *)")];
    const isWider = tables.some(table => table.offsetWidth > paperWidth);
    text.style.maxWidth = "";
    return isWider;
}

/** Where a page lists texts, a sheet has them themselves, and nothing about the book's file. */
function addTextsForPaper(texts) {
    const page = getTextElement();
    page.querySelector(":scope > .onPaper")?.remove();
    page.querySelectorAll(":scope > ul, :scope > p").forEach(line => line.classList.add("onScreen"));
    const all = document.createElement("div");
    all.className = "onPaper";
    let topics = []; // that begin with the next text
    for (const [title, html] of texts) {
        const text = document.createElement("div");
        text.innerHTML = html;
        if (!isHeadedBy(text.textContent, title)) {
            const heading = document.createElement(html ? "h2" : "h1"); // of a text, or of several that follow
            heading.textContent = title;
            text.prepend(heading);
        }
        text.prepend(...topics);
        topics = html ? [] : [...text.children];
        if (html)
            all.append(text);
    }
    all.append(...topics);
    page.append(all);
    keepInSight(all);
}

function isHeadedBy(text, title) {
    const start = text.trimStart();
    return start.toLowerCase().startsWith(title.toLowerCase())
        && !/^ ?\p{Ll}/u.test(start.slice(title.length)); // a sentence that begins so
}

/** Books have headings. What the reader writes is often called something in the window only. */
function setPaperTitle(title) {
    const text = getTextElement();
    const hasHeading = isHeadedBy(text.innerText, title);
    text.toggleAttribute("data-wide", isWiderThanPaper(text));
    text.toggleAttribute("data-long", /\S{40}/.test(text.textContent)); // an address, say
    const last = text.lastChild;
    text.toggleAttribute("data-open-end", Boolean(last?.querySelector?.("br")) && !last.textContent.trim()
        && !last.querySelector("img, hr, table, svg"));
    text.toggleAttribute("data-title", false);
    if (title && !hasHeading && document.body.classList.contains("simple"))
        text.dataset.title = title;
}

/** In books, and in what the reader writes, headings are paragraphs in bold letters. */
function isHeading(paragraph) {
    const texts = document.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
        const text = texts.currentNode;
        if (text.data.trim() && getComputedStyle(text.parentElement).fontWeight < 600)
            return false;
    }
    return paragraph.textContent.trim() !== "";
}

// The text stays as it is, also for whoever writes it: see `ownColours`.
const stylesOnPaper = new CSSStyleSheet();
document.adoptedStyleSheets.push(stylesOnPaper);

const mostRoomOnSheet = 850; // it has a little more
const tallestWholeTable = 300; // of others, a sheet may end between two rows

/**
 * For what stands between a heading and a picture just below it, and for the picture; 0 where there is none. A table needs
 * none behind other words.
 */
function getRoomForPicture(heading, pictures) {
    const next = pictures.find(picture => heading.compareDocumentPosition(picture) & Node.DOCUMENT_POSITION_FOLLOWING);
    if (!next)
        return 0;
    const fewWords = next.nodeName === "TABLE" ? 0 : 200;
    const { top, width, height } = next.getBoundingClientRect();
    const gap = Math.max(0, top - heading.getBoundingClientRect().bottom);
    const between = document.createRange();
    between.setStartAfter(heading);
    between.setEndBefore(next);
    if (gap > mostRoomOnSheet || between.toString().trim().length > fewWords)
        return 0;
    return Math.min(mostRoomOnSheet, Math.ceil(gap + height * Math.min(1, paperWidth / Math.max(width, 1))));
}

/** Of headings one below the other, each stays with the next one and its text: a topic with its first text, say. */
function getRulesForNeighbours(headings, getPath) {
    const roomForText = 160;
    const rules = [];
    const between = document.createRange();
    for (let i = headings.length - 2, room = roomForText; i >= 0; --i) {
        between.setStartAfter(headings[i]);
        between.setEndBefore(headings[i + 1]);
        if (between.toString().trim() || between.cloneContents().querySelector("img, hr")) {
            room = roomForText;
            continue;
        }
        room += Math.ceil(headings[i + 1].getBoundingClientRect().bottom - headings[i].getBoundingClientRect().bottom);
        rules.push(`${getPath(headings[i])} { --room: ${Math.min(room, mostRoomOnSheet)}px; }`);
    }
    return rules;
}

/** See lmprint.css. */
function layOutForPaper(title) {
    setPaperTitle(title);
    const text = getTextElement();
    const getPath = element => element === text ? (text === document.body ? "body" : "#BookView")
        : `${getPath(element.parentNode)} > :nth-child(${[...element.parentNode.children].indexOf(element) + 1})`;
    const headings = [...text.querySelectorAll("p, div")]
        .filter(block => !block.querySelector("p, div, li, table") && isHeading(block));
    const behind = document.createRange();
    behind.selectNodeContents(text);
    while (headings.length > 0) { // what ends the text is no heading, and needs no room below
        behind.setStartAfter(headings.at(-1));
        if (behind.toString().trim() || behind.cloneContents().querySelector("img, hr"))
            break;
        behind.setEndBefore(headings.pop());
    }
    const rules = headings.map(heading => `${getPath(heading)} { --below-heading: ""; break-inside: avoid; padding-bottom: 1px; }`);
    const inBoldLetters = new Set(headings);
    rules.push(...getRulesForNeighbours([...text.querySelectorAll("h1, h2, h3, h4, p, div")]
        .filter(block => /^H/.test(block.nodeName) || inBoldLetters.has(block)), getPath));
    const pictures = [...text.querySelectorAll("img")];
    const isWhole = table => table.offsetHeight <= tallestWholeTable && !table.parentElement.closest("table");
    const tables = [...text.querySelectorAll("table")].filter(isWhole);
    rules.push(...tables.map(table => `${getPath(table)} { break-inside: avoid; }`));
    const undivided = [...text.querySelectorAll("img, table")].filter(part => part.nodeName === "IMG" || tables.includes(part));
    for (const heading of undivided.length > 0 ? [...text.querySelectorAll("h1, h2, h3, h4"), ...headings] : []) {
        const room = getRoomForPicture(heading, undivided);
        // On a sheet that is too low for both, the picture has the next one, and the heading stays with its words.
        const roomOnSheet = `max(160px, min(${room}px, (90vh - ${room}px) * 99))`;
        if (room > 0)
            rules.push(`${getPath(heading)} { --room: calc(${roomOnSheet} / var(--letters, 1)); }`);
    }
    for (const frame of text.querySelectorAll("[style*=min-height]")) // to draw in: a part of it is of no use
        if (frame.offsetHeight <= mostRoomOnSheet)
            rules.push(`${getPath(frame)} { break-inside: avoid; }`);
    for (const picture of pictures) // each may stand on a sheet of its own
        rules.push(`${getPath(picture.parentNode)} { orphans: 1; widows: 1; }`);
    const isWide = ({ style, width }) => /^[\d.]+(px)?$/.test(style.width || width) && parseFloat(style.width || width) > paperWidth;
    for (const table of [...text.querySelectorAll("table")].filter(isWide))
        rules.push(`${getPath(table)} { width: 100% !important; }`);
    stylesOnPaper.replaceSync(`@media print { ${rules.join(" ")} }`);
}

/** All that the page shows, for a letter; that needs the title as much as paper does. */
function getTextToSend(title) {
    setPaperTitle(title);
    const heading = document.createElement("h2");
    heading.textContent = getTextElement().dataset.title ?? "";
    const page = document.body.cloneNode(true);
    page.querySelectorAll(".onScreen").forEach(part => part.remove());
    // Whoever gets it doesn't write in it.
    page.querySelectorAll("[contenteditable]").forEach(text => text.replaceWith(...text.childNodes));
    return (heading.textContent && heading.outerHTML) + page.innerHTML;
}
