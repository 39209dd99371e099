// What can be heard: the base of all sounds.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace engine {
class Playing;
struct SoundLoop;
} // namespace engine

namespace godot {

class AudioStream : public Resource {
	GDCLASS(AudioStream, Resource)

public:
	double get_length() const;

	virtual double _get_length() const;

protected:
	static void _bind_methods();
	friend class engine::Playing;
	virtual engine::SoundLoop loop() const;
};

} // namespace godot
