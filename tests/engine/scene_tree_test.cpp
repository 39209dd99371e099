// The tree: who is called when, under which name a node is found, and that anything may be freed at any time.
#include "stage.h"

#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace stage;

class SceneTreeTest : public Stage {};

TEST_F(SceneTreeTest, EntersFromTheTopAndIsReadyFromTheChildrenUp) {
	Probe *house = memnew(Probe);
	house->set_name("House");
	house->log = &log;
	Probe *door = add<Probe>("Door", house);
	add<Probe>("Lock", door);
	add<Probe>("Window", house);
	EXPECT_TRUE(log.empty());

	root->add_child(house);
	EXPECT_EQ(told(),
			(Log{"House enter", "Door enter", "Lock enter", "Window enter", "Lock ready", "Door ready", "Window ready",
					"House ready"}));

	root->remove_child(house);
	EXPECT_EQ(told(), (Log{"Window exit", "Lock exit", "Door exit", "House exit"}));

	root->add_child(house);
	EXPECT_TRUE(told("ready").empty());
	root->remove_child(house);
	door->request_ready();
	root->add_child(house);
	EXPECT_EQ(told("ready"), Log{"Door ready"});
}

TEST_F(SceneTreeTest, ChildrenAddedWhileReadyAreReadyAtOnce) {
	Probe *house = memnew(Probe);
	house->set_name("House");
	house->log = &log;
	house->reaction = [&](const std::string &p_what) {
		if (p_what == "ready") {
			EXPECT_TRUE(house->is_node_ready());
			add<Probe>("Cat", house);
			log.push_back("added");
		}
	};
	root->add_child(house);
	EXPECT_EQ(told(), (Log{"House enter", "House ready", "Cat enter", "Cat ready", "added"}));
}

TEST_F(SceneTreeTest, ReparentKeepsThePlaceAndDoesNotReadyAgain) {
	Node3D *ship = add<Node3D>("Ship");
	ship->set_position(Vector3(10, 0, 0));
	ship->set_rotation_degrees(Vector3(0, 90, 0));
	Node3D *crate = add<Node3D>("Crate");
	crate->set_global_position(Vector3(1, 2, 3));
	Probe *label = add<Probe>("Label", crate);
	told();

	crate->reparent(ship);
	EXPECT_EQ(crate->get_parent(), ship);
	EXPECT_TRUE(crate->get_global_position().is_equal_approx(Vector3(1, 2, 3)));
	EXPECT_EQ(told(), (Log{"Label exit", "Label enter"}));
	EXPECT_TRUE(label->is_node_ready());

	ship->translate(Vector3(0, 5, 0));
	EXPECT_TRUE(crate->get_global_position().is_equal_approx(Vector3(1, 7, 3)));
}

TEST_F(SceneTreeTest, SiblingsNeverShareAName) {
	struct Case {
		const char *taken;
		const char *wanted;
		const char *readable;
	};
	for (const Case &c : {Case{"Door", "Lamp", "Lamp"}, Case{"Door", "Door", "Door2"}, Case{"Lamp7", "Lamp7", "Lamp8"},
				 Case{"Lamp09", "Lamp09", "Lamp10"}, Case{"A", "B/C:D", "B_C_D"}}) {
		Node *parent = add("Parent");
		add(c.taken, parent);
		Node *child = memnew(Node);
		child->set_name(c.wanted);
		parent->add_child(child, true);
		EXPECT_EQ(String(child->get_name()), c.readable);

		// Without readable names a taken one is replaced by one that nobody would choose.
		Node *quick = add(c.taken, parent);
		EXPECT_TRUE(quick->get_name().begins_with("@Node@")) << c.taken;
		quick->set_name(c.taken);
		EXPECT_FALSE(quick->get_name().begins_with("@"));
		EXPECT_NE(quick->get_name(), StringName(c.taken));
		memdelete(parent);
	}
}

TEST_F(SceneTreeTest, ManySiblingsAreFoundByNameAfterEveryChange) {
	Node *crowd = add("Crowd");
	for (int i = 0; i < 100; i++) {
		add(("Man" + std::to_string(i)).c_str(), crowd);
	}
	Node *one = crowd->get_node_or_null(NodePath("Man50"));
	ASSERT_TRUE(one);
	one->set_name("Joe");
	EXPECT_EQ(crowd->get_node_or_null(NodePath("Joe")), one);
	EXPECT_EQ(crowd->get_node_or_null(NodePath("Man50")), nullptr);
	memdelete(one);
	EXPECT_EQ(crowd->get_node_or_null(NodePath("Joe")), nullptr);
	while (crowd->get_child_count() > 1) {
		memdelete(crowd->get_child(0));
	}
	EXPECT_EQ(crowd->get_child(0), crowd->get_node_or_null(NodePath("Man99")));
}

TEST_F(SceneTreeTest, PathsLeadThereAndBack) {
	Node *house = add("House");
	Node *door = add("Door", house);
	Node *lock = add("Lock", door);
	Node *window = add("Window", house);
	lock->set_owner(house);
	lock->set_unique_name_in_owner(true);

	struct Case {
		Node *from;
		const char *path;
		Node *to;
	};
	for (const Case &c : {Case{house, "Door/Lock", lock}, Case{lock, "..", door}, Case{lock, "../../Window", window},
				 Case{window, "/root/House/Door", door}, Case{door, ".", door}, Case{house, "%Lock", lock},
				 Case{lock, "%Lock", lock}, Case{house, "Lock", nullptr}, Case{house, "", nullptr},
				 Case{house, "../../../..", nullptr}, Case{house, "/House", nullptr}}) {
		EXPECT_EQ(c.from->get_node_or_null(NodePath(c.path)), c.to) << c.path;
	}
	for (Node *from : {house, door, lock, window, (Node *)root}) {
		for (Node *to : {house, door, lock, window, (Node *)root}) {
			EXPECT_EQ(from->get_node_or_null(from->get_path_to(to)), to)
					<< String(from->get_path_to(to)).utf8().get_data();
		}
	}
	EXPECT_EQ(String(lock->get_path()), "/root/House/Door/Lock");
}

TEST_F(SceneTreeTest, SearchesInTreeOrderAndFindsDerivedClasses) {
	Node *house = add("House");
	Node *cellar = add<Node2D>("Cellar", house);
	Node *barrel = add<Node2D>("Barrel", cellar);
	Node *roof = add<Timer>("Roof", house);
	Node *hidden = memnew(Node);
	hidden->set_name("Hidden");
	house->add_child(hidden, false, Node::INTERNAL_MODE_FRONT);

	const auto found = [&](const char *p_pattern, const char *p_type) {
		return Array(house->find_children(p_pattern, p_type, true, false));
	};
	EXPECT_EQ(found("*", ""), (Array{hidden, cellar, barrel, roof}));
	EXPECT_EQ(found("*", "CanvasItem"), (Array{cellar, barrel}));
	EXPECT_EQ(found("*r*", ""), (Array{cellar, barrel}));
	EXPECT_EQ(house->find_child("B*", true, false), barrel);
	EXPECT_EQ(house->find_child("B*", true, true), nullptr);
	EXPECT_EQ(house->get_child_count(), 2);
	EXPECT_EQ(house->get_child(0), cellar);
	EXPECT_EQ(cellar->get_index(), 0);
	EXPECT_EQ(cellar->get_index(true), 1);
}

TEST_F(SceneTreeTest, NodesRunByPriorityThenByPlace) {
	Probe *first = add<Probe>("First");
	Probe *second = add<Probe>("Second");
	Probe *child = add<Probe>("Child", first);
	idle();
	EXPECT_EQ(told("process"), (Log{"First process", "Child process", "Second process"}));
	physics();
	EXPECT_EQ(told("physics").size(), 3u);

	second->set_process_priority(-1);
	idle();
	EXPECT_EQ(told("process"), (Log{"Second process", "First process", "Child process"}));

	second->set_process_priority(0);
	root->move_child(second, 0);
	child->set_process(false);
	idle();
	EXPECT_EQ(told("process"), (Log{"Second process", "First process"}));
}

TEST_F(SceneTreeTest, WhoeverIsAddedInAFrameRunsInTheNext) {
	Probe *a = add<Probe>("A");
	Probe *b = add<Probe>("B");
	Probe *c = add<Probe>("C");
	a->reaction = [&](const std::string &p_what) {
		if (p_what == "process") {
			a->reaction = nullptr;
			add<Probe>("D");
			b->set_process(false);
			memdelete(c);
		}
	};
	idle();
	EXPECT_EQ(told("process"), Log{"A process"});
	b->set_process(true);
	idle();
	EXPECT_EQ(told("process"), (Log{"A process", "B process", "D process"}));
}

TEST_F(SceneTreeTest, ProcessModesDecideWhoRunsWhilePaused) {
	struct Case {
		Node::ProcessMode parent;
		Node::ProcessMode child;
		bool runs;
		bool runs_paused;
	};
	const Node::ProcessMode inherit = Node::PROCESS_MODE_INHERIT;
	for (const Case &c : {Case{inherit, inherit, true, false}, Case{inherit, Node::PROCESS_MODE_ALWAYS, true, true},
				 Case{inherit, Node::PROCESS_MODE_WHEN_PAUSED, false, true},
				 Case{Node::PROCESS_MODE_ALWAYS, inherit, true, true},
				 Case{Node::PROCESS_MODE_ALWAYS, Node::PROCESS_MODE_PAUSABLE, true, false},
				 Case{Node::PROCESS_MODE_DISABLED, inherit, false, false},
				 Case{Node::PROCESS_MODE_DISABLED, Node::PROCESS_MODE_ALWAYS, true, true}}) {
		Node *parent = add("Parent");
		Probe *child = add<Probe>("Child", parent);
		parent->set_process_mode(c.parent);
		child->set_process_mode(c.child);
		EXPECT_EQ(child->can_process(), c.runs);
		told();
		tree->set_pause(true);
		EXPECT_EQ(child->can_process(), c.runs_paused);
		const Log change = c.runs == c.runs_paused ? Log{} : Log{c.runs_paused ? "Child unpaused" : "Child paused"};
		EXPECT_EQ(told(), change);
		idle();
		EXPECT_EQ(told().size(), c.runs_paused ? 1u : 0u);
		tree->set_pause(false);
		memdelete(parent);
	}
}

TEST_F(SceneTreeTest, DisablingReachesThoseThatInherit) {
	Node *parent = add("Parent");
	Probe *child = add<Probe>("Child", parent);
	add<Probe>("Free", parent)->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	told();
	parent->set_process_mode(Node::PROCESS_MODE_DISABLED);
	EXPECT_EQ(told(), (Log{"Child paused", "Child disabled"}));
	Node *late = memnew(Node);
	child->reaction = [&](const std::string &p_what) {
		if (p_what == "enabled") {
			parent->add_child(late);
		}
	};
	parent->set_process_mode(Node::PROCESS_MODE_INHERIT);
	EXPECT_EQ(told(), (Log{"Child unpaused", "Child enabled"}));
	EXPECT_TRUE(child->can_process());
	EXPECT_EQ(take_errors(), 1u) << "a parent takes no child while it tells those that it has";
	memdelete(late);
}

TEST_F(SceneTreeTest, GroupsFollowTheTreeAndMembersMayGo) {
	Node *a = add("A");
	Node *b = add("B");
	Node *c = add("C", a);
	for (Node *node : {b, c, a}) {
		node->add_to_group("guests");
	}
	EXPECT_EQ(Array(tree->get_nodes_in_group("guests")), (Array{a, c, b}));
	root->move_child(b, 0);
	EXPECT_EQ(tree->get_first_node_in_group("guests"), b);
	memdelete(a);
	EXPECT_EQ(Array(tree->get_nodes_in_group("guests")), Array{b});
	tree->call_group("guests", "queue_free");
	EXPECT_EQ(tree->get_node_count_in_group("guests"), 1);
	idle();
	EXPECT_EQ(tree->get_node_count_in_group("guests"), 0);
}

TEST_F(SceneTreeTest, AFrameHasTheEnginesOrder) {
	Probe *node = add<Probe>("Node");
	const auto note = [this](const char *p_what) { return [this, p_what] { log.push_back(p_what); }; };
	const auto connect = [&](Object *p_from, const char *p_signal, std::function<void()> p_call) {
		Probe *ear = memnew(Probe);
		ear->reaction = [p_call](const std::string &p_what) {
			if (p_what == "heard") {
				p_call();
			}
		};
		node->add_child(ear);
		ear->set_process(false);
		ear->set_physics_process(false);
		p_from->connect(p_signal, callable_mp(ear, &Probe::tell_heard));
	};
	connect(tree, "process_frame", note("process_frame"));
	connect(tree, "physics_frame", note("physics_frame"));
	connect(*tree->create_timer(FRAME / 2), "timeout", note("timer"));
	Ref<Tween> tween = tree->create_tween();
	tween->tween_interval(FRAME / 2);
	connect(*tween, "finished", note("tween"));
	node->reaction = [&](const std::string &p_what) {
		if (p_what == "process") {
			EXPECT_FALSE(Engine::get_singleton()->is_in_physics_frame());
			callable_mp(node, &Probe::tell_heard).call_deferred();
			node->queue_free();
		} else if (p_what == "physics") {
			EXPECT_TRUE(Engine::get_singleton()->is_in_physics_frame());
		}
	};
	told();
	engine::iterate(FRAME);
	EXPECT_EQ(told(),
			(Log{"physics_frame", "Node physics", "process_frame", "Node process", "Node heard", "Node deleted",
					"Node exit"}));
}

TEST_F(SceneTreeTest, PhysicsCatchesUpAndCountersTellTheFrames) {
	Probe *node = add<Probe>("Node");
	Engine *counters = Engine::get_singleton();
	const uint64_t physics_before = counters->get_physics_frames();
	const uint64_t idle_before = counters->get_process_frames();
	const uint64_t usec_before = engine::clock_usec();
	engine::iterate(0.1);
	EXPECT_EQ(counters->get_physics_frames(), physics_before + 6);
	EXPECT_EQ(counters->get_process_frames(), idle_before + 1);
	EXPECT_EQ(told("physics").size(), 6u);
	EXPECT_DOUBLE_EQ(node->get_process_delta_time(), 0.1);

	counters->set_time_scale(0.5);
	engine::iterate(0.1);
	EXPECT_DOUBLE_EQ(node->get_process_delta_time(), 0.05);
	EXPECT_DOUBLE_EQ(node->get_physics_process_delta_time(), FRAME / 2);
	run(10.0);
	EXPECT_EQ(counters->get_physics_frames(), physics_before + 612);
	EXPECT_EQ(engine::clock_usec(), usec_before + 10200000);
}

TEST_F(SceneTreeTest, TimersWaitWhilePausedAndFollowTheTimeScale) {
	struct Case {
		bool always;
		bool ignore_scale;
		bool paused;
		double scale;
		double left;
	};
	for (const Case &c : {Case{true, false, false, 1.0, 0.5}, Case{true, false, true, 1.0, 0.5},
				 Case{false, false, true, 1.0, 1.0}, Case{true, false, false, 0.5, 0.75},
				 Case{true, true, false, 0.5, 0.5}, Case{true, false, false, 4.0, 0.0}}) {
		Engine::get_singleton()->set_time_scale(c.scale);
		tree->set_pause(c.paused);
		Ref<SceneTreeTimer> timer = tree->create_timer(1.0, c.always, false, c.ignore_scale);
		idle(0.5);
		EXPECT_DOUBLE_EQ(timer->get_time_left(), c.left);
	}
}

TEST_F(SceneTreeTest, RepeatingTimersKeepTheirPace) {
	Timer *timer = memnew(Timer);
	timer->set_wait_time(0.1);
	timer->set_autostart(true);
	root->add_child(timer);
	Probe *ear = add<Probe>("Ear");
	timer->connect("timeout", callable_mp(ear, &Probe::tell_heard));
	run(1.05);
	EXPECT_EQ(told("heard").size(), 10u);
}

/// Every callback of a node frees each of its relatives, the node itself included.
TEST_F(SceneTreeTest, AnythingMayBeFreedInAnyCallback) {
	for (const std::string moment : {"enter", "ready", "process", "physics", "exit", "paused", "disabled"}) {
		for (const char *victim : {"Parent", "Before", "Self", "After", "Child"}) {
			SCOPED_TRACE(moment + " frees " + victim);
			Node *parent = memnew(Node);
			parent->set_name("Parent");
			add("Before", parent);
			Probe *self = add<Probe>("Self", parent);
			add("Child", self);
			add<Probe>("After", parent);
			const uint64_t parent_id = parent->get_instance_id();
			self->reaction = [&](const std::string &p_what) {
				if (p_what != moment) {
					return;
				}
				self->reaction = nullptr;
				Node *found = std::string(victim) == "Parent" ? parent : parent->find_child(victim, true, false);
				memdelete(found);
			};
			root->add_child(parent);
			engine::iterate(FRAME);
			tree->set_pause(true);
			tree->set_pause(false);
			if (Object *left = ObjectDB::get_instance(parent_id)) {
				static_cast<Node *>(left)->set_process_mode(Node::PROCESS_MODE_DISABLED);
			}
			if (Object *left = ObjectDB::get_instance(parent_id)) {
				memdelete(left);
			}
			engine::iterate(FRAME);
			EXPECT_EQ(root->get_child_count(), 0);
			EXPECT_EQ(tree->get_node_count(), 1);
		}
	}
}

TEST_F(SceneTreeTest, ACopyHasEverythingAndLeadsToItself) {
	Node3D *house = add<Node3D>("House");
	house->set_position(Vector3(1, 2, 3));
	house->add_to_group("homes", true);
	Timer *bell = add<Timer>("Bell", house);
	bell->set_wait_time(7.0);
	bell->set_owner(house);
	bell->connect("timeout", Callable(house, "hide"), Object::CONNECT_PERSIST);
	bell->connect("timeout", Callable(house, "queue_free"));

	Node3D *copy = Object::cast_to<Node3D>(house->duplicate());
	ASSERT_TRUE(copy);
	EXPECT_FALSE(copy->is_inside_tree());
	EXPECT_EQ(copy->get_position(), Vector3(1, 2, 3));
	EXPECT_TRUE(copy->is_in_group("homes"));
	Timer *second = Object::cast_to<Timer>(copy->get_node_or_null(NodePath("Bell")));
	ASSERT_TRUE(second);
	EXPECT_EQ(second->get_wait_time(), 7.0);
	EXPECT_EQ(second->get_owner(), copy);
	second->emit_signal("timeout");
	EXPECT_FALSE(copy->is_visible());
	EXPECT_TRUE(house->is_visible());
	EXPECT_FALSE(copy->is_queued_for_deletion());
	memdelete(copy);
}

TEST_F(SceneTreeTest, TheNextSceneComesAtTheEndOfTheFrame) {
	Probe *menu = add<Probe>("Menu");
	tree->set_current_scene(menu);
	told();
	Probe *game = memnew(Probe);
	game->set_name("Game");
	game->log = &log;
	Ref<PackedScene> nothing;
	EXPECT_EQ(tree->change_scene_to_packed(nothing), ERR_INVALID_PARAMETER);
	EXPECT_EQ(take_errors(), 1u);

	EXPECT_EQ(tree->change_scene_to_node(game), OK);
	EXPECT_EQ(told(), Log{"Menu exit"});
	EXPECT_EQ(tree->get_current_scene(), nullptr);
	idle();
	EXPECT_EQ(told(), (Log{"Menu deleted", "Game enter", "Game ready"}));
	EXPECT_EQ(tree->get_current_scene(), game);
}

TEST_F(SceneTreeTest, PlacesFollowTheirParentsIn2D) {
	Node2D *ship = add<Node2D>("Ship");
	Node2D *crate = add<Node2D>("Crate", ship);
	ship->set_position(Vector2(100, 0));
	ship->set_rotation_degrees(90);
	crate->set_position(Vector2(10, 0));
	EXPECT_TRUE(crate->get_global_position().is_equal_approx(Vector2(100, 10)));
	crate->set_global_position(Vector2(0, 0));
	EXPECT_TRUE(crate->get_position().is_equal_approx(Vector2(0, 100)));
	crate->set_rotation_degrees(450);
	EXPECT_NEAR(crate->get_rotation_degrees(), 450, 1e-3);
	crate->set_scale(Vector2(-1, 2));
	EXPECT_EQ(crate->get_scale(), Vector2(-1, 2));
	crate->set_as_top_level(true);
	EXPECT_EQ(crate->get_global_position(), crate->get_position());
}
