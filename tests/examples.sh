#!/usr/bin/env bash
# Plays the examples to their end in the engine: each tells how it went, and nothing of errors or leaks.
set -u
cd "$(dirname "$0")/.."
# Games that save do so here.
XDG_DATA_HOME=$(mktemp -d)
export XDG_DATA_HOME
trap 'rm -rf "$XDG_DATA_HOME"' EXIT

play_to_end() {
	local example=$1 words=$2 output status=0
	output=$(timeout 300 ./play --headless "examples/$example" 2>&1 </dev/null) || status=$?
	if [ $status != 0 ] || [[ $output != *"$words"* ]] || grep -qE 'ERROR|WARNING|leaked|still in use' <<<"$output"; then
		printf 'examples/%s ended with %s, lacks "%s" or tells of a fault:\n%s\n' "$example" "$status" "$words" "$output"
		return 1
	fi
}

while IFS='|' read -r example words; do
	play_to_end "$example" "$words" &
done <<'END'
door|The door was opened 2 times.
crossing|4 people walked across.
hero|the hero is there
lighthouse|the ship is home
guard|the friend finds nobody and goes back to his round
quest|Village. Health: 120, in the pack: []
END
failed=0
for each in $(jobs -p); do
	wait "$each" || failed=1
done
[ $failed = 0 ] && echo "The examples play to their end."
exit $failed
