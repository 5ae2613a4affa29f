#!/usr/bin/env bash
# Makes GhostPCL, which shows the tests what a printer would print. Debian has no package of it, but its source package
# "ghostscript" holds it. It is built once for all checkouts and answered as a path.
set -euo pipefail
home=${XDG_CACHE_HOME:-$HOME/.cache}/lumivarta
program=$home/gpcl6
mkdir -p "$home"
exec 9>"$home/gpcl6.lock"
flock 9
[ -x "$program" ] && { echo "$program"; exit 0; }

echo "Building GhostPCL, once" >&2
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
{
  cd "$work"
  mkdir -p lists/partial cache/archives/partial
  . /etc/os-release
  keys=/usr/share/keyrings/debian-archive-keyring.gpg
  # Sources come from where this machine has its packages.
  apt-get indextargets --no-release-info 'Created-By: Packages' \
    --format "deb-src [signed-by=$keys] \$(REPO_URI) \$(RELEASE) \$(COMPONENT)" |
    grep " $VERSION_CODENAME main$" >sources.list
  apt=(apt-get -q -o Dir::Etc::sourcelist="$work/sources.list" -o Dir::Etc::sourceparts=/dev/null
       -o Dir::State::lists="$work/lists" -o Dir::Cache="$work/cache" -o APT::Sandbox::User="$(id -un)")
  "${apt[@]}" update
  "${apt[@]}" source --tar-only ghostscript
  mkdir source
  tar -xf ghostscript_*.orig.tar.* -C source --strip-components=1
  cd source
  sed -i 's/NimbusMono-Regular/LiberationMono/' pcl/pl/plftable.c
  ./configure --without-x --without-pdf --without-xps --disable-openjpeg --without-jbig2dec --with-drivers=PNG
  make -j"$(nproc)" gpcl6
  install -m 755 bin/gpcl6 "$program.new"
  mv "$program.new" "$program"
} >"$work/log" 2>&1 9>&- || { tail -n 20 "$work/log"; echo "GhostPCL could not be built."; exit 1; } >&2
echo "$program"
