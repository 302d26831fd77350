#!/usr/bin/env bash
# Installs what is missing, builds, and runs every test: plainly, under the address and
# undefined-behaviour sanitizers, and those with threads under the thread sanitizer.
set -euo pipefail
cd "$(dirname "$0")"

packages="g++ cmake ninja-build libboost-dev libboost-thread-dev libboost-date-time-dev
    libboost-system-dev libboost-filesystem-dev libglm-dev libgtest-dev default-jdk-headless
    unicode-data"
missing=""
for package in $packages; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q "install ok installed" ||
        missing="$missing $package"
done
if [ -n "$missing" ]; then
    if [ "$(id -u)" = 0 ]; then
        as_root=""
    elif command -v sudo >/dev/null; then
        as_root=sudo
    else
        echo "Please install these packages first:$missing" >&2
        exit 1
    fi
    $as_root apt-get update -qq
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq $missing >/dev/null
fi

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
