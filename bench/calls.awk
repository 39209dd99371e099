# Adds up the calls from the module's library into the engine's in what callgrind wrote, but for casts and vector mathematics.
# With list=1, tells each function's share.
function named(text,   id) {
	id = substr(text, 1, index(text, ")"))
	if (length(text) > length(id)) names[$1, id] = substr(text, length(id) + 2)
	return names[$1, id]
}
BEGIN { FS = "=" }
/^ob=/ { $1 = "ob"; from = named($2) }
/^cob=/ { $1 = "ob"; to = named($2) }
/^c?fn=/ { called = $0 ~ /^c/; $1 = "fn"; name = named(substr($0, index($0, "=") + 1)); if (called) callee = name }
/^calls=/ {
	split($2, count, " ")
	if (from ~ /tallowmere/ && to ~ /headless_engine/ && callee !~ /cast|derives_from|Vector[234]|Transform|Basis|Quaternion|Math::/) {
		sum += count[1]
		each[callee] += count[1]
	}
	to = from
}
END {
	print sum + 0
	if (list) for (callee in each) print each[callee], callee
}
