// Pieces of a mesh library in cells of three dimensions.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <map>

namespace godot {

class MeshLibrary;

class GridMap : public Node3D {
	GDCLASS(GridMap, Node3D)

public:
	enum { INVALID_CELL_ITEM = -1 };

	ENGINE_RESOURCE(MeshLibrary, mesh_library)
	ENGINE_VALUE(Vector3, cell_size, 2, 2, 2)

	/// An item below 0 empties the cell. The orientation is one of 24.
	void set_cell_item(const Vector3i &p_position, int32_t p_item, int32_t p_orientation = 0);
	int32_t get_cell_item(const Vector3i &p_position) const;
	int32_t get_cell_item_orientation(const Vector3i &p_position) const;
	TypedArray<Vector3i> get_used_cells() const;
	void clear() { cells.clear(); }

	/// Known are the four turns about the up axis; 0 for any other.
	int32_t get_orthogonal_index_from_basis(const Basis &p_basis) const;

	Vector3i local_to_map(const Vector3 &p_local_position) const;
	/// The middle of the cell.
	Vector3 map_to_local(const Vector3i &p_map_position) const;

protected:
	static void _bind_methods();
	/// "data", as a scene's file keeps the pieces: three numbers a cell.
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

private:
	struct Piece {
		int32_t item = INVALID_CELL_ITEM;
		int32_t orientation = -1;
	};
	std::map<Vector3i, Piece> cells;

	Piece piece_at(const Vector3i &p_position) const;
};

} // namespace godot
