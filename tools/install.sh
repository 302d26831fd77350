# Sourced by the scripts above.

library_packages="g++ cmake ninja-build libglm-dev default-jdk-headless swig"
test_packages="$library_packages libgtest-dev junit4 unicode-data"
benchmark_packages="$test_packages libbenchmark-dev"

# For cmake. Warnings stop the builds of CI, which knows its compilers, and nobody else's.
if [ -n "${CI:-}" ]; then strict=-DQUENTA_STRICT=ON; else strict=-DQUENTA_STRICT=OFF; fi

# Installs those of the named Debian packages that are missing.
install_missing() {
    local package missing="" as_root=""
    for package in "$@"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q "install ok installed" ||
            missing="$missing $package"
    done
    [ -n "$missing" ] || return 0
    if [ "$(id -u)" != 0 ]; then
        if ! command -v sudo >/dev/null; then
            echo "Please install these packages first:$missing" >&2
            exit 1
        fi
        as_root=sudo
    fi
    $as_root apt-get update -qq
    $as_root env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -qq --no-install-recommends $missing >/dev/null
}

# Builds, and prints only what is more than progress.
build_quietly() { # folder, options of cmake --build
    cmake --build "$@" -j "$(nproc)" | { grep -vE '^\[[0-9]+/[0-9]+\] |^ninja: no work' || true; }
}
