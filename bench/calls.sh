#!/usr/bin/env bash
# Counts how often the module calls the engine in one tick of an action: in a game, each call costs 10 to 50 ns, which the
# headless engine hides. Needs valgrind.
#   bench/calls.sh [NAME...]      BUILD=folder takes another build than one made for this with -O1 -fno-inline
set -eu
cd "$(dirname "$0")/.."
root=$PWD build=${BUILD:-build/calls}
if [ -z "${BUILD:-}" ]; then
	cmake -S . -B "$build" -G Ninja -DCMAKE_BUILD_TYPE=None -DCMAKE_CXX_FLAGS="-O1 -fno-inline" >/dev/null
	ninja -C "$build" player tallowmere >/dev/null
fi
game=$(mktemp -d)
trap 'rm -rf "$game"' EXIT
cp bench/calls.gd "$game" && cp -rL addons "$game/addons" && echo '[application]' >"$game/project.godot"
export HOME=$game

play() { "$@" "$root/$build/player" --path "$game" --script res://calls.gd --fixed-fps 60 -- "${words[@]}"; }
# All calls from the module into the engine's library, but for casts and vector mathematics, which cost next to nothing.
count() {
	words=("$1" "$2")
	play valgrind --tool=callgrind --callgrind-out-file="$game/out" >"$game/said" 2>&1 || cat "$game/said" >&2
	callgrind_annotate --version >/dev/null
	awk -f bench/calls.awk "$game/out"
}

words=()
[ $# -gt 0 ] || mapfile -t names < <(play env)
for name in "${names[@]-$@}"; do
	few=$(count "$name" 20) many=$(count "$name" 40)
	printf '%-28s %s\n' "$name" $(((many - few + 100) / 200))
done
