#!/usr/bin/env bash
# Build and pass all tests.   test.sh [--build] [--preset NAME] [CTEST ARGUMENT ...]
# --build only builds; with -R PATTERN first, only the tests that it names are built. HALVORN_JOBS sets how many
# processes work at once.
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
targets=(all)
if [ -z "$build_only" ] && [ "${1-}" = -R ]; then
  targets=(VisTootle)  # loaded by name, as what all tests depend on
  for name in $(ctest --test-dir "build/$preset" -N "$@" | sed -n 's/^ *Test *#[0-9]*: //p'); do
    case $name in
      house) ;;
      examples | package) targets=(all); break ;;  # these look at all that is built
      *) targets+=("${name}Tests") ;;
    esac
  done
fi
cmake --build "build/$preset" -j "$jobs" --target "${targets[@]}"
[ -z "$build_only" ] || exit 0
ctest --test-dir "build/$preset" -j "$jobs" --output-on-failure --no-tests=error "$@"
