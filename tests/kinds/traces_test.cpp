// The kinds that leave something to be seen: particles, and marks on the ground.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/gpu_particles2d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

namespace {

constexpr const char *EMIT = "SCEmitParticlesAction", *MARKS = "SCLeaveMarksAction";

// Call drive_with() before the other helpers: it fills the node pointers that move_to() and
// marks() use without a null check.
class TracesTest : public WithBodies<KindStage> {
protected:
	/// A car on a floor of 100 metres, half a metre above it, with a wheel that a machine watches.
	Node3D *car = nullptr;
	Node3D *wheel = nullptr;
	Node *level = nullptr;

	void drive_with(const Settings &p_settings) {
		// The scene is built on the first call only, so a later call would play another action on
		// the same car.
		if (!car) {
			// Centred at -0.5 and one metre high, the floor has its top at y = 0, which the
			// heights below rely on.
			solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box(Vector3(100, 1, 100)));
			car = solid<StaticBody3D>("Car", Vector3(0, 0.5f, 0), box(Vector3(2, 0.5f, 4)));
			wheel = add<Node3D>("Wheel", car);
			level = add("Level");
			// The trail is looked up under the current scene rather than under the car.
			tree->set_current_scene(level);
		}
		play(Array::make(make(MARKS, p_settings)), {{"colour", Color(1, 0, 0)}}, wheel);
		// One step at the starting place gives the first mark a point to begin from.
		physics();
	}
	void move_to(const Vector3 &p_place) {
		car->set_position(p_place);
		// Exactly one step follows each move, so the action sees the whole distance as a single
		// stride.
		physics();
	}
	// Gives null until a holder with a multimesh exists. The pointer is borrowed from the holder,
	// so fetch it anew after each change instead of keeping it.
	MultiMesh *marks() const {
		auto *holder = Object::cast_to<MultiMeshInstance3D>(level->get_node_or_null("Marks Wheel"));
		return holder ? holder->get_multimesh().ptr() : nullptr;
	}
	// Counts the visible instances, because the instance count is the room set aside by marks_kept
	// and not the marks laid.
	int marks_seen() const { return marks() ? marks()->get_visible_instance_count() : 0; }
};

/// Without a screen, the engine doesn't know where it draws marks.
using ShownTracesTest = TracesTest;

} // namespace

TEST_F(TracesTest, SayWhatTheyDo) {
	expect_summaries({
			{EMIT, {}, "Start the particles"},
			{EMIT, {{"emitting", false}, {"particles_path", ".."}}, "Stop Self"},
			{MARKS, {}, "Leave marks under Self"},
	});
	add<Sprite2D>("Picture");
	const NodePath picture("../../Picture");
	expect_complaints({
			{EMIT, {}, "Emit Particles on Machine: there is no particles node on Self or under it."},
			{EMIT, {{"particles_path", picture}}, "Emit Particles on Machine: Picture is not a particles node"},
			{EMIT, {{"particles_path", "../Nobody"}}, "Emit Particles on Machine: the node picked is not a particles"},
	});
	// Drops earlier warnings so that the count below covers just the two paths.
	warnings.clear();
	for (const char *path : {"../Axle/Wheel", "../Picture"}) {
		play(Array::make(make(MARKS, {{"node_path", path}})));
		physics();
		// The second step would repeat the warning if it were given on every step; two paths must
		// yield two warnings.
		physics();
		memdelete(machine);
	}
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_TRUE(warnings[0].starts_with("Leave Marks on Machine: there is no Wheel to leave marks from"))
			<< warnings[0];
	EXPECT_TRUE(warnings[1].starts_with("Leave Marks on Machine: Picture is not a 3D node")) << warnings[1];
}

// ---- Emit Particles ----

TEST_F(TracesTest, ABurstBeginsAnewOnlyWhenItIsToldTo) {
	GPUParticles2D *sparks = add<GPUParticles2D>("Sparks");
	sparks->set_one_shot(true);
	sparks->set_lifetime(1);
	const auto still_emits_after = [&](const Settings &p_settings) {
		sparks->set_emitting(false);
		sparks->restart();
		// At 0.75 s of a 1 s burst the action plays, and 0.5 s more passes. A restarted burst is
		// then halfway through, while one left alone would have ended at 1.25 s.
		run(0.75);
		play(Array::make(make(EMIT, p_settings)), {}, sparks);
		run(0.5);
		return sparks->is_emitting();
	};
	EXPECT_TRUE(still_emits_after({}));
	EXPECT_FALSE(still_emits_after({{"restart", false}}));
	sparks->restart();
	play(Array::make(make(EMIT, {{"emitting", false}})), {}, sparks);
	EXPECT_FALSE(sparks->is_emitting());
}

TEST_F(TracesTest, SelfThenTheFirstClassFoundBelowEmits) {
	CPUParticles2D *dust = add<CPUParticles2D>("Dust");
	GPUParticles2D *sparks = add<GPUParticles2D>("Sparks", dust);
	CPUParticles3D *smoke = add<CPUParticles3D>("Smoke", add("Chimney", dust));
	const Ref<Resource> stop = make(EMIT, {{"emitting", false}});
	// Dust is Self here, so it alone stops although there are particles below it.
	play(Array::make(stop), {}, dust);
	EXPECT_TRUE(!dust->is_emitting() && sparks->is_emitting() && smoke->is_emitting());
	// Self is now not a particles node, so the search goes below it. Smoke stops although Sparks
	// is less deep: the order of classes decides, not the place in the tree.
	play(Array::make(stop));
	EXPECT_TRUE(sparks->is_emitting() && !smoke->is_emitting());
}

// ---- Leave Marks ----

TEST_F(ShownTracesTest, AWheelLaysAnEvenTrail) {
	drive_with({});
	EXPECT_EQ(marks_seen(), 0);
	for (int i = 1; i <= 60; i++) {
		move_to(Vector3(0, 0.5f, (float)i * 0.125f));
	}
	// 60 steps of 0.125 m make 7.5 m, and 20 marks over it means one for every 0.375 m, or every
	// third step.
	EXPECT_EQ(marks_seen(), 20);
	const Transform3D first = marks()->get_instance_transform(0);
	// A mark is centred on its stretch: halfway from 0 to 0.375 is 0.1875. It lies 0.03 above the
	// floor.
	EXPECT_TRUE(first.origin.is_equal_approx(Vector3(0, 0.03f, 0.1875f))) << first.origin.x << first.origin.y;
	EXPECT_NEAR(first.basis.get_column(0).length(), 0.25, 1e-5) << "as wide as a tyre";
	EXPECT_NEAR(first.basis.get_column(2).length(), 0.375, 1e-5) << "and as long as the way, or it is twice as dark";
	// The trail ended at z = 7.5, so this stride is 0.3 aside and 0.4 ahead, 0.5 m in all; the
	// mark must be longer than 0.52 to overlap.
	move_to(Vector3(0.3f, 0.5f, 7.9f));
	EXPECT_GT(marks()->get_instance_transform(20).basis.get_column(2).length(), std::hypot(0.3, 0.4) + 0.02)
			<< "but without a gap in a bend";
	memdelete(machine);
	EXPECT_EQ(marks_seen(), 21) << "they stay";
}

TEST_F(TracesTest, NoMarksOverAHoleOrAfterAJump) {
	drive_with({});
	// A stride of 2.3 m still counts as driving and gives one long mark, whereas the 7.7 m that
	// follow do not.
	move_to(Vector3(0, 0.5f, 2.3f));
	EXPECT_EQ(marks_seen(), 1);
	move_to(Vector3(0, 0.5f, 10));
	EXPECT_EQ(marks_seen(), 1) << "a teleport";
	// The trail starts again from the landing place, so the next half metre is marked.
	move_to(Vector3(0, 0.5f, 10.5f));
	EXPECT_EQ(marks_seen(), 2);
	move_to(Vector3(0, 5, 11));
	// Back on the floor, but the stride began in the air, so this step only sets a new starting
	// point.
	move_to(Vector3(0, 0.5f, 11.5f));
	EXPECT_EQ(marks_seen(), 2) << "it flew";
	move_to(Vector3(0, 0.5f, 12));
	EXPECT_EQ(marks_seen(), 3);
}

TEST_F(ShownTracesTest, TheOldestMakeRoom) {
	drive_with({{"marks_kept", 3}, {"colour_variable", "colour"}});
	for (int i = 1; i <= 4; i++) {
		move_to(Vector3((float)i, 0.5f, 0));
	}
	EXPECT_EQ(marks_seen(), 3);
	EXPECT_EQ(marks()->get_instance_count(), 3);
	// Marks are centred at 0.5, 1.5, 2.5 and 3.5. The fourth takes slot 0 from the oldest, and
	// slot 1 keeps 1.5.
	EXPECT_FLOAT_EQ(marks()->get_instance_transform(0).origin.x, 3.5f);
	EXPECT_FLOAT_EQ(marks()->get_instance_transform(1).origin.x, 1.5f);

	auto *holder = level->get_node<MultiMeshInstance3D>("Marks Wheel");
	const Ref<StandardMaterial3D> paint = holder->get_material_override();
	EXPECT_EQ(paint->get_albedo(), Color(1, 0, 0));
	set_value("colour", Color(0, 1, 0));
	move_to(Vector3(5, 0.5f, 0));
	// The same material is recoloured at the next step, so marks already laid change colour too.
	EXPECT_EQ(paint->get_albedo(), Color(0, 1, 0));

	// The game takes the drawn marks away, and later the whole holder.
	holder->set_multimesh(nullptr);
	move_to(Vector3(6, 0.5f, 0));
	// The count starts at one again, as the earlier marks went with their multimesh.
	EXPECT_EQ(marks_seen(), 1);
	memdelete(holder);
	move_to(Vector3(7, 0.5f, 0));
	// A new holder must carry the same name, or marks() would find nothing and the count would be
	// 0.
	EXPECT_EQ(marks_seen(), 1);
}
