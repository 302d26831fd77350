#!/usr/bin/env bash
# Installs what is missing, builds, and writes a few words: see examples/livewriting.cpp.
set -euo pipefail
cd "$(dirname "$0")"

. tools/install.sh
install_missing $test_packages

cmake -S . -B build -G Ninja -DCMAKE_BUILD_TYPE=RelWithDebInfo >/dev/null
cmake --build build --target livewriting | tail -n 1
build/examples/livewriting
