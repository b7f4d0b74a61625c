// Sizes of letters, in the seven steps of the web.

const sizes = ["x-small", "small", "medium", "large", "x-large", "xx-large", "xxx-large"];
const pixelsOfSizes = [10, 13, 16, 18, 24, 32, 48];
const usualPixels = 16;
const steppedSizes = new Map(); // from those that the engine makes, which it puts in again when that is done again

/** From 1 to 7. */
function getSize(pixels) {
    const isBelow = (next, i) => 2 * pixels < next + pixelsOfSizes[i - 1];
    const next = pixelsOfSizes.findIndex((size, i) => i > 0 && isBelow(size, i));
    return next < 0 ? sizes.length : next;
}

function getPixels(element) {
    return parseFloat(getComputedStyle(element).fontSize);
}

/** Those that the engine has made become sizes of the web, and what it forgets when it undoes that is put back. */
function takeSteppedSizes() {
    for (const { style } of editedText.querySelectorAll("[style*=font-size], [style*='--size-before']")) {
        style.fontSize ||= style.getPropertyValue("--size-before");
        style.removeProperty("--size-before");
        if (steppedSizes.has(style.fontSize))
            style.fontSize = steppedSizes.get(style.fontSize);
    }
}

/** All that is chosen becomes a step larger or smaller, and a title stays larger than its text. */
function changeSize(step) {
    const getNext = size => Math.min(Math.max(size + step, 1), sizes.length);
    const range = getSelectionRange();
    const texts = document.createTreeWalker(editedText, NodeFilter.SHOW_TEXT);
    const chosen = new Set();
    let pixels = NaN;
    while (range && texts.nextNode())
        if (texts.currentNode.data.trim() && range.intersectsNode(texts.currentNode)) {
            pixels = getPixels(texts.currentNode.parentElement);
            chosen.add(getSize(pixels));
        }
    if (chosen.size < 2) {
        const size = Number(document.queryCommandValue("fontSize"));
        // Those of other programs lie between the web's, and the engine takes 11 points for 10.
        const isBetween = (pixels - pixelsOfSizes[size - 1]) * step < -0.5;
        document.execCommand("fontSize", false, !size ? 4 : isBetween ? size : getNext(size));
        return;
    }
    const trace = step / 100; // the engine changes all by as many pixels, in one go
    for (const element of [editedText, ...editedText.querySelectorAll("*")]) {
        const pixels = getPixels(element);
        steppedSizes.set(`${+(pixels + trace).toFixed(4)}px`, sizes[getNext(getSize(pixels)) - 1]);
    }
    for (const { style } of editedText.querySelectorAll("[style*=font-size]"))
        style.setProperty("--size-before", style.fontSize);
    document.execCommand("fontSizeDelta", false, String(trace));
    takeSteppedSizes();
}
