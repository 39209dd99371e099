// What the engine runs frame by frame: a scene tree, or a script of one's own.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

class MainLoop : public Object {
	GDCLASS(MainLoop, Object)

public:
	static const int NOTIFICATION_OS_MEMORY_WARNING = 2009;
	static const int NOTIFICATION_TRANSLATION_CHANGED = 2010;
	static const int NOTIFICATION_WM_ABOUT = 2011;
	static const int NOTIFICATION_CRASH = 2012;
	static const int NOTIFICATION_OS_IME_UPDATE = 2013;
	static const int NOTIFICATION_APPLICATION_RESUMED = 2014;
	static const int NOTIFICATION_APPLICATION_PAUSED = 2015;
	static const int NOTIFICATION_APPLICATION_FOCUS_IN = 2016;
	static const int NOTIFICATION_APPLICATION_FOCUS_OUT = 2017;
	static const int NOTIFICATION_TEXT_SERVER_CHANGED = 2018;

	virtual void _initialize();
	virtual bool _physics_process(double p_delta);
	virtual bool _process(double p_delta);
	virtual void _finalize();

protected:
	static void _bind_methods();
};

} // namespace godot
