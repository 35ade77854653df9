#!/usr/bin/python3
"""layers.py SRC LAYER:BELOW,BELOW...: fails where a layer includes one that it doesn't stand on, or goes past Platform
to the system, and where a room of PDF includes a higher one."""

import pathlib
import re
import sys

INCLUDE = re.compile(r'^\s*#\s*include\s*["<]([^">]+)', re.MULTILINE)
PLATFORM_ONLY = ("fontconfig/", "cairo", "cups/", "curl/")

# The rooms of PDF from below. A header directly in PDF belongs to the room that names it here, or else to the lowest; the
# sources there stand above all rooms.
ROOMS = {
    "Utility": "",
    "Geometry": "",
    "Function": "",
    "Color": "",
    "Shading": "",
    "OCG": "",
    "Font": "",
    "Image": "",
    "Content": "Element ElementReader GState IElementReader IPDFElementReader",
    "DispCache": "",
    "Writer": "ElementBuilder ElementWriter",
    "Struct": "",
    "Forms": "",
    "Annots": "Annot",
    "Render": "DrawingOptions PDFDraw PDFRasterizer RasterizerOptions",
    "Text": "Highlights TextExtractor TextSearch",
    "Pages": "",
    "Replace": "ContentReplacer",
    "Stamp": "Stamper",
    "Flatten": "",
    "Optimize": "",
    "Redact": "Redactor",
    "PDFA": "",
    "BitmapCache": "",
    "Download": "",
    "View": "PDFView",
}


def read_order(arguments):
    """What each layer may include: itself, the layers that it stands on, and whatever these stand on."""
    allowed = {}
    for argument in arguments:
        layer, below = argument.split(":")
        allowed[layer] = {layer}.union(*(allowed[name] for name in below.split(",") if name))
    return allowed


def get_includes(folder):
    for path in folder.rglob("*.*"):
        for header in INCLUDE.findall(path.read_text(errors="replace")):
            yield path, header


def find_layer_faults(source, allowed):
    for layer, below in allowed.items():
        forbidden = tuple(f"{other}/" for other in allowed if other not in below)
        if layer not in ("Platform", "PDFCtrlWX"):  # GTK draws with cairo
            forbidden += PLATFORM_ONLY
        for path, header in get_includes(source / layer):
            if header.startswith(forbidden):
                yield f"{path.relative_to(source)} must not include {header}"


def get_room(path):
    """Of a path in PDF; None for a source that stands above the rooms."""
    if len(path.parts) > 2:
        return path.parts[1]
    if path.suffix == ".cpp":
        return None
    return next((room for room, headers in ROOMS.items() if path.stem in headers.split()), next(iter(ROOMS)))


def find_room_faults(source):
    heights = {room: height for height, room in enumerate(ROOMS)} | {None: len(ROOMS)}
    for path, header in get_includes(source / "PDF"):
        if not header.startswith("PDF/"):
            continue
        room, included = get_room(path.relative_to(source)), get_room(pathlib.PurePath(header))
        if room not in heights:
            yield f"{path.relative_to(source)}: give its room a place in ROOMS (tests/layers.py)"
        elif heights.get(included, 0) > heights[room]:
            yield f"{path.relative_to(source)} must not include {header}, of a higher room"


if __name__ == "__main__":
    source = pathlib.Path(sys.argv[1])
    sys.exit("\n".join([*find_layer_faults(source, read_order(sys.argv[2:])), *find_room_faults(source)]) or 0)
