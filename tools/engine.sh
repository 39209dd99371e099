#!/usr/bin/env bash
# Tells where the engine is that the module is built for and played in: $GODOT, else `godot` on the path, else Debian's
# package, which it fetches into the user's cache. All clones share that one, and nothing on the system is changed.
#   engine=$(tools/engine.sh)
set -eu
. "$(dirname "$(readlink -f "$0")")/prepare.sh"
OLDEST=4.6

is_new_enough() {
	local version
	version=$(version_of "$1") && ! is_older "$version" "$OLDEST"
}

if [ -n "${GODOT:-}" ]; then
	found=$(command -v -- "$GODOT") && is_new_enough "$found" ||
		fail "GODOT is \"$GODOT\", which starts no engine of version $OLDEST or newer. Set it to one that does, or unset it."
	realpath -s -- "$found"
	exit
fi
if found=$(command -v godot) && is_new_enough "$found"; then
	realpath -s -- "$found"
	exit
fi

cache=${XDG_CACHE_HOME:-~/.cache}/tallowmere
home=$cache/engine
if [ -x "$home/godot" ]; then
	echo "$home/godot"
	exit
fi

# Debian's unstable suite has the engine. An apt of its own takes it from there with all that it needs, from the mirror
# that this machine uses anyway, and believes only what Debian has signed.
fetch() {
	local mirror
	mirror=$(. /etc/os-release && apt-get indextargets --no-release-info --format '$(SITE)' 'Component: main' \
		"Release: $VERSION_CODENAME" | sed -n 1p)
	mkdir -p apt/lists/partial apt/archives/partial
	: >apt/status
	echo "deb [signed-by=/usr/share/keyrings/debian-archive-keyring.gpg] $mirror sid main" >apt/sources
	cat >apt/conf <<-END
		Dir::Etc::sourcelist "$PWD/apt/sources";
		Dir::Etc::sourceparts "/dev/null";
		Dir::State::lists "$PWD/apt/lists";
		Dir::State::status "$PWD/apt/status";
		Dir::Cache "$PWD/apt";
	END
	export APT_CONFIG=$PWD/apt/conf
	apt-get update
	apt-get install -y --download-only --no-install-recommends \
		godot libgl1 libglx-mesa0 libegl1 libgl1-mesa-dri patchelf
}

unpack() {
	printf '%s\0' apt/archives/*.deb | xargs -0 -n 1 -P "$(nproc)" bash -o pipefail -c 'dpkg-deb --fsys-tarfile "$0" |
		tar x --exclude="./usr/share/doc*" --exclude="./usr/share/man*" --exclude="./usr/share/locale*"'
	rm -r apt
}

# The engine needs newer libraries than this machine may have, so its program is told to take those beside it. Their
# loader could start it as well, but then the engine would take that for itself, and play no scene from its editor.
settle() {
	local libraries=usr/lib/x86_64-linux-gnu
	patch() { "$libraries/ld-linux-x86-64.so.2" --library-path "$libraries" usr/bin/patchelf "$@"; }
	patch --remove-rpath "$libraries"/*.so.*
	patch --set-interpreter "$home/$libraries/ld-linux-x86-64.so.2" \
		--force-rpath --set-rpath "\$ORIGIN/../../$libraries:\$ORIGIN/../../$libraries/pulseaudio" usr/bin/godot
	# A bare machine has nothing that draws, nothing that plays sounds, no fonts and no keyboards.
	cat >godot <<-END
		#!/bin/sh
		export LIBGL_DRIVERS_PATH="$home/$libraries/dri" __EGL_VENDOR_LIBRARY_DIRS="$home/usr/share/glvnd/egl_vendor.d"
		export ALSA_CONFIG_DIR="$home/usr/share/alsa"
		export FONTCONFIG_PATH="$home/etc/fonts" XLOCALEDIR="$home/usr/share/X11/locale"
		exec "$home/usr/bin/godot" "\$@"
	END
	chmod +x godot
}

echo "Fetching the engine: 160 MB, once for all clones." >&2
mkdir -p "$cache"
new=$(mktemp -d "$cache/fetching.XXXXXX")
trap 'rm -rf "$new"' EXIT
set +e
(set -e -o pipefail; cd "$new"; fetch; unpack; settle) >"$cache/engine.log" 2>&1
failed=$?
set -e
[ $failed = 0 ] || fail "There is no engine here, and Debian's could not be fetched ($cache/engine.log says why)." \
	"Install Godot $OLDEST or newer as \"godot\", or set GODOT to its program."
# Another clone may have been faster.
mv -T "$new" "$home" 2>/dev/null || [ -x "$home/godot" ]
echo "$home/godot"
