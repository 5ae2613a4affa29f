#!/usr/bin/env bash
# A PostgreSQL server of its own for a test. It prints the folder of its socket when it is ready, and ends with
# everything it made when its input ends, so also when the test is killed.
set -euo pipefail

programs=$(ls -d /usr/lib/postgresql/*/bin 2>/dev/null | sort -V | tail -n 1)
[ -n "$programs" ] || programs=$(dirname "$(command -v initdb)")

folder=$(mktemp -d /tmp/lumivarta-pg.XXXXXX)
as=()
if [ "$(id -u)" = 0 ]; then # the server refuses to run as root
  user=postgres
  id "$user" >/dev/null 2>&1 || user=nobody
  chown "$user" "$folder"
  as=(setpriv --reuid="$user" --regid="$(id -g "$user")" --clear-groups)
fi
export LC_ALL=C
cd "$folder"

finish() {
  "${as[@]}" "$programs/pg_ctl" -D "$folder/data" -m immediate -w stop >/dev/null 2>&1 || true
  rm -rf "$folder"
}
trap finish EXIT
trap 'exit 1' INT TERM HUP

"${as[@]}" "$programs/initdb" -D "$folder/data" -U lumivarta -A trust -E UTF8 --locale=C --no-sync >"$folder/log" 2>&1 ||
  { cat "$folder/log" >&2; exit 1; }
"${as[@]}" "$programs/pg_ctl" -D "$folder/data" -l "$folder/data/log" -w -t 60 start \
  -o "-c listen_addresses='' -k '$folder' -F" >"$folder/log" 2>&1 || { cat "$folder/log" "$folder/data/log" >&2; exit 1; }
echo "$folder"
cat >/dev/null
