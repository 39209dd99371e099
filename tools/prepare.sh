# What ./play and ./test share: the tools they need, and building.

fail() {
	printf '%s\n' "$*" >&2
	exit 1
}

# version_of PROGRAM: an engine's version, such as 4.6.3; fails when it is no engine.
version_of() { timeout 20 "$1" --version 2>/dev/null | grep -oE '^[0-9]+(\.[0-9]+)+'; }

# is_older VERSION THAN
is_older() { [ "$1" != "$2" ] && [ "$(printf '%s\n' "$1" "$2" | sort -V | head -n 1)" = "$1" ]; }

# Installs Debian's packages for the commands and headers that are missing, where that is allowed, else names them.
need() {
	local missing=() tool package
	for pair in "$@"; do
		tool=${pair%%=*} package=${pair#*=}
		command -v "$tool" >/dev/null || [ -e "$tool" ] || missing+=("$package")
	done
	[ ${#missing[@]} -eq 0 ] && return
	local sudo=
	[ "$(id -u)" = 0 ] || sudo=sudo
	local install="apt-get install -y ${missing[*]}"
	if command -v apt-get >/dev/null && { [ -z "$sudo" ] || sudo -n true 2>/dev/null; }; then
		echo "Installing ${missing[*]}"
		{ $sudo apt-get update && $sudo env DEBIAN_FRONTEND=noninteractive $install; } >/dev/null 2>&1 </dev/null && return
	fi
	fail "These are missing: ${missing[*]}. On Debian and Ubuntu this installs them:
	sudo $install"
}

# build FOLDER 'cmake options' TARGET... : for the engine that $engine names; quiet unless it takes long or fails. Somebody
# else may be building there just now.
build() {
	mkdir -p build
	(flock 9 && build_alone "$@") 9>"build/$1.lock"
}
build_alone() {
	local folder=build/$1 options=$2 with="$2 ${engine:-} $PWD"
	shift 2
	if [ "$with" != "$(cat "$folder/built_with" 2>/dev/null)" ]; then
		# It holds the folder's old path when that was moved.
		rm -f "$folder/CMakeCache.txt"
		cmake -S . -B "$folder" -G Ninja $options ${engine:+-DGODOT="$engine"} >"$folder.log" 2>&1 ||
			fail "$(cat "$folder.log")"
		echo "$with" >"$folder/built_with"
	fi
	ninja -C "$folder" "$@" >"$folder.log" 2>&1 || fail "$(grep -vE '^\[[0-9]+/' "$folder.log" | tail -n 60)"
}

TOOLS="cmake=cmake ninja=ninja-build g++=g++ python3=python3"
