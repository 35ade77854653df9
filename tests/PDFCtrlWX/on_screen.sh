#!/bin/bash
# on_screen.sh PROGRAM [ARGUMENT...]: runs it on a screen of its own, whatever else is being tested on this machine.
coproc Xvfb -displayfd 1 -screen 0 1280x1024x24 -nolisten tcp 2>/dev/null
screen=$COPROC_PID
trap 'kill $screen' EXIT
read -r number <&"${COPROC[0]}"
DISPLAY=:$number "$@"
