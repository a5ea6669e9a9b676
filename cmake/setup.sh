# Sourced by ./test and ./run: packages, then a configured build folder in $build.
# $1: a sanitizer (address, thread) or nothing.
packages=(g++ cmake ninja-build pkg-config ccache mold libgtest-dev libgmock-dev libbenchmark-dev
          libcairo2-dev libpango1.0-dev libgdk-pixbuf-2.0-dev libsdl2-dev libx11-dev libtiff-dev libjpeg-dev
          libpng-dev libarchive-dev libcurl4-openssl-dev libxml2-dev libzbar-dev libleptonica-dev libtesseract-dev tesseract-ocr-eng
          libusb-1.0-0-dev libumockdev-dev umockdev zlib1g-dev 7zip fonts-dejavu-core fonts-droid-fallback)
installed=" $(dpkg-query -W -f='${Package}:${db:Status-Status} ' "${packages[@]}" 2>/dev/null || true)"
missing=()
for package in "${packages[@]}"; do
    [[ $installed == *" $package:installed "* ]] || missing+=("$package")
done
if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing ${missing[*]}"
    sudo=$([ "$(id -u)" = 0 ] || echo sudo)
    $sudo apt-get update -qq
    DEBIAN_FRONTEND=noninteractive $sudo apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
fi

case "$1" in
    "") build=build ;;
    address | thread) build=build-$1 ;;
    *) echo "Unknown sanitizer: $1 (address or thread)" >&2; exit 2 ;;
esac
# Later on, each build looks for new files first.
[ -f "$build/build.ninja" ] || cmake -S . -B "$build" -G Ninja -DSANITIZE="$1" >/dev/null
