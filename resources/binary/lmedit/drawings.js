// What a browser draws itself, in texts that are pasted: formulas and drawings.

const putInBrackets = part =>
    /^(\p{L}+|[\p{N}.,]+)$/u.test(part.replace(/<(su[bp])>.*?<\/\1>/g, "")) ? part : `(${part})`;
const raise = (part = "") => part && `<sup>${part}</sup>`;
const lower = (part = "") => part && `<sub>${part}</sub>`;
const putAbove = ([base, above]) => base + raise(above);
const putBelow = ([base, below]) => base + lower(below);
const putAround = ([base, below, above]) => base + lower(below) + raise(above);

/** Parts of a formula, of which most stand side by side. */
const formulaParts = {
    annotation: () => "",
    "annotation-xml": () => "",
    mfrac: (parts, before) => (before === "mn" ? " " : "") + parts.map(putInBrackets).join("/"), // 2 1/2
    msqrt: parts => `√${putInBrackets(parts.join(""))}`,
    mroot: ([base, degree]) => `${raise(degree)}√${putInBrackets(base)}`,
    msup: putAbove,
    mover: putAbove,
    msub: putBelow,
    munder: putBelow,
    msubsup: putAround,
    munderover: putAround,
    mo: ([sign], before) => before && before !== "mo" ? sign.replace(/^([=+−×÷<>≤≥±-]|&lt;)$/, " $& ") : sign,
    mtr: parts => `${parts.join(" ")} `,
};

/** As one would write it in a line: 1/2, x², √2. Answers HTML. */
function writeFormula(element) {
    const { localName, children, previousElementSibling } = element;
    const text = element.textContent.replace(/\s+/g, " ");
    const parts = children.length > 0 ? [...children].map(writeFormula)
        : [(localName === "mtext" ? text : text.trim()).replaceAll("&", "&amp;").replaceAll("<", "&lt;")];
    return formulaParts[localName]?.(parts, previousElementSibling?.localName) ?? parts.join("");
}

/** Some pages draw a formula by letters or pictures, beside the one that is there for those who listen. */
function dropDrawnFormula(formula) {
    const around = formula.parentElement;
    if (around.textContent === formula.textContent && !formula.closest("[style*='display:none'], [style*='display: none']"))
        around.parentElement.querySelectorAll(":scope > [aria-hidden=true]").forEach(drawn => drawn.remove());
}

/** In the page's own measure; 0 when it depends on letters or on what is around. */
function getLength(drawing, side) {
    const length = drawing.style[side] || drawing.getAttribute(side);
    return /^[\d.]+(px)?$/.test(length) ? Math.round(parseFloat(length)) : 0;
}

/** Signs beside words are for the page, and so is what refers to another part of it. */
function isDrawing(drawing) {
    const largestSign = 32;
    const size = Math.max(getLength(drawing, "width"), getLength(drawing, "height"));
    return drawing.getAttribute("aria-hidden") !== "true" && (size > largestSign || (!size && drawing.querySelector("text")))
        && [...drawing.querySelectorAll("use")]
            .every(({ href }) => drawing.contains(drawing.ownerDocument.getElementById(href.baseVal.slice(1))));
}

function keepWhatIsDrawn(page) {
    for (const formula of page.querySelectorAll("math")) {
        dropDrawnFormula(formula);
        const words = page.createElement("span");
        words.innerHTML = writeFormula(formula).replace(/ {2,}/g, " ").trim();
        formula.replaceWith(...words.childNodes);
    }
    for (const drawing of page.querySelectorAll("svg")) {
        if (drawing.parentElement.closest("svg") || !isDrawing(drawing))
            continue;
        const picture = page.createElement("img");
        drawing.setAttribute("xmlns", "http://www.w3.org/2000/svg");
        picture.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(drawing))}`;
        picture.alt = drawing.querySelector("title")?.textContent ?? "";
        for (const side of ["width", "height"])
            if (getLength(drawing, side))
                picture.setAttribute(side, getLength(drawing, side));
        drawing.replaceWith(picture);
    }
}
