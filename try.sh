#!/usr/bin/env bash
# Installs what is missing, builds, and shows a document as pictures and as text.
#   ./try.sh [FILE.pdf]
set -euo pipefail
root=$(dirname "$(realpath "$0")")
file=$(realpath -e "${1:-$root/samples/welcome.pdf}")
cd "$root"
source cmake/prepare.sh

install_packages
build dev objects render text

pages=$root/build/pages
rm -rf "$pages"
mkdir -p "$pages"

echo
build/dev/samples/objects "$file"
build/dev/samples/render --dpi 150 --out "$pages" "$file"
echo "The pages are in $pages. The text begins:"
echo
build/dev/samples/text "$file" | sed -n 1,20p
