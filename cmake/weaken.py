#!/usr/bin/python3
"""While the layers are being written: lets a shared library load although some of our own symbols are missing."""
import struct
import sys

with open(sys.argv[1], "r+b") as file:
    data = file.read()
    (start,), (count,) = struct.unpack_from("<Q", data, 0x28), struct.unpack_from("<H", data, 0x3C)
    sections = [struct.unpack_from("<IIQQQQI", data, start + 64 * i) for i in range(count)]
    symbols = next(section for section in sections if section[1] == 11)
    names = sections[symbols[6]][4]
    for at in range(symbols[4], symbols[4] + symbols[5], 24):
        name, info, _, section = struct.unpack_from("<IBBH", data, at)
        if section == 0 and b"3vnx" in data[names + name:data.index(0, names + name)]:
            file.seek(at + 4)
            file.write(bytes([0x20 | info & 15]))
