#!/usr/bin/env bash
# Runs tests in the engine, says what fails, and ends with "N passed, N failed".
#   tests/run.sh BUILD_FOLDER [WORD]     all files, or those with the word in their name, or else tests with it in theirs
# Engines share nothing, and each plays some files: their tests that need no screen, or their "Shown..." suites, or in the
# editor the "Editor..." ones. "Fresh..." suites have an engine for each file. When one crashes, the test that it was at has
# failed, and another engine goes on behind it.
set -eu
cd "$(dirname "$0")/.."
. tools/prepare.sh
. tools/project.sh
build=$PWD/$1 word=${2:-}
[ -e "$build/libtests.so" ] || fail "$build has no tests. Build them first."
program=$(tools/engine.sh)
# What the engine must load before the tests' library: the clock, and the sanitizers when that was built with them.
preload=$(cat "$build/preload")
export ASAN_OPTIONS=verify_asan_link_order=0:detect_leaks=0:detect_stack_use_after_return=0:quarantine_size_mb=32
export UBSAN_OPTIONS=print_stacktrace=1
# All that the engines write is here, but for the logs of those that failed.
all=$(mktemp -d) logs=$build/logs
trap 'rm -rf "$all"' EXIT
mkdir -p "$logs" && rm -f "$logs"/*

# An engine that hangs is ended. Those that play take a few minutes at most, also where others need the processor.
start_engine() { LD_PRELOAD=$preload timeout -k 5 1800 "$program" "$@" </dev/null; }

# The project that the tests are played in. It has the add-on, with the tests' library in place of its own. Another run may be
# playing in it, so nothing is ever missing there.
make_project() {
	local game=$1 addon=$1/addons/tallowmere new=$1/.godot/new
	mkdir -p "$addon" "$new"
	find "$game" -xtype l -delete
	find "$PWD/addons/tallowmere" -mindepth 1 -maxdepth 1 ! -name bin ! -name tallowmere.gdextension \
		-exec ln -sfnt "$addon" {} +
	ln -sfnt "$game" "$PWD"/tests/scripts/*
	echo '[gd_scene format=3]

[node name="Nothing" type="Node"]' >"$new/nothing.tscn"
	sed "s/core_init/tests_init/; s/^compatibility_minimum.*/compatibility_minimum = \"4.5\"/
		s|\"bin/.*|\"$build/libtests.so\"|" addons/tallowmere/tallowmere.gdextension >"$new/tallowmere.gdextension"
	# It is as old as what it says, so that the engine doesn't look through the project each time.
	touch -r "$build/preload" "$new/tallowmere.gdextension"
	# The editor writes into its settings.
	cp -p tests/project.godot "$new"
	mv "$new/nothing.tscn" "$new/project.godot" "$game"
	mv "$new/tallowmere.gdextension" "$addon"
	HOME=$all XDG_DATA_HOME=$all look_through start_engine "$game"
}

# Seconds may pass until it listens. Pictures don't go to it through shared memory: where that is short, as in a container,
# the engine would end.
start_screen() {
	Xvfb -displayfd 3 -screen 0 1280x800x24 -extension MIT-SHM 3>"$HOME/screen" >"$HOME/log" 2>&1 &
	trap "kill $! 2>/dev/null" EXIT
	until [ -s "$HOME/screen" ]; do
		kill -0 $! 2>/dev/null || return
		sleep 0.05
	done
	DISPLAY=:$(cat "$HOME/screen")
	export DISPLAY
}

# play WAY FILE...: the files' tests of one way.
play() {
	local way=$1 log=$logs/$1.${2##*/} how=--headless before status last leaks
	shift
	HOME=$(mktemp -d "$all/XXXXXX")
	export HOME XDG_DATA_HOME=$HOME/data TEST_FILES=$* TEST_WAY=$way TEST_NOTES=$HOME/notes TEST_FAULTS=$HOME/faults
	touch "$TEST_NOTES" "$TEST_FAULTS"
	if [ "$way" = shown ] || [ "$way" = editor ]; then
		start_screen || { failed "$*" "there is no screen: $(cat "$HOME/log")"; cat "$TEST_FAULTS"; return; }
		how="--rendering-method gl_compatibility --rendering-driver opengl3 --audio-driver Dummy"
		[ "$way" != editor ] || how+=" --editor"
	fi
	until grep -q '^done' "$TEST_NOTES"; do
		before=$(wc -l <"$TEST_NOTES") status=0
		start_engine $how --path "$build/game" >"$HOME/log" 2>&1 || status=$?
		cat "$HOME/log" >>"$log"
		last=$(tail -n 1 "$TEST_NOTES")
		if [[ $last == begins* ]]; then
			failed "${last#begins }" "the engine ended with $status"
		elif [ "$before" = "$(wc -l <"$TEST_NOTES")" ]; then
			failed "$*" "the engine ended with $status before the tests began"
			break
		# A test may end its engine with any other.
		elif [ "$status" -gt 128 ]; then
			failed "$*" "the engine ended with $status after its last test"
		# The editor leaves something behind by itself, and a game that loads on threads now and then an object.
		elif [ "$way" != editor ] && leaks=$(grep -aE 'leaked|still in use' "$HOME/log" | grep -v ObjectDB); then
			failed "$*" "$leaks"
		fi
	done
	if [ -s "$TEST_FAULTS" ]; then cat "$TEST_FAULTS"; else rm -f "$log"; fi
}

# failed WHAT WHY: with what a sanitizer said, or else where the tests were.
failed() {
	echo "failed $1" >>"$TEST_NOTES"
	{
		printf '%s\n%s\n' "$1" "$2"
		grep -aE -m 1 -A 40 'ERROR: AddressSanitizer|runtime error:' "$HOME/log" ||
			grep -aoE 'libtests\.so\(\+0x[0-9a-f]+' "$HOME/log" | sed 's/.*+//' | addr2line -Cfspe "$build/libtests.so" |
			grep -vE '^\?\?|(^| )(std|testing|godot::internal)::|std::(__invoke|function)| at gtest' | head -n 12 |
				sed -E 's/\(anonymous namespace\):://; s/ at [^ ]*:\?.*//; s/^/	in /' | cut -c 1-160
	} >>"$TEST_FAULTS"
}
export -f start_engine start_screen play failed
export all build program preload logs

# Another run may be making it just now.
exec 9>"$build/game.lock"
flock 9
make_project "$build/game"
exec 9>&-

# Random stories take longest, and then the largest files.
files=$(ls -S tests/*_test.cpp tests/kinds/*_test.cpp)
files=$(grep -l 'stories(' $files; grep -L 'stories(' $files)
if [ -n "$word" ]; then
	if named=$(grep -i -- "$word" <<<"$files"); then
		files=$named
	else
		files=$(grep -lE "^TEST.*$word" $files) || fail "No test is called $word."
		export TEST_WORD=$word
	fi
fi

# engines WAY SUITES MANY: a line with the way and some files for each of so many engines at most. A start takes as long as
# the tests of a file, so there are fewer engines than files.
engines() {
	grep -lP "^TEST(_F)?\($2" $files | awk -v way="$1" -v many="$3" '
		{ played[NR % many] = played[NR % many] " " $0 }
		END { for (i = 1; i <= many && i <= NR; i++) print way played[i % many] }'
}
{
	engines editor Editor 1
	engines headless '(?!Editor|Shown|Fresh)' 24
	engines fresh Fresh 100
	engines shown Shown 8
} | xargs -P "$(nproc)" -L 1 bash -c 'play "$@"' play
notes=$(cat "$all"/*/notes)
failed=$(sed -n 's/^failed //p' <<<"$notes" | sort -u)
[ -z "$failed" ] || printf 'Failed:\n%s\n' "$failed"
passed=$(grep -c ^passed <<<"$notes" || true)
echo "$passed passed, $(grep -c . <<<"$failed") failed"
[ -z "$failed" ] && [ "$passed" != 0 ]
