# Makes a project ready for the engine that is here.
#
# The add-on asks for a newer engine than one may have, and the editor rewrites a project's settings for its own version.
# So an older engine opens a folder of ours in place of the project. It has links to all that the project holds, but an
# add-on that asks for less, and settings of its own.

# open_project ENGINE PROJECT: sets `folder` to what the engine is to open, and `version` to the engine's.
open_project() {
	local engine=$1 project=$2 needed
	version=$(version_of "$engine")
	folder=$project
	needed=$(sed -n 's/^compatibility_minimum = "\(.*\)"/\1/p' "$project/addons/tallowmere/tallowmere.gdextension" 2>/dev/null || true)
	if [ -n "$needed" ] && is_older "$version" "$needed"; then
		folder=$PWD/build/projects/${project//\//_}
		lend "$project" "$folder" "$version"
	fi
	look_through "$engine" "$folder"
}

# lend PROJECT FOLDER VERSION: makes or renews that folder, for an engine of that version.
lend() {
	local project=$1 folder=$2 version=$3
	take_back "$project" "$folder"
	mkdir -p "$folder/addons/tallowmere" "$folder/.godot"
	find "$folder" -xtype l -delete
	sed "s/^compatibility_minimum.*/compatibility_minimum = \"$version\"/" \
		"$project/addons/tallowmere/tallowmere.gdextension" >"$folder/addons/tallowmere/tallowmere.gdextension"
	sed -E "/^config\/features/s/\"[0-9.]+\"/\"$(cut -d . -f 1,2 <<<"$version")\"/" "$project/project.godot" \
		>"$folder/project.godot"
	cp "$folder/project.godot" "$folder/.godot/lent_settings"
	# They are as old as what they were made from.
	touch -r "$project/addons/tallowmere/tallowmere.gdextension" "$folder/addons/tallowmere/tallowmere.gdextension"
	touch -r "$project/project.godot" "$folder/project.godot"
	link_all "$project" "$folder"
	link_all "$project/addons" "$folder/addons"
	link_all "$project/addons/tallowmere" "$folder/addons/tallowmere"
}

# link_all FROM TO: to everything in one folder that the other doesn't have itself.
link_all() {
	local file
	for file in "$1"/*; do
		[ -e "$2/${file##*/}" ] || ln -s "$file" "$2"
	done
}

# take_back PROJECT FOLDER: what was saved through the links is in the project already. This brings what was moved or
# renamed, what is new, and changed settings. What was deleted stays in the project.
take_back() {
	local project=$1 folder=$2 link file features
	[ -e "$folder/.godot/lent_settings" ] || return 0
	find "$project" "$folder" -name .godot -prune -o -type l -lname "$project/*" -print | while IFS= read -r link; do
		file=$(readlink "$link")
		[ "$link" = "$folder${file#"$project"}" ] || [ ! -e "$file" ] || mv -T "$file" "$link"
	done
	for file in "$folder"/* "$folder"/addons/*; do
		case ${file#"$folder/"} in project.godot | addons | addons/tallowmere) continue ;; esac
		[ -L "$file" ] || [ ! -e "$file" ] || {
			cp -r "$file" "$project$(dirname "${file#"$folder"}")" && rm -r "$file"
		}
	done
	if ! cmp -s "$folder/project.godot" "$folder/.godot/lent_settings"; then
		features=$(grep '^config/features' "$project/project.godot" || true)
		sed "s|^config/features.*|$features|" "$folder/project.godot" >"$folder/.godot/settings"
		cp "$folder/.godot/settings" "$project/project.godot"
		cp "$folder/project.godot" "$folder/.godot/lent_settings"
	fi
}

# look_through ENGINE FOLDER: before a game starts, the editor must have seen its files, or scripts don't know each
# other's classes and pictures aren't there. It is quiet unless it fails: about classes yet to come it has much to say.
look_through() {
	local engine=$1 folder=$2 seen=$2/.godot/seen
	mkdir -p "$folder/.godot"
	[ "$(what_matters "$folder")" != "$(cat "$seen" 2>/dev/null)" ] || return 0
	# An extension that it finds only now would end it before it is through.
	(cd "$folder" && find -L . -name .godot -prune -o -name '*.gdextension' -printf 'res://%P\n') >"$folder/.godot/extension_list.cfg"
	if ! "$engine" --headless --path "$folder" --import >"$folder/.godot/import.log" 2>&1 </dev/null; then
		cat "$folder/.godot/import.log" >&2
		fail "The engine could not look through the project. Above is what it said."
	fi
	what_matters "$folder" >"$seen"
}

# Which files there are, which classes, and when pictures, sounds and their like were changed.
what_matters() {
	find -L "$1" \( -name .godot -o -name bin \) -prune -o -type f \( -name '*.gd' -o -name '*.t???' \) -print \
		-o -type f -printf '%p %T@\n' | sort | cksum
	grep -RhsE --include='*.gd' '^class_name' "$1" | sort | cksum
}
