#!/usr/bin/python3
"""layers.py SRC LAYER...: fails where a layer includes one above it, or goes past Platform to the system."""

import pathlib
import re
import sys

INCLUDE = re.compile(r'^\s*#\s*include\s*["<]([^">]+)', re.MULTILINE)
PLATFORM_ONLY = ("fontconfig/", "cairo", "cups/")


def find_faults(source, layers):
    for height, layer in enumerate(layers):
        forbidden = tuple(f"{above}/" for above in layers[height + 1:])
        if layer != "Platform":
            forbidden += PLATFORM_ONLY
        for path in (source / layer).rglob("*.*"):
            for header in INCLUDE.findall(path.read_text(errors="replace")):
                if header.startswith(forbidden):
                    yield f"{path.relative_to(source)} must not include {header}"


sys.exit("\n".join(find_faults(pathlib.Path(sys.argv[1]), sys.argv[2:])) or 0)
