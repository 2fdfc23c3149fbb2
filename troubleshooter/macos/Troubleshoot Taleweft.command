#!/bin/bash
# Checks Taleweft on macOS from outside, in the words of its own Doctor.
# It changes nothing: it prints what to do, and never does it.
#
#   bash "Troubleshoot Taleweft.command" [the program [its arguments]]

problems=0

row() {
  echo "  $1 · $2 · $3"
  case "$1" in "Needs attention" | "Not working") problems=$((problems + 1)) ;; esac
}
advise() { echo "      $1"; }
suggest() { echo "        \$ $1"; }

check_browser() {
  local folder name
  if [ -x "$KELMO_BROWSER" ]; then
    row "Working" "The browser that shows the window" "$KELMO_BROWSER"
    return
  fi
  for folder in /Applications "$HOME/Applications"; do
    for name in "Google Chrome" "Microsoft Edge" "Chromium" "Brave Browser"; do
      if [ -d "$folder/$name.app" ]; then
        row "Working" "The browser that shows the window" "$folder/$name.app"
        return
      fi
    done
  done
  row "Not working" "The browser that shows the window" "Neither Chrome, Edge, Chromium nor Brave was found."
  advise "Install one of them. It needn't be the browser that you use."
}

relay() {
  local line rest
  while IFS= read -r line; do
    case "$line" in
      "DOCTOR_FIX \$ "*) suggest "${line#DOCTOR_FIX \$ }" ;;
      "DOCTOR_FIX "*) advise "${line#DOCTOR_FIX }" ;;
      "DOCTOR "*)
        line=${line#DOCTOR }
        rest=${line#* · }
        row "${line%% · *}" "${rest%% · *}" "${rest#* · }"
        ;;
    esac
  done <<<"$1"
}

check_application() {
  if ! command -v "$1" >/dev/null; then
    row "Not working" "Taleweft" "nothing at $1"
    advise "INSTALL-macos.md says how to install it."
    return 1
  fi
  local output
  output=$(KELMO_INSTALL_PROBE=1 "$@" 2>&1 </dev/null)
  if ! grep -q '^INSTALL_PROBE ' <<<"$output"; then
    row "Not working" "Taleweft" "it did not come as far as checking itself. Its last words:"
    grep -Ev '^( +at |$)' <<<"$output" | tail -n 8 | sed 's/^/      | /'
    advise "Install it again as INSTALL-macos.md says. Your stories are kept apart from it."
    return 1
  fi
  row "Working" "Taleweft" "Taleweft started and checked itself"
  relay "$output"
}

echo "Taleweft troubleshooter"
# There is no installer for macOS: Taleweft runs from the folder that this file came in.
[ $# -gt 0 ] || set -- node "$(dirname "$0")/../../out/main/index.js"
check_browser
check_application "$@"

echo
if [ $problems -eq 0 ]; then
  echo "RESULT: nothing needs attention"
else
  echo "RESULT: $problems thing(s) need attention"
  exit 1
fi
