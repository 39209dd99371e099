// The stage that tests play on: a fresh scene tree, frames stepped by hand, and a node that tells what happens to it.
#pragma once

#include "known_class.h"
#include "output.h"
#include "turns.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <ostream>
#include <string>
#include <utility>
#include <vector>

using namespace godot;

namespace godot {
inline void PrintTo(const String &p_text, std::ostream *r_out) { *r_out << '"' << p_text.utf8().get_data() << '"'; }
inline void PrintTo(const StringName &p_name, std::ostream *r_out) { PrintTo(String(p_name), r_out); }
inline void PrintTo(const Variant &p_value, std::ostream *r_out) { *r_out << p_value.stringify().utf8().get_data(); }
inline void PrintTo(const Vector2 &p_value, std::ostream *r_out) { PrintTo(Variant(p_value), r_out); }
inline void PrintTo(const Vector3 &p_value, std::ostream *r_out) { PrintTo(Variant(p_value), r_out); }
} // namespace godot

namespace stage {

/// What happened, in order: "Door ready".
using Log = std::vector<std::string>;

/// Writes each of its callbacks into the log and then does what the test wants there.
class Probe : public Node {
	GDCLASS(Probe, Node)

public:
	Log *log = nullptr;
	std::function<void(const std::string &)> reaction;

	void tell(const std::string &p_what) {
		if (log) {
			log->push_back(std::string(String(get_name()).utf8().get_data()) + " " + p_what);
		}
		// The reaction may free this node and itself with it.
		if (const auto react = reaction) {
			react(p_what);
		}
	}

	/// For signals and deferred calls.
	void tell_heard() { tell("heard"); }

	void _enter_tree() override { tell("enter"); }
	void _ready() override { tell("ready"); }
	void _exit_tree() override { tell("exit"); }
	void _process(double p_delta) override { tell("process"); }
	void _physics_process(double p_delta) override { tell("physics"); }
	void _input(const Ref<InputEvent> &p_event) override { tell("input"); }
	void _unhandled_input(const Ref<InputEvent> &p_event) override { tell("unhandled"); }

protected:
	static void _bind_methods() {}
	void _notification(int p_what) {
		static const std::pair<int, const char *> told[] = {{NOTIFICATION_PAUSED, "paused"},
				{NOTIFICATION_UNPAUSED, "unpaused"}, {NOTIFICATION_ENABLED, "enabled"},
				{NOTIFICATION_DISABLED, "disabled"}, {NOTIFICATION_PREDELETE, "deleted"}};
		for (const auto &[what, word] : told) {
			if (what == p_what) {
				tell(word);
			}
		}
	}
};

inline const KnownClass<Probe> probe_is_known;

/// Frees all that is in the tree, and puts back what a game sets.
void clear(SceneTree *p_tree);
/// A complaint about "Door/Machine" tells of "Machine" only: tests hardly ever care where theirs stands.
std::string without_place(const std::string &p_complaint);

class Stage : public testing::Test {
protected:
	static constexpr double FRAME = 1.0 / 60.0;
	/// How many random stories of so many a test plays: fewer with the sanitizers, which make each last five times as long.
	static constexpr int stories(int p_many) {
#ifdef __SANITIZE_ADDRESS__
		return p_many / 3;
#else
		return p_many;
#endif
	}
	SceneTree *tree = nullptr;
	Window *root = nullptr;
	Log log;
	/// What lies behind user://, empty when a test begins.
	const std::filesystem::path user_folder = OS::get_singleton()->get_user_data_dir().utf8().get_data();

	/// What the game printed, and its errors and warnings, since the test began or last emptied them. Errors that are
	/// left at the end fail the test.
	std::vector<std::string> printed, errors, warnings;

	void SetUp() override {
		engine::set_output_listener([this](const engine::OutputMessage &p_message) {
			const bool line =
					p_message.kind == engine::OutputKind::LINE || p_message.kind == engine::OutputKind::ERROR_LINE;
			const bool warning = p_message.kind == engine::OutputKind::WARNING;
			const std::string text = p_message.text.utf8().get_data();
			(line ? printed : warning ? warnings : errors).push_back(line ? text : without_place(text));
		});
		UtilityFunctions::seed(1);
		std::filesystem::create_directories(user_folder);
		tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
		root = tree->get_root();
	}
	void TearDown() override {
		clear(tree);
		engine::set_output_listener(nullptr);
		std::filesystem::remove_all(user_folder);
		EXPECT_TRUE(errors.empty()) << "Unexpected: " << errors.front();
	}
	/// For a test that wants errors: how many there were.
	size_t take_errors() { return std::exchange(errors, {}).size(); }

	/// A new node below the root window, or below another node.
	template <typename T = Node>
	T *add(const char *p_name, Node *p_parent = nullptr) {
		T *node = memnew(T);
		node->set_name(p_name);
		if constexpr (std::is_same_v<T, Probe>) {
			node->log = &log;
		}
		(p_parent ? p_parent : root)->add_child(node);
		return node;
	}

	/// Exactly one frame of a kind.
	void idle(double p_seconds = FRAME) { engine::run_idle_frame(p_seconds); }
	void physics() { engine::run_physics_frame(); }
	/// The engine's whole turn, frame after frame.
	void run(double p_seconds) {
		for (int frame = 0; frame < (int)(p_seconds / FRAME + 0.5); frame++) {
			engine::iterate(FRAME);
		}
	}
	/// What the log holds, which is then empty.
	Log told() {
		Log all;
		all.swap(log);
		return all;
	}
	/// Keeps only the lines that end with the word.
	Log told(const std::string &p_word) {
		Log all = told();
		std::erase_if(all, [&](const std::string &p_line) { return !p_line.ends_with(" " + p_word); });
		return all;
	}
};

} // namespace stage
