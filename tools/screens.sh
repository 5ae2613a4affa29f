#!/usr/bin/env bash
# Writes a picture of every window and dialog into build/screens, and as a screen of twice the density shows it into
# build/screens/2x. With names it does only those: screens.sh TFrmsobre
set -euo pipefail
cd "$(dirname "$0")/.."
tools/build.sh release screens tables
export QT_QPA_PLATFORM=offscreen
build/release/bin/screens build/screens "$@"
QT_SCALE_FACTOR=2 build/release/bin/screens build/screens/2x "$@"
