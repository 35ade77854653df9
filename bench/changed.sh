#!/usr/bin/env bash
# Names the documents of a folder for which two builds of a program print something else, or end otherwise.
#   changed.sh OLD NEW FOLDER [OPTION...]
#   bench/changed.sh /tmp/before/layout build/release/samples/layout ~/documents --pages 1-9
set -euo pipefail
[ $# -ge 3 ] || { sed -n '2,4s/^# //p' "$0" >&2; exit 2; }

print() { timeout 300 "$@" 2>&1 || echo "exit status: $?"; }
compare() {
    local old=$1 new=$2 document=$3
    shift 3
    cmp -s <(print "$old" "$@" "$document") <(print "$new" "$@" "$document") || echo "$document"
}
export -f print compare

old=$1 new=$2 folder=$3
shift 3
find -L "$folder" -type f -name '*.pdf' -print0 |
    xargs -0 -P "$(nproc)" -I '{}' bash -c 'compare "$@"' - "$old" "$new" '{}' "$@" | sort
