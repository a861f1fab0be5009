#!/bin/sh
# Builds the helpers for macOS into the resources folder. Needs the command line tools of Xcode. The signature is only
# good for this machine; an installed build signs the helpers with the application.
set -eu
cd "$(dirname "$0")"
resources=../../resources
bundle="$resources/Orvane Novlet Wi-Fi.app"
contents="$bundle/Contents"

rm -rf "$bundle"
mkdir -p build "$contents/MacOS" "$contents/Resources"
cp wifi-helper/Info.plist "$contents/"
cp -R wifi-helper/de.lproj "$contents/Resources/"

# compile <output> <source>: one binary for both kinds of processors.
compile() {
  for arch in arm64 x86_64; do
    swiftc -O -target "$arch-apple-macos11" -o "build/part-$arch" "$2"
  done
  lipo -create -output "$1" build/part-arm64 build/part-x86_64
  rm build/part-arm64 build/part-x86_64
}

compile "$resources/window-helper" window-helper.swift
compile "$resources/mic-helper" mic-helper.swift
compile "$contents/MacOS/wifi-helper" wifi-helper/main.swift
codesign --force --sign - "$resources/window-helper" "$resources/mic-helper" "$bundle"
