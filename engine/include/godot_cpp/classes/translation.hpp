// What the game's texts are called in one language.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Translation : public Resource {
	GDCLASS(Translation, Resource)

	Dictionary messages;

public:
	ENGINE_VALUE(String, locale, "en")

	void add_message(const StringName &p_src_message, const StringName &p_xlated_message) {
		messages[p_src_message] = p_xlated_message;
	}
	/// Empty when there is none.
	StringName get_message(const StringName &p_src_message) const;

protected:
	static void _bind_methods();
};

} // namespace godot
