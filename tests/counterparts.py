#!/usr/bin/python3
"""counterparts.py SRC: fails where an option of a conversion, or a code of PDF/A, lacks one of the places that it needs.

Whoever forgets one of them has an option without effect, or a code that C# doesn't know.
"""

import pathlib
import re
import sys

OPTIONS = "Convert/OutputOptions.h", "PDF2SVG/SvgOptions.h"
READER, CSHARP_OPTIONS = "Convert/OptionRecord.cpp", "DotNet/gelvane/PDF/ConvertOptions.cs"
CODES, MESSAGES, CSHARP_CODES = "SDF/PDFA/PDFAErrorCode.h", "SDF/PDFA/PDFAErrorCode.cpp", "DotNet/Members/Editing.txt"

source = pathlib.Path(sys.argv[1])


def read(path):
    return (source / path).read_text()


def get_csharp_class(name):
    """With what it inherits."""
    found = re.search(rf"^    public class {name} : (\w+) \{{\n(.*?)^    \}}", read(CSHARP_OPTIONS), re.M | re.S)
    return found[2] + get_csharp_class(found[1]) if found else ""


def find_option_faults():
    functions = re.split(r"^\}\n", read(READER), flags=re.M)
    keys = set(re.findall(r'[({]"([A-Z_\d]+)",', read(READER))) - {"ISPDFPRIME"}  # which C# never had
    for key in keys:
        if f'"{key}"' not in read(CSHARP_OPTIONS):
            yield f"{key} is set by no method in {CSHARP_OPTIONS}"
    for structure, body in re.findall(r"^struct (\w+) \{\n(.*?)^\};", "".join(map(read, OPTIONS)), re.M | re.S):
        reading = "".join(function for function in functions if structure in function)
        for setting in re.findall(r"^    [\w:<>]+ (\w+)(?: =\n? *[^;]+)?;", body, re.M):
            if not re.search(rf"\.{setting}\b", reading):
                yield f"{structure}::{setting} is set by no key in {READER}"
        for key in keys.intersection(re.findall(r'(?<!")\b[A-Z][A-Z_\d]+\b(?!")', body)):
            if f'"{key}"' not in get_csharp_class(structure):
                yield f"{structure} has no method for {key} in {CSHARP_OPTIONS}"


def find_code_faults():
    codes = re.findall(r"^    (e_PDFA\w+) = (\d+),", read(CODES), re.M)
    messages, csharp = read(MESSAGES), read(CSHARP_CODES).split()
    for name, value in codes:
        if f"{{{name}," not in messages and name != "e_PDFA_LAST":
            yield f"{name} has no message in {MESSAGES}"
        if f"{name}={value}" not in csharp:
            yield f"{name}={value} is missing in {CSHARP_CODES}"


sys.exit("\n".join([*find_option_faults(), *find_code_faults()]) or 0)
