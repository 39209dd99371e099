// Texts about classes for the editor, in the engine's markup for class references.
#pragma once

#include <span>

struct SCDoc {
	const char *class_name;
	/// A setting, a signal or a method, as in "start()". Empty for the class itself.
	const char *member;
	const char *text;
};

/// Those of methods and signals.
extern const std::span<const SCDoc> method_docs;
