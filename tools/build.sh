#!/usr/bin/env bash
# Builds one preset quietly: build.sh release [target ...]
set -euo pipefail
cd -P "$(dirname "$0")/.."
preset=$1; shift
log=build/$preset.log
mkdir -p build
exec 9>"build/$preset.lock"
flock 9 # tests and benchmarks that are started side by side build one after the other
if ! grep -qsF "# $PWD/CMakeLists.txt" "build/$preset/build.ninja"; then # new, or moved since
  cmake --fresh --preset "$preset" >"$log" 2>&1 || { cat "$log"; exit 1; }
fi
targets=(); for target; do targets+=(--target "$target"); done
(sleep 3 >/dev/null 2>&1; echo "Building (the first time takes some minutes)") 9>&- & # only when there is something to build
note=$!
trap 'kill $note 2>/dev/null || true' EXIT
cmake --build "build/$preset" -j "$(nproc)" "${targets[@]}" >"$log" 2>&1 || { grep -avE '^\[[0-9]+/[0-9]+\] ' "$log" | tail -n 60; exit 1; }
