// Cameras: who shows the view, where the world lies on the screen and back, and the pictures that are taken of it.
#include "stage.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <random>

using namespace stage;

namespace {

// Covers which camera shows the view, how world places map to the screen and back, and the images
// read from the view. The 2D tests move a Camera2D and read the result from the root's canvas
// transform through on_screen, while the 3D tests ask the camera itself to project and unproject.
// Both depend on the size of the root window, 1152 by 648 unless a test sets another. Node moves
// are pushed through with force_update_transform or a run frame before the screen is read, and
// expected errors are counted with take_errors.
class CamerasTest : public Stage {
protected:
	RenderingServer *server = RenderingServer::get_singleton();

	// Uses the canvas transform that the current Camera2D sets on the root. Without such a camera
	// the transform is the identity, and the place comes back unchanged.
	Vector2 on_screen(const Vector2 &p_place) { return root->get_canvas_transform().xform(p_place); }
};

// Compares by distance, since projected places carry rounding errors. The macro ends in an open
// stream so that callers can append their own message. The place is written twice, but the second
// copy is evaluated only when the check fails.
#define EXPECT_PLACE(m_place, m_expected, m_hair)                                                                      \
	EXPECT_LT((m_place).distance_to(m_expected), m_hair) << testing::PrintToString(m_place)

// Runs the same story for either kind of camera, with p_shown telling which one the root shows
// now. It needs a root without such a camera and leaves it that way, as the first and last checks
// demand.
template <typename Camera, typename F>
void expect_one_to_show(Window *p_root, F p_shown) {
	const auto make = [&] {
		Camera *camera = memnew(Camera);
		p_root->add_child(camera);
		return camera;
	};
	EXPECT_EQ(p_shown(), nullptr);
	// The first camera to enter takes the empty view, and the later two leave it alone until one
	// of them asks.
	Camera *first = make(), *second = make(), *third = make();
	EXPECT_EQ(p_shown(), first);
	third->make_current();
	EXPECT_EQ(p_shown(), third);
	EXPECT_TRUE(third->is_current());
	EXPECT_FALSE(first->is_current());
	// Deleting a camera that is not shown must not disturb the view. It also leaves first as the
	// sole successor when third goes.
	memdelete(second);
	EXPECT_EQ(p_shown(), third);
	memdelete(third);
	EXPECT_EQ(p_shown(), first);
	// Removed but not deleted, first is still a valid object, so the view has to let go of it by
	// itself and accept it again on its return.
	p_root->remove_child(first);
	EXPECT_EQ(p_shown(), nullptr);
	p_root->add_child(first);
	EXPECT_EQ(p_shown(), first);
	memdelete(first);
	EXPECT_EQ(p_shown(), nullptr);
}

TEST_F(CamerasTest, OneOfEachKindShowsTheViewAndTheNextTakesItsPlace) {
	expect_one_to_show<Camera2D>(root, [this] { return root->get_camera_2d(); });
	expect_one_to_show<Camera3D>(root, [this] { return root->get_camera_3d(); });
}

TEST_F(CamerasTest, ASwitchedOffCamera2DMakesWay) {
	Camera2D *player = add<Camera2D>("Player");
	Camera2D *boss = memnew(Camera2D);
	// Switched off before it enters the tree, so it is never a candidate until it is enabled
	// below.
	boss->set_enabled(false);
	root->add_child(boss);
	// A disabled camera is refused with one error, and player goes on showing the view.
	boss->make_current();
	EXPECT_EQ(take_errors(), 1u);
	player->set_enabled(false);
	EXPECT_EQ(root->get_camera_2d(), nullptr);
	// The view is vacant here, so enabling boss is enough to fill it, without another
	// make_current.
	boss->set_enabled(true);
	EXPECT_EQ(root->get_camera_2d(), boss);
	// Coming back does not win the view from a camera that already holds it. Player gets it again
	// when boss is switched off.
	player->set_enabled(true);
	EXPECT_EQ(root->get_camera_2d(), boss);
	boss->set_enabled(false);
	EXPECT_EQ(root->get_camera_2d(), player);
}

TEST_F(CamerasTest, ATickedCamera3DTakesTheViewOverWheneverItComes) {
	Camera3D *first = add<Camera3D>("First");
	Camera3D *ticked = memnew(Camera3D);
	// Set while outside the tree, the wish is remembered and takes effect on entry, even though
	// first already shows the view.
	ticked->set("current", true);
	root->add_child(ticked);
	EXPECT_EQ(root->get_camera_3d(), ticked);
	// Leaving the tree gives the view to first but does not clear the wish, so adding the camera
	// again takes the view back.
	root->remove_child(ticked);
	EXPECT_EQ(root->get_camera_3d(), first);
	root->add_child(ticked);
	EXPECT_EQ(root->get_camera_3d(), ticked);
	// Giving up the view passes it to the other camera in the tree. With two cameras it therefore
	// swings back and forth, as the next two lines show.
	ticked->set_current(false);
	EXPECT_EQ(root->get_camera_3d(), first);
	first->set_current(false);
	EXPECT_EQ(root->get_camera_3d(), ticked);
}

TEST_F(CamerasTest, CamerasMayGoInsideAnySignal) {
	Camera2D *flat = add<Camera2D>("Flat");
	Camera3D *deep = add<Camera3D>("Deep");
	Camera2D *flat_next = add<Camera2D>("FlatNext");
	Camera3D *deep_next = add<Camera3D>("DeepNext");
	Probe *ear = add<Probe>("Ear");
	// Somebody who is told of the exit wants them back.
	ear->reaction = [&](const std::string &p_what) {
		if (p_what == "heard") {
			flat->set_enabled(false);
			flat->set_enabled(true);
			flat->make_current();
			deep->make_current();
		}
	};
	// The signal passes the leaving child, which unbind(1) drops because tell_heard takes no
	// arguments. One shot limits the reaction to a single removal, so it is connected again for
	// the second.
	root->connect("child_exiting_tree", callable_mp(ear, &Probe::tell_heard).unbind(1), Object::CONNECT_ONE_SHOT);
	root->remove_child(flat);
	EXPECT_EQ(take_errors(), 1u);
	root->connect("child_exiting_tree", callable_mp(ear, &Probe::tell_heard).unbind(1), Object::CONNECT_ONE_SHOT);
	root->remove_child(deep);
	EXPECT_EQ(take_errors(), 1u);
	EXPECT_EQ(root->get_camera_2d(), flat_next);
	EXPECT_EQ(root->get_camera_3d(), deep_next);
	// The reaction above still refers to these two cameras, so it has to be replaced before the
	// ear hears anything again.
	memdelete(flat);
	memdelete(deep);

	// This time the cameras are deleted from inside the signal that comes just before drawing. The
	// frame must finish without touching them.
	ear->reaction = [&](const std::string &p_what) {
		if (p_what == "heard") {
			memdelete(flat_next);
			memdelete(deep_next);
		}
	};
	server->connect("frame_pre_draw", callable_mp(ear, &Probe::tell_heard), Object::CONNECT_ONE_SHOT);
	// Moving the camera gives the frame a change to apply to the view before the camera vanishes.
	flat_next->set_position(Vector2(5, 5));
	idle();
	EXPECT_EQ(root->get_camera_2d(), nullptr);
	EXPECT_EQ(root->get_camera_3d(), nullptr);
	// With the last Camera2D gone, the canvas falls back to the identity instead of keeping the
	// old view.
	EXPECT_EQ(root->get_canvas_transform(), Transform2D());
}

TEST_F(CamerasTest, ACamera2DPutsItsPlaceInTheMiddle) {
	Camera2D *camera = add<Camera2D>("Camera");
	// Half of 1152 by 648 is (576, 324), where the camera's own place, the origin, must appear.
	EXPECT_PLACE(on_screen(Vector2()), Vector2(576, 324), 1e-3);
	camera->set_position(Vector2(1000, 500));
	// A node's move is otherwise announced later in the frame. Without this call the canvas
	// transform would still belong to the old position.
	camera->force_update_transform();
	camera->set_zoom(Vector2(2, 2));
	// The point lies 100 to the right of the camera, and a zoom of 2 makes that 200 pixels: 576 +
	// 200 = 776.
	EXPECT_PLACE(on_screen(Vector2(1100, 500)), Vector2(776, 324), 1e-3);
	camera->set_offset(Vector2(10, -10));
	// The offset moves the middle to (1010, 490). The point is then 90 to the right and 10 below,
	// doubled by the zoom: 576 + 180 = 756 and 324 + 20 = 344.
	EXPECT_PLACE(on_screen(Vector2(1100, 500)), Vector2(756, 344), 1e-3);
	camera->set_offset(Vector2());

	camera->set_rotation(Math_PI / 2);
	camera->force_update_transform();
	// Rotation is ignored by default, so the picture is the same as before the turn.
	EXPECT_PLACE(on_screen(Vector2(1100, 500)), Vector2(776, 324), 1e-3);
	camera->set_ignore_rotation(false);
	// Once the quarter turn counts, what lay 100 to the right lies above the middle, at 324 - 200
	// = 124.
	EXPECT_PLACE(on_screen(Vector2(1100, 500)), Vector2(576, 124), 1e-3);
	camera->set_ignore_rotation(true);

	// No update is forced here: a new window size alone must move the middle to (400, 300).
	root->set_size(Vector2i(800, 600));
	EXPECT_PLACE(on_screen(Vector2(1000, 500)), Vector2(400, 300), 1e-3);
	camera->set_anchor_mode(Camera2D::ANCHOR_MODE_FIXED_TOP_LEFT);
	// The camera's place now maps to the top left corner rather than to the middle.
	EXPECT_PLACE(on_screen(Vector2(1000, 500)), Vector2(), 1e-3);
	camera->set_enabled(false);
	EXPECT_EQ(on_screen(Vector2(1000, 500)), Vector2(1000, 500));
}

// The view is 400 by 200 and the limits span 0 to 1000 on both axes. Each case sets the whole
// camera anew and compares the world place found at the screen's top left corner.
TEST_F(CamerasTest, LimitsHoldTheViewAndAShakeMayPassThem) {
	root->set_size(Vector2i(400, 200));
	Camera2D *camera = add<Camera2D>("Camera");
	camera->set_limit(SIDE_LEFT, 0);
	camera->set_limit(SIDE_TOP, 0);
	camera->set_limit(SIDE_RIGHT, 1000);
	camera->set_limit(SIDE_BOTTOM, 1000);
	struct Case {
		const char *what;
		Vector2 place, offset, zoom, top_left;
		// In radians. Cases that leave it out are not turned.
		double turn = 0.0;
	};
	// At a zoom of 0.25 the view is 1600 by 800. It is wider than the limits, so the left one wins
	// and x is 0, while y is held at 1000 - 800 = 200. The shake is added after the limits, which
	// is why it may reach -7. Turned by a quarter, the view covers 200 by 400 of the world, and
	// the screen's top left is the top right corner of that area, (200, 0).
	for (const Case &c : {Case{"free", {500, 500}, {}, {1, 1}, {300, 400}}, {"left and top", {-50, 20}, {}, {1, 1}, {}},
				 {"right and bottom", {990, 2000}, {}, {1, 1}, {600, 800}},
				 {"a shake at the edge", {0, 0}, {-7, 5}, {1, 1}, {-7, 5}}, {"zoomed", {0, 0}, {}, {2, 2}, {}},
				 {"larger than the limits", {990, 990}, {}, {0.25, 0.25}, {0, 200}},
				 {"turned by a quarter", {0, 0}, {}, {1, 1}, {200, 0}, Math_PI / 2}}) {
		camera->set_position(c.place);
		camera->set_rotation(c.turn);
		camera->set_ignore_rotation(c.turn == 0.0);
		camera->set_offset(c.offset);
		camera->set_zoom(c.zoom);
		camera->force_update_transform();
		// Inverting the canvas transform turns the screen's origin into the world place that is
		// shown there.
		EXPECT_PLACE(root->get_canvas_transform().affine_inverse().xform(Vector2()), c.top_left, 1e-2) << c.what;
	}
}

TEST_F(CamerasTest, FramesAreDrawnOnceAfterEverythingInThem) {
	Probe *player = add<Probe>("Player");
	Node2D *body = add<Node2D>("Body");
	add<Camera2D>("Camera", body);
	Probe *ear = add<Probe>("Server");
	std::vector<Vector2> drawn_at;
	player->reaction = [&](const std::string &p_what) {
		// Moved as late as a frame allows.
		if (p_what == "process") {
			// Deferring a deferred call queues the move while the queue is already being worked
			// off. The frame must empty the queue completely before it draws.
			body->call_deferred("call_deferred", "translate", Vector2(100, 0));
		}
	};
	ear->reaction = [&](const std::string &p_what) {
		if (p_what == "heard") {
			drawn_at.push_back(on_screen(Vector2()));
		}
	};
	server->connect("frame_pre_draw", callable_mp(ear, &Probe::tell_heard));
	server->connect("frame_post_draw", callable_mp(ear, &Probe::tell_heard));
	idle();
	// One frame gives two entries, one before and one after drawing. Both already see the camera
	// moved by 100: 576 - 100 = 476.
	EXPECT_EQ(drawn_at, (std::vector<Vector2>{Vector2(476, 324), Vector2(476, 324)}));
	// A physics step draws nothing, so the count stays at 2.
	physics();
	EXPECT_EQ(drawn_at.size(), 2u);
	// Pausing the tree does not stop drawing, so one more frame adds two entries.
	tree->set_pause(true);
	idle();
	EXPECT_EQ(drawn_at.size(), 4u);
}

TEST_F(CamerasTest, ACamera3DShowsTheWorldAtItsAngle) {
	Camera3D *camera = add<Camera3D>("Camera");
	EXPECT_PLACE(camera->unproject_position(Vector3(0, 0, -10)), Vector2(576, 324), 1e-2);
	// The default angle is 75 degrees from top to bottom. At depth 10 the upper edge lies at 10 *
	// tan(37.5°) = 7.673.
	EXPECT_PLACE(camera->unproject_position(Vector3(0, 7.673, -10)), Vector2(576, 0), 0.1);
	EXPECT_PLACE(camera->project_position(Vector2(576, 324), 10), Vector3(0, 0, -10), 1e-4);
	// The second argument is the depth along the camera's axis, not the length of the ray, so z is
	// exactly -10 at the edge of the screen too.
	EXPECT_PLACE(camera->project_position(Vector2(576, 0), 10), Vector3(0, 7.673, -10), 1e-3);

	EXPECT_FALSE(camera->is_position_behind(Vector3(0, 0, -1)));
	EXPECT_TRUE(camera->is_position_behind(Vector3(0, 0, 1)));
	// What lies to the right behind it is shown on the left.
	EXPECT_LT(camera->unproject_position(Vector3(1, 0, 10)).x, 576);
	// This point lies in the camera's own plane, where depth is 0 and a plain perspective division
	// would not give a finite result.
	EXPECT_TRUE(camera->unproject_position(Vector3(1, 1, 0)).is_finite());

	camera->set_h_offset(2);
	camera->set_v_offset(1);
	camera->set_rotation(Vector3(0, Math_PI / 2, 0));
	// Turned by a quarter to the left, the camera looks along -x and its right is -z. The offsets
	// follow the turn: 2 to the right gives z = -2, 1 up gives y = 1.
	EXPECT_PLACE(camera->unproject_position(Vector3(-10, 1, -2)), Vector2(576, 324), 1e-2);

	root->remove_child(camera);
	// Outside the tree there is no viewport to measure against. Both calls give an empty result
	// and log one error each.
	EXPECT_EQ(camera->unproject_position(Vector3(0, 0, -10)), Vector2());
	EXPECT_TRUE(camera->get_frustum().is_empty());
	EXPECT_EQ(take_errors(), 2u);
	memdelete(camera);
}

/// The six planes, the way to the screen and the way back must all mean the same world.
TEST_F(CamerasTest, PlanesPlacesAndRaysAgree) {
	// A fixed seed repeats the same rounds on each run of a build, so a reported round number can
	// be looked up again.
	std::mt19937 random(3);
	const auto number = [&](double p_from, double p_to) {
		return std::uniform_real_distribution<double>(p_from, p_to)(random);
	};
	const auto place = [&](double p_most) {
		return Vector3(number(-p_most, p_most), number(-p_most, p_most), number(-p_most, p_most));
	};
	// The camera rides on a moved and scaled parent, so the results have to hold for its global
	// transform and not just its own.
	Node3D *car = add<Node3D>("Car");
	Camera3D *camera = add<Camera3D>("Camera", car);
	camera->set_near(0.5);
	camera->set_far(30);
	camera->set_size(15);
	const Rect2 view = root->get_visible_rect();
	int seen = 0, unseen = 0;
	for (int round = 0; round < 3000; round++) {
		// Cycles through perspective, orthogonal and frustum. The angle matters to the first, the
		// size to the other two.
		camera->set_projection(Camera3D::ProjectionType(round % 3));
		camera->set_fov(number(20, 120));
		camera->set_h_offset(number(-2, 2));
		car->set_position(place(5));
		car->set_scale(Vector3(2, 2, 2));
		camera->set_rotation(place(3));
		const Vector3 thing = place(15);
		const Vector2 pixel = camera->unproject_position(thing);
		// The camera looks along -z, hence the sign. xform_inv needs a basis without scale, so
		// this relies on the camera transform leaving out the car's scale of 2.
		const double depth = -camera->get_camera_transform().xform_inv(thing).z;

		// The planes face outwards, so a positive distance means outside that plane. The thing is
		// inside when even the largest of the six distances is negative.
		double farthest_out = -1e9;
		const TypedArray<Plane> planes = camera->get_frustum();
		ASSERT_EQ(planes.size(), 6);
		for (int i = 0; i < 6; i++) {
			farthest_out = std::max<double>(farthest_out, Plane(planes[i]).distance_to(thing));
		}
		// On the border, rounding decides.
		if (std::abs(farthest_out) > 1e-3) {
			// The pixel alone is not enough, because a thing behind the camera or beyond the far
			// plane can also land within the view.
			const bool on_screen = view.has_point(pixel) && depth > 0.5 && depth < 30;
			EXPECT_EQ(farthest_out < 0, on_screen) << "round " << round;
			(on_screen ? seen : unseen)++;
		}
		if (farthest_out < 0) {
			EXPECT_FALSE(camera->is_position_behind(thing));
			EXPECT_PLACE(camera->project_position(pixel, depth), thing, 1e-2);
			const Vector3 from = camera->project_ray_origin(pixel), along = camera->project_ray_normal(pixel);
			// A ray is followed by straight distance, unlike project_position, which takes the
			// depth.
			EXPECT_PLACE(from + along * from.distance_to(thing), thing, 1e-2);
		}
	}
	// Guards the test itself: if nearly all things fell on one side, the comparisons above would
	// prove little.
	EXPECT_GT(seen, 100);
	EXPECT_GT(unseen, 100);
}

TEST_F(CamerasTest, APictureHasTheViewsSizeAndTheClearColour) {
	EXPECT_EQ(server->get_default_clear_color(), Color(0.3, 0.3, 0.3));
	server->set_default_clear_color(Color(1, 0.5, 0));
	const Ref<Texture2D> texture = root->get_texture();
	EXPECT_EQ(texture->get_size(), Vector2(1152, 648));
	// Asking again must give the same texture object, not a new one.
	EXPECT_EQ(texture.ptr(), root->get_texture().ptr());
	const Ref<Image> picture = texture->get_image();
	ASSERT_TRUE(picture.is_valid());
	EXPECT_EQ(picture->get_size(), Vector2i(1152, 648));
	// The last column is 1151 and the last row 647, so these pixels show that the colour reaches
	// the edges. Half of 255 is rounded up to 128, which is 80 in hex.
	for (const Vector2i &pixel : {Vector2i(0, 0), Vector2i(1151, 0), Vector2i(600, 647)}) {
		EXPECT_EQ(picture->get_pixel(pixel.x, pixel.y).to_html(), "ff8000ff");
	}
	root->set_size(Vector2i(300, 200));
	// The texture was fetched before the resize and still follows the view, while each image is a
	// snapshot with the size of its moment.
	EXPECT_EQ(texture->get_image()->get_size(), Vector2i(300, 200));
}

TEST_F(CamerasTest, SavedPicturesAreRealFiles) {
	const Ref<Image> picture = Image::create_empty(2, 2, false, Image::FORMAT_RGBA8);
	picture->set_pixel(0, 0, Color(1, 0, 0));
	picture->set_pixel(1, 0, Color(0, 1, 0, 0.5));
	picture->set_pixel(0, 1, Color(0, 0, 1));
	picture->set_pixel(1, 1, Color(1, 1, 1, 0));
	EXPECT_EQ(picture->save_png("user://picture.png"), OK);
	// As another program writes the same picture.
	EXPECT_EQ(FileAccess::get_file_as_bytes("user://picture.png").hex_encode(),
			"89504e470d0a1a0a0000000d494844520000000200000002080600000072b60d240000001d494441547801011200edff00ff0000ff"
			"00ff"
			"0080000000ffffffffff0043d30879b7e1a5b70000000049454e44ae426082");
	EXPECT_EQ(root->get_texture()->get_image()->save_png("user://picture.png"), OK);

	EXPECT_EQ(picture->save_png("user://no such folder/picture.png"), ERR_CANT_CREATE);
	const Ref<Image> empty = memnew(Image);
	EXPECT_TRUE(empty->is_empty());
	EXPECT_NE(empty->save_png("user://picture.png"), OK);
	EXPECT_TRUE(Image::create_empty(0, 5, false, Image::FORMAT_RGB8).is_null());
	// One error each for the missing folder, the empty picture and the width of 0.
	EXPECT_EQ(take_errors(), 3u);
}

} // namespace
