#!/usr/bin/python3
"""Writes the built-in resource document: a PDF file whose trailer holds the standard fonts (/F) and CMaps (/C),
and for each font the outlines of its usual glyphs, ready to be drawn (/O; see src/PDF/Font/StandardOutlines.h).

The build runs it:  make_resource_doc.py FONT_FOLDER CMAP_FOLDER OUT.pdf
FONT_FOLDER holds a Type 1 program (.t1: binary eexec, 1000 units to the em) and its metrics (.afm) for each font, under the standard name or
under that of the URW font. CMAP_FOLDER holds Adobe's CMap resources, at any depth.
"""

import re
import struct
import sys
import zlib
from pathlib import Path

from fontTools.misc import eexec
from fontTools.misc.psCharStrings import T1CharString
from fontTools.pens.recordingPen import DecomposingRecordingPen

FONTS = {
    "Courier": "NimbusMonoPS-Regular",
    "Courier-Bold": "NimbusMonoPS-Bold",
    "Courier-BoldOblique": "NimbusMonoPS-BoldItalic",
    "Courier-Oblique": "NimbusMonoPS-Italic",
    "Helvetica": "NimbusSans-Regular",
    "Helvetica-Bold": "NimbusSans-Bold",
    "Helvetica-BoldOblique": "NimbusSans-BoldItalic",
    "Helvetica-Oblique": "NimbusSans-Italic",
    "Symbol": "StandardSymbolsPS",
    "Times-Bold": "NimbusRoman-Bold",
    "Times-BoldItalic": "NimbusRoman-BoldItalic",
    "Times-Italic": "NimbusRoman-Italic",
    "Times-Roman": "NimbusRoman-Regular",
    "ZapfDingbats": "D050000L",
}

CMAPS = """
    83pv-RKSJ-H 90ms-RKSJ-H 90ms-RKSJ-UCS2 90ms-RKSJ-V 90msp-RKSJ-H 90msp-RKSJ-V 90pv-RKSJ-H 90pv-RKSJ-UCS2
    90pv-RKSJ-UCS2C Add-RKSJ-H Add-RKSJ-V Adobe-CNS1-B5pc Adobe-CNS1-ETen-B5 Adobe-CNS1-H-CID Adobe-CNS1-H-Host
    Adobe-CNS1-H-Mac Adobe-CNS1-UCS2 Adobe-GB1-GBK-EUC Adobe-GB1-GBpc-EUC Adobe-GB1-H-CID Adobe-GB1-H-Host
    Adobe-GB1-H-Mac Adobe-GB1-UCS2 Adobe-Japan1-90ms-RKSJ Adobe-Japan1-90pv-RKSJ Adobe-Japan1-H-CID Adobe-Japan1-H-Host
    Adobe-Japan1-H-Mac Adobe-Japan1-PS-H Adobe-Japan1-PS-V Adobe-Japan1-UCS2 Adobe-Korea1-H-CID Adobe-Korea1-H-Host
    Adobe-Korea1-H-Mac Adobe-Korea1-KSCms-UHC Adobe-Korea1-KSCpc-EUC Adobe-Korea1-UCS2 B5pc-H B5pc-UCS2 B5pc-UCS2C
    B5pc-V CNS-EUC-H CNS-EUC-V ETHK-B5-H ETHK-B5-V ETen-B5-H ETen-B5-UCS2 ETen-B5-V ETenms-B5-H ETenms-B5-V EUC-H EUC-V
    Ext-RKSJ-H Ext-RKSJ-V GB-EUC-H GB-EUC-V GBK-EUC-H GBK-EUC-UCS2 GBK-EUC-V GBK2K-H GBK2K-V GBKp-EUC-H GBKp-EUC-V
    GBT-EUC-H GBT-EUC-V GBpc-EUC-H GBpc-EUC-UCS2 GBpc-EUC-UCS2C GBpc-EUC-V H HKdla-B5-H HKdla-B5-V HKdlb-B5-H HKdlb-B5-V
    HKgccs-B5-H HKgccs-B5-V HKm314-B5-H HKm314-B5-V HKm471-B5-H HKm471-B5-V HKscs-B5-H HKscs-B5-V Identity-H Identity-V
    KSC-EUC-H KSC-EUC-V KSCms-UHC-H KSCms-UHC-HW-H KSCms-UHC-HW-V KSCms-UHC-UCS2 KSCms-UHC-V KSCpc-EUC-H KSCpc-EUC-UCS2
    KSCpc-EUC-UCS2C UCS2-90ms-RKSJ UCS2-90pv-RKSJ UCS2-B5pc UCS2-ETen-B5 UCS2-GBK-EUC UCS2-GBpc-EUC UCS2-KSCms-UHC
    UCS2-KSCpc-EUC UniCNS-UCS2-H UniCNS-UCS2-V UniCNS-UTF16-H UniCNS-UTF16-V UniGB-UCS2-H UniGB-UCS2-V UniGB-UTF16-H
    UniGB-UTF16-V UniJIS-UCS2-H UniJIS-UCS2-HW-H UniJIS-UCS2-HW-V UniJIS-UCS2-V UniJIS-UTF16-H UniJIS-UTF16-V
    UniKS-UCS2-H UniKS-UCS2-V UniKS-UTF16-H UniKS-UTF16-V V
""".split()


class Document:
    def __init__(self):
        self.data = bytearray(b"%PDF-1.4\n%\xe2\xe3\xcf\xd3\n")
        self.offsets = []

    def add(self, entries, stream=None, compress=True):
        """Appends a dictionary or a stream and returns the reference to it."""
        self.offsets.append(len(self.data))
        self.data += f"{len(self.offsets)} 0 obj\n".encode()
        if stream is None:
            self.data += f"<<{entries}>>".encode()
        else:
            if compress:
                entries, stream = entries + "/Filter/FlateDecode", zlib.compress(stream)
            self.data += f"<<{entries}/Length {len(stream)}>>\nstream\n".encode() + stream + b"\nendstream"
        self.data += b"\nendobj\n"
        return f"{len(self.offsets)} 0 R"

    def finish(self, trailer):
        size = len(self.offsets) + 1
        table = "".join(f"{offset:010} 00000 n \n" for offset in self.offsets)
        end = f"trailer\n<</Size {size}{trailer}>>\nstartxref\n{len(self.data)}\n%%EOF\n"
        return self.data + f"xref\n0 {size}\n0000000000 65535 f \n{table}{end}".encode()


def find_encrypted_part(program):
    return (
        re.search(rb"currentfile eexec(\r\n|\s)", program).end(),
        re.search(rb"(0{64}\s+){8}cleartomark", program).start(),
    )


def read_glyphs(program):
    """The charstrings by name, but for those of other scripts than Latin."""
    begin, end = find_encrypted_part(program)
    text = eexec.decrypt(program[begin:end], 55665)[0]
    padding = int(match[1]) if (match := re.search(rb"/lenIV (\d+)", text)) else 4
    entry = re.compile(rb"(?:dup (\d+)|/(\S+)) (\d+) (?:RD|-\|) ")
    subroutines, glyphs, place = {}, {}, 0
    while match := entry.search(text, place):
        place = match.end() + int(match[3])
        if match[2] and re.match(rb"afii|uni[0-9A-F]{4}|SF\d", match[2]):
            continue
        charstring = T1CharString(eexec.decrypt(text[match.end() : place], 4330)[0][padding:], subrs=subroutines)
        if match[1]:
            subroutines[int(match[1])] = charstring
        else:
            glyphs[match[2].decode()] = charstring
    return glyphs


def pack_outlines(program):
    operator_of = {"moveTo": 1, "lineTo": 2, "curveTo": 3, "closePath": 6, "endPath": 6}
    glyphs = read_glyphs(program)
    index, outlines = bytearray(), bytearray()
    for name in sorted(glyphs.keys() - {".notdef"}):
        pen = DecomposingRecordingPen(glyphs)
        glyphs[name].draw(pen)
        operators = bytes(operator_of[operator] for operator, _ in pen.value)
        numbers = [round(number) for _, points in pen.value for x, y in points for number in (x, -y)]
        index += struct.pack(">BHH", len(name), len(operators), len(numbers)) + name.encode()
        outlines += operators + struct.pack(f">{len(numbers)}h", *numbers)
    return struct.pack(">H", len(glyphs) - (".notdef" in glyphs)) + index + outlines


def add_program(doc, name, program):
    program = re.sub(rb"/FontName\s*/\S+", b"/FontName /" + name.encode(), program, count=1)
    cipher, zeros = find_encrypted_part(program)
    return doc.add(f"/Length1 {cipher}/Length2 {zeros - cipher}/Length3 {len(program) - zeros}", program)


def find_font(name, folder):
    return folder / f"{name}.t1" if (folder / f"{name}.t1").exists() else folder / f"{FONTS[name]}.t1"


def add_font(doc, name, path):
    metrics = path.with_suffix(".afm").read_text("latin-1")

    def header(key, default=0):
        match = re.search(rf"^{key} +(.*\S)", metrics, re.M)
        return match[1] if match and match[1] != "0" else default

    widths = {int(code): int(width) for code, width in re.findall(r"^C (\d+) ; WX (\d+)", metrics, re.M)}
    _, bottom, _, top = header("FontBBox").split()
    flags = 4 if name in ("Symbol", "ZapfDingbats") else 32
    flags += name.startswith("Courier") + 2 * name.startswith(("Courier", "Times"))
    flags += 64 * name.endswith(("Italic", "Oblique"))
    descriptor = doc.add(
        f"/Type/FontDescriptor/FontName/{name}/Flags {flags}/FontBBox[{header('FontBBox')}]"
        f"/Ascent {header('Ascender', top)}/Descent {header('Descender', bottom)}/CapHeight {header('CapHeight', top)}"
        f"/ItalicAngle {header('ItalicAngle')}/StemV {140 if 'Bold' in name else 84}"
        f"/AvgWidth {sum(widths.values()) // len(widths)}/MaxWidth {max(widths.values())}"
        f"/FontFile {add_program(doc, name, path.read_bytes())}"
    )
    return doc.add(
        f"/Type/Font/Subtype/Type1/BaseFont/{name}/FontDescriptor {descriptor}/FirstChar 0/LastChar 255"
        f"/Widths[{' '.join(str(widths.get(code, 0)) for code in range(256))}]"
    )


def main(font_folder, cmap_folder, out):
    doc = Document()
    # One empty page makes it a document that any program opens.
    catalog = doc.add("/Type/Catalog/Pages 2 0 R")
    doc.add("/Type/Pages/Count 1/Kids[3 0 R]")
    doc.add("/Type/Page/Parent 2 0 R/MediaBox[0 0 72 72]/Resources<<>>")

    fonts = outlines = ""
    for name in FONTS:
        path = find_font(name, Path(font_folder))
        fonts += f"/{name} {add_font(doc, name, path)}"
        outlines += f"/{name} {doc.add('', pack_outlines(path.read_bytes()), compress=False)}"
    files = {path.name: path for path in Path(cmap_folder).rglob("*") if path.is_file()}
    cmaps = "".join(f"/{name} {doc.add('', files[name].read_bytes())}" for name in CMAPS)
    Path(out).write_bytes(doc.finish(f"/Root {catalog}/F<<{fonts}>>/O<<{outlines}>>/C<<{cmaps}>>"))


if __name__ == "__main__":
    main(*sys.argv[1:])
