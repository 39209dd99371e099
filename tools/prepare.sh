# What ./play and ./test share: the tools they need, and building.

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
		{ $sudo apt-get update && $sudo $install; } >/dev/null 2>&1 && return
	fi
	echo "These are missing: ${missing[*]}. On Debian and Ubuntu this installs them:" >&2
	echo "	sudo $install" >&2
	exit 1
}

# build FOLDER 'cmake options' TARGET... : quiet unless it takes long or fails.
build() {
	local folder=build/$1 options=$2
	shift 2
	if [ ! -e "$folder/build.ninja" ]; then
		cmake -S . -B "$folder" -G Ninja $options >"$folder.log" 2>&1 || { cat "$folder.log" >&2; exit 1; }
	fi
	ninja -C "$folder" "$@" >"$folder.log" 2>&1 || { grep -vE '^\[[0-9]+/' "$folder.log" | tail -n 60 >&2; exit 1; }
}

TOOLS="cmake=cmake ninja=ninja-build g++=g++"
