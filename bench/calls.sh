#!/usr/bin/env bash
# Counts how often the module calls the engine in one tick of an action. In a game each call costs 10 to 50 ns, which the
# headless engine hides. Casts and vector mathematics don't count. Needs valgrind, and what ./play has built.
#   bench/calls.sh [NAME...]      LIST=1 also tells which functions are called
set -eu
cd "$(dirname "$0")/.."
player=$PWD/build/release/player game=$(mktemp -d)
trap 'rm -rf "$game"' EXIT
cp -rL addons bench/calls.gd "$game" && echo '[application]' >"$game/project.godot"
play() { HOME=$game "${@:3}" "$player" --path "$game" --script res://calls.gd --fixed-fps 60 -- ${1:+"$1" "$2"}; }

# Callgrind writes each name once, behind a number, and then the number alone.
count='
function named(kind, text,   id) {
	id = substr(text, 1, index(text, ")"))
	if (length(text) > length(id)) names[kind, id] = substr(text, length(id) + 2)
	return names[kind, id]
}
/^ob=/ { from = to = named("ob", substr($0, 4)) }
/^cob=/ { to = named("ob", substr($0, 5)) }
/^fn=/ { named("fn", substr($0, 4)) }
/^cfn=/ { called = named("fn", substr($0, 5)) }
/^calls=/ {
	split(substr($0, 7), count, " ")
	if (from ~ /tallowmere/ && to ~ /headless_engine/ && called !~ /derives_from|Vector[234]|Transform|Basis|Quaternion|Math::/)
		sum[called] += sign * count[1]
	to = from
}
END {
	for (called in sum) all += sum[called]
	printf "%-28s %d\n", name, all / ticks + 0.5
	for (called in sum) if (list && sum[called] > ticks / 2) printf "%8.1f %s\n", sum[called] / ticks, called | "sort -rn"
}'

[ $# -gt 0 ] || mapfile -t names < <(play '' '' env)
for name in "${@:-${names[@]}}"; do
	for frames in 20 40; do
		play "$name" $frames valgrind --tool=callgrind --callgrind-out-file="$game/$frames" >"$game/said" 2>&1 || cat "$game/said" >&2
	done
	# What comes before the first tick is in both. There are ten machines.
	awk -v name="$name" -v ticks=200 -v list="${LIST:-}" "$count" sign=-1 "$game/20" sign=1 "$game/40"
done
