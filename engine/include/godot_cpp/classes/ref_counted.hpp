// An object that lives as long as somebody refers to it.
#pragma once

#include <godot_cpp/classes/object.hpp>

#include <atomic>

namespace godot {

class RefCounted : public Object {
	GDCLASS(RefCounted, Object)

	std::atomic<int> references = 1;
	/// True until somebody takes over the count that the object is born with.
	std::atomic<bool> unclaimed = true;
	friend struct engine::ObjectAccess;

public:
	RefCounted() : Object(true) {}

	bool init_ref();
	bool reference();
	bool unreference();
	int32_t get_reference_count() const { return references; }

protected:
	static void _bind_methods();
};

} // namespace godot

#include <godot_cpp/classes/ref.hpp>
