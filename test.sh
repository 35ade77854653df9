#!/usr/bin/env bash
# Installs what is missing, builds, and runs the tests.
#   ./test.sh [ARGUMENTS FOR CTEST]      for example -R Filters
#   PRESET=asan ./test.sh                under the sanitizers
set -euo pipefail
cd "$(dirname "$0")"
source cmake/prepare.sh

preset=${PRESET:-dev}
install_packages all
build "$preset"
ctest --test-dir "build/$preset" --output-on-failure --no-tests=error -j "$(nproc)" "$@"
