#!/usr/bin/env bash
# Installs what is missing, builds, and runs every test: plainly, under the address and
# undefined-behaviour sanitizers, and those with threads under the thread sanitizer.
set -euo pipefail
cd "$(dirname "$0")"

. tools/install.sh

jobs=$(nproc)

build() { # folder, sanitizers, build type
    cmake -S . -B "$1" -G Ninja -DQUENTA_SANITIZE="$2" -DCMAKE_BUILD_TYPE="$3" >/dev/null
    cmake --build "$1" -j "$jobs"
}

build build "" RelWithDebInfo
ctest --test-dir build -j "$jobs" --output-on-failure --no-tests=error --quiet

build build-thread thread RelWithDebInfo
TSAN_OPTIONS=halt_on_error=1 \
    ctest --test-dir build-thread -j "$jobs" --output-on-failure -R 'Threads\.' --quiet

build build-address address,undefined RelWithDebInfo
ctest --test-dir build-address -j "$jobs" --output-on-failure --no-tests=error
