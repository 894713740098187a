#!/usr/bin/env bash
# Build and pass all tests.   test.sh [--build] [--preset NAME] [CTEST ARGUMENT ...]
# --build only builds. HALVORN_JOBS sets how many processes work at once.
set -euo pipefail
cd "$(dirname "$0")/.."

preset=dev
build_only=
while [ $# -gt 0 ]; do
  case "$1" in
    --build) build_only=1; shift ;;
    --preset) preset=$2; shift 2 ;;
    *) break ;;
  esac
done
jobs=${HALVORN_JOBS:-$(nproc)}

./scripts/setup.sh tests
[ -f "build/$preset/Tests/CTestTestfile.cmake" ] ||
  cmake --preset "$preset" -DHALVORN_BUILD_TESTS=ON $([ "$preset" != dev ] || echo -DHALVORN_BUILD_BENCHMARKS=ON) >/dev/null
cmake --build "build/$preset" -j "$jobs"
[ -z "$build_only" ] || exit 0
ctest --test-dir "build/$preset" -j "$jobs" --output-on-failure --no-tests=error "$@"
