#!/usr/bin/env bash
# Installs what is missing, builds, and runs the tests.
#   ./test.sh [ARGUMENTS FOR CTEST]      for example -R Filters
#   ./test.sh LAYER [ARGUMENTS...]       builds and runs the tests of one layer alone: of src/Filters, for example
#   PRESET=asan ./test.sh                under the sanitizers
set -euo pipefail
cd "$(dirname "$0")"
source cmake/prepare.sh

preset=${PRESET:-dev}
install_packages all
target=all
if [[ ${1:-} == [[:alpha:]]* ]]; then
    target=$1Tests
    tests="^($1|Layers)\."  # these check the sources themselves
    if [ "${2:-}" = -R ]; then
        tests="^$1\..*($3)"
        set -- "$1" "${@:4}"
    fi
    set -- -R "$tests" "${@:2}"
fi
build "$preset" "$target"
ctest --test-dir "build/$preset" --output-on-failure --no-tests=error -j "$(nproc)" "$@"
