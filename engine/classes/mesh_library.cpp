// The pieces that grid maps are built of.
#include <godot_cpp/classes/mesh_library.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Keeps a table of pieces by id, each with a name and a mesh. An id has to be created before its
// name or mesh can be set or read, and calls on an unknown id fail with one shared message that
// the macro builds from the caller's own p_id.
ENGINE_CLASS(MeshLibrary)

#define NO_ITEM "Requested for nonexistent MeshLibrary item '" + String::num_int64(p_id) + "'."

namespace godot {

void MeshLibrary::create_item(int32_t p_id) {
	ERR_FAIL_COND(p_id < 0 || pieces.count(p_id));
	// Naming the key is enough, since the map's operator[] puts in an empty piece for a new id.
	pieces[p_id];
}
void MeshLibrary::remove_item(int32_t p_id) { ERR_FAIL_COND_MSG(!pieces.erase(p_id), NO_ITEM); }

void MeshLibrary::set_item_name(int32_t p_id, const String &p_name) {
	ERR_FAIL_COND_MSG(!pieces.count(p_id), NO_ITEM);
	pieces[p_id].name = p_name;
}
String MeshLibrary::get_item_name(int32_t p_id) const {
	ERR_FAIL_COND_V_MSG(!pieces.count(p_id), "", NO_ITEM);
	return pieces.at(p_id).name;
}
void MeshLibrary::set_item_mesh(int32_t p_id, const Ref<Mesh> &p_mesh) {
	ERR_FAIL_COND_MSG(!pieces.count(p_id), NO_ITEM);
	pieces[p_id].mesh = p_mesh;
}
Ref<Mesh> MeshLibrary::get_item_mesh(int32_t p_id) const {
	ERR_FAIL_COND_V_MSG(!pieces.count(p_id), nullptr, NO_ITEM);
	return pieces.at(p_id).mesh;
}

PackedInt32Array MeshLibrary::get_item_list() const {
	PackedInt32Array ids;
	for (const auto &[id, piece] : pieces) {
		ids.push_back(id);
	}
	return ids;
}
// Two pieces may bear one name; the first in the map's order wins. The -1 for no match can't be a
// real id, since create_item refuses negative ones.
int32_t MeshLibrary::find_item_by_name(const String &p_name) const {
	for (const auto &[id, piece] : pieces) {
		if (piece.name == p_name) {
			return id;
		}
	}
	return -1;
}

void MeshLibrary::_bind_methods() {
	BIND_METHOD(create_item, "id");
	BIND_METHOD(remove_item, "id");
	BIND_METHOD(set_item_name, "id", "name");
	BIND_METHOD(get_item_name, "id");
	BIND_METHOD(set_item_mesh, "id", "mesh");
	BIND_METHOD(get_item_mesh, "id");
	BIND_METHOD(get_item_list);
	BIND_METHOD(find_item_by_name, "name");
}

} // namespace godot
