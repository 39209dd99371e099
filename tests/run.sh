#!/usr/bin/env bash
# Runs tests in the engine, says what fails, and ends with "N passed, N failed".
#   tests/run.sh BUILD_FOLDER [WORD]     all files, or those with the word in their name, or else tests with it in theirs
# Each file has engines of its own, which share nothing: one for its tests that need no screen, one for "Shown..." suites,
# one for "Editor..." ones. When one crashes, the test that it was at has failed, and another engine goes on behind it.
set -eu
cd "$(dirname "$0")/.."
build=$PWD/$1 word=${2:-}
engine=$(tools/engine.sh)
all=$(mktemp -d)
trap 'rm -rf "$all"' EXIT

# A project that has the add-on, with the tests in place of its library.
make_project() {
	local game=$1
	rm -rf "$game" && mkdir -p "$game/.godot" "$game/addons"
	cp -r addons/tallowmere "$game/addons" && rm -rf "$game/addons/tallowmere/bin"
	cp tests/project.godot tests/scripts/*.gd "$game"
	printf '[gd_scene format=3]\n\n[node name="Nothing" type="Node"]\n' >"$game/nothing.tscn"
	printf '[configuration]\nentry_symbol = "tallowmere_tests_init"\ncompatibility_minimum = "4.5"\n[libraries]\nlinux = "%s"\n' \
		"$build/libtests.so" >"$game/addons/tallowmere/tallowmere.gdextension"
	echo res://addons/tallowmere/tallowmere.gdextension >"$game/.godot/extension_list.cfg"
	HOME=$all XDG_DATA_HOME=$all with_library --headless --path "$game" --import >"$game.log" 2>&1 || {
		cat "$game.log" >&2
		exit 1
	}
	touch "$game/made"
}

# The engine with what the library needs before it.
with_library() {
	LD_PRELOAD=$preload timeout 300 "$engine" "$@" </dev/null
}
preload=$build/libclock.so
[ -e "$build/libtests.so" ] || { echo "$build has no tests; build them first." >&2 && exit 1; }

# One file's tests of one way: play FILE WAY
play() {
	local home how=--headless screen= status last
	home=$(mktemp -d "$all/XXXXXX")
	export TEST_FILE=$1 TEST_WAY=$2 TEST_NOTES=$home/notes TEST_FAULTS=$home/faults HOME=$home XDG_DATA_HOME=$home/data
	touch "$TEST_NOTES" "$TEST_FAULTS"
	if [ "$2" != headless ]; then
		Xvfb -displayfd 3 -screen 0 1280x800x24 3>"$home/screen" >/dev/null 2>&1 &
		screen=$!
		until [ -s "$home/screen" ]; do sleep 0.05; done
		export DISPLAY=:$(cat "$home/screen")
		how="--rendering-method gl_compatibility --rendering-driver opengl3 --audio-driver Dummy"
		[ "$2" != editor ] || how+=" --editor"
	fi
	until grep -q '^done' "$TEST_NOTES"; do
		before=$(wc -l <"$TEST_NOTES") status=0
		with_library $how --path "$build/game" >"$home/log" 2>&1 || status=$?
		last=$(tail -n 1 "$TEST_NOTES")
		if [[ $last == begins* ]]; then
			echo "failed ${last#begins }" >>"$TEST_NOTES"
			{ echo "${last#begins } ended the engine ($status):" && tail -n 40 "$home/log"; } >>"$TEST_FAULTS"
		elif [ "$before" = "$(wc -l <"$TEST_NOTES")" ]; then
			echo "failed $1" >>"$TEST_NOTES"
			{ echo "$1: the engine didn't get to the tests ($status):" && tail -n 40 "$home/log"; } >>"$TEST_FAULTS"
			break
		fi
	done
	[ -z "$screen" ] || kill "$screen"
	cat "$TEST_FAULTS"
}
export -f play with_library
export all build engine preload

[ "$build/game/made" -nt tests/project.godot ] && [ -z "$(find addons tests/scripts -newer "$build/game/made" -print -quit)" ] ||
	make_project "$build/game"

files=$(ls tests/*_test.cpp tests/kinds/*_test.cpp)
if [ -n "$word" ]; then
	named=$(grep -i -- "$word" <<<"$files") || { named=$(grep -lE "^TEST.*$word" $files) && export TEST_WORD=$word; } ||
		{ echo "No test is called $word." >&2 && exit 1; }
	files=$named
fi
for file in $files; do
	grep -oE '^TEST(_F)?\((Shown|Editor)?' "$file" | sort -u | sed -E 's/.*\(//; s/^$/headless/' | tr 'SE' 'se' | sed "s|^|$file |"
done | xargs -P "$(nproc)" -L 1 bash -c 'play "$@"' play
passed=$(cat "$all"/*/notes | grep -c ^passed) || true
failed=$(cat "$all"/*/notes | grep -c ^failed) || true
echo "$passed passed, $failed failed"
[ "$failed" = 0 ]
