#!/bin/sh
# build.sh [processor …]: builds the helpers for macOS into the resources folder, by default for both kinds of
# processors. Needs the command line tools of Xcode. The signature is only good for this machine; an installed build
# signs the helpers with the application.
set -eu
cd "$(dirname "$0")"
processors=${*:-arm64 x86_64}
resources=../../resources
bundle="$resources/Orvane Novlet Wi-Fi.app"
contents="$bundle/Contents"
failed=0

rm -rf "$bundle"
mkdir -p build "$contents/MacOS" "$contents/Resources"
cp wifi-helper/Info.plist "$contents/"
cp -R wifi-helper/de.lproj "$contents/Resources/"

# compile <source> <output> <what is signed>
compile() {
  rm -f build/part-* "$2"
  for processor in $processors; do
    swiftc -O -target "$processor-apple-macos11" -o "build/part-$processor" "$1" || return
  done
  lipo -create -output "$2" build/part-* && codesign --force --sign - "$3"
}

# Each is of use without the others.
for helper in desktop-helper window-helper mic-helper; do
  compile "$helper.swift" "$resources/$helper" "$resources/$helper" || failed=1
done
compile wifi-helper/main.swift "$contents/MacOS/wifi-helper" "$bundle" || failed=1
rm -f build/part-*
exit $failed
