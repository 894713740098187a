#!/usr/bin/env bash
# Install what is missing, build, and draw the demo's pictures into build/demo/.
set -euo pipefail
cd "$(dirname "$0")/.."
./scripts/setup.sh
build=build/dev
if [ ! -f $build/build.ninja ]; then  # nobody edits here yet
  build=build/install
  cmake --preset install >/dev/null
fi
cmake --build $build -j "${HALVORN_JOBS:-$(nproc)}" --target demo
mkdir -p build/demo
$build/bin/demo build/demo | { grep -vE "^(Deserialize Material|Parsing Basic)" || true; }
# Materials, lamp and camera of the second went through documents.
cmp build/demo/documents-sent.png build/demo/documents.png
# Another process draws the same from the saved scene.
$build/bin/demo build/demo/gears.qmv build/demo/gears-loaded.png
cmp build/demo/gears.png build/demo/gears-loaded.png
$build/bin/demo --materials build/demo/materials.qmv build/demo/materials-loaded.png
cmp build/demo/materials.png build/demo/materials-loaded.png
# And nearly the same from the package, through its camera.
$build/bin/demo build/demo/package.zip build/demo/package.png
