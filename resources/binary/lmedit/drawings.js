// What a browser draws itself, in texts that are pasted: formulas and drawings.

const putInBrackets = part => /[^\p{L}\p{N}]/u.test(part.replace(/<[^>]*>/g, "")) ? `(${part})` : part;
const raise = ([base, ...parts]) => `${base}<sup>${parts.join("")}</sup>`;
const lower = ([base, ...parts]) => `${base}<sub>${parts.join("")}</sub>`;

/** Parts of a formula, of which most stand side by side. */
const formulaParts = {
    annotation: () => "",
    "annotation-xml": () => "",
    mfrac: parts => parts.map(putInBrackets).join("/"),
    msqrt: parts => `√${putInBrackets(parts.join(""))}`,
    msup: raise,
    mover: raise,
    msub: lower,
    munder: lower,
    mo: parts => parts.join("").replace(/^[=+−×÷<>≤≥±-]$/, " $& "),
    mtr: parts => `${parts.join(" ")} `,
};

/** As one would write it in a line: 1/2, x², √2. Answers HTML. */
function writeFormula(node) {
    if (node.nodeType === Node.TEXT_NODE)
        return node.data.replace(/\s+/g, " ").trim().replaceAll("&", "&amp;").replaceAll("<", "&lt;");
    const parts = [...node.childNodes].map(writeFormula).filter(part => part);
    return formulaParts[node.localName]?.(parts) ?? parts.join("");
}

/** Signs beside words are for the page, and so is what refers to another part of it. */
function isDrawing(drawing) {
    const largestSign = 32;
    const [, , width, height] = (drawing.getAttribute("viewBox") ?? "").split(/[\s,]+/).map(Number);
    const size = [drawing.style.width || drawing.getAttribute("width"), drawing.style.height || drawing.getAttribute("height")]
        .map(parseFloat).filter(length => length > 0);
    return Math.max(...size, size.length ? 0 : width || 0, size.length ? 0 : height || 0) > largestSign
        && [...drawing.querySelectorAll("use")].every(({ href }) => drawing.querySelector(href.baseVal || "none"));
}

function keepWhatIsDrawn(page) {
    for (const formula of page.querySelectorAll("math")) {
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
        for (const side of ["width", "height"]) {
            const length = parseFloat(drawing.style[side] || drawing.getAttribute(side));
            if (length > 0 && !/%/.test(drawing.style[side] || drawing.getAttribute(side)))
                picture.setAttribute(side, Math.round(length));
        }
        drawing.replaceWith(picture);
    }
}
