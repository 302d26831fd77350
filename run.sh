#!/usr/bin/env bash
# Installs what is missing, builds, and shows the six jobs in turn: see the programs in examples.
# Each of them fails when its outcome is not the expected one.
set -euo pipefail
cd "$(dirname "$0")"

. tools/install.sh
install_missing $test_packages

echo "Building; the first time that takes some minutes."
cmake -S . -B build -G Ninja -DCMAKE_BUILD_TYPE=RelWithDebInfo $strict >/dev/null
build_quietly build --target examples

pictures=build/pictures
mkdir -p $pictures

show() { # title, command
    printf '\n== %s\n' "$1"
    "${@:2}"
}

in_java() { # class, arguments
    java -Djava.library.path=build/lib -Dquenta.build=build \
        -cp build/examples/examples.jar:build/lib/quentacore.jar "$@"
}

show "Live handwriting with an edit gesture (examples/LiveWriting.java)" in_java LiveWriting
show "A page is drawn, saved and opened again (examples/drawpage.cpp)" \
    build/examples/drawpage $pictures/page.svg
show "A handwritten calculation (examples/Calculation.java)" in_java Calculation
show "A rough sketch is made exact (examples/SketchPage.java)" in_java SketchPage $pictures
show "A word is found in ink (examples/FindWord.java)" in_java FindWord
show "A field is stored and restored (examples/StoreField.java)" in_java StoreField

printf '\nAll six went as expected. The pictures are in %s.\n' $pictures
