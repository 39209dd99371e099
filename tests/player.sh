#!/usr/bin/env bash
# What the player does with right and wrong words, files and scripts: the messages and the exit status.
# player.sh PLAYER
set -u
player=$(readlink -f "$1")
examples=$(readlink -f "$(dirname "$0")/../examples")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
# Games that save do so here.
export XDG_DATA_HOME="$folder/data"
failed=0

# expect STATUS 'a part of the output' WORDS...
expect() {
	local status=$1 text=$2 output got
	shift 2
	output=$(timeout 20 "$player" "$@" 2>&1)
	got=$?
	if [ $got != "$status" ] || [[ $output != *"$text"* ]]; then
		printf 'player %s\n	ended with %s, not %s, or lacks "%s":\n%s\n' "$*" "$got" "$status" "$text" "$output"
		failed=1
	fi
}

cat >project.godot <<'END'
[application]
run/main_scene="res://main.tscn"
END
cat >main.tscn <<'END'
[gd_scene load_steps=2 format=3]

[ext_resource type="Script" path="res://main.gd" id="1"]

[node name="Main" type="Node2D"]
script = ExtResource("1")
steps = 3

[node name="Clock" type="Timer" parent="."]
wait_time = 0.5
autostart = true

[connection signal="timeout" from="Clock" to="." method="_on_clock_timeout"]
END
cat >main.gd <<'END'
extends Node2D
@export var steps := 1
func _on_clock_timeout() -> void:
	steps -= 1
	if steps == 0:
		print("three ticks in ", Time.get_ticks_msec(), " ms")
		get_tree().quit(4)
END
script() {
	printf 'extends SceneTree\nfunc _init():\n' >"$1.gd"
	printf '\t%s\n' "${@:2}" >>"$1.gd"
}
script right 'print("seven: ", 3 + 4)' 'quit(7)'
script unknown_word 'print(1)' 'missing()'
script wrong_type 'var number: int = "text"' 'quit()'
script null_call 'var thing = null' 'thing.shout()' 'quit()'
script endless 'endless()' 'func endless(): endless()'
sed -i 's/^\tfunc/func/' endless.gd
printf '[gd_resource type="Resource" format=3]\n\n[resource]\nresource_name = "open\n' >broken.tres
script broken 'quit(0 if load("res://broken.tres") else 5)'
printf '[gd_scene format=3]\n\n[node name="A" type="Nod\n' >broken.tscn
printf 'extends Node\n' >no_loop.gd

expect 4 "three ticks in 15" --path .
expect 0 "" --path . --quit-after 5
expect 7 "seven: 7" --path . --script res://right.gd
expect 1 'unknown_word.gd:4' --path . --script res://unknown_word.gd
expect 1 'wrong_type.gd:3' --path . --script res://wrong_type.gd
expect 1 'null_call.gd:4' --path . --script res://null_call.gd
expect 1 'endless.gd' --path . --script res://endless.gd
expect 1 'extends SceneTree or MainLoop' --path . --script res://no_loop.gd
expect 1 'res://nothing.gd' --path . --script res://nothing.gd
expect 5 'broken.tres:4' --path . --script res://broken.gd
expect 1 'broken.tscn:3' --path . broken.tscn
expect 1 'nothing.tscn' --path . nothing.tscn
expect 2 'no project.godot' --path "$folder/elsewhere"
expect 2 "--quit-after" --path . --quit-after soon
expect 2 "--wobble" --path . --wobble

expect 0 "The door was opened 2 times." --path "$examples/door"
expect 0 "4 people walked across." --path "$examples/crossing"
expect 0 "the hero is there" --path "$examples/hero"
expect 0 "finds nobody and goes back to his round" --path "$examples/guard"
expect 0 "He drinks the potion. Health: 120, left: []" --path "$examples/quest"
script machine 'print(SCMachine.new())' 'quit()'
expect 0 "<SCMachine#" --path "$examples/door" --script "$PWD/machine.gd"

[ $failed = 0 ] && echo "The player does as it should."
exit $failed
