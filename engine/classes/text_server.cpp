// How lines of text are broken.
#include <godot_cpp/classes/text_server.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(TextServer)

namespace godot {

void TextServer::_bind_methods() {
	BIND_ENUM_CONSTANT(AUTOWRAP_OFF);
	BIND_ENUM_CONSTANT(AUTOWRAP_ARBITRARY);
	BIND_ENUM_CONSTANT(AUTOWRAP_WORD);
	BIND_ENUM_CONSTANT(AUTOWRAP_WORD_SMART);
}

} // namespace godot
