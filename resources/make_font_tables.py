#!/usr/bin/python3
"""Writes the constant tables of src/PDF/Font/Tables: glyph names, encodings and the widths of the standard fonts.

Run by hand, and commit the result:  resources/make_font_tables.py src/PDF/Font/Tables
Needs the packages python3-fonttools (glyph lists) and python-matplotlib-data (the published core font metrics).
"""

import re
import sys
import textwrap
from pathlib import Path

from fontTools import agl
from fontTools.encodings.MacRoman import MacRoman

METRICS = Path("/usr/share/matplotlib/mpl-data/fonts/pdfcorefonts")
LATIN_FONTS = """Times-Roman Times-Bold Times-Italic Times-BoldItalic Helvetica Helvetica-Bold Helvetica-Oblique
    Helvetica-BoldOblique Courier Courier-Bold Courier-Oblique Courier-BoldOblique""".split()
DIGITS = "zero one two three four five six seven eight nine".split()

# Written like a /Differences array: a number gives the code of the name after it.
MAC_EXPERT = f"""
    32 space exclamsmall Hungarumlautsmall centoldstyle dollaroldstyle dollarsuperior ampersandsmall Acutesmall
    parenleftsuperior parenrightsuperior twodotenleader onedotenleader comma hyphen period fraction
    {" ".join(digit + "oldstyle" for digit in DIGITS)} colon semicolon 61 threequartersemdash 63 questionsmall
    68 Ethsmall 71 onequarter onehalf threequarters oneeighth threeeighths fiveeighths seveneighths onethird twothirds
    86 ff fi fl ffi ffl parenleftinferior 93 parenrightinferior Circumflexsmall hypheninferior Gravesmall
    {" ".join(letter + "small" for letter in "ABCDEFGHIJKLMNOPQRSTUVWXYZ")} colonmonetary onefitted rupiah Tildesmall
    129 asuperior centsuperior 135 Aacutesmall Agravesmall Acircumflexsmall Adieresissmall Atildesmall Aringsmall
    Ccedillasmall Eacutesmall Egravesmall Ecircumflexsmall Edieresissmall Iacutesmall Igravesmall Icircumflexsmall
    Idieresissmall Ntildesmall Oacutesmall Ogravesmall Ocircumflexsmall Odieresissmall Otildesmall Uacutesmall
    Ugravesmall Ucircumflexsmall Udieresissmall 161 eightsuperior fourinferior threeinferior sixinferior eightinferior
    seveninferior Scaronsmall 169 centinferior twoinferior 172 Dieresissmall 174 Caronsmall osuperior fiveinferior
    178 commainferior periodinferior Yacutesmall 182 dollarinferior 185 Thornsmall 187 nineinferior zeroinferior
    Zcaronsmall AEsmall Oslashsmall questiondownsmall oneinferior Lslashsmall 201 Cedillasmall 207 OEsmall figuredash
    hyphensuperior 214 exclamdownsmall 216 Ydieresissmall 218 onesuperior twosuperior threesuperior foursuperior
    fivesuperior sixsuperior sevensuperior ninesuperior zerosuperior 228 esuperior rsuperior tsuperior 233 isuperior
    ssuperior dsuperior 241 lsuperior Ogoneksmall Brevesmall Macronsmall bsuperior nsuperior msuperior commasuperior
    periodsuperior Dotaccentsmall Ringsmall"""


def read_metrics(font):
    """The (code, width, name) of each glyph."""
    rows = re.findall(r"^C (-?\d+) ; WX (\d+) ; N (\S+)", (METRICS / f"{font}.afm").read_text("latin-1"), re.M)
    return [(int(code), int(width), name) for code, width, name in rows]


def built_in_encoding(font):
    return {code: name for code, _, name in read_metrics(font) if code >= 0}


def win_ansi_encoding():
    names = {agl.LEGACY_AGL2UV[name][0]: name for _, _, name in read_metrics("Helvetica")}
    names.update({0xA0: "space", 0xAD: "hyphen"})
    characters = {code: bytes([code]).decode("cp1252", "replace") for code in range(32, 256)}
    return {code: names.get(ord(character), "bullet") for code, character in characters.items()}


def mac_roman_encoding():
    return {code: MacRoman[code] for code in range(32, 256) if code != 127} | {202: "space"}


def mac_expert_encoding():
    encoding, code = {}, 0
    for word in MAC_EXPERT.split():
        if word.isdigit():
            code = int(word)
        else:
            encoding[code] = word
            code += 1
    return encoding


def corporate_use_variants():
    """Private code points of small capitals, old-style figures and the like, with the character each one shows."""
    variants = {0xF639: 0x30, 0xF64E: 0x20AC}
    variants.update({0xF63A + i: 0x32 + i for i in range(8)})  # fitted figures
    variants.update({0xF643 + i: 0x30 + i for i in range(10)})  # tabular old-style figures
    for name, units in agl.LEGACY_AGL2UV.items():
        match = re.fullmatch(r"(.+)(small|oldstyle|superior|inferior|fitted|serif|sans)", name)
        if match and 0xF634 <= units[0] <= 0xF8EA and match[1].lower() in agl.LEGACY_AGL2UV:
            variants[units[0]] = agl.LEGACY_AGL2UV[match[1].lower()][0]
    return variants


def array(declaration, items):
    rows = textwrap.wrap(" ".join(str(item).replace(" ", "~") + "," for item in items), 116)
    return f"constexpr {declaration} = {{\n" + "".join(f"    {row}\n".replace("~", " ") for row in rows) + "};\n"


def glyph_list():
    names = sorted(agl.LEGACY_AGL2UV)
    assert len(names) == 4281
    entries, offset = [], 0
    for name in names:
        entries.append(f"{{{offset}, {{{', '.join(f'0x{unit:04X}' for unit in agl.LEGACY_AGL2UV[name])}}}}}")
        offset += len(name) + 1
    rows = textwrap.wrap(" ".join(f'"{name}\\0"' for name in names), 116)
    dingbats = sorted(name for _, _, name in read_metrics("ZapfDingbats") if name != "space")
    assert len(dingbats) == 201
    return [
        "constexpr char glyph_list_names[] =\n    " + "\n    ".join(rows) + ";\n",
        array("GlyphListEntry glyph_list[]", entries),
        array("Dingbat dingbats[]", (f'{{"{name}", 0x{ord(agl.toUnicode(name, True)):04X}}}' for name in dingbats)),
        array("Variant variants[]", (f"{{0x{a:04X}, 0x{b:04X}}}" for a, b in sorted(corporate_use_variants().items()))),
    ]


def encodings():
    tables = [
        ("standard", 149, built_in_encoding("Helvetica")),
        ("win_ansi", 224, win_ansi_encoding()),
        ("mac_roman", 223, mac_roman_encoding()),
        ("mac_expert", 165, mac_expert_encoding()),
        ("symbol", 189, built_in_encoding("Symbol")),
        ("zapf_dingbats", 202, built_in_encoding("ZapfDingbats")),
    ]
    for name, count, table in tables:
        assert len(table) == count, name
        yield array(f"GlyphNames {name}_encoding", (f'"{table[c]}"' if c in table else "nullptr" for c in range(256)))


def glyph_widths():
    for group, fonts in ("latin", LATIN_FONTS), ("symbol", ["Symbol"]), ("zapf_dingbats", ["ZapfDingbats"]):
        names = sorted(name for _, _, name in read_metrics(fonts[0]))
        yield array(f"GlyphWidthTable::Name {group}_names[]", (f'"{name}"' for name in names))
        for font in fonts:
            widths = {name: width for _, width, name in read_metrics(font)}
            identifier = re.sub(r"(?<=[a-z])-?(?=[A-Z])", "_", font).lower()
            yield array(f"uint16_t {identifier}_widths[]", (widths[name] for name in names))


def main(folder):
    head = "// Written by resources/make_font_tables.py: change that, not this.\n// clang-format off\n"
    for name, tables in ("GlyphList", glyph_list()), ("Encodings", encodings()), ("GlyphWidths", glyph_widths()):
        (Path(folder) / f"{name}.inc").write_text("\n".join([head, *tables]))


if __name__ == "__main__":
    main(*sys.argv[1:])
