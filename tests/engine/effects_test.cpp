// What does more than hold values among lights, particles and meshes that are drawn many times.
#include "stage.h"

#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace stage;

// Checks behaviour that goes beyond storing a value: how a particle burst starts and ends, how
// instance data is laid out and guarded, and how meshes and lights resolve their properties. The
// burst test lets engine time pass with run and counts finished signals through a probe. The other
// tests read back directly what they have just set.
class EffectsTest : public Stage {
protected:
	// Takes the particle class as a parameter so that the 2D and 3D kinds are held to the same
	// timing.
	template <typename Particles>
	void expect_burst() {
		Particles *dust = add<Particles>("Dust");
		run(3);
		EXPECT_TRUE(dust->is_emitting()) << "smoke is endless";
		// Emission is stopped first, so that set_emitting(true) in the loop is a real start of the
		// burst.
		dust->set_emitting(false);
		dust->set_lifetime(0.5);
		dust->set_one_shot(true);
		Probe *probe = add<Probe>("Listener");
		dust->connect("finished", callable_mp(probe, &Probe::tell_heard));
		for (const bool again : {false, true}) {
			// The first round starts the burst by switching it on, the second by restart, and both
			// must behave alike.
			again ? dust->restart() : dust->set_emitting(true);
			run(0.4);
			EXPECT_TRUE(dust->is_emitting());
			// Restarting at 0.4 sets the clock back. After 0.8 in total it still emits, although
			// the lifetime is 0.5, and it stops once 0.6 have passed since the restart.
			dust->restart();
			run(0.4);
			EXPECT_TRUE(dust->is_emitting()) << "it began anew";
			run(0.2);
			EXPECT_FALSE(dust->is_emitting());
			// Emission has ended, but the last particles are still alive, so finished has to wait.
			// It then comes exactly once, with none for the burst that was cut short.
			EXPECT_EQ(told("heard"), Log{});
			run(1);
			EXPECT_EQ(told("heard").size(), 1u);
		}
	}
};

TEST_F(EffectsTest, ABurstEndsByItselfAndCanRestart) {
	expect_burst<CPUParticles2D>();
	expect_burst<GPUParticles3D>();
}

TEST_F(EffectsTest, InstancesOfAMultiMeshCanBeReadBack) {
	const Ref<MultiMesh> marks(memnew(MultiMesh));
	marks->set_transform_format(MultiMesh::TRANSFORM_3D);
	marks->set_use_colors(true);
	marks->set_use_custom_data(true);
	// The formats come first because they decide how much room an instance takes and cannot change
	// while instances exist.
	marks->set_instance_count(3);
	// -1 means that all instances are drawn.
	EXPECT_EQ(marks->get_visible_instance_count(), -1);
	const Transform3D place(Basis(Vector3(0, 1, 0), 1), Vector3(1, 2, 3));
	marks->set_instance_transform(2, place);
	marks->set_instance_color(2, Color(1, 0.5f, 0.25f, 0.125f));
	marks->set_instance_custom_data(1, Color(5, 6, 7, 8));
	EXPECT_EQ(marks->get_instance_transform(2), place);
	EXPECT_EQ(marks->get_instance_color(2), Color(1, 0.5f, 0.25f, 0.125f));
	EXPECT_EQ(marks->get_instance_custom_data(1), Color(5, 6, 7, 8));
	// An instance takes 12 numbers for its transform, 4 for colour and 4 for custom data, so three
	// take 60. Instance 2 begins at 40, and the x of its origin ends the first row of four, at 43.
	EXPECT_EQ(marks->get_buffer().size(), 60);
	EXPECT_EQ(marks->get_buffer()[43], 1) << "the place's x";

	// Three requests are refused with an error each: a new format while instances exist, 4 visible
	// out of 3, and index 3 where 2 is the last.
	marks->set_transform_format(MultiMesh::TRANSFORM_2D);
	marks->set_visible_instance_count(4);
	marks->set_instance_transform(3, place);
	EXPECT_EQ(take_errors(), 3u);
	// Dropping all instances makes the change of format possible.
	marks->set_instance_count(0);
	marks->set_transform_format(MultiMesh::TRANSFORM_2D);
	marks->set_instance_count(1);
	marks->set_instance_transform_2d(0, Transform2D(1, Vector2(3, 4)));
	EXPECT_EQ(marks->get_instance_transform_2d(0), Transform2D(1, Vector2(3, 4)));
}

TEST_F(EffectsTest, ALightsNumbersAreProperties) {
	OmniLight3D *lamp = add<OmniLight3D>("Lamp");
	lamp->set("omni_range", 12);
	lamp->set("light_energy", 2.5);
	// The property name and the parameter index must reach the same stored number.
	EXPECT_EQ(lamp->get_param(Light3D::PARAM_RANGE), 12);
	EXPECT_EQ(lamp->get_param(Light3D::PARAM_ENERGY), 2.5f);
}

TEST_F(EffectsTest, AQuadHasOneSurface) {
	const Ref<QuadMesh> quad(memnew(QuadMesh));
	const Ref<Material> paint(memnew(StandardMaterial3D));
	quad->set_material(paint);
	MeshInstance3D *picture = add<MeshInstance3D>("Picture");
	picture->set_mesh(quad);
	EXPECT_EQ(picture->get_surface_override_material_count(), 1);
	// Without an override, the surface falls back to the mesh's own material.
	EXPECT_EQ(picture->get_active_material(0), paint);
	// The default quad is 1 by 1 around the origin and has no depth.
	EXPECT_EQ(picture->get_aabb(), AABB(Vector3(-0.5f, -0.5f, 0), Vector3(1, 1, 0)));

	const Ref<Material> own(memnew(StandardMaterial3D));
	picture->set_surface_override_material(0, own);
	// The copy has to bring the override along. It is not in the tree, so the test deletes it.
	MeshInstance3D *copy = Object::cast_to<MeshInstance3D>(picture->duplicate());
	EXPECT_EQ(copy->get_active_material(0), own);
	// One surface means that index 0 is the only slot, so asking for slot 1 gives nothing.
	EXPECT_EQ(copy->get("surface_material_override/1"), Variant());
	memdelete(copy);
}
