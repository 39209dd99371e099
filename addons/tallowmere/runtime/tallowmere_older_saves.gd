# Makes the record of a scene that an earlier version has saved such as today's ones are, before anybody else looks at it.
#
# A file says which version it is of, and each of the steps below leads from one to the next. Whoever gives a part of a record
# another form adds one to their end. What only comes to it needs none: it is empty in older files. Players may have changed a
# file, so nothing in it is sure to be what it should be.
extends RefCounted

const NotedValues := preload("tallowmere_noted_values.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")


static func _steps() -> Array[Callable]:
	return [_from_before_versions]


# That of today's files.
static func version() -> int:
	return _steps().size()


static func renew(record: Variant) -> void:
	if not record is Dictionary:
		return
	var of = record.get("version", 0)
	record.erase("version")
	for step in _steps().slice(maxi(of, 0) if of is int else 0):
		step.call(record)
	_fill_in(record)


static func _fill_in(record: Dictionary) -> void:
	record.merge({"open_menus": [], "loot": [], "travellers": [], "camera_limits": {}, "left_behind": [], "beginning": {},
			"outside": {}, "focus": "", "came_from": "", "way_out": {}, "others": {}, "put_away": []})
	# As if the player had only just been led there: see MOST_TURNS in tallowmere_way_out.gd.
	for way_out in _tables_in([record.way_out]).filter(func(about): return about):
		way_out.merge({"turns": 4, "put_away": []})
	_tables_in(record.left_behind).map(_fill_in)


# ---- Files that say no version ----

static func _from_before_versions(record: Dictionary) -> void:
	if record.has("effects"):
		record.merge({"outside": {"effects": record.effects}})
	_tables_in(record.get("loot")).map(func(about): about.merge({"below": ".", "is_of_floor": false}))
	var beginnings := _tables_in([record.get("beginning")]).filter(func(about): return about)
	for beginning in beginnings:
		beginning.merge({"spot": &"", "came_along": {}})
		_join_values(beginning)
		for row in _tables_in(beginning.get("arrived")):
			row.merge({"waits": false, "holder": row.get("name")})
			_tables_in(row.get("inventories")).map(func(about): about.merge({"waits": false}))
			_join_values(row)
	for about in _tables_in(record.get("nodes")):
		_join_values(about)
		_join_properties(about)
	_tables_in(record.get("left_behind")).map(_from_before_versions)


# They said apart which values are resources, and which are nodes or lists of them.
static func _join_values(about: Dictionary) -> void:
	var joined := {}
	var files := _table(about.get("resources"))
	for name in files:
		joined[str(name)] = {NotedValues.FILE: files[name]}
	var nodes := _table(about.get("nodes"))
	for name in nodes:
		joined[str(name)] = nodes[name].map(NotedValues.of_node) if nodes[name] is Array else NotedValues.of_node(nodes[name])
	_add(about, "values", joined)


# And where everybody is, how they move, and what was changed for good.
static func _join_properties(about: Dictionary) -> void:
	var properties := {}
	if about.get("place") is Transform2D or about.get("place") is Transform3D:
		properties.merge(SceneNodes.properties_of_place(about.place))
	properties.merge(_table(about.get("motion")))
	var changed := _table(about.get("changed"))
	for what in changed:
		if str(what).begins_with("group:"):
			_add(about, "groups", {StringName(str(what).trim_prefix("group:")): changed[what]})
		elif changed[what] is Array and what == &"texture" and changed[what]:
			_add(about, "files", {what: changed[what][0]})
		else:
			properties[what] = changed[what]
	_add(about, "properties", properties)


static func _add(about: Dictionary, part: String, more: Dictionary) -> void:
	if more and about.get_or_add(part, {}) is Dictionary:
		about[part].merge(more)


static func _table(value: Variant) -> Dictionary:
	return value if value is Dictionary else {}


# In a list, or behind the names of a table.
static func _tables_in(all: Variant) -> Array:
	var each: Array = all if all is Array else _table(all).values()
	return each.filter(func(value): return value is Dictionary)
