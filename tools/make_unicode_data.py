#!/usr/bin/env python3
"""Writes src/core/unicodedata.cpp from the Unicode character database.

Usage: make_unicode_data.py DIRECTORY
The directory holds the database's text files, such as /usr/share/unicode of Debian's package
unicode-data.
"""

import pathlib
import re
import sys

OUTPUT = pathlib.Path(__file__).resolve().parent.parent / "src/core/unicodedata.cpp"
CODE_POINTS = 0x110000
LAST_RANGE_START = 0xFFFFE
ISOLATES = {"LRI", "RLI", "FSI", "PDI"}
# "@missing" lines spell the classes out.
LONG_NAMES = {
    "Left_To_Right": "L",
    "Right_To_Left": "R",
    "Arabic_Letter": "AL",
    "European_Terminator": "ET",
    "Boundary_Neutral": "BN",
}

HEADING = """\
// clang-format off
//
// Written by tools/make_unicode_data.py from the Unicode character database {version}:
// {classes} ranges of bidirectional classes, {mirrored} mirrored characters, {brackets} paired brackets.
// The data has been modified: the isolate classes are BN, and < and > count as brackets.
//
// UNICODE, INC. LICENSE AGREEMENT - DATA FILES AND SOFTWARE
//
// COPYRIGHT AND PERMISSION NOTICE
//
// Copyright © 1991-2022 Unicode, Inc. All rights reserved.
// Distributed under the Terms of Use in https://www.unicode.org/copyright.html.
//
// Permission is hereby granted, free of charge, to any person obtaining
// a copy of the Unicode data files and any associated documentation
// (the "Data Files") or Unicode software and any associated documentation
// (the "Software") to deal in the Data Files or Software
// without restriction, including without limitation the rights to use,
// copy, modify, merge, publish, distribute, and/or sell copies of
// the Data Files or Software, and to permit persons to whom the Data Files
// or Software are furnished to do so, provided that either
// (a) this copyright and permission notice appear with all copies
// of the Data Files or Software, or
// (b) this copyright and permission notice appear in associated
// Documentation.
//
// THE DATA FILES AND SOFTWARE ARE PROVIDED "AS IS", WITHOUT WARRANTY OF
// ANY KIND, EXPRESS OR IMPLIED, INCLUDING BUT NOT LIMITED TO THE
// WARRANTIES OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND
// NONINFRINGEMENT OF THIRD PARTY RIGHTS.
// IN NO EVENT SHALL THE COPYRIGHT HOLDER OR HOLDERS INCLUDED IN THIS
// NOTICE BE LIABLE FOR ANY CLAIM, OR ANY SPECIAL INDIRECT OR CONSEQUENTIAL
// DAMAGES, OR ANY DAMAGES WHATSOEVER RESULTING FROM LOSS OF USE,
// DATA OR PROFITS, WHETHER IN AN ACTION OF CONTRACT, NEGLIGENCE OR OTHER
// TORTIOUS ACTION, ARISING OUT OF OR IN CONNECTION WITH THE USE OR
// PERFORMANCE OF THE DATA FILES OR SOFTWARE.
//
// Except as contained in this notice, the name of a copyright holder
// shall not be used in advertising or otherwise to promote the sale,
// use or other dealings in these Data Files or Software without prior
// written authorization of the copyright holder.

#include <iterator>

#include "core/unicodedatabase.h"

namespace bidi {{
"""


def fields(line):
    """The fields of a data line without its comment; none for a line without data."""
    data = line.split("#")[0].strip()
    return [field.strip() for field in data.split(";")] if data else []


def bidi_classes(lines):
    """(first code point, class) of each range of equal classes."""
    classes = ["L"] * CODE_POINTS

    def fill(code_points, name):
        first, _, last = code_points.partition("..")
        first, last = int(first, 16), int(last or first, 16)
        name = "BN" if name in ISOLATES else name
        classes[first : last + 1] = [name] * (last + 1 - first)

    for line in lines:
        missing = re.match(r"# @missing: (\S+); (\w+)", line)
        if missing:
            fill(missing[1], LONG_NAMES[missing[2]])
    for line in lines:
        if fields(line):
            fill(*fields(line))
    return [
        (code, classes[code])
        for code in range(LAST_RANGE_START + 1)
        if code == 0 or classes[code] != classes[code - 1]
    ]


def table(kind, name, count_name, entries):
    """The definition of one table and its count, as many entries to a line as fit."""
    lines = [""]
    for entry in entries:
        if len(lines[-1]) + len(entry) > 98:
            lines.append("")
        lines[-1] += ("   " if not lines[-1] else "") + f" {{{entry}}},"
    return (
        f"\nconst UnicodeDatabase::{kind} UnicodeDatabase::{name}[] = {{\n"
        + "\n".join(lines)
        + f"\n}};\nconst int UnicodeDatabase::{count_name} = std::size({name});\n"
    )


def main():
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    database = pathlib.Path(sys.argv[1])

    def read(name):
        return (database / name).read_text(encoding="utf-8").splitlines()

    class_lines = read("extracted/DerivedBidiClass.txt")
    classes = bidi_classes(class_lines)
    mirrored = sorted(
        tuple(int(field, 16) for field in fields(line))
        for line in read("BidiMirroring.txt")
        if fields(line)
    )
    brackets = [(ord("<"), "o"), (ord(">"), "c")]
    for line in read("BidiBrackets.txt"):
        if fields(line):
            code, _, kind = fields(line)
            brackets.append((int(code, 16), kind))
    brackets.sort()

    OUTPUT.write_text(
        HEADING.format(
            version=re.search(r"-([\d.]+)\.txt", class_lines[0])[1],
            classes=len(classes),
            mirrored=len(mirrored),
            brackets=len(brackets),
        )
        + table("BidiRange", "bidiClassesDb", "bidiClassesCount",
                [f"0x{code:04X}, {name}" for code, name in classes])
        + table("MirroredPair", "mirroredDb", "mirroredCount",
                [f"0x{code:04X}, 0x{other:04X}" for code, other in mirrored])
        + table("Bracket", "bracketsDb", "bracketsCount",
                [f"0x{code:04X}, '{kind}'" for code, kind in brackets])
        + "\n}  // namespace bidi\n",
        encoding="utf-8",
    )


if __name__ == "__main__":
    main()
