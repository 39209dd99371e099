#!/usr/bin/env bash
# Checks that src/ keeps its order: where includes may lead, and that a kind's implementation keeps its names to itself.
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
exit $failed
