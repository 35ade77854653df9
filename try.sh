#!/usr/bin/env bash
# Installs what is missing, builds, and shows a document as pictures and as text.
#   ./try.sh [FILE.pdf]
set -euo pipefail
root=$(dirname "$(realpath "$0")")
file=$(realpath -e "${1:-$root/samples/welcome.pdf}")
cd "$root"
source cmake/prepare.sh

install_packages
build try objects render text

pages=$root/build/pages
rm -rf "$pages"
mkdir -p "$pages"

echo
build/try/samples/objects "$file"
build/try/samples/render --dpi 150 --out "$pages" "$file"
echo "The pages are in $pages. The text begins:"
echo
build/try/samples/text "$file" | sed -n 1,20p
