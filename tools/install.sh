#!/usr/bin/env bash
# Builds all programs and puts them into a folder, or renews them there: install.sh /opt/lumivarta
# Settings and tables that are there may be the administrator's own, and stay.
set -euo pipefail
[[ $# = 1 && $1 != -* ]] || { echo "Into which folder? For example: tools/install.sh /opt/lumivarta"; exit 1; }
folder=$(realpath -m "$1")
cd "$(dirname "$0")/.."

tools/setup.sh
( # as root, too, for the owner of the sources: otherwise he could never build again
  [ "$(id -u)" != 0 ] || trap 'chown -R --reference=. build' EXIT
  tools/build.sh release lvrun lvdesign lvfiller lvdriver lvproject lvscript lvr
)

umask 022 # everybody may start them
root=
{ mkdir -p "$folder/TABLES" && [ -w "$folder" ] && [ -w "$folder/TABLES" ]; } 2>/dev/null || root=sudo
# Each file takes its place at once and complete, since people may be at work.
new=$folder/.new.$$
trap '$root rm -rf "$new"' EXIT
$root mkdir -p "$new" "$folder/TABLES"
cd build/release/bin
$root cp -r --no-preserve=mode TABLES "$new"
$root install -t "$new" lvrun lvdesign lvfiller lvdriver lvproject lv_email lv_email1 lv_ftp lvscript.so lvr.so
$root mv -n "$new"/TABLES/* "$folder/TABLES"
$root mv -f "$new"/lv* "$folder"
echo "The programs are in $folder"
