#!/usr/bin/env bash
# ./test.sh        installs what is missing, builds, and runs every test
# ./test.sh all    also runs them under the sanitizers and on 64-bit ARM, checks the sources with
#                  Android's compiler, and runs each benchmark once
set -euo pipefail
cd "$(dirname "$0")"

. tools/install.sh

jobs=$(nproc)

build() { # folder, options of cmake
    echo "== $1"
    cmake -S . -B "$@" -G Ninja $strict >/dev/null
    build_quietly "$1"
}

run_tests() { # folder, options of ctest
    ctest --test-dir "$@" -j "$jobs" --output-on-failure --no-tests=error |
        grep -vE '^ +Start +[0-9]+: | Passed +[0-9.]+ sec$'
}

plain() {
    install_missing $test_packages
    build build -DCMAKE_BUILD_TYPE=RelWithDebInfo
    run_tests build
}

# Line numbers are all that a report needs, and they build far quicker than whole debug data.
quick_build=(-DCMAKE_BUILD_TYPE=RelWithDebInfo -DCMAKE_CXX_FLAGS_RELWITHDEBINFO="-O1 -g1")

sanitizers() {
    build build-thread "${quick_build[@]}" -DQUENTA_SANITIZE=thread -DQUENTA_JAVA=OFF
    TSAN_OPTIONS=halt_on_error=1 run_tests build-thread -R 'Threads\.'
    build build-address "${quick_build[@]}" -DQUENTA_SANITIZE=address,undefined
    run_tests build-address
}

arm() {
    install_missing g++-aarch64-linux-gnu qemu-user googletest
    build build-arm --toolchain cmake/aarch64-linux-gnu.cmake -DCMAKE_BUILD_TYPE=RelWithDebInfo \
        -DCMAKE_CXX_FLAGS_RELWITHDEBINFO="-O2 -DNDEBUG" -DQUENTA_JAVA=OFF
    run_tests build-arm
}

android_compiler() {
    local version=16  # the newest of Debian 12
    [ "$(. /etc/os-release && echo "${VERSION_ID:-}")" = 12 ] || version=19
    install_missing python3 clang-$version libc++-$version-dev libc++abi-$version-dev
    echo "== clang and libc++"
    tools/check_with_clang.py build clang++-$version
}

case "${1:-}" in
"")
    plain
    ;;
all)
    plain
    android_compiler
    sanitizers
    arm
    ./bench.sh once
    ;;
*)
    echo "Usage: $0 [all]" >&2
    exit 2
    ;;
esac
