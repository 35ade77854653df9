#!/bin/bash
# qt_program.sh SAMPLES: writes in a Qt program, in turns in the viewer and beside it, takes the text along, and saves.
set -euo pipefail
folder=$(mktemp -d)
trap 'kill $program; wait $program || true; rm -r "$folder"' EXIT
"$1/form" "$folder/form.pdf"
"$1/qtviewer" "$folder/form.pdf" &
program=$!
xdotool search --sync --onlyvisible --name "$folder/form.pdf" >/dev/null
for pause in 0.4 1 2 4; do  # on a busy machine the page takes its time
    field="mousemove 200 150 click 1 sleep $pause"
    line="mousemove 200 15 click 1 sleep $pause mousemove 200 500"  # the pointer then lies over the viewer
    sleep $pause
    xdotool $line $field key ctrl+a type 1
    xdotool key ctrl+a ctrl+c $line key ctrl+a ctrl+v type 2
    xdotool key ctrl+a ctrl+c $field key End ctrl+v $line key Tab sleep $pause key ctrl+s
    sleep $pause
    if pdftotext "$folder/form.pdf" - | grep -x 112; then exit; fi
done
exit 1
