# Makes a project ready for the engine that is here.
#
# The add-on asks for a newer engine than one may have, and the editor rewrites a project's settings for its own version.
# So an older engine opens a folder of ours in place of the project. It has links to all that the project holds, but an
# add-on that asks for less, and settings of its own.

# open_project ENGINE PROJECT: sets `folder` to what the engine is to open, and `version` to the engine's.
open_project() {
	local engine=$1 project=$2 extension=$2/addons/tallowmere/tallowmere.gdextension
	version=$(version_of "$engine")
	folder=$project
	if [ -e "$extension" ] && is_older "$version" "$(sed -n 's/^compatibility_minimum = "\(.*\)"/\1/p' "$extension")"; then
		folder=$PWD/build/projects/${project//\//_}
		lend "$project" "$folder" "$version"
	fi
	look_through "$engine" "$folder"
}

# lend PROJECT FOLDER VERSION: makes or renews that folder, for an engine of that version.
lend() {
	local project=$1 folder=$2 version=$3 own=addons/tallowmere/tallowmere.gdextension
	take_back "$project" "$folder"
	mkdir -p "$folder/addons/tallowmere" "$folder/.godot"
	find "$folder" -xtype l -delete
	sed "s/^compatibility_minimum.*/compatibility_minimum = \"$version\"/" "$project/$own" >"$folder/$own"
	sed -E "/^config\/features/s/\"[0-9.]+\"/\"$(cut -d . -f 1,2 <<<"$version")\"/" "$project/project.godot" \
		>"$folder/project.godot"
	cp "$folder/project.godot" "$folder/.godot/lent_settings"
	# They are as old as what they were made from.
	touch -r "$project/$own" "$folder/$own"
	touch -r "$project/project.godot" "$folder/project.godot"

	# All links go through this one, which tells them from the project's own.
	ln -sfn "$project" "$folder/.godot/project"
	local inside file
	for inside in . addons addons/tallowmere; do
		for file in "$project/$inside"/*; do
			file=$inside/${file##*/}
			[ -e "$folder/$file" ] || ln -s "$folder/.godot/project/${file#./}" "$folder/$file"
		done
	done
}

# take_back PROJECT FOLDER: what was saved through the links is in the project already. This brings what was moved or
# renamed, what is new, and changed settings. What was deleted stays in the project.
take_back() {
	local project=$1 folder=$2 links=$2/.godot/project link file features
	[ -e "$links" ] || return 0
	find "$project" "$folder" -name .godot -prune -o -type l -lname "$links/*" -printf '%l\t%p\n' |
		while IFS=$'\t' read -r file link; do
			if [ "$link" != "$folder${file#"$links"}" ] && [ -e "$file" ]; then
				mv -T "$file" "$link"
			fi
		done
	for file in "$folder"/* "$folder"/addons/*; do
		file=${file#"$folder/"}
		case $file in project.godot | addons | addons/tallowmere) continue ;; esac
		if [ -e "$folder/$file" ] && [ ! -L "$folder/$file" ]; then
			cp -r "$folder/$file" "$project/$(dirname "$file")"
			rm -r "${folder:?}/$file"
		fi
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
	find -L "$folder" -name .godot -prune -o -name '*.gdextension' -printf 'res://%P\n' \
		>"$folder/.godot/extension_list.cfg"
	if ! "$engine" --headless --path "$folder" --import >"$folder/.godot/import.log" 2>&1 </dev/null; then
		cat "$folder/.godot/import.log" >&2
		fail "The engine could not look through the project. Above is what it said."
	fi
	what_matters "$folder" >"$seen"
}

# Which files there are, which classes, and when pictures, sounds and their like were changed.
what_matters() {
	find -L "$1" \( -name .godot -o -path '*/tallowmere/bin' \) -prune \
		-o -type f \( -name '*.gd' -o -name '*.t???' \) -print -o -type f -printf '%p %T@\n' | sort | cksum
	grep -RhsE --include='*.gd' '^class_name' "$1" | sort | cksum
}
