// One node that does simple, long-lived work for many machines in one batch: distance questions, straight chases and
// wandering about. An action that only needs this hands its work over and rests.
//
// Each piece of work is a job, a fixed record in one flat table; its id is its place there. Bodies, targets and
// machines are held by instance id. Sending an event can add and remove jobs and move the table, so a job's state is
// written before its event is sent and nothing of it is read afterwards.
#pragma once

#include "common/name_map.h"

#include <godot_cpp/classes/node.hpp>

#include <vector>

using namespace godot;

class SCFastLane : public Node {
	GDCLASS(SCFastLane, Node)

public:
	int64_t add_distance_check(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_group,
			Node *p_to_node, float p_distance, bool p_ignore_height, const StringName &p_true_event,
			const StringName &p_false_event, int p_last);
	int64_t add_chase(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_target_variable,
			float p_speed, float p_stop_within, const StringName &p_reached_event, bool p_there);
	int64_t add_wander(bool p_physics, Object *p_machine, Node *p_body, const Variant &p_home, float p_radius,
			float p_speed, float p_arrive_within, float p_pause_for, float p_extra_pause, float p_waited, float p_pause,
			const Variant &p_place);
	/// Makes a distance check answer for a Check, also when other nodes take the places of those that it began with: it
	/// asks about the node that the machine works on and, unless the path is empty, about whatever stands there. Each
	/// answer is remembered where the Check remembers its own; p_inverted: it says yes outside.
	void answer_for_check(int64_t p_job, const NodePath &p_to_path, const Dictionary &p_memory, bool p_inverted);
	void remove(int64_t p_job);
	int64_t job_count() const { return live_jobs; }

	void _process(double p_delta) override;
	void _physics_process(double p_delta) override;

protected:
	static void _bind_methods();

private:
	/// In which world a node is, if in any. Asking the engine what an object is takes longer than reading its place, so it
	/// is asked once for each node.
	struct World {
		uint64_t node = 0;
		bool is_2d = false;
		bool is_3d = false;
	};
	struct Place;
	static Place place_of(const Object *p_object, World &r_world);

	enum class Work : uint8_t { DISTANCE_CHECK, CHASE, WANDER };

	/// An ENDED job is one that the lane ended by itself while its machine lives on. The machine will still call
	/// remove, which must not hit a newer job, so its slot isn't free yet.
	enum class Slot : uint8_t { FREE, LIVE, ENDED };

	struct Job {
		Work work = Work::DISTANCE_CHECK;
		Slot slot = Slot::FREE;
		bool physics = false;
		uint64_t added_in_pass = 0;
		uint64_t machine = 0;
		/// Anything that hears events can stand in for one.
		bool is_of_machine = false;
		uint64_t body = 0;
		World body_world;
		/// Of what it asks about or chases.
		World other_world;
		/// A chase or wander gets there, or a distance counts as within.
		float reach = 0;

		// Distance check
		StringName group;
		uint64_t to_node = 0;
		bool has_to_node = false;
		bool ignore_height = false;
		StringName true_event;
		StringName false_event;
		/// The last answer reported: 1 within, 0 outside, -1 none yet.
		int last = -1;
		/// That of the Check which it answers for, if any.
		Variant memory;
		NodePath to_path;
		bool inverted = false;

		bool is_for_check() const { return memory.get_type() == Variant::DICTIONARY; }

		// Chase
		StringName target_variable;
		StringName reached_event;
		bool there = false;

		// Chase and wander
		float speed = 0;
		/// Which way a body goes; in 3D, over the ground. Whoever asks where a 2D body looks has to know, but only its first and
		/// its last way are noted: in between they see for themselves.
		Vector2 way;

		// Wander
		Vector3 home;
		Vector3 place;
		bool moving = false;
		float waited = 0;
		float pause = 0;
		float pause_for = 0;
		float extra_pause = 0;
		float radius = 0;
	};

	struct Member {
		uint64_t id;
		bool is_2d;
		Vector3 position;
	};
	struct Group {
		uint64_t gathered_in = 0;
		std::vector<Member> members;
	};

	std::vector<Job> jobs;
	std::vector<uint32_t> free_slots;
	uint32_t live_jobs = 0;
	uint32_t physics_jobs = 0;
	uint64_t idle_passes = 0;
	uint64_t physics_passes = 0;
	SCNameTable<Group> groups;

	/// Its id.
	uint32_t new_job(Work p_work, bool p_physics, Object *p_machine, Node *p_body);
	/// Ends a job whose machine hasn't let go of it yet.
	void stop(uint32_t p_job);
	static bool can_run(const Job &p_job, const Object *p_machine);
	void run_pass(bool p_physics, uint64_t &r_pass, double p_delta);

	void check_distance(uint32_t p_job, Object *p_machine, const Node *p_body);
	bool is_within(Job &r_job, Object *p_machine, const Node *p_body);
	const std::vector<Member> &members_of(const StringName &p_group);
	static bool move(Job &r_job, Node *p_body, const Vector3 &p_to, double p_delta);
	void chase(uint32_t p_job, Object *p_machine, Node *p_body, double p_delta);
	static void wander(Job &r_job, Node *p_body, double p_delta);
	static Vector3 random_place(const Job &p_job);
};

/// The lane that serves this machine's scene, or null when the add-on offers none.
Object *fast_lane_for(Object *p_machine);
/// Tells the add-on, once for each body, that it is moved by setting its position.
void note_moved_by_position(Node *p_body);
