// Pieces of a mesh library in cells of three dimensions.
#include <godot_cpp/classes/grid_map.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/mesh_library.hpp>

#include <cmath>

// Keeps a sparse map from cell positions to an item and its orientation, and converts between
// cells and local space. Lookups go through piece_at(), so empty cells are handled in one place.
// For saving, _get packs the map into one "data" property of integers and _set unpacks it, so the
// two must agree on the layout.
ENGINE_CLASS(GridMap)

namespace godot {

ENGINE_RESOURCE_ACCESS(GridMap, MeshLibrary, mesh_library)

void GridMap::set_cell_item(const Vector3i &p_position, int32_t p_item, int32_t p_orientation) {
	// A negative item empties the cell, so no such item is stored from here.
	if (p_item < 0) {
		cells.erase(p_position);
	} else {
		cells[p_position] = {p_item, p_orientation};
	}
}
GridMap::Piece GridMap::piece_at(const Vector3i &p_position) const {
	// find() adds nothing to the map, so asking about an empty cell doesn't make it a used one.
	const auto cell = cells.find(p_position);
	return cell == cells.end() ? Piece() : cell->second;
}
int32_t GridMap::get_cell_item(const Vector3i &p_position) const { return piece_at(p_position).item; }
int32_t GridMap::get_cell_item_orientation(const Vector3i &p_position) const {
	return piece_at(p_position).orientation;
}
TypedArray<Vector3i> GridMap::get_used_cells() const {
	TypedArray<Vector3i> used;
	for (const auto &[place, piece] : cells) {
		used.push_back(place);
	}
	return used;
}

int32_t GridMap::get_orthogonal_index_from_basis(const Basis &p_basis) const {
	// Orientation indices for 0, 90, 180 and 270 degrees about the Y axis.
	static constexpr int32_t of_quarter_turns[] = {0, 16, 10, 22};
	const Vector3 ahead = p_basis.xform(Vector3(0, 0, 1));
	// Measures where the Z axis ends up, in quarter turns. A turn of -90 degrees gives -1, which
	// posmod makes 3, so the index is 22.
	const int64_t quarters = std::lround(std::atan2(ahead.x, ahead.z) / (Math_PI / 2));
	const Basis turned(Vector3(0, 1, 0), quarters * Math_PI / 2);
	// The rounded turn is compared with the real basis, so tilted, scaled or in-between ones fall
	// back to 0.
	return p_basis.is_equal_approx(turned) ? of_quarter_turns[Math::posmod(quarters, int64_t(4))] : 0;
}

Vector3i GridMap::local_to_map(const Vector3 &p_local_position) const {
	// Floor and not truncation: with cells of size 2, -0.5 becomes -0.25 and lands in cell -1,
	// where truncation would give 0.
	return Vector3i((p_local_position / cell_size).floor());
}
Vector3 GridMap::map_to_local(const Vector3i &p_map_position) const {
	// The half moves the result to the middle of the cell: cell 0 of size 2 gives 1.
	return (Vector3(p_map_position) + Vector3(0.5, 0.5, 0.5)) * cell_size;
}

// A place takes 16 bits a side, and a cell's last number the item and, from bit 16 on, how it is turned.
bool GridMap::_get(const StringName &p_name, Variant &r_ret) const {
	if (p_name != StringName("data")) {
		return false;
	}
	PackedInt32Array numbers;
	for (const auto &[place, piece] : cells) {
		// The masks keep a negative x from spilling into y's bits: x = -1 and y = 2 pack to
		// 0x0002ffff.
		numbers.push_back(int32_t(uint32_t(place.x & 0xffff) | uint32_t(place.y & 0xffff) << 16));
		numbers.push_back(place.z & 0xffff);
		numbers.push_back(piece.item | piece.orientation << 16);
	}
	Dictionary data;
	data["cells"] = numbers;
	r_ret = data;
	return true;
}
bool GridMap::_set(const StringName &p_name, const Variant &p_value) {
	if (p_name != StringName("data")) {
		return false;
	}
	const PackedInt32Array numbers = Dictionary(p_value).get("cells", PackedInt32Array());
	// Checked before clearing, so a list of the wrong length leaves the map as it was. A missing
	// "cells" entry counts as an empty list and clears it.
	ERR_FAIL_COND_V(numbers.size() % 3 != 0, false);
	cells.clear();
	for (int64_t i = 0; i < numbers.size(); i += 3) {
		// The casts to 16 bits bring the sign back: 0xffff becomes -1.
		const Vector3i place(int16_t(numbers[i]), int16_t(numbers[i] >> 16), int16_t(numbers[i + 1]));
		cells[place] = {numbers[i + 2] & 0xffff, numbers[i + 2] >> 16};
	}
	return true;
}
void GridMap::_get_property_list(List<PropertyInfo> *p_list) const {
	// Storage only: the property is saved with the scene but not shown in the inspector.
	p_list->push_back(PropertyInfo(Variant::DICTIONARY, "data", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_STORAGE));
}

void GridMap::_bind_methods() {
	BIND_VALUE(mesh_library, PROPERTY_HINT_RESOURCE_TYPE, "MeshLibrary");
	BIND_VALUE(cell_size);
	ClassDB::bind_method(
			D_METHOD("set_cell_item", "position", "item", "orientation"), &GridMap::set_cell_item, DEFVAL(0));
	BIND_METHOD(get_cell_item, "position");
	BIND_METHOD(get_cell_item_orientation, "position");
	BIND_METHOD(get_used_cells);
	BIND_METHOD(clear);
	BIND_METHOD(get_orthogonal_index_from_basis, "basis");
	BIND_METHOD(local_to_map, "local_position");
	BIND_METHOD(map_to_local, "map_position");
}

} // namespace godot
