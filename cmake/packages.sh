# Installs missing Debian packages. `check` and `play` source this file.

install_packages() {
    if ! command -v dpkg-query >/dev/null; then
        echo "This isn't a Debian system. The build needs the equivalents of these packages: $*"
        return
    fi
    local missing=()
    for package in "$@"; do
        dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    echo "Installing ${missing[*]}"
    local sudo=
    [ "$(id -u)" -eq 0 ] || sudo=sudo
    $sudo apt-get update -qq
    $sudo env DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends "${missing[@]}" >/dev/null
}

build_packages=(g++ lld cmake ninja-build ccache libgtest-dev libbenchmark-dev libsdl2-dev libwayland-dev libx11-dev
    libxrandr-dev libxkbcommon-dev libdbus-1-dev libepoxy-dev libfreetype-dev libturbojpeg0-dev libsodium-dev
    libmp3lame-dev libgl1-mesa-dri libegl1 libdecor-0-plugin-1-cairo fonts-inter fonts-dejavu-core fonts-droid-fallback
    fonts-nanum)
play_packages=(xdg-utils iproute2 iputils-tracepath mesa-utils)  # for links, and for "Test connection"
test_packages=(git libgmock-dev libmpg123-dev gdb xvfb xdotool x11-utils x11-xserver-utils xauth)
# The format, the fuzzers, and the libraries with which the benchmarks compare ours.
extra_packages=(clang-format clang libclang-rt-dev libssl-dev zlib1g-dev libsquish-dev libyuv-dev libstb-dev
    librecast-dev)
