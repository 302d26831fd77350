#!/usr/bin/env python3
"""Checks that the library's sources compile with clang and libc++, as on Android.

A warning is an error where it is one in the build.

Usage: check_with_clang.py <build folder> <compiler>
"""

import concurrent.futures
import json
import os
import pathlib
import re
import shlex
import subprocess
import sys


def check(entry, compiler):
    """Compiles one source with its options of the build, less gcc's precompiled header."""
    words = iter(shlex.split(entry["command"])[1:])
    options = []
    for word in words:
        if word in ("-o", "-include"):
            next(words)
        elif word not in ("-c", "-Winvalid-pch"):
            options.append(word)
    command = [compiler, "-stdlib=libc++", "-fsyntax-only", *options, "-Wno-unknown-warning-option"]
    return subprocess.run(command, cwd=entry["directory"], check=False).returncode == 0


def main(build, compiler):
    entries = json.loads((pathlib.Path(build) / "compile_commands.json").read_text())
    sources = [entry for entry in entries
               if re.search(" -o (src|jni)/", entry["command"]) and "cmake_pch" not in entry["file"]]
    with concurrent.futures.ThreadPoolExecutor(os.cpu_count()) as pool:
        results = list(pool.map(lambda entry: check(entry, compiler), sources))
    print(f"{sum(results)} of {len(results)} sources compile")
    return 0 if results and all(results) else 1


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
