#!/usr/bin/env bash
# Build a benchmark in the release preset and run it.   bench.sh NAME [ARGUMENT ...]
set -euo pipefail
cd "$(dirname "$0")/.."
name=${1:?which one? $(basename -s .cpp Benchmarks/*.cpp | xargs)}
shift
./scripts/setup.sh peers
cmake --preset release -DHALVORN_BUILD_BENCHMARKS=ON >/dev/null
cmake --build build/release -j "${HALVORN_JOBS:-$(nproc)}" --target "bench_$name"
"build/release/bin/bench_$name" "$@"
