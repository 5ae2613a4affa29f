#!/usr/bin/env bash
# Installs what is missing of packages.txt: the first group, the one of this Debian, and those named as arguments.
set -euo pipefail
cd "$(dirname "$0")/.."

wanted=$(awk -v groups=" $(. /etc/os-release; echo "${VERSION_CODENAME:-}") $* " '
  /^\[/ { skip = index(groups, " " substr($1, 2, length($1) - 2) " ") == 0; next }
  /^[a-z0-9]/ && !skip { print $1 }' packages.txt)
present=$(dpkg-query -W -f '${Package} ${db:Status-Status}\n' $wanted 2>/dev/null | awk '$2 == "installed" { print $1 }' || true)
missing=$(comm -23 <(sort -u <<<"$wanted") <(sort -u <<<"$present"))
[ -n "$missing" ] || exit 0

echo "Installing" $missing
root=; [ "$(id -u)" = 0 ] || root=sudo
log=$(mktemp)
if ! { $root apt-get update; $root env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends $missing; } >"$log" 2>&1; then
  tail -n 20 "$log"
  echo "These packages could not be installed."
  exit 1
fi
rm -f "$log"
