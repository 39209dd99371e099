// How a surface looks: the base of all materials.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Holds a priority and a link to another material, so that materials can form a chain of passes.
class Material : public Resource {
	GDCLASS(Material, Resource)

public:
	// The two bounds span a signed byte, although the priority is stored in 32 bits.
	static constexpr int RENDER_PRIORITY_MAX = 127;
	static constexpr int RENDER_PRIORITY_MIN = -128;

	void set_render_priority(int32_t p_priority);
	int32_t get_render_priority() const { return render_priority; }
	void set_next_pass(const Ref<Material> &p_next_pass) { next_pass = p_next_pass; }
	Ref<Material> get_next_pass() const { return next_pass; }

private:
	int32_t render_priority = 0;
	// A counted reference: a chain that led back to its start would keep itself alive.
	Ref<Material> next_pass;

protected:
	static void _bind_methods();
};

} // namespace godot
