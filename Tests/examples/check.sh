#!/usr/bin/env bash
# Runs the examples as their users would.   check.sh BUILD_FOLDER
set -euo pipefail
bin=$1/bin
mkdir -p "$1/examples"
cd "$1/examples"
# As in Tests/support/Suppressions.cpp, which examples don't link.
echo leak:libfontconfig >leaks.txt
export LSAN_OPTIONS=suppressions=$PWD/leaks.txt:intercept_tls_get_addr=0

# Nothing is refused or lost here: reports, which name their source, would tell hosts of faults that aren't theirs.
exec 3>&2 2>reports.txt
trap 'cat reports.txt >&3' EXIT

"$bin/assembly" .
"$bin/assembly" . --open
"$bin/howto"
"$bin/stl" assembly.qmv assembly.stl
"$bin/vectors" assembly.qmv assembly.svg
"$bin/environments" --list >environments.tsv
"$bin/materials" --list >materials.tsv
"$bin/streaming" 2 streaming.png
"$bin/pointcloud" pointcloud.png

! grep -E '\((Halvorn|Platform|Driver)/.*:[0-9]+\)$' reports.txt
