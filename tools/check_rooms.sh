#!/usr/bin/env bash
# Checks that src/ keeps its order: where includes may lead, that a kind's implementation keeps its names to itself, and that
# src/README.md names only what there is, and lists all that is kept about a node.
set -u
cd "$(dirname "$0")/.."
failed=0
complain() { echo "$1" >&2; failed=1; }

# Includes go down (kinds, machine, world, design, common) or to a door, which is a file that lies directly in src/.
may_not() {
	local found
	found=$(grep -rnE "#include \"($2)/" "src/$1") && complain "src/$1 may not include from $2:
$found"
}
may_not common 'design|world|machine|kinds'
may_not design 'world|machine|kinds'
may_not world 'design|machine|kinds'
may_not machine 'kinds'
may_not kinds 'machine'

# Two types of one name in two files would silently become one, and a kind would do another's work.
while IFS= read -r file; do
	awk -v file="$file" '
		/^namespace \{$/ { inside = 1; next }
		/^} \/\/ namespace$/ { inside = 0; next }
		/^SC_NATIVES\(.*\{$/ { registers = 1; next }
		registers && /^}$/ { registers = 0; next }
		inside || registers || /^(\/\/|#|SC_NATIVES\(.*\}$|$)/ { next }
		{ print file ":" FNR ": only SC_NATIVES may stand outside of namespace { }: " $0; wrong = 1 }
		END { exit wrong }' "$file" >&2 || failed=1
done < <(find src -name '*_native.cpp')

# A line for each: | `name` | source | what it says |
named() { sed -nE 's/^\| `(\w+)` \| (\S+) \|.*/\1 \2/p' "$@"; }
while read -r name source; do
	grep -qsw "$name" {src,addons/tallowmere}/"$source" || complain "src/README.md names $name, which isn't in $source."
done < <(named src/README.md)
listed=$(sed '1,/^## What is known/d' src/README.md | named)
for mark in $(grep -rhoE --include=*.{cpp,h,gd} '["/]_?(sc|tallowmere)_[a-z_]+"' src addons | tr -d '"/' | sort -u); do
	grep -q "^$mark " <<<"$listed" || complain "src/README.md doesn't list the mark $mark."
done
# Tables are counted, since many only have a name in the function that keeps them.
table='(^|^inline |static |new )(SCByObject|std::(vector|unordered_map|set))<.*>( \w+|\(\))?;|^static var \w+ := \{\}'
while IFS=: read -r file count; do
	source=${file#src/} source=${source#addons/tallowmere/}
	[ "$(grep -v '^_*tallowmere_' <<<"$listed" | grep -c " $source$")" -ge "$count" ] ||
		complain "src/README.md doesn't list each table of $source, which has $count."
done < <(grep -rcE --include=*.{cpp,h,gd} "$table" src/{kinds,machine,world} addons | grep -v ':0$')
exit $failed
