#!/bin/bash
# Checks Taleweft on Linux from outside, in the words of its own Doctor.
# It changes nothing: it prints what to do, and never does it.
#
#   bash troubleshoot-taleweft.sh [the program [its arguments]]

problems=0

row() {
  echo "  $1 · $2 · $3"
  case "$1" in "Needs attention" | "Not working") problems=$((problems + 1)) ;; esac
}
advise() { echo "      $1"; }
suggest() { echo "        \$ $1"; }

last_words() { grep -Ev '^( +at |$)' <<<"$1" | tail -n 8 | sed 's/^/      | /'; }

# Draws a line of text unseen. The profile lies where every browser may write, a snap too, and where the system clears up.
draw_in() {
  local options=(--headless=new --no-first-run --password-store=basic)
  # For the administrator no browser starts with its sandbox.
  [ "$(id -u)" -ne 0 ] || options+=(--no-sandbox)
  options+=("--user-data-dir=$(mktemp -d /tmp/taleweft-check.XXXXXX)")
  timeout --kill-after=5 60 "$1" "${options[@]}" --dump-dom 'data:text/html,<p>It draws</p>' 2>&1 </dev/null
}

check_browser() {
  local name found output
  for name in "$KELMO_BROWSER" google-chrome-stable google-chrome microsoft-edge-stable microsoft-edge chromium \
    chromium-browser brave-browser brave; do
    if found=$(command -v "$name"); then
      output=$(draw_in "$found")
      if grep -q '<p>It draws</p>' <<<"$output"; then
        row "Working" "The browser that shows the window" "$found"
      else
        row "Not working" "The browser that shows the window" "$found did not start. Its last words:"
        last_words "$output"
        advise "Open it by hand to see whether it works, or install another one, then start again."
      fi
      return
    fi
  done
  row "Not working" "The browser that shows the window" "Neither Chrome, Edge, Chromium nor Brave was found."
  advise "Install one of them. It needn't be the browser that you use."
  suggest "sudo apt install chromium"
}

# Some browsers bring a helper for it, so this alone proves nothing.
check_sandbox() {
  if unshare --map-root-user true 2>/dev/null; then return; fi
  row "For your information" "The browser's sandbox" "This system may refuse the browser its sandbox."
  advise "If no window opens, install Google Chrome, or on Debian this package:"
  suggest "sudo apt install chromium-sandbox"
}

check_keyring() {
  if grep -qs 'org.freedesktop.secrets' /usr/share/dbus-1/services/* || pgrep -x 'kwalletd[56]' >/dev/null; then
    return
  fi
  row "Needs attention" "Saving AI keys" "No keyring was found."
  advise "Taleweft saves your key encrypted, using your desktop's keyring: GNOME Keyring or KWallet. Most desktops, Linux Mint's included, already run one. Install GNOME Keyring (the first command, on Linux Mint, Ubuntu or Debian), then log out and back in. Until then you can still use a key without saving it: start Taleweft from a terminal with the key given to it (put your own key where it says your-key). It lasts until you close the app. For Gemini use GEMINI_API_KEY instead. A model on your own computer (Ollama) needs no key at all."
  suggest "sudo apt install gnome-keyring"
  suggest "ANTHROPIC_API_KEY=your-key taleweft"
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
    advise "INSTALL-linux.md says how to install it."
    return 1
  fi
  local output
  output=$(KELMO_INSTALL_PROBE=1 timeout 120 "$@" 2>&1 </dev/null)
  if ! grep -q '^INSTALL_PROBE ' <<<"$output"; then
    row "Not working" "Taleweft" "it did not come as far as checking itself. Its last words:"
    last_words "$output"
    advise "Install it again as INSTALL-linux.md says. Your stories are kept apart from it."
    return 1
  fi
  row "Working" "Taleweft" "Taleweft started and checked itself"
  relay "$output"
}

echo "Taleweft troubleshooter"
[ $# -gt 0 ] || set -- /usr/bin/taleweft
check_browser
check_sandbox
# A program that answers has judged the keyring itself.
check_application "$@" || check_keyring

echo
if [ $problems -eq 0 ]; then
  echo "RESULT: nothing needs attention"
else
  echo "RESULT: $problems thing(s) need attention"
  exit 1
fi
