// The binding library: what it keeps between two calls, and what it answers without the engine.
#include "stage.h"

#include "design/template.h"
#include "sc_machine.h"

#include <thread>

using namespace stage;

// Sends live engine objects and values through the binding and checks that they come back
// unharmed. An id must lead to its object from two threads until the object is freed, a counted
// object must keep its reference count on each way in and out, and values that hold nothing must
// say so.
class BindingTest : public Stage {};

TEST_F(BindingTest, AnObjectIsFoundByItsIdUntilItGoes) {
	// The next object may get the place of the one before, so an old id must not lead there.
	for (const bool goes_elsewhere : {false, true, false}) {
		Ref<Resource> thing = memnew(Resource);
		const uint64_t id = thing->get_instance_id();
		const Object *found = ObjectDB::get_instance(id), *found_elsewhere = nullptr;
		// A fresh thread has nothing remembered from earlier lookups. The join ends it before its
		// answer is compared.
		std::thread([&] { found_elsewhere = ObjectDB::get_instance(id); }).join();
		EXPECT_EQ(found, thing.ptr());
		EXPECT_EQ(found_elsewhere, thing.ptr());
		if (goes_elsewhere) {
			// The last reference goes on another thread here, just after this one has looked the
			// id up, and the lookup below must still notice it.
			std::thread([&] { thing.unref(); }).join();
		} else {
			thing.unref();
		}
		EXPECT_EQ(ObjectDB::get_instance(id), nullptr);
	}
	Node *const node = memnew(Node);
	// The variant doesn't own the node, so it outlives it and must then answer null rather than
	// the old address.
	const Variant held = node;
	EXPECT_EQ((Object *)held, node);
	memdelete(node);
	EXPECT_EQ(held.get_validated_object(), nullptr);
	EXPECT_EQ(ObjectDB::get_instance(0), nullptr);
}

TEST_F(BindingTest, ACountedObjectGoesInAndOutUncounted) {
	const Ref<SCMachineTemplate> thing = memnew(SCMachineTemplate);
	Node *const machine = memnew(SCMachine);
	machine->add_user_signal("told");
	machine->connect("told", Callable(machine, "set_template"));
	const std::pair<const char *, std::function<Variant()>> ways[] = {
			{"a Variant", [&] { return Variant(Ref<Resource>(Variant(thing))); }},
			{"a list", [&] { return Array::make(thing)[0]; }},
			{"a table",
					[&] {
						Dictionary table;
						table[StringName("thing")] = thing;
						return table.get(StringName("thing"), Variant());
					}},
			{"a property",
					[&] {
						machine->set("template", thing);
						return machine->get("template");
					}},
			{"a method",
					[&] {
						machine->call("set_template", thing);
						return machine->call("get_template");
					}},
			{"a signal",
					[&] {
						machine->emit_signal("told", thing);
						return machine->get("template");
					}},
	};
	const int references = thing->get_reference_count();
	for (const auto &[name, way] : ways) {
		for (int i = 0; i < 10; i++) {
			EXPECT_EQ((Object *)way(), thing.ptr()) << name;
		}
		// The last three ways leave the object in the machine's template, which would count as one
		// reference more.
		machine->set("template", Variant());
		EXPECT_EQ(thing->get_reference_count(), references) << name;
	}
	memdelete(machine);
}

TEST_F(BindingTest, WhatHoldsNothingIsEmpty) {
	PackedVector2Array places = {Vector2(1, 2)};
	places.remove_at(0);
	EXPECT_TRUE(places.is_empty());
	String text = "a";
	text = text.substr(1);
	EXPECT_TRUE(text.is_empty());
	EXPECT_TRUE(StringName("").is_empty());
	EXPECT_TRUE(NodePath("").is_empty());
	// An angle of 0 has cosine 1 and sine 0, which gives the plain unit axes.
	EXPECT_EQ(Transform2D(0, Vector2(3, 4)), Transform2D(Vector2(1, 0), Vector2(0, 1), Vector2(3, 4)));
}
