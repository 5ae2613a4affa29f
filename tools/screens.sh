#!/usr/bin/env bash
# Writes a picture of every window and dialog into build/screens, and as a screen of twice the density shows it into
# build/screens/2x. With names it does only those: screens.sh TFrmsobre
# "screens.sh readme" makes the two pictures of README.md.
set -euo pipefail
cd "$(dirname "$0")/.."
export QT_QPA_PLATFORM="offscreen:configfile=$PWD/tests/support/screen.json"
if [ "${1:-}" = readme ]; then
  tools/build.sh release screens tables lvrun samples
  build/release/bin/screens docs lvdesign=940x630
  build/release/bin/lvrun PRINT -Pbuild/release/samples/invoice.lvr -Dsamples/invoice/data.txt "-WLumivarta PDF" \
    -Fbuild/invoice.pdf -YS
  pdftoppm -png -r 64 -singlefile build/invoice.pdf docs/invoice
  exit
fi
tools/build.sh release screens tables
build/release/bin/screens build/screens "$@"
sed 's/1024/2048/; s/768/1536/' tests/support/screen.json >build/screens/2x.json
QT_QPA_PLATFORM="offscreen:configfile=$PWD/build/screens/2x.json" QT_SCALE_FACTOR=2 \
  build/release/bin/screens build/screens/2x "$@"
