// How lines of text are broken.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

class TextServer : public RefCounted {
	GDCLASS(TextServer, RefCounted)

public:
	enum AutowrapMode { AUTOWRAP_OFF, AUTOWRAP_ARBITRARY, AUTOWRAP_WORD, AUTOWRAP_WORD_SMART };

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(TextServer::AutowrapMode);
