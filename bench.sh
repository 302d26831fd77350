#!/usr/bin/env bash
# ./bench.sh             builds in release and measures; each line ends with its target
# ./bench.sh <pattern>   measures the benchmarks whose names match
# ./bench.sh once        runs each of them once, to see that it works
set -euo pipefail
cd "$(dirname "$0")"

. tools/install.sh
install_missing $benchmark_packages

cmake -S . -B build-release -G Ninja -DCMAKE_BUILD_TYPE=Release -DQUENTA_BENCHMARKS=ON >/dev/null
cmake --build build-release --target quenta_benchmarks | { grep -v '^\[[0-9]*/[0-9]*\] ' || true; }

case "${1:-}" in
"") options=() ;;
once) options=(--benchmark_min_time=0) ;;
*) options=(--benchmark_filter="$1") ;;
esac
build-release/benchmarks/quenta_benchmarks "${options[@]}" | tee build-release/benchmarks.log
! grep -q "ERROR OCCURRED" build-release/benchmarks.log
