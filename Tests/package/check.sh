#!/usr/bin/env bash
# Installs a build, and builds against it what a user would: the README's program and the examples.
#   check.sh BUILD_FOLDER
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
work=$1/package

rm -rf "$work/prefix" "$work/square.png"
cmake --install "$1" --prefix "$work/prefix" >/dev/null
if grep -rn '^#include <.*/' "$work/prefix/include"; then exit 1; fi  # of other libraries, which a user may lack
cmake -S "$here" -B "$work/build" -G Ninja -DCMAKE_PREFIX_PATH="$work/prefix" >/dev/null
cmake --build "$work/build" -j 4
# The other compiler of Debian knows less of the language.
clang++-14 -std=c++20 -isystem "$work/prefix/include/halvorn" -fsyntax-only "$work/build/headers.cpp"
cd "$work"
build/square
[ "$(identify -format '%[pixel:p{320,240}]' square.png)" != "$(identify -format '%[pixel:p{0,0}]' square.png)" ]
