#!/usr/bin/python3
"""doubles.py SRC: fails where two files define the same type or inline function.

No compiler sees both, and the linker takes one for the other without a word.
"""

import collections
import pathlib
import re
import sys

# In formatted code all of this stands at the start of a line, and a long scope names itself where it ends.
SHORT_SCOPE = re.compile(r"^namespace [\w:]+ \{\n(?:[^{}\n]+\n)*\}\n", re.MULTILINE)
FOUND = re.compile(
    r"^namespace ?(?P<scope>[\w:]*) \{$"
    r"|^\}  // namespace"
    r"|^(?:class|struct|union|enum|enum class) (?:VNX_API )?(?P<type>[\w:]+)(?: final)?(?: :.*)? \{"
    r"|^(?P<function>(?:inline|constexpr) .*\(.*\).*) \{", re.MULTILINE)


def find_definitions(text):
    while SHORT_SCOPE.search(text):
        text = SHORT_SCOPE.sub("", text)
    scopes = []
    for match in FOUND.finditer(text):
        if match["scope"] is not None:
            scopes.append(match["scope"])
        elif definition := match["type"] or match["function"]:
            if "" not in scopes:  # what has no name is seen by one file only
                yield f"{'::'.join(scopes)}::{definition}"
        else:
            scopes.pop()


places = collections.defaultdict(list)
source = pathlib.Path(sys.argv[1])
for path in sorted(source.rglob("*.*")):
    if path.suffix in (".h", ".cpp"):
        for name in set(find_definitions(path.read_text())):
            places[name].append(str(path.relative_to(source)))

sys.exit("\n".join(f"{name}: {', '.join(found)}" for name, found in places.items() if len(found) > 1) or 0)
