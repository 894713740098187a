#!/usr/bin/env bash
# Look for input that a reader of files fails on.   fuzz.sh [READER] [SECONDS]
# Without a reader, all of them one after the other, for so long each. What is found goes to Fuzz/seeds/READER, which
# the test "readers" replays from then on: mend it, and commit both.
set -euo pipefail
cd "$(dirname "$0")/.."
./scripts/setup.sh fuzz
[ -f build/fuzz/build.ninja ] || cmake --preset fuzz -DHALVORN_BUILD_TESTS=ON -DHALVORN_BUILD_EXAMPLES=OFF >/dev/null
cmake --build build/fuzz -j "${HALVORN_JOBS:-$(nproc)}" --target readersTests >build/fuzz/build.log ||
  { cat build/fuzz/build.log; exit 1; }

corpus=$PWD/build/fuzz/corpus readers=build/fuzz/bin/readersTests
export ASAN_SYMBOLIZER_PATH=/usr/lib/llvm-19/bin/llvm-symbolizer
TMPDIR=$(mktemp -d -p "$([ -w /dev/shm ] && echo /dev/shm || echo /tmp)")  # some readers want a file each time
export TMPDIR QORTemp=$TMPDIR
trap 'rm -rf "$TMPDIR"' EXIT
$readers write "$corpus"
status=0
for reader in ${1:-$(ls "$corpus")}; do
  mkdir -p "$corpus/$reader" "Fuzz/seeds/$reader"
  echo "== $reader"
  # What a reader keeps for good looks like a loss each time; so losses are looked for at the end.
  $readers guide "$reader" -max_total_time="${2:-60}" -timeout=20 -rss_limit_mb=4096 -max_len=65536 \
    -detect_leaks=0 -report_slow_units=20 -print_final_stats=1 -verbosity=0 -artifact_prefix="Fuzz/seeds/$reader/" \
    "$corpus/$reader" "Fuzz/seeds/$reader" || status=1
  $readers replay "$corpus" "$reader" >/dev/null || status=1
  rmdir --ignore-fail-on-non-empty "Fuzz/seeds/$reader"
done
exit $status
