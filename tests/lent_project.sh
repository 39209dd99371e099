#!/usr/bin/env bash
# What somebody does to a project in the editor of an older engine arrives in the project, which stays what it was else.
set -eu
cd "$(dirname "$0")/.."
. tools/prepare.sh
. tools/project.sh
all=$(mktemp -d)
trap 'rm -rf "$all"' EXIT
project="$all/my game" folder=$all/lent

mkdir -p "$project/art" "$project/addons/other"
cp -r addons/tallowmere "$project/addons"
printf 'config/name="Game"\nconfig/features=PackedStringArray("4.7", "GL Compatibility")\n' >"$project/project.godot"
for file in saved renamed moved deleted art/saved; do echo old >"$project/$file.txt"; done
ln -s "$project/saved.txt" "$project/own link.txt"

lend "$project" "$folder" 4.6.3
lent=$(cat "$folder/project.godot" "$folder/addons/tallowmere/tallowmere.gdextension")

# The editor at work
echo new >"$folder/saved.txt"
echo new >"$folder/art/saved.txt"
mv "$folder/renamed.txt" "$folder/new name.txt"
mkdir "$folder/new folder" "$folder/addons/new"
mv "$folder/moved.txt" "$folder/art/moved.txt"
echo new >"$folder/new folder/new.txt"
echo new >"$folder/addons/new/new.txt"
rm "$folder/deleted.txt"
sed -i 's/"Game"/"Good Game"/' "$folder/project.godot"
take_back "$project" "$folder"
# Once more changes nothing, also after the next start.
lend "$project" "$folder" 4.6.3
take_back "$project" "$folder"

got=$(cd "$project" && echo "$lent" | grep -E 'features|minimum' && cat project.godot &&
	find . -path ./addons/tallowmere -prune -o -name '*.txt' -printf '%P %l: ' -exec cat {} \; | sed "s|$all/||" | sort)
expected='config/features=PackedStringArray("4.6", "GL Compatibility")
compatibility_minimum = "4.6.3"
config/name="Good Game"
config/features=PackedStringArray("4.7", "GL Compatibility")
addons/new/new.txt : new
art/moved.txt : old
art/saved.txt : new
deleted.txt : old
new folder/new.txt : new
new name.txt : old
own link.txt my game/saved.txt: new
saved.txt : new'
diff <(echo "$expected") <(echo "$got") && echo "Lent projects come back as they should."
