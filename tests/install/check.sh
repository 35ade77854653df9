#!/usr/bin/env bash
# check.sh BUILD: installs the library somewhere, and uses it from there in every way.
set -euo pipefail
build=$(realpath "$1")
cd "$(dirname "$0")"
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
export CXXFLAGS=${CXXFLAGS:-} PKG_CONFIG_PATH LD_LIBRARY_PATH

cmake --install "$build" --prefix "$folder/usr"
PKG_CONFIG_PATH=$(dirname "$(find "$folder/usr" -name corvix.pc)")
LD_LIBRARY_PATH=$(pkg-config --variable libdir corvix)

# web pages become PDF through it
[ -x "$LD_LIBRARY_PATH/html2pdf" ]

# by CMake
cmake -S . -B "$folder/build" -DCMAKE_PREFIX_PATH="$folder/usr"
cmake --build "$folder/build"
[ "$("$folder/build/outside" ../../samples/welcome.pdf)" = 1 ]

# The viewer finds the library beside it, and a host with an AGG of its own keeps that.
# (`grep -q` would end before ldd does, which counts as a failure.)
libraries=$LD_LIBRARY_PATH
if [ -e "$libraries/libcorvix_viewer.so" ]; then
    LD_LIBRARY_PATH= ldd "$libraries/libcorvix_viewer.so" | grep "libcorvix.so.1 => /"
    nm -DC --defined-only "$libraries/libcorvix_viewer.so" | grep "::WantsKeys"  # which hosts in GTK have to call
fi
if nm -DC --defined-only "$libraries/libcorvix.so" | grep "agg::"; then exit 1; fi

# by pkg-config, with each public header alone
read -ra flags <<<"$(pkg-config --cflags corvix)"
c++ $CXXFLAGS "${flags[@]}" outside.cpp -o "$folder/outside" $(pkg-config --libs corvix)
[ "$("$folder/outside" ../../samples/welcome.pdf)" = 1 ]
cd "$folder/usr/include/corvix"
find . -name '*.h' -print0 | xargs -0 -I '{}' -P "$(nproc)" c++ "${flags[@]}" -fsyntax-only -include '{}' -x c++ /dev/null
