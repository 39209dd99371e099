// What the game's texts are called in one language.
#include <godot_cpp/classes/translation.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(Translation)

namespace godot {

StringName Translation::get_message(const StringName &p_src_message) const {
	return messages.get(p_src_message, StringName());
}

void Translation::_bind_methods() {
	BIND_VALUE(locale);
	BIND_METHOD(add_message, "src_message", "xlated_message");
	BIND_METHOD(get_message, "src_message");
}

} // namespace godot
