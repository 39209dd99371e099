// Draw Debug: the right lines, in the right place, for as long as they should stay.
#include "kind_stage.h"
#include "kinds/flow/debug_drawings.h"
#include "common/nodes.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>

using namespace stage;

namespace {
// The position in this list is the number that goes into the action's "shape" setting, so LINE is
// 0 and BOX is 3. Putting a new shape anywhere but at the end shifts the numbers of those behind
// it.
enum Shape { LINE, RAY, CIRCLE, BOX };

class DebugDrawingTest : public KindStage {
protected:
	// Takes the settings by value, so run_mode can be added without touching the caller's list.
	// Tests that want a drawing renewed frame by frame call play without run_mode instead.
	void draw_once(Node *p_node, Settings p_settings) {
		p_settings.emplace_back("run_mode", 0);
		play(Array::make(make("SCDrawDebugAction", p_settings)), {}, p_node);
	}
	/// How many drawings are on the screen.
	int seen_in_2d() { return (int)Array(root->get_node<Node>("DrawDebug2D")->get("drawn")).size(); }
	// Both readers look the drawer up by its name under the root and use it unchecked. Something
	// must have been drawn, and a frame must have put the drawer into the tree, before they are
	// called.
	Ref<Mesh> seen_in_3d() { return root->get_node<MeshInstance3D>("DrawDebug3D")->get_mesh(); }
};
} // namespace

// Each case draws one shape and compares the box round all its points with the expected corners.
// The point count tells how the shape is built, since the corners alone would also fit a shape
// with missing strokes.
TEST_F(DebugDrawingTest, DrawsEachShapeWhereTheNodeIs) {
	Node2D *flat = add<Node2D>("Flat");
	flat->set_position(Vector2(100, 50));
	// The scale must stretch a ray but not a size: the target (0, 50) becomes 100 long and ends at
	// y 150, while the circle of radius 32 still reaches from 68 to 132 round x 100.
	flat->set_scale(Vector2(2, 2));
	Node3D *deep = add<Node3D>("Deep");
	deep->set_position(Vector3(1, 2, 3));
	deep->set_scale(Vector3(2, 2, 2));
	// A quarter turn makes swapped axes visible. The ray (3, 0, 0), doubled by the scale, runs 6
	// along negative z, from z 3 to -3. The box of (2, 4, 6) takes 6 along x and 2 along z, and so
	// reaches from -2 to 4 round x 1.
	deep->set_rotation(Vector3(0, (real_t)Math::PI / 2, 0));
	struct Case {
		const char *what;
		Node *node;
		Settings settings;
		int points;
		/// The corners of the space that the drawing takes.
		Vector3 least, most;
	};
	const NodePath to_flat = flat->get_path();
	const NodePath to_deep = deep->get_path();
	// Points come in pairs, one pair for each stroke: 8 for the four sides of a rectangle, 24 for
	// the twelve edges of a box, 192 for three rings of 64. A flat ray has 6, two for the shaft
	// and four for the head, and the head is left out when the ray has no length. Between a flat
	// and a deep node, z is dropped or taken as 0.
	const Case cases[] = {
			{"a line to a place", flat, {{"to_point", Vector2(90, 60)}}, 2, Vector3(90, 50, 0), Vector3(100, 60, 0)},
			{"a line to a node", flat, {{"to_path", to_deep}}, 2, Vector3(1, 2, 0), Vector3(100, 50, 0)},
			{"a ray with its head", flat, {{"shape", RAY}, {"target_position", Vector2(0, 50)}}, 6,
					Vector3(95.206f, 50, 0), Vector3(104.794f, 150, 0)},
			{"a ray without length", flat, {{"shape", RAY}, {"target_position", Vector2()}}, 2, Vector3(100, 50, 0),
					Vector3(100, 50, 0)},
			{"a circle", flat, {{"shape", CIRCLE}, {"radius", 32.0}}, 64, Vector3(68, 18, 0), Vector3(132, 82, 0)},
			{"a rectangle", flat, {{"shape", BOX}, {"size", Vector2(64, 32)}}, 8, Vector3(68, 34, 0),
					Vector3(132, 66, 0)},
			{"a line in space", deep, {{"to_path", to_flat}}, 2, Vector3(1, 2, 0), Vector3(100, 50, 3)},
			{"a ray in space", deep, {{"shape", RAY}, {"target_position", Vector3(3, 0, 0)}}, 2, Vector3(1, 2, -3),
					Vector3(1, 2, 3)},
			{"rings", deep, {{"shape", CIRCLE}, {"radius", 2.0}}, 192, Vector3(-1, 0, 1), Vector3(3, 4, 5)},
			{"a box", deep, {{"shape", BOX}, {"size", Vector3(2, 4, 6)}}, 24, Vector3(-2, 0, 2), Vector3(4, 4, 4)},
	};
	for (const Case &each : cases) {
		draw_once(each.node, each.settings);
		// Asking for the drawer here gives the one that the action has just used, as there is one
		// for each canvas or world. The cast gives both branches a common pointer type.
		Node *drawer = each.node == flat ? (Node *)SCDebugDrawings2D::of(flat) : SCDebugDrawings3D::of(deep);
		const Array drawn = drawer->get("drawn");
		ASSERT_EQ(drawn.size(), 1) << each.what;
		const Array points = Array(drawn[0])[0];
		EXPECT_EQ(points.size(), each.points) << each.what;
		// The box starts at the first point with no size. Started from a default AABB it would
		// take in the origin as well, and the least corner of the first line would be (0, 0, 0)
		// and not (90, 50, 0).
		AABB space(to_vector3(points[0]), Vector3());
		for (const Variant &point : points) {
			space = space.merge(AABB(to_vector3(point), Vector3()));
		}
		EXPECT_LT(space.position.distance_to(each.least), 0.01) << each.what;
		EXPECT_LT(space.get_end().distance_to(each.most), 0.01) << each.what;
		// The next case insists on exactly one drawing, so the list is emptied by hand and the old
		// machine goes before it can add another.
		drawer->set("drawn", Array());
		memdelete(machine);
	}
}

TEST_F(DebugDrawingTest, StaysAsLongAsItShould) {
	Node2D *node = add<Node2D>("Node");
	struct Case {
		const char *what;
		double duration;
		int frames;
	};
	// At 60 frames a second, 0.5 s make 30 frames. A duration of 0 and one shorter than a frame
	// must both still be seen for one frame, or the drawing would never reach the screen.
	for (const Case &each : {Case{"one frame", 0, 1}, {"half a second", 0.5, 30}, {"less than a frame", 0.001, 1}}) {
		draw_once(node, {{"duration", each.duration}});
		int frames = 0;
		for (idle(); seen_in_2d() > 0; idle()) {
			frames++;
		}
		// The tolerance is a whole-number division: 30 / 10 allows 3 frames either way, while 1 /
		// 10 is 0 and so demands exactly one frame.
		EXPECT_NEAR(frames, each.frames, each.frames / 10) << each.what;
		memdelete(machine);
	}
	// The drawer gets one more frame after its last drawing is gone, and by then it must have
	// switched its own processing off.
	idle();
	EXPECT_FALSE(root->get_node<Node>("DrawDebug2D")->is_processing()) << "there is nothing left to do";
}

TEST_F(DebugDrawingTest, FollowsItsNodeEveryFrame) {
	Node3D *node = add<Node3D>("Node");
	for (const bool in_physics : {false, true}) {
		// Without run_mode the action draws again and again. A drawing of the frame before must
		// give way to the new one, or lines would pile up behind the node.
		play(Array::make(make("SCDrawDebugAction", {{"color", Color(0, 1, 0)}})), {}, node);
		machine->set("physics_tick", in_physics);
		run(FRAME);
		for (int i = 0; i < 5; i++) {
			node->set_position(Vector3((real_t)i, 0, 0));
			run(FRAME);
			ASSERT_EQ(seen_in_3d()->get_surface_count(), 1);
			const Array seen = seen_in_3d()->surface_get_arrays(0);
			// The vertices must be the place set just before this one frame, followed by the
			// default target at the origin. A picture that lags a frame would show i - 1 here.
			// This has to hold whether the machine runs in idle or in physics frames.
			EXPECT_EQ(seen[Mesh::ARRAY_VERTEX], Variant(PackedVector3Array({node->get_position(), Vector3()}))) << i;
			EXPECT_EQ(PackedColorArray(seen[Mesh::ARRAY_COLOR])[0], Color(0, 1, 0));
		}
		memdelete(machine);
		// Once the machine is gone nothing renews the line, so the mesh stays but loses its
		// surface.
		run(FRAME * 2);
		EXPECT_EQ(seen_in_3d()->get_surface_count(), 0);
	}
}

TEST_F(DebugDrawingTest, APausedGameKeepsItsPicture) {
	Node2D *node = add<Node2D>("Node");
	play(Array::make(make("SCDrawDebugAction")), {}, node);
	run(FRAME * 2);
	tree->set_pause(true);
	// play puts the newest machine into the member, so the process mode below goes to this second
	// one only. The first stops with the game and can't renew its line, which must stay
	// nonetheless.
	play(Array::make(make("SCDrawDebugAction")), {}, node);
	machine->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	// The first round runs while the game is paused, the second after it goes on. In both, the
	// machine that keeps running must replace its own drawing and not add to it, so the count
	// stays at 2.
	for (const bool paused : {true, false}) {
		tree->set_pause(paused);
		run(0.5);
		EXPECT_EQ(seen_in_2d(), 2) << "one drawing for each machine, whether it goes on or not";
	}
}

TEST_F(DebugDrawingTest, OneDrawerServesACanvas) {
	CanvasLayer *layer = add<CanvasLayer>("Layer");
	Node2D *in_world = add<Node2D>("InWorld");
	Control *on_layer = add<Control>("OnLayer", layer);
	SCDebugDrawings2D *const first = SCDebugDrawings2D::of(in_world);
	EXPECT_EQ(SCDebugDrawings2D::of(add<Node2D>("Other")), first);
	EXPECT_NE(SCDebugDrawings2D::of(on_layer), first);
	// The drawer joins the tree later than it is handed out, so its parent can be asked for only
	// after a frame.
	idle();
	EXPECT_EQ(first->get_parent(), root);
	EXPECT_EQ(SCDebugDrawings2D::of(on_layer)->get_parent(), layer);

	// The old drawer is still alive until the end of the frame. Whoever asks in between must get a
	// new one, or the drawing would vanish together with the old.
	first->queue_free();
	SCDebugDrawings2D *const second = SCDebugDrawings2D::of(in_world);
	EXPECT_NE(second, first);
	idle();
	EXPECT_EQ(SCDebugDrawings2D::of(in_world), second);

	// A node outside the tree has no canvas to draw on, so there is no drawer, and the action must
	// get by without one. No parent owns this node, so the test deletes it itself.
	Node2D *outside = memnew(Node2D);
	EXPECT_EQ(SCDebugDrawings2D::of(outside), nullptr);
	draw_once(outside, {});
	memdelete(outside);

	// A layer that goes at once takes the drawer along that it was to get.
	CanvasLayer *short_lived = add<CanvasLayer>("ShortLived");
	// The id is kept and not the pointer, because ObjectDB can still be asked about an id after
	// the object is gone. The layer is deleted before any frame has run, while the drawer may
	// still be waiting to be added.
	const uint64_t drawer = SCDebugDrawings2D::of(add<Node2D>("Node", short_lived))->get_instance_id();
	memdelete(short_lived);
	idle();
	EXPECT_EQ(ObjectDB::get_instance(drawer), nullptr);
}

/// Without a screen, nobody can tell what was drawn on a canvas.
class ShownDebugDrawingTest : public DebugDrawingTest {};

TEST_F(ShownDebugDrawingTest, ALineIsOnTheScreenWhileItShould) {
	Node2D *node = add<Node2D>("Node");
	node->set_position(Vector2(100, 50));
	draw_once(node, {{"to_point", Vector2(300, 50)}, {"color", Color(1, 0, 0)}, {"duration", 0.2}});
	const auto is_red = [&] {
		// Forces a frame out first, so that the picture read back shows the present state and not
		// an earlier one.
		RenderingServer::get_singleton()->force_draw();
		const Ref<Image> picture = root->get_texture()->get_image();
		// A thin line at y 50 runs along the border between the pixel rows 49 and 50, and either
		// may get the colour. x 200 is halfway between the ends at 100 and 300.
		for (const int y : {49, 50}) {
			if (picture->get_pixel(200, y).is_equal_approx(Color(1, 0, 0))) {
				return true;
			}
		}
		return false;
	};
	run(0.1);
	EXPECT_TRUE(is_red());
	// By now 0.3 s have passed in all, beyond the duration of 0.2 s.
	run(0.2);
	EXPECT_FALSE(is_red());
}

TEST_F(DebugDrawingTest, TellsWhatItDrawsAndWhatItLacks) {
	add<Node2D>("Hero");
	const Variant hero = NodePath("/root/Hero");
	const Variant nobody = NodePath("/root/Nobody");
	const Variant no_place = add("Folder")->get_path();
	expect_complaints({
			{"SCDrawDebugAction", {{"run_mode", 0}}, "Draw Debug on Machine: Self is neither a 2D nor a 3D node"},
			{"SCDrawDebugAction", {{"run_mode", 0}, {"node_path", nobody}},
					"Draw Debug on Machine: Node points at nothing"},
			{"SCDrawDebugAction", {{"run_mode", 0}, {"node_path", hero}, {"to_path", nobody}},
					"Draw Debug on Machine: To points at no node"},
			{"SCDrawDebugAction", {{"run_mode", 0}, {"node_path", hero}, {"to_path", no_place}},
					"Draw Debug on Machine: Folder is neither a 2D nor a 3D node"},
	});
	// With no node_path set, the line speaks of Self. A duration is mentioned only when one is
	// set.
	expect_summaries({
			{"SCDrawDebugAction", {}, "Draw a line from Self to (0, 0, 0)"},
			{"SCDrawDebugAction", {{"to_path", hero}, {"duration", 2.0}}, "Draw a line from Self to Hero for 2 s"},
			{"SCDrawDebugAction", {{"shape", RAY}}, "Draw a ray from Self along (0, -1, 0)"},
			{"SCDrawDebugAction", {{"shape", CIRCLE}}, "Draw a circle of radius 0.5 round Self"},
			{"SCDrawDebugAction", {{"shape", BOX}}, "Draw a box of (1, 1, 1) round Self"},
	});
	// Each shape shows only the settings that it uses. For a line, to_point goes away as soon as
	// to_path is set, because the node then decides where the line ends.
	expect_shown({
			{"SCDrawDebugAction", {}, "shape node_path to_path to_point color duration debug_only"},
			{"SCDrawDebugAction", {{"to_path", hero}}, "shape node_path to_path color duration debug_only"},
			{"SCDrawDebugAction", {{"shape", RAY}}, "shape node_path target_position color duration debug_only"},
			{"SCDrawDebugAction", {{"shape", CIRCLE}}, "shape node_path radius color duration debug_only"},
			{"SCDrawDebugAction", {{"shape", BOX}}, "shape node_path size color duration debug_only"},
	});
	const Ref<Resource> in_2d = make("SCDrawDebugAction");
	// Swaps the defaults meant for metres for ones in pixels: the radius goes from 0.5 to 32. The
	// ray still points down, but y grows downwards in 2D, so -1 becomes 50.
	in_2d->call("suit_2d");
	EXPECT_EQ(in_2d->get("radius"), Variant(32.0));
	EXPECT_EQ(in_2d->get("target_position"), Variant(Vector2(0, 50)));
}
