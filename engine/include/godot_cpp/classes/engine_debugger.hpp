// The line to the editor that started the game.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

class EngineDebugger : public Object {
	GDCLASS(EngineDebugger, Object)

public:
	static EngineDebugger *get_singleton();

	bool is_active();
	void register_message_capture(const StringName &p_name, const Callable &p_callable);
	void unregister_message_capture(const StringName &p_name);
	bool has_capture(const StringName &p_name);
	void send_message(const String &p_message, const Array &p_data);

protected:
	static void _bind_methods();
};

} // namespace godot
