#!/usr/bin/python3
"""layers.py SRC LAYER:BELOW,BELOW...: fails where a layer includes one that it doesn't stand on, or goes past Platform
to the system."""

import pathlib
import re
import sys

INCLUDE = re.compile(r'^\s*#\s*include\s*["<]([^">]+)', re.MULTILINE)
PLATFORM_ONLY = ("fontconfig/", "cairo", "cups/")


def read_order(arguments):
    """What each layer may include: itself, the layers that it stands on, and whatever these stand on."""
    allowed = {}
    for argument in arguments:
        layer, below = argument.split(":")
        allowed[layer] = {layer}.union(*(allowed[name] for name in below.split(",") if name))
    return allowed


def find_faults(source, allowed):
    for layer, below in allowed.items():
        forbidden = tuple(f"{other}/" for other in allowed if other not in below)
        if layer != "Platform":
            forbidden += PLATFORM_ONLY
        for path in (source / layer).rglob("*.*"):
            for header in INCLUDE.findall(path.read_text(errors="replace")):
                if header.startswith(forbidden):
                    yield f"{path.relative_to(source)} must not include {header}"


sys.exit("\n".join(find_faults(pathlib.Path(sys.argv[1]), read_order(sys.argv[2:]))) or 0)
