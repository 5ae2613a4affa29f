#!/usr/bin/env bash
# A print service of its own for tests: cups.sh start FOLDER, cups.sh stop FOLDER. Started again it has its old jobs.
# Its address, FOLDER/cups.sock, goes into CUPS_SERVER. The queue "Laser" keeps each job in FOLDER/jobs: N.pdf is what
# the printer received, N.txt the title, the copies and the options that came with it.
set -euo pipefail
folder=$(realpath -m "$2")
PATH=$PATH:/usr/sbin # which ordinary users don't have there

if [ "$1" = stop ]; then
  pid=$(cat "$folder/pid" 2>/dev/null) || exit 0
  rm -f "$folder/pid"
  kill "$pid" 2>/dev/null || exit 0
  for _ in $(seq 100); do kill -0 "$pid" 2>/dev/null || exit 0; sleep 0.05; done
  kill -9 "$pid"
  exit 0
fi

serve() {
  cupsd -f -c "$folder/cupsd.conf" -s "$folder/files.conf" </dev/null >"$folder/cupsd.log" 2>&1 &
  echo $! > "$folder/pid"
  export CUPS_SERVER="$folder/cups.sock"
  for _ in $(seq 100); do
    [ ! -S "$folder/cups.sock" ] || ! lpstat -r 2>/dev/null | grep -q 'is running' || break
    sleep 0.1
  done
}
[ ! -e "$folder/laser.ppd" ] || { serve; exit 0; }

mkdir -p "$folder"/{bin/backend,root/ppd,spool,state,cache,tmp,jobs}
chmod 755 "$folder" "$folder/bin" "$folder/bin/backend"
chmod o+x "$(dirname "$folder")" # the service reads its spool as another user
for part in cgi-bin daemon driver filter monitor notifier; do
  [ ! -e "/usr/lib/cups/$part" ] || ln -sfn "/usr/lib/cups/$part" "$folder/bin/$part"
done
cat > "$folder/bin/backend/keep" <<EOF
#!/bin/sh
[ \$# -gt 0 ] || exit 0
cat \${6:-} > "$folder/jobs/\$1.part"
printf 'title=%s\ncopies=%s\noptions=%s\n' "\$3" "\$4" "\$5" > "$folder/jobs/\$1.txt"
mv "$folder/jobs/\$1.part" "$folder/jobs/\$1.pdf"
EOF
chmod 700 "$folder/bin/backend/keep"

me=$(id -un)
cat > "$folder/files.conf" <<EOF
ServerRoot $folder/root
ServerBin $folder/bin
RequestRoot $folder/spool
StateDir $folder/state
CacheDir $folder/cache
TempDir $folder/tmp
AccessLog $folder/access.log
ErrorLog $folder/error.log
PageLog $folder/page.log
User $([ "$me" = root ] && echo lp || echo "$me")
Group $([ "$me" = root ] && echo lp || id -gn)
SystemGroup $(id -gn)
EOF
cat > "$folder/cupsd.conf" <<EOF
Listen $folder/cups.sock
Browsing Off
MaxJobs 20
DefaultAuthType None
LogLevel info
<Location />
  Order allow,deny
  Allow all
</Location>
<Policy default>
  <Limit All>
    Order allow,deny
    Allow all
  </Limit>
</Policy>
EOF
cat > "$folder/laser.ppd" <<'EOF'
*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "LASER.PPD"
*Manufacturer: "Test"
*Product: "(Laser)"
*ModelName: "Test Laser"
*ShortNickName: "Test Laser"
*NickName: "Test Laser, with four trays"
*PSVersion: "(3010.000) 0"
*LanguageLevel: "3"
*ColorDevice: False
*DefaultColorSpace: Gray
*FileSystem: False
*cupsManualCopies: True
*Throughput: "1"
*LandscapeOrientation: Plus90
*TTRasterizer: Type42
*cupsFilter2: "application/vnd.cups-pdf application/pdf 0 -"
*OpenUI *PageSize/Media Size: PickOne
*DefaultPageSize: A4
*PageSize A4/A4: "<</PageSize[595 842]>>setpagedevice"
*PageSize Letter/Letter: "<</PageSize[612 792]>>setpagedevice"
*PageSize A5/A5: "<</PageSize[420 595]>>setpagedevice"
*CloseUI: *PageSize
*OpenUI *PageRegion: PickOne
*DefaultPageRegion: A4
*PageRegion A4/A4: "<</PageSize[595 842]>>setpagedevice"
*PageRegion Letter/Letter: "<</PageSize[612 792]>>setpagedevice"
*PageRegion A5/A5: "<</PageSize[420 595]>>setpagedevice"
*CloseUI: *PageRegion
*DefaultImageableArea: A4
*ImageableArea A4/A4: "12 12 583 830"
*ImageableArea Letter/Letter: "12 12 600 780"
*ImageableArea A5/A5: "12 12 408 583"
*DefaultPaperDimension: A4
*PaperDimension A4/A4: "595 842"
*PaperDimension Letter/Letter: "612 792"
*PaperDimension A5/A5: "420 595"
*VariablePaperSize: True
*MaxMediaWidth: "612"
*MaxMediaHeight: "1008"
*HWMargins: 12 12 12 12
*NonUIOrderDependency: 100 AnySetup *CustomPageSize
*CustomPageSize True: "pop pop pop <</PageSize[5 -2 roll]>>setpagedevice"
*ParamCustomPageSize Width: 1 points 144 612
*ParamCustomPageSize Height: 2 points 144 1008
*ParamCustomPageSize WidthOffset: 3 points 0 0
*ParamCustomPageSize HeightOffset: 4 points 0 0
*ParamCustomPageSize Orientation: 5 int 0 0
*OpenUI *InputSlot/Tray: PickOne
*DefaultInputSlot: Upper
*InputSlot Upper/Upper: ""
*InputSlot Lower/Lower: ""
*InputSlot Tray4/Tray 4: ""
*InputSlot 5Tray/Cassette 5: ""
*InputSlot Cassette1/Cassette 1 <E0> direita: ""
*CloseUI: *InputSlot
*OpenUI *Duplex/Duplex: PickOne
*DefaultDuplex: None
*Duplex None/Off: ""
*Duplex DuplexNoTumble/Long edge: ""
*Duplex DuplexTumble/Short edge: ""
*CloseUI: *Duplex
*OpenUI *Resolution/Resolution: PickOne
*DefaultResolution: 600dpi
*Resolution 300dpi/300 DPI: ""
*Resolution 600dpi/600 DPI: ""
*CloseUI: *Resolution
EOF

serve
lpadmin -p Laser -v keep:/laser -P "$folder/laser.ppd" -E 2>/dev/null
lpadmin -d Laser
