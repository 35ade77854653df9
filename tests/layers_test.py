#!/usr/bin/python3
"""layers.py lets includes go down and finds those that go up: between layers, between the rooms of PDF, in a circle."""

import pathlib
import tempfile
import unittest

import layers


def find_faults(files):
    with tempfile.TemporaryDirectory() as folder:
        source = pathlib.Path(folder)
        for name, header in files.items():
            (source / name).parent.mkdir(parents=True, exist_ok=True)
            (source / name).write_text(f'#include "{header}"\n')
        order = layers.read_order(["Common:", "PDF:Common", "XPS:Common"])
        return len([*layers.find_layer_faults(source, order), *layers.find_room_faults(source)])


class Layers(unittest.TestCase):
    def test_includes(self):
        for count, files in (
            (0, {"PDF/Page.h": "Common/Hook.h", "PDF/Text/A.cpp": "PDF/Font/Font.h", "PDF/Page.cpp": "PDF/Text/A.h"}),
            (1, {"Common/Hook.h": "PDF/Page.h"}),
            (1, {"XPS/Part.h": "PDF/Page.h"}),
            (1, {"PDF/Page.h": "PDF/Text/A.h"}),
            (1, {"PDF/Font/Font.h": "PDF/TextExtractor.h"}),
            (1, {"PDF/Font/Font.cpp": "PDF/Text/A.h", "PDF/Text/A.h": "PDF/Font/Font.h"}),
            (1, {"PDF/Unheard/Of.h": "PDF/Page.h"}),
        ):
            self.assertEqual(find_faults(files), count, files)


unittest.main()
