#!/usr/bin/env bash
# Installs what is missing, builds with sanitizers, and passes the tests. Arguments go to ctest: test.sh -R tables
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
"$here/tools/setup.sh" test
without=()
if ! "$here/tools/ghostpcl.sh" >/dev/null; then
  echo "The tests that look at PCL files are left out"
  without=(-E 'pclcanvas|overlayjob|extraction')
fi
"$here/tools/build.sh" check
echo "Testing"
cd "$here/build/check"
exec ctest --output-on-failure -j "$(nproc)" "${without[@]}" "$@"
