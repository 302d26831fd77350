#!/usr/bin/env bash
# ./bench.sh             builds in release and measures; each line ends with its target
# ./bench.sh <pattern>   measures the benchmarks whose names match; "java" for the binding
# ./bench.sh once        runs each of them once, to see that it works
set -euo pipefail
cd "$(dirname "$0")"

. tools/install.sh
install_missing $benchmark_packages

cmake -S . -B build-release -G Ninja -DCMAKE_BUILD_TYPE=Release -DQUENTA_BENCHMARKS=ON >/dev/null
build_quietly build-release --target quenta_benchmarks

case "${1:-}" in
"") options=() ;;
once) options=(--benchmark_min_time=0) ;;
*) options=(--benchmark_filter="$1") ;;
esac
build-release/benchmarks/quenta_benchmarks "${options[@]}" | tee build-release/benchmarks.log
if grep -q "ERROR OCCURRED" build-release/benchmarks.log; then
    exit 1
fi

# Those of the binding run on a Java VM.
case "${1:-}" in
"" | once | java) build_quietly build-release --target java_benchmarks ;;
esac
