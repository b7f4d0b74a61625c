# What run, test and CI share: the packages, the build, a virtual display. Sourced with $root set to the repository.

build="$root/build/release"

# Installs what packages.txt lists, once; later calls only compare the list.
install_packages() {
    mkdir -p "$root/build"
    cmp -s "$root/packages.txt" "$root/build/packages.installed" && return
    local packages missing
    packages=$(sed 's/#.*//' "$root/packages.txt")
    if ! command -v dpkg-query >/dev/null; then
        echo "This is no Debian system. Install what packages.txt lists by its names here, then call again with:" >&2
        echo "  cp '$root/packages.txt' '$root/build/packages.installed'" >&2
        exit 1
    fi
    missing=$(for package in $packages; do
        dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q ' installed$' || echo "$package"
    done)
    if [ -n "$missing" ]; then
        local sudo=""
        [ "$(id -u)" = 0 ] || sudo=sudo
        echo "Installing:" $missing
        $sudo apt-get update -q >/dev/null || true
        $sudo env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends $missing >"$root/build/packages.log" 2>&1 ||
            { tail "$root/build/packages.log" >&2; echo "Packages could not be installed; the whole story is in build/packages.log" >&2; exit 1; }
    fi
    cp "$root/packages.txt" "$root/build/packages.installed"
}

# The Greek New Testament and its lexicon are plain files of a package that is too large to be installed for them. False
# when they can't be had now.
fetch_greek_texts() {
    local texts="$root/build/texts" package=bibledit-cloud-data
    [ -d "$texts" ] && return
    local new="$texts.new"
    rm -rf "$new"
    mkdir -p "$new"
    (cd "$new" &&
        timeout 120 apt-get -q -o Acquire::Retries=0 -o Acquire::http::Timeout=10 download $package &&
        dpkg-deb --fsys-tarfile $package*.deb |
            tar -x --strip-components=5 --wildcards '*/sources/morphgnt' '*/sources/abbott-smith' &&
        rm $package*.deb) >"$root/build/texts.log" 2>&1 && mv "$new" "$texts" || { rm -rf "$new"; return 1; }
}

# build_program [target ...]
build_program() {
    local log="$root/build/build.log"
    [ -f "$build/build.ninja" ] || echo "Building; the first time this takes some minutes."
    { [ -f "$build/build.ninja" ] || (cd "$root" && cmake --preset release); } >"$log" 2>&1 &&
        cmake --build "$build" ${1:+--target "$@"} >>"$log" 2>&1 ||
        { grep -m 20 -E 'error|Error|FAILED' "$log" >&2; echo "The build failed; the whole story is in build/build.log" >&2; exit 1; }
}

# Starts a display that nobody sees, for programs started later in this shell.
start_virtual_display() {
    local number
    exec {number}< <(exec Xvfb -displayfd 1 -screen 0 1440x900x24 -nolisten tcp 2>/dev/null)
    virtual_display=$!
    read -r -t 20 DISPLAY <&"$number" || { echo "No virtual display could be started" >&2; exit 1; }
    export DISPLAY=":$DISPLAY" QT_QPA_PLATFORM=xcb
    trap 'kill $virtual_display 2>/dev/null' EXIT
}
