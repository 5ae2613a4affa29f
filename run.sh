#!/usr/bin/env bash
# Builds the runtime and the samples, then prints the invoice into a PDF. With arguments it runs lvrun with them, in the
# caller's folder, and answers its exit status:
#     run.sh EXPORT -Pbuild/samples/letter.lvr -Dsamples/letter/data.txt -X3 -Tletter.pdf -YS
#     run.sh PREVIEW -Pbuild/samples/letter.lvr -Dsamples/letter/data.txt
# "run.sh design [project]" starts the designer, with the sample invoice when no project is named, and
# "run.sh fill [archive [data file]]" the data entry, with the registration form.
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
"$here/tools/setup.sh"
case ${1:-} in
  design) program=lvdesign ;;
  fill) program=lvfiller ;;
  *) program=lvrun ;;
esac
"$here/tools/build.sh" release $program samples
ln -sfn release/samples "$here/build/samples"
case $program in
  lvdesign) exec "$here/build/release/bin/lvdesign" "${2:-$here/build/samples/invoice.lvd}" ;;
  lvfiller) shift; exec "$here/build/release/bin/lvfiller" "${@:-$here/build/samples/registration.lvf}" ;;
esac
lvrun=$here/build/release/bin/lvrun
[ $# = 0 ] || exec "$lvrun" "$@"

cd "$here"
command=(PRINT -Pbuild/samples/invoice.lvr -Dsamples/invoice/data.txt "-WLumivarta PDF" -Fbuild/samples/invoice.pdf -YS)
echo "Printing"
"$lvrun" "${command[@]}"
echo "The invoices are in $here/build/samples/invoice.pdf"
echo "made by: run.sh $(printf '%q ' "${command[@]}")"
