# Finds the Data record that an action works on, and tells the game maker what is missing.
#
# A record is an SCData, or the Data node that holds one. `who` is the action's title.
class_name SCDataReach
extends RefCounted

enum From { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE }

const Warnings := preload("tallowmere_warnings.gd")


static func record(machine: Node, index: int, who: String, from: int, data: Resource, data_variable: StringName,
		node_path: NodePath) -> Object:
	match from:
		From.A_DATA_FILE:
			if not data:
				_warn(machine, index, who, " has no Data picked, so there is nothing to read or change. Pick a Data "
						+ "file beside Data, or make one with Create New > TallowMere Data.")
			return data
		From.A_VARIABLE:
			return _record_in(machine, index, who, data_variable)
	var node := SCMachineAction.node_of(machine, node_path)
	var found := _data_node_of(node)
	if not found:
		_warn(machine, index, who, (": %s has no Data node under it, so there is nothing to read or change. "
				+ "Right-click it in the Scene dock and pick TallowMere > Give It > Data Node.")
				% (node.name if node else &"the node picked"))
	return found


# What the field holds now; nothing when the record, which may be missing, has no such field.
static func read(machine: Node, index: int, who: String, source: Object, field: String) -> Variant:
	if not source:
		return null
	if field.is_empty():
		_warn(machine, index, who, " has no field picked. Pick one beside Field, where the list shows the fields its "
				+ "Data has.")
		return null
	if not source.has_field(field):
		var definition := definition_of(source)
		var fields := ", ".join(definition.field_names()) if definition else ""
		_warn(machine, index, who, ": %s has no field called %s, but it has %s." % [source, field,
				fields if fields else "none (pick its Data Definition, and give it fields)"])
		return null
	return source.get_field(field)


static func definition_of(source: Object) -> SCDataDefinition:
	var data: Object = source.data if source is SCDataNode else source
	return data.definition if data is SCData else null


static func _record_in(machine: Node, index: int, who: String, variable: StringName) -> SCData:
	if variable.is_empty():
		_warn(machine, index, who, " reads its Data from a variable, and none is picked. Pick the variable, such as "
				+ "the one Find Row keeps its row in.")
		return null
	var held: Variant = machine.get_value(variable)
	if is_instance_valid(held) and held is SCData:
		return held
	var is_gone := typeof(held) in [TYPE_NIL, TYPE_OBJECT] and not is_instance_valid(held)
	_warn(machine, index, who, (": the variable %s holds %s, not a Data record, so there is nothing to read or "
			+ "change. Find Row keeps a row in a variable, and so can a Data variable picked in the Variables tab.")
			% [variable, "nothing yet" if is_gone else str(held)])
	return null


static func _data_node_of(node: Node) -> SCDataNode:
	if not node or node is SCDataNode:
		return node
	for child in node.get_children():
		if child is SCDataNode:
			return child
	return null


static func _warn(machine: Node, index: int, who: String, problem: String) -> void:
	Warnings.once(machine, index, "%s on %s%s" % [who, machine.name, problem])
