#!/usr/bin/env bash
# Formats the sources; with --check it only says whether they are.
set -euo pipefail
cd "$(dirname "$0")/.."
git ls-files '*.cpp' '*.h' | xargs clang-format $([ "${1:-}" = --check ] && echo --dry-run -Werror || echo -i)
