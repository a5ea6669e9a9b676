#!/bin/sh
# The front of a setup that comes as one file: unpacks what hangs behind it into a folder of its own, runs "setup"
# there with the same arguments, and tidies up.
folder=$(mktemp -d "${TMPDIR:-/tmp}/setup.XXXXXX") || exit 1
trap 'rm -rf "$folder"' EXIT
trap : HUP INT TERM  # the setup ends by itself, and then the folder has to go

first=$(awk '/^DATA$/ { print NR + 1; exit }' "$0")
if ! tail -n "+$first" "$0" | tar -xzC "$folder"; then
    echo "The setup can't be unpacked. Please get it again, or make room in ${TMPDIR:-/tmp}." >&2
    exit 1
fi

known=$(PATH=$PATH:/sbin:/usr/sbin ldconfig -p)
missing=$(while read -r library package; do
    case $known in *"$library ("*) ;; *) echo "$package" ;; esac
done < "$folder/libraries.txt" | sort -u)
if [ -n "$missing" ]; then
    echo "This computer lacks libraries that the programs need. Please install them first, on Debian with:" >&2
    echo "    sudo apt install" $missing >&2
    exit 1
fi

"$folder/setup" "$@" "/m=$(readlink -f "$0")"
exit $?
DATA
