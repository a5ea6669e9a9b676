#!/bin/sh
# The front of a setup that comes as one file: unpacks what hangs behind it into a folder of its own, runs "setup"
# there with the same arguments, and tidies up.

# On the terminal, and for who has started this on the desktop there too.
fail() {
    echo "$1" >&2
    case " $* " in *" /s "* | *" -s "* | *" /qn "* | *" -qn "*) exit 1 ;; esac
    if [ ! -t 2 ] && [ -n "$DISPLAY$WAYLAND_DISPLAY" ]; then
        zenity --error --no-markup --text "$1" || kdialog --error "$1" || xmessage -center "$1" ||
            notify-send "$1"
    fi 2> /dev/null
    exit 1
}

folder= # whoever starts this may have a variable of that name
trap 'rm -rf "$folder"' EXIT
trap 'exit 1' HUP INT TERM

# Root starts only what nobody else can change: each folder on the way is root's, and others can't write to it or, as in
# /tmp, touch only what is theirs.
is_safe() {
    way=$1
    [ "$(id -u)" = 0 ] || return 0
    while [ -n "$(find "$way" -prune -user 0 \( ! -perm /022 -o -perm -1000 \))" ]; do
        [ "$way" = / ] && return 0
        way=$(dirname "$way")
    done
    return 1
}

# Some computers start no programs from their folder for temporary files. Folders whose setup was killed go, too: those of
# ours that nobody holds any more.
for place in "${TMPDIR:-/tmp}" "$HOME/.cache" "$HOME" /var/tmp; do
    place=$(readlink -e "$place") && is_safe "$place" || continue
    for left in "$place"/setup.*; do
        [ -n "$(find "$left" -prune -type d -user "$(id -u)" 2> /dev/null)" ] && [ -e "$left/held" ] &&
            flock -n "$left/held" rm -rf "$left"
    done
    folder=$(mktemp -d "$place/setup.XXXXXX" 2> /dev/null) || continue
    exec 9> "$folder/holds" && flock 9 && mv "$folder/holds" "$folder/held"
    { echo '#!/bin/sh' > "$folder/try" && chmod +x "$folder/try" && "$folder/try"; } 2> /dev/null && break
    rm -rf "$folder"
    folder=
done
[ -n "$folder" ] || fail "The setup needs a folder with room where programs can start. Please name one in TMPDIR." "$@"

first=$(awk '/^DATA$/ { print NR + 1; exit }' "$0")
tail -n "+$first" "$0" | tar -xzC "$folder" ||
    fail "The setup can't be unpacked. Please get it again, or make room in $place." "$@"

known=$(PATH=$PATH:/sbin:/usr/sbin ldconfig -p)
missing=$(while read -r library package; do
    case $known in *"$library ("*) ;; *) echo "$package" ;; esac
done < "$folder/libraries.txt" | sort -u)
[ -z "$missing" ] || fail "This computer lacks libraries that the programs need. Please install them first, on Debian with:
    sudo apt install $(echo $missing)" "$@"

# The setup is told of an early end, and undoes what it has begun.
"$folder/setup" "$@" "/m=$(readlink -f "$0")" &
trap 'kill $! 2> /dev/null' HUP INT TERM
wait $!
code=$?
while kill -0 $! 2> /dev/null; do
    wait $!
    code=$?
done
exit $code
DATA
