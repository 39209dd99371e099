// The kinds that reach a game's own code by name: they call a method or send a signal, with up to two values.
#pragma once

#include "kinds/kind.h"

// Calls a method of a node.
class SCCallMethodAction : public SCMachineAction {
	SC_KIND(SCCallMethodAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_call has words for.
	enum Problem : int { NO_NODE, NO_METHOD, NO_SUCH_METHOD, WRONG_COUNT, WRONG_TYPE };

	NodePath node_path;
	StringName method;
	int64_t argument_count = 0;
	Variant argument_1;
	Variant argument_2;
	StringName store_result_in;

	String _summary() const override;
	void _warn_call(SCMachineBase *m, int index, int which, Node *node, int least, int most, int count);
};

// Calls a method that needs no node: of an engine singleton, an autoload, a script's class or an engine class.
class SCCallStaticMethodAction : public SCMachineAction {
	SC_KIND(SCCallStaticMethodAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_static has words for.
	enum Problem : int {
		NOTHING_PICKED,
		COUNT_OUT_OF_RANGE,
		NOT_STATIC,
		NO_SUCH_METHOD,
		NO_STATIC_METHOD,
		NO_SUCH_CLASS,
		WRONG_COUNT,
		WRONG_TYPE
	};

	StringName class_or_singleton;
	StringName method_name;
	int64_t argument_count = 0;
	Variant argument_1;
	Variant argument_2;
	StringName store_result_in;

	String _summary() const override;
	void _warn_static(SCMachineBase *m, int index, int which, const String &named, int least, int most, int count);
	/// What is wrong with the call, as far as that can be told while no game runs; empty when nothing is.
	String call_problem() const;

private:
	String count_problem(const String &named, const Dictionary &record) const;
};

// Makes a node send one of its signals.
class SCEmitSignalAction : public SCMachineAction {
	SC_KIND(SCEmitSignalAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	static constexpr int MOST_ARGUMENTS = 2;
	/// What _warn_emit has words for.
	enum Problem : int { NO_NODE, NO_SIGNAL, NO_SUCH_SIGNAL, COUNT_OUT_OF_RANGE, WRONG_COUNT };

	NodePath node_path;
	StringName signal_name;
	int64_t argument_count = 0;
	Variant argument_1;
	Variant argument_2;

	/// How many values the node's signal hands over; -1 when it has none of that name.
	static int values_of(Node *node, const StringName &called);

	String _summary() const override;
	void _warn_emit(SCMachineBase *m, int index, int which, Node *node, int takes);
};
