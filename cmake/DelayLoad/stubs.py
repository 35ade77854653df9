#!/usr/bin/python3
"""stubs.py LIBRARY.so OUT.s: writes a stub for each function of the library, which loads it at the first call.

A stub jumps through its slot, the `Slot` of Bind.cpp. The linker drops the stubs that nobody calls.
"""

import re
import subprocess
import sys

HEAD = """\
    .section .note.GNU-stack, "", @progbits
    .section .rodata
.Llibrary:
    .asciz "{soname}"
"""

STUB = """
    .section .text.{name}, "ax", @progbits
    .globl {name}
    .hidden {name}
    .type {name}, @function
{name}:
    lea .Lslot_{name}(%rip), %r11
    jmp *(%r11)
    .section .data.{name}, "aw", @progbits
    .balign 8
.Lslot_{name}:
    .quad vnx_first_call, .Llibrary, .Lname_{name}
.Lname_{name}:
    .asciz "{name}"
"""


def read(*command):
    return subprocess.run(command, check=True, capture_output=True, text=True).stdout


library, target = sys.argv[1:]
soname = re.search(r"SONAME\s+(\S+)", read("objdump", "-p", library))[1]
functions = re.findall(r"^\w+ T ([A-Za-z]\w*|_Z\w+|_TIFF\w+|_cms\w+)(?:@@\S+)?$", read("nm", "-D", library), re.MULTILINE)
with open(target, "w") as out:
    out.write(HEAD.format(soname=soname))
    out.writelines(STUB.format(name=name) for name in functions)
