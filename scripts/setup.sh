#!/usr/bin/env bash
# Install the Debian packages that are missing. Safe to run again.   setup.sh [tests | peers | fuzz]
# Without an argument, what the library, the driver and the demo need; "tests" adds what the tests need, and
# "peers" also the libraries that only benchmarks compare with, or "fuzz" the compiler that guides random input.
set -euo pipefail

packages=(g++ cmake make ninja-build ccache mold pkg-config python3
  libgsf-1-dev libzip-dev libxml2-dev libpng-dev libjpeg-dev libtiff-dev zlib1g-dev
  libtbb-dev libfreetype-dev libfontconfig-dev libfribidi-dev libglu1-mesa-dev
  nlohmann-json3-dev robin-map-dev libmeshoptimizer-dev
  fonts-dejavu-core fonts-dejavu-extra fonts-liberation2 fonts-urw-base35 fonts-lmodern fonts-noto-cjk)
tests=(
  admesh
  assimp-testmodels
  clang-14
  clang-format
  graphviz
  imagemagick
  libbenchmark-dev
  libembree-dev
  libgeos-dev
  libgmock-dev
  libgtest-dev
  libharfbuzz-dev
  libosmesa6-dev
)
peers=(
  libcitygml-dev
  libegl-dev
  libgl1-mesa-dri
  libopenscenegraph-dev
)
fuzz=(
  clang-19
  libclang-rt-19-dev
  llvm-19
)
case ${1:-} in
  tests) packages+=("${tests[@]}") ;;
  peers) packages+=("${tests[@]}" "${peers[@]}") ;;
  fuzz) packages+=("${tests[@]}" "${fuzz[@]}") ;;
esac

missing=()
for package in "${packages[@]}"; do
  dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q '^install ok installed' || missing+=("$package")
done
[ ${#missing[@]} -gt 0 ] || exit 0

# A new machine updates itself at first, and holds the locks meanwhile. apt waits for one of them, we for the others.
get() {
  local said
  for _ in {1..60}; do
    said=$($sudo env DEBIAN_FRONTEND=noninteractive LC_ALL=C \
      apt-get -qq -y -o DPkg::Lock::Timeout=300 "$@" 2>&1 >/dev/null) && return
    [[ $said == *"Could not get lock"* ]] || break
    sleep 5
  done
  echo "$said" >&2
  return 1
}

echo "Installing ${missing[*]}"
sudo=; [ "$(id -u)" = 0 ] || sudo=sudo
get update
get install --no-install-recommends "${missing[@]}"
