#!/usr/bin/env bash
# Builds the runtime and the samples, then prints the invoice into a PDF. With arguments it runs lvrun with them, in the
# caller's folder, and answers its exit status:
#     run.sh EXPORT -Pbuild/samples/letter.lvr -Dsamples/letter/data.txt -X3 -Tletter.pdf -YS
#     run.sh PREVIEW -Pbuild/samples/letter.lvr -Dsamples/letter/data.txt
# "run.sh design [project]" starts the designer, and "run.sh fill [archive [data file]]" the data entry. Without a name
# they open the user's own copy of a sample, made once: each build replaces the samples in its folder.
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
"$here/tools/setup.sh"
case ${1:-} in
  design) program=lvdesign sample=invoice.lvd; shift ;;
  fill) program=lvfiller sample=registration.lvf; shift ;;
  *) program=lvrun sample= ;;
esac
own=$here/projects
"$here/tools/build.sh" release $program samples
ln -sfn release/samples "$here/build/samples"
mkdir -p "$own"
for name in invoice.lvd registration.lvf; do
  copy=$own/$name
  [ -e "$copy" ] || { cp "$here/build/samples/$name" "$copy.$$" && mv "$copy.$$" "$copy"; }
done
if [ -n "$sample" ] && [ -z "${1:-}" ]; then
  set -- "$own/$sample"
  echo "Opening your copy of the sample, $1"
fi
[ $# = 0 ] || exec "$here/build/release/bin/$program" "$@"

cd "$here"
invoice=projects/invoice.lvr # the user's, once it was saved in the designer
[ -e "$invoice" ] || invoice=build/samples/invoice.lvr
command=(PRINT "-P$invoice" -Dsamples/invoice/data.txt "-WLumivarta PDF" -Fbuild/samples/invoice.pdf -YS)
echo "Printing"
build/release/bin/lvrun "${command[@]}"
echo "The invoices are in $here/build/samples/invoice.pdf"
echo "made by: run.sh $(printf '%q ' "${command[@]}")"
