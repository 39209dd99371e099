// Tells before and after each drawn frame, which is each idle frame, with or without a screen.
#include <godot_cpp/classes/rendering_server.hpp>

#include "core/engine_class.hpp"
#include "core/frames.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_SINGLETON(RenderingServer)

namespace engine {

static void draw_frame(double p_delta) {
	static const StringName frame_pre_draw("frame_pre_draw"), frame_post_draw("frame_post_draw");
	// Cameras that something moved late in the frame take the canvas along.
	if (SceneTree *tree = TreeAccess::current_tree()) {
		TreeAccess::tell_moved_nodes(tree);
	}
	RenderingServer::get_singleton()->emit_signal(frame_pre_draw);
	RenderingServer::get_singleton()->emit_signal(frame_post_draw);
}

static const bool added = (add_to_frames(Moment::DRAW, draw_frame), true);

} // namespace engine

namespace godot {

Variant RenderingServer::shader_get_parameter_default(const RID &p_shader, const StringName &p_name) const {
	const Shader *shader = cast_to<Shader>(ObjectDB::get_instance(p_shader.get_id()));
	ERR_FAIL_NULL_V(shader, Variant());
	return shader->defaults.get(p_name, Variant());
}

void RenderingServer::_bind_methods() {
	BIND_METHOD(shader_get_parameter_default, "shader", "name");
	BIND_METHOD(set_default_clear_color, "color");
	BIND_METHOD(get_default_clear_color);
	ADD_SIGNAL(MethodInfo("frame_pre_draw"));
	ADD_SIGNAL(MethodInfo("frame_post_draw"));
}

} // namespace godot
