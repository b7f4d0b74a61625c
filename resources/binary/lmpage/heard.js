"use strict";

// For readers who don't see the page.

/** In the text of a book, headings are paragraphs of larger letters than most. */
function nameHeadings() {
    const getSize = paragraph =>
        parseFloat(getComputedStyle(paragraph.querySelector("[style*=font-size], font") ?? paragraph).fontSize);
    const paragraphs = [...getTextElement().querySelectorAll("p")].map(element => ({ element, size: getSize(element) }));
    const letters = new Map();
    for (const { element, size } of paragraphs)
        letters.set(size, (letters.get(size) ?? 0) + element.textContent.length);
    const sizes = [...letters.keys()].sort((a, b) => b - a);
    const usual = sizes.reduce((most, size) => letters.get(size) > letters.get(most) ? size : most, sizes[0]);
    for (const { element, size } of paragraphs.filter(paragraph => paragraph.size > usual)) {
        element.setAttribute("role", "heading");
        element.setAttribute("aria-level", Math.min(sizes.indexOf(size) + 1, 6));
    }
}

/** Of a word with several numbers, each belongs to it. */
function getWordBefore(number) {
    const texts = document.createTreeWalker(getTextElement(), NodeFilter.SHOW_TEXT);
    texts.currentNode = number;
    const isWord = ({ data, parentElement }) => /\p{L}/u.test(data) && !parentElement.closest("sup");
    while (texts.previousNode())
        if (isWord(texts.currentNode))
            return texts.currentNode.data.match(/[\p{L}\p{M}'’]+(?=[^\p{L}\p{M}]*$)/u)[0];
    return "";
}

/** What its address calls it. */
function getPictureName(link) {
    const name = link.getAttribute("href")?.match(/\/\/media\/[^/]*\/[^/]*\/[^/]*\/([^/]+)/)?.[1];
    return name && decodeURIComponent(name.replaceAll("+", " "));
}

/** The signs of notes and pictures say nothing, and a number not which word or book of the Bible it belongs to. */
function nameNotes() {
    let name = "Note";
    for (const link of getTextElement().querySelectorAll("a")) {
        const text = link.textContent.trim();
        if (link.name && /^\d+$/.test(text))
            name = `Note on verse ${text}`;
        else if (link.hasAttribute("href") && /^[*†‡]+$/.test(text))
            link.ariaLabel = name;
        else if (/^[GH]?\d+$/.test(text))
            link.ariaLabel = `${getWordBefore(link)} ${text}`;
        else if (!/[\p{L}\p{N}]/u.test(text) && getPictureName(link))
            link.ariaLabel = `Picture: ${getPictureName(link)}`;
    }
}

let describedText = null; // its first element

/** What a screen reader reads on by itself, and the place in it to which it has led the reader. */
const voice = { text: null, place: null, isHeard: false };

/** They hear where they are, in which language, and go from heading to heading. */
function describePage(title, language) {
    document.title = document.body.ariaLabel = title;
    document.documentElement.lang = language;
    const text = getTextElement();
    if (text.isContentEditable) {
        text.ariaLabel = title;
    } else if (text.firstElementChild !== describedText) {
        describedText = text.firstElementChild;
        voice.text = null;
        nameNotes();
        if (document.getElementById("BookView"))
            nameHeadings();
    }
}

/** Of a reading plan, in one Bible, or of the Gospels side by side. */
function isReading() {
    return document.querySelector(".gospels") || (document.querySelector(".bookView > h1") && !document.querySelector(".parallel"));
}

/** In several books side by side. */
function isPassage() {
    return document.querySelector(".bookView") && !document.querySelector(".bookView > h1");
}

/** Of a Bible, a search has found verses, and not all that follows. The reading of a day goes on verse by verse, too. */
function endBehindVerse(text) {
    const isVerse = anchor => /^\d+$/.test(anchor.textContent.trim()) && text.comparePoint(anchor, 0) === 0;
    const [first, next] = [...document.querySelectorAll("a[name]")].filter(isVerse);
    if (next && (first === destination || isReading()))
        text.setEndBefore(next);
}

/** What stands before the item of a list, when this is its first line. */
function getListSign(line) {
    const item = line.closest("li");
    if (!item || (item !== line && item.firstElementChild !== line))
        return "";
    const items = [...item.parentElement.children].filter(child => child.matches("li"));
    return item.parentElement.matches("ol") ? `${items.indexOf(item) + item.parentElement.start}. ` : "bullet ";
}

/** Nothing else tells which verse it is when a page is called after what was found, or after a day. */
function getNumber(stop) {
    return stop?.name ? `${stop.textContent.trim()}: ` : "";
}

/** Side by side, whose words these are, unless the reader has heard that before. */
function getGospel(stop, before = null) {
    const column = stop?.closest(".gospels td");
    return !column || column.contains(before) ? "" : `${column.closest("table").rows[0].cells[column.cellIndex].textContent.trim()}, `;
}

/** Whoever is led into a long text hears it from there on. */
function getTextFromDestination() {
    const text = getTextElement();
    const whole = document.createRange();
    whole.selectNodeContents(text);
    if (destination && text.contains(destination) && !destination.closest(".parallel:not(.gospels)"))
        whole.setStartBefore(destination.name ? destination : destination.closest("p") ?? destination);
    return whole;
}

/** All that follows from the reader's place on. */
function getTextToReadOn() {
    const text = getTextElement();
    voice.text = null;
    if (text.isContentEditable)
        return "";
    const rest = getTextFromDestination();
    const verse = window.getHeardVerse?.();
    if (verse)
        rest.setStart(verse.startContainer, verse.startOffset);
    Object.assign(voice, { text: rest, place: getPlaceHeard() });
    return getRangeText(rest);
}

function getPlaceHeard() {
    return isBible() ? getCurrentVerse() : destination;
}

/** It has come to that letter of the text, and the reader with it, unless a key has led him elsewhere. */
function followVoice(letter) {
    if (!voice.text || getPlaceHeard() !== voice.place)
        return;
    const isBegun = stop => {
        const before = voice.text.cloneRange();
        before.setEndBefore(stop);
        return getRangeText(before).length <= letter;
    };
    const stops = isBible() ? getVerses() : findStops().stops;
    const here = stops.indexOf(voice.place);
    let next = here;
    while (stops[next + 1] && isBegun(stops[next + 1]))
        ++next;
    if (next === here)
        return;
    voice.place = stops[next];
    voice.isHeard = isBible();
    if (isBible()) {
        takeReaderAlong(voice.place);
    } else {
        leadReader(voice.place);
    }
}

/** Then it needn't say where he is, and would lose its place in another text. */
function hasVoiceLedHere() {
    const isHeard = voice.isHeard && getPlaceHeard() === voice.place;
    voice.isHeard = false;
    return isHeard;
}

/** What a screen reader says when the reader comes to a place: his verse in a Bible, elsewhere the text. */
function getPlaceText() {
    const text = getTextElement();
    if (text.isContentEditable)
        return "";
    const whole = getTextFromDestination();
    if (destination?.id === "wanted" && destination.closest(".parallel"))
        whole.selectNode(destination);
    const marks = getMarks();
    if (marks.length > 0 || isReading())
        endBehindVerse(whole);
    const found = new Set(marks.filter(mark => whole.intersectsNode(mark)).map(mark => mark.textContent.toLowerCase()));
    const signs = (window.hasReaderNote?.() ? ", with notes" : "") + (window.hasBookmark?.() ? ", with a bookmark" : "")
        + (window.hasHighlight?.() ? ", with a highlight" : "") + (found.size > 0 ? `, found ${[...found].join(", ")}` : "");
    const hasGoneOn = found.size === 0 && (marks.length > 0 || isReading());
    const number = hasGoneOn ? getGospel(destination) + getNumber(destination) : "";
    return `${document.title}${signs}: ${number}${getRangeText(window.getHeardVerse?.() ?? whole)}`;
}

let lastHeardBlock = null; // the last paragraph of what the reader has gone on to

/** To what keys lead in a text that is no Bible: headings or verses, else paragraphs. */
function findStops() {
    const text = getTextElement();
    const find = names => [...text.querySelectorAll(names)].filter(stop => stop.textContent.trim() && !stop.closest(".onPaper"));
    const rows = isPassage() ? find(".parallel > * > tr").filter(row => !row.querySelector("h4")) : [];
    const numbers = find("h2, a[name]");
    const paragraphs = find("p, div, li, h1, h2, h3").filter(block => !block.querySelector("p, div, li"));
    const stops = rows.length > 1 ? rows // a row is a verse in all the books
        : numbers.length > 1 ? numbers : paragraphs;
    return { stops, paragraphs };
}

/** Where a key leads there. Answers what it says. */
function stepInReading(key) {
    const text = getTextElement();
    const { stops, paragraphs } = findStops();
    const isInSight = stop => {
        const { top } = stop.getBoundingClientRect();
        return top > -2 && top < window.innerHeight;
    };
    const page = stops.filter(isInSight).length || 1;
    const here = stops.findIndex(stop => stop === destination && isInSight(stop));
    // Near the end of a page, what he was led to can't be at its top.
    const { DOCUMENT_POSITION_PRECEDING: before, DOCUMENT_POSITION_CONTAINS: around } = Node;
    const isHeard = stop => destination && isInSight(destination)
        && (destination.compareDocumentPosition(stop) & (before | around)) === before;
    const start = here < 0 ? stops.findIndex(stop => isInSight(stop) && !isHeard(stop)) : here;
    const next = {
        ArrowDown: here < 0 ? start : here + 1,
        ArrowUp: here < 0 ? start : Math.max(here - 1, isOwnText ? 0 : -1), // the engine would go to the line's start
        PageDown: Math.min(start + page, stops.length - 1),
        PageUp: Math.max(start - page, 0),
        Home: 0,
        End: stops.length - 1,
    }[key];
    if (!stops[next])
        return "";
    const gospel = getGospel(stops[next], destination);
    leadReader(stops[next]);
    const heard = document.createRange();
    if (next === 0 && stops === paragraphs)
        heard.setStart(text, 0); // a text may begin without one
    else
        heard.setStartBefore(destination);
    if (stops[next + 1])
        heard.setEndBefore(stops[next + 1]);
    else
        heard.setEndAfter(text.lastChild);
    lastHeardBlock = paragraphs.findLast(block => heard.comparePoint(block, block.childNodes.length) === 0);
    return gospel + getNumber(destination) + getListSign(destination) + getRangeText(heard);
}

/** Keys lead on from the link to which the Tab key has led. In a Bible, its verse is the current one. */
function readOnAtLink() {
    const link = document.activeElement?.closest("a[href]");
    const isBefore = stop => stop.compareDocumentPosition(link) & Node.DOCUMENT_POSITION_FOLLOWING;
    if (link && describedText && !isBible())
        destination = findStops().stops.findLast(isBefore) ?? destination;
}

let isPlaceClicked = false; // in his own text: from there, keys lead on as for everybody

function noteClick() {
    isPlaceClicked = isOwnText;
}

/** Whoever listens goes from verse to verse. A few lines further down, one may have passed by, or none begun. */
function goByEar(event, goOn) {
    const isStep = (event.ctrlKey ? /^(Home|End)$/ : /^(Arrow(Up|Down)|Page(Up|Down)|Home|End)$/).test(event.key);
    const isOther = event.shiftKey || event.altKey || event.target.matches("input, textarea, select");
    if (!isStep || isOther || isPlaceClicked || event.target.isContentEditable || !describedText)
        return;
    if (!isOwnText)
        document.getSelection().removeAllRanges(); // the next word that he chooses is one of those that he hears then
    if (goOn(event.key))
        event.preventDefault();
}

let heardText = ""; // a piece of the text that the reader has gone on to

function goOnInText(key) {
    heardText = stepInReading(key);
    if (!heardText)
        return false;
    if (isOwnText) { // what he types next goes on from there
        document.getSelection().selectAllChildren(lastHeardBlock ?? destination);
        key === "Home" ? document.getSelection().collapseToStart() : document.getSelection().collapseToEnd();
    } else {
        external.FireSelectionChange();
    }
    return true;
}

/** Of verses side by side, a page may show one, and the program knows the next. */
function readOn(key) {
    const isOfProgram = isPassage() && key.startsWith("Arrow");
    if ((!isOfProgram || isReading()) && goOnInText(key))
        return true;
    if (!isOfProgram)
        return false;
    if (key === "ArrowDown")
        external.GoNextPage();
    else
        external.GoPrevPage();
    return true;
}

/** What the reader has gone on to, changed, chosen, or has come to with the caret. */
function getHeardSelection() {
    const text = heardText;
    heardText = "";
    const selected = GetSelectedText();
    return text || window.takeChangedLook?.() || (selected ? `${selected} selected` : window.getTextAtCaret?.() ?? "");
}
