// The nodes that show debug drawings; see the header.
#include "kinds/flow/debug_drawings.h"

#include "common/ids.h"
#include "common/nodes.h"
#include "sc_native_actions.h"
#include "world/origins.h"

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <unordered_map>

SC_HELPER_CLASS(SCDebugDrawings2D);
SC_HELPER_CLASS(SCDebugDrawings3D);

// ---- The drawings ----

static int64_t frame_number(bool p_physics) {
	const Engine *engine = Engine::get_singleton();
	return p_physics ? engine->get_physics_frames() : engine->get_process_frames();
}

static bool is_game_paused() {
	const SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	return tree && tree->is_paused();
}

template <typename Points>
void SCDrawings<Points>::add(const Points &p_lines, const Color &p_color, double p_seconds) {
	const bool physics = Engine::get_singleton()->is_in_physics_frame();
	keep({p_lines, p_color, p_seconds, frame_number(physics), physics, is_game_paused()});
}

/// The engine complains when it is to draw nothing.
template <typename Points>
void SCDrawings<Points>::keep(const Drawing &p_drawing) {
	if (!p_drawing.lines.is_empty()) {
		drawings.push_back(p_drawing);
	}
}

template <typename Points>
bool SCDrawings<Points>::pass_time(double p_seconds) {
	return std::erase_if(drawings, [p_seconds, paused = is_game_paused()](Drawing &drawing) {
		if (paused && !drawing.in_pause) {
			return false;
		}
		drawing.seconds_left -= p_seconds;
		return !(drawing.seconds_left > 0) && drawing.frame < frame_number(drawing.physics);
	}) > 0;
}

template <typename Points>
Array SCDrawings<Points>::to_list() const {
	Array list;
	for (const Drawing &each : drawings) {
		list.push_back(Array::make(each.lines, each.color, each.seconds_left, each.frame, each.physics));
	}
	return list;
}

template <typename Points>
void SCDrawings<Points>::take_list(const Array &p_list) {
	drawings.clear();
	for (int64_t i = 0; i < p_list.size(); i++) {
		const Array values = p_list[i];
		if (values.size() == 5) {
			keep({values[0], values[1], values[2], values[3], values[4]});
		}
	}
}

// ---- What both drawers share ----

/// The drawer of this layer or viewport. Where it was freed, there will be a new one.
template <typename Drawer>
static Drawer *drawer_in(Node *p_host) {
	// Host to drawer, by their instance ids, which are never used again.
	static std::unordered_map<uint64_t, uint64_t> drawers;
	if (const auto known = drawers.find(p_host->get_instance_id()); known != drawers.end()) {
		Drawer *drawer = node_of<Drawer>(known->second);
		if (drawer && !drawer->is_queued_for_deletion()) {
			return drawer;
		}
	}
	std::erase_if(drawers, [](const auto &each) { return !ObjectDB::get_instance(each.second); });
	Drawer *made = memnew(Drawer);
	note_only_for_now(made);
	add_child_later(p_host, made);
	drawers[p_host->get_instance_id()] = made->get_instance_id();
	return made;
}

template <typename Drawer>
static void bind_drawer() {
	ClassDB::bind_method(D_METHOD("set_drawn", "value"), &Drawer::set_drawn);
	ClassDB::bind_method(D_METHOD("get_drawn"), &Drawer::get_drawn);
	ClassDB::bind_method(D_METHOD("add", "lines", "colour", "seconds"), &Drawer::add);
	ClassDB::add_property(Drawer::get_class_static(),
			PropertyInfo(Variant::ARRAY, "drawn", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "set_drawn",
			"get_drawn");
}

// ---- 2D ----

SCDebugDrawings2D::SCDebugDrawings2D() {
	constexpr int TOPMOST = 4096;
	set_name("DrawDebug2D");
	set_process_mode(PROCESS_MODE_ALWAYS);
	set_as_top_level(true);
	set_z_as_relative(false);
	set_z_index(TOPMOST);
}

SCDebugDrawings2D *SCDebugDrawings2D::of(const Node *p_node) {
	if (!p_node) {
		return nullptr;
	}
	const CanvasItem *item = cast_to<CanvasItem>(p_node);
	Node *host = item ? item->get_canvas_layer_node() : nullptr;
	if (!host) {
		host = p_node->get_viewport();
	}
	return host ? drawer_in<SCDebugDrawings2D>(host) : nullptr;
}

void SCDebugDrawings2D::add(const PackedVector2Array &lines, const Color &colour, double seconds) {
	drawings.add(lines, colour, seconds);
	show_changes();
}

void SCDebugDrawings2D::set_drawn(const Array &value) {
	drawings.take_list(value);
	show_changes();
}

void SCDebugDrawings2D::show_changes() {
	set_process(true);
	queue_redraw();
}

void SCDebugDrawings2D::_process(double p_delta) {
	if (drawings.is_empty()) {
		set_process(false);
	} else if (drawings.pass_time(p_delta)) {
		show_changes();
	}
}

void SCDebugDrawings2D::_draw() {
	for (const auto &drawing : drawings) {
		draw_multiline(drawing.lines, drawing.color);
	}
}

void SCDebugDrawings2D::_bind_methods() { bind_drawer<SCDebugDrawings2D>(); }

// ---- 3D ----

SCDebugDrawings3D::SCDebugDrawings3D() {
	set_name("DrawDebug3D");
	set_process_mode(PROCESS_MODE_ALWAYS);
	lines_mesh.instantiate();
	set_mesh(lines_mesh);
	set_cast_shadows_setting(SHADOW_CASTING_SETTING_OFF);

	// The colours just as they were picked, over everything else.
	Ref<StandardMaterial3D> material;
	material.instantiate();
	material->set_shading_mode(BaseMaterial3D::SHADING_MODE_UNSHADED);
	material->set_transparency(BaseMaterial3D::TRANSPARENCY_ALPHA);
	material->set_flag(BaseMaterial3D::FLAG_ALBEDO_FROM_VERTEX_COLOR, true);
	material->set_flag(BaseMaterial3D::FLAG_SRGB_VERTEX_COLOR, true);
	material->set_flag(BaseMaterial3D::FLAG_DISABLE_DEPTH_TEST, true);
	material->set_render_priority(Material::RENDER_PRIORITY_MAX);
	set_material_override(material);
}

SCDebugDrawings3D *SCDebugDrawings3D::of(const Node *p_node) {
	Viewport *host = p_node ? p_node->get_viewport() : nullptr;
	return host ? drawer_in<SCDebugDrawings3D>(host) : nullptr;
}

void SCDebugDrawings3D::add(const PackedVector3Array &lines, const Color &colour, double seconds) {
	drawings.add(lines, colour, seconds);
	show_changes();
}

void SCDebugDrawings3D::set_drawn(const Array &value) {
	drawings.take_list(value);
	show_changes();
}

void SCDebugDrawings3D::show_changes() {
	set_process(true);
	if (!rebuild_pending) {
		rebuild_pending = true;
		callable_mp(this, &SCDebugDrawings3D::rebuild).call_deferred();
	}
}

void SCDebugDrawings3D::_process(double p_delta) {
	if (drawings.is_empty()) {
		set_process(false);
	} else if (drawings.pass_time(p_delta)) {
		show_changes();
	}
}

void SCDebugDrawings3D::rebuild() {
	rebuild_pending = false;
	lines_mesh->clear_surfaces();
	if (drawings.is_empty()) {
		return;
	}
	lines_mesh->surface_begin(Mesh::PRIMITIVE_LINES);
	for (const auto &drawing : drawings) {
		lines_mesh->surface_set_color(drawing.color);
		for (const Vector3 &point : drawing.lines) {
			lines_mesh->surface_add_vertex(point);
		}
	}
	lines_mesh->surface_end();
}

void SCDebugDrawings3D::_bind_methods() { bind_drawer<SCDebugDrawings3D>(); }
