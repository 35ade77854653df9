#!/usr/bin/env bash
# Formats all C++ files. Needs the package clang-format.
set -euo pipefail
cd "$(dirname "$0")"
git ls-files -z '*.h' '*.cpp' | xargs -0 -n 50 -P "$(nproc)" clang-format -i
