#!/usr/bin/env bash
# Ask random scenes what must hold for any.   soak.sh [--preset NAME] [SECONDS] [FIRST[-LAST]] [QUESTION]
#   soak.sh --scene CALLS [QUESTION]   one scene again, as a report names it
# HALVORN_JOBS sets how many processes work at once, and HALVORN_SOAK_KINDS='bag body material' makes scenes of
# these kinds only. HALVORN_SOAK_SQUARE=1 shows all scenes in a standard view, with their parts on a grid, and
# not only one in four. CONTRIBUTING.md tells how to add to it.
set -euo pipefail
cd "$(dirname "$0")/.."
preset=dev
if [ "${1-}" = --preset ]; then preset=$2; shift 2; fi
./scripts/setup.sh tests
[ -f "build/$preset/Tests/CTestTestfile.cmake" ] || cmake --preset "$preset" -DHALVORN_BUILD_TESTS=ON >/dev/null
cmake --build "build/$preset" -j "${HALVORN_JOBS:-$(nproc)}" --target soak >"build/$preset/soak-build.log" ||
  { cat "build/$preset/soak-build.log"; exit 1; }
case "${1-}" in
  --scene) exec "build/$preset/bin/soak" "$@" ;;
  *) exec "build/$preset/bin/soak" "${1:-60}" "${2:-$(date +%s)}" "${@:3}" ;;
esac
