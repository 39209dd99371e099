// The pieces that grid maps are built of.
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <map>

namespace godot {

// Keeps named meshes under integer ids, which the setters and getters take; find_item_by_name()
// goes the other way.
class Mesh;

class MeshLibrary : public Resource {
	GDCLASS(MeshLibrary, Resource)

	struct Piece {
		String name;
		// Held as a Resource, since Mesh is only declared here.
		Ref<Resource> mesh;
	};
	// Sorted by id, and ids may have gaps: 2 and 40 make two entries.
	std::map<int32_t, Piece> pieces;

public:
	void create_item(int32_t p_id);
	void remove_item(int32_t p_id);
	void set_item_name(int32_t p_id, const String &p_name);
	String get_item_name(int32_t p_id) const;
	void set_item_mesh(int32_t p_id, const Ref<Mesh> &p_mesh);
	Ref<Mesh> get_item_mesh(int32_t p_id) const;
	PackedInt32Array get_item_list() const;
	/// -1 when there is none.
	int32_t find_item_by_name(const String &p_name) const;

protected:
	static void _bind_methods();
};

} // namespace godot
