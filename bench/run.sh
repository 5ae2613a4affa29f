#!/usr/bin/env bash
# Measures speed and memory: run.sh runs all groups, run.sh pdf tables only these. One line for each figure; the status
# is 1 when one falls short.
#
# A group is a folder here: its C++ sources become a program, or an executable file "run" does the work (the programs are
# in $BIN). Either prints a line for each figure, with tabs between what was measured, its value, "<" or ">", the value
# asked, and the unit. C++ has figure.h for it.
set -euo pipefail
cd "$(dirname "$0")/.."
tools/setup.sh bench
tools/build.sh release
export BIN=$PWD/build/release/bin

groups=("$@")
if [ $# = 0 ]; then
  for folder in bench/*/; do groups+=("$(basename "$folder")"); done
fi
status=0
for group in "${groups[@]}"; do
  if [ -x "bench/$group/run" ]; then
    command=("bench/$group/run")
  elif [ -x "build/release/bench/bench_$group" ]; then
    command=("build/release/bench/bench_$group")
  else
    echo "There is no group $group."
    status=1
    continue
  fi
  QT_QPA_PLATFORM=offscreen QT_LOGGING_RULES="default.warning=false" "${command[@]}" | awk -F '\t' -v group="$group" '
    NF < 5 { print; next }
    {
      short = $3 == "<" ? $2 + 0 > $4 + 0 : $2 + 0 < $4 + 0
      digits = $2 < 10 ? 2 : $2 < 100 ? 1 : 0
      printf "%-8s %-56s %9.*f %s (%s %s)%s\n", group, $1, digits, $2, $5, $3 == "<" ? "at most" : "at least", $4,
             short ? "  FALLS SHORT" : ""
      fflush(); figures++; failed += short
    }
    END { exit failed > 0 || figures == 0 }' || { status=1; echo "$group: not all figures were reached"; }
done
exit $status
