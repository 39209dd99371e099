// What can be heard: the base of all sounds. Nothing is mixed here, a stream only tells how long it lasts.
#include <godot_cpp/classes/audio_stream.hpp>

#include "core/engine_class.hpp"
#include "core/sound/playing.hpp"

#include <godot_cpp/core/gdvirtual.gen.inc>

ENGINE_CLASS(AudioStream)

namespace godot {

double AudioStream::get_length() const {
	static const StringName method("_get_length");
	Variant answer;
	return internal::call_script_method(this, method, nullptr, 0, answer) ? (double)answer : _get_length();
}
double AudioStream::_get_length() const { return 0.0; }
engine::SoundLoop AudioStream::loop() const { return {}; }

void AudioStream::_bind_methods() {
	BIND_METHOD(get_length);
	ClassDB::add_virtual_method(get_class_static(), MethodInfo(PropertyInfo(Variant::FLOAT, ""), "_get_length"));
}

} // namespace godot
