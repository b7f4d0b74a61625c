"use strict";

// A map of the world (Web Mercator), made of square pictures that a service on the web draws.

const map = document.getElementById("map");
const tileSize = 256;
const highestZoom = 19;
const view = { latitude: Number(map.dataset.latitude), longitude: Number(map.dataset.longitude), zoom: clampZoom(map.dataset.zoom) };
const markers = [];
const lookup = { latitude: 0.0, longitude: 0.0, successful: false };

function clampZoom(zoom) {
    return Math.min(Math.max(Math.round(zoom), 1), highestZoom);
}

/** Points from the map's north-western corner, with the whole world drawn at the view's zoom. */
function toPoint(latitude, longitude) {
    const world = tileSize * 2 ** view.zoom;
    const sine = Math.sin(Math.min(Math.max(latitude, -85.05), 85.05) * Math.PI / 180);
    return { x: (longitude / 360 + 0.5) * world, y: (0.5 - Math.atanh(sine) / (2 * Math.PI)) * world };
}

function toPlace(x, y) {
    const world = tileSize * 2 ** view.zoom;
    const longitude = (x / world - 0.5) * 360;
    return {
        latitude: Math.atan(Math.sinh((0.5 - y / world) * 2 * Math.PI)) * 180 / Math.PI,
        longitude: longitude - 360 * Math.floor(longitude / 360 + 0.5),
    };
}

// ---- Drawing

const tiles = new Map();

function getTile(column, row) {
    const count = 2 ** view.zoom;
    const name = [view.zoom, column, row].join("/");
    if (!tiles.has(name)) {
        const picture = new Image(tileSize, tileSize);
        const values = { "{z}": view.zoom, "{x}": (column % count + count) % count, "{y}": row };
        picture.src = map.dataset.tiles.replace(/{[zxy]}/g, key => values[key]);
        picture.draggable = false;
        tiles.set(name, picture);
    }
    return tiles.get(name);
}

function draw() {
    const centre = toPoint(view.latitude, view.longitude);
    const left = centre.x - map.clientWidth / 2;
    const top = centre.y - map.clientHeight / 2;
    const place = (element, x, y) => {
        element.style.left = `${Math.round(x - left)}px`;
        element.style.top = `${Math.round(y - top)}px`;
        return element;
    };
    const shown = [];
    const lastRow = Math.min(Math.floor((top + map.clientHeight) / tileSize), 2 ** view.zoom - 1);
    for (let row = Math.max(Math.floor(top / tileSize), 0); row <= lastRow; ++row)
        for (let column = Math.floor(left / tileSize); column * tileSize < left + map.clientWidth; ++column)
            shown.push(place(getTile(column, row), column * tileSize, row * tileSize));
    for (const marker of markers) {
        const point = toPoint(marker.latitude, marker.longitude);
        shown.push(place(marker.element, point.x, point.y));
    }
    document.getElementById("mapTiles").replaceChildren(...shown);
    drawScale();
}

/** A line as long as a round number of kilometres. */
function drawScale() {
    const kilometre = tileSize * 2 ** view.zoom / 40075 / Math.cos(view.latitude * Math.PI / 180);
    const power = 10 ** Math.floor(Math.log10(120 / kilometre));
    const length = [5, 2, 1].find(step => step * power * kilometre <= 120) * power;
    const scale = document.getElementById("mapScale");
    scale.style.width = `${length * kilometre}px`;
    scale.textContent = length < 1 ? `${length * 1000} m` : `${length} km`;
}

// ---- What the program calls. It hears of every change of the view.

function positionMap(latitude, longitude, zoom) {
    const last = { ...view };
    Object.assign(view, { latitude, longitude, zoom: clampZoom(zoom) });
    draw();
    if (view.latitude !== last.latitude || view.longitude !== last.longitude)
        external.FireMoveEnd(view.latitude, view.longitude);
    if (view.zoom !== last.zoom)
        external.FireZoomEnd(view.zoom);
}

function addMarker(latitude, longitude, html) {
    const element = document.createElement("div");
    element.className = "mapMarker";
    element.innerHTML = `<div>${html}</div>`;
    element.addEventListener("click", () => element.classList.toggle("open"));
    markers.push({ latitude, longitude, element });
    draw();
}

function getMapLatitude() {
    return view.latitude;
}

function getMapLongitude() {
    return view.longitude;
}

/** Asks the service that finds places, and moves the map there. */
async function geoLookup(name) {
    lookup.successful = false;
    const answer = await fetch(map.dataset.search.replace("%term%", encodeURIComponent(name)));
    const [place] = await answer.json();
    if (!place)
        return;
    Object.assign(lookup, { latitude: Number(place.lat), longitude: Number(place.lon), successful: true });
    positionMap(lookup.latitude, lookup.longitude, 5);
    external.FireGeoLookup(lookup.latitude, lookup.longitude);
}

function getLookupLatitude() {
    return lookup.latitude;
}

function getLookupLongitude() {
    return lookup.longitude;
}

// ---- What the reader does

function zoomBy(steps) {
    positionMap(view.latitude, view.longitude, view.zoom + steps);
}

function drag(start) {
    const from = toPoint(view.latitude, view.longitude);
    const before = { ...view };
    const move = event => {
        Object.assign(view, toPlace(from.x + start.clientX - event.clientX, from.y + start.clientY - event.clientY));
        draw();
    };
    const end = () => {
        window.removeEventListener("mousemove", move);
        if (view.latitude !== before.latitude || view.longitude !== before.longitude)
            external.FireMoveEnd(view.latitude, view.longitude);
    };
    window.addEventListener("mousemove", move);
    window.addEventListener("mouseup", end, { once: true });
}

const [closer, further] = document.querySelectorAll("#mapZoom button");
closer.addEventListener("click", () => zoomBy(1));
further.addEventListener("click", () => zoomBy(-1));
document.getElementById("mapTiles").addEventListener("mousedown", drag);
map.addEventListener("wheel", event => zoomBy(event.deltaY < 0 ? 1 : -1));
window.addEventListener("resize", draw);

if (map.dataset.place) {
    const name = document.createElement("b");
    name.textContent = map.dataset.place;
    addMarker(view.latitude, view.longitude, name.outerHTML);
}
draw();
