// Loading scripts. Files may name each other in circles, so the steps are apart: a file is read and its classes exist;
// what a class extends and has is found when somebody needs it; bodies are compiled once the outermost load has no
// file left to read. Then static variables get their values.
#include "script/scripts.hpp"

#include "core/project.hpp"
#include "script/compiler.hpp"
#include "script/instance.hpp"
#include "script/script_data.hpp"

#include <godot_cpp/classes/project_settings.hpp>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

namespace engine {

namespace {

using script::ClassCode;
using script::ClassNode;
using script::ConstantValue;
using script::ScriptData;
using script::SyntaxError;

// Finds, reads and compiles script files and keeps loaded scripts by path until `forget_scripts`.
// `load_script` stores the script before compiling it, so files that need each other in a circle
// get the same, perhaps unfinished, object. `compile_script` turns source into a tree of
// ClassCode, queues it in `waiting` and calls `compile_waiting`. The outermost such call empties
// the queue, drops the syntax trees and sets static variables; nested calls only leave their file
// in the queue. `register_global_scripts` fills the tables of names that scripts can use. All of
// it shares one Library, without a lock.
struct Library {
	std::map<String, Ref<GDScript>> loaded;
	std::map<String, String> global_paths;
	std::map<String, String> autoloads;
	ReadText read = nullptr;
	LoadResource load_resource = nullptr;
	/// Files that are read and wait to be compiled.
	std::vector<std::shared_ptr<ClassCode>> waiting;
	bool compiling = false;
};

Library &library() {
	// Never freed: scripts may be asked for while the process ends.
	static Library *const the_library = new Library;
	return *the_library;
}

std::string real_path(const String &p_path) {
	return ProjectSettings::get_singleton()->globalize_path(p_path).utf8().get_data();
}

bool read_file(const String &p_path, String &r_text) {
	std::ifstream file(real_path(p_path), std::ios::binary);
	// On some systems a folder can be opened like a file, so folders are turned away separately.
	if (!file || std::filesystem::is_directory(real_path(p_path))) {
		return false;
	}
	std::stringstream text;
	text << file.rdbuf();
	r_text = String::utf8(text.str().c_str(), (int64_t)text.str().size());
	return true;
}

// A reader set with `set_script_reader` replaces the disk entirely for loading.
// `register_global_scripts` calls `read_file` itself and so still looks at the disk.
bool read_text(const String &p_path, String &r_text) {
	return library().read ? library().read(p_path, r_text) : read_file(p_path, r_text);
}

void report(const ClassCode &p_class, const SyntaxError &p_error) {
	// An error may carry the path of another file; only without one is the class's own path shown.
	script::report_script_error("Parse Error: " + p_error.text, "GDScript::reload",
			p_error.path.is_empty() ? p_class.path : p_error.path, p_error.line);
}

// From tree to classes that exist.

void add_constant(ClassCode &r_class, const StringName &p_name, int p_line, const ConstantValue &p_constant) {
	if (!r_class.own_constants.insert({p_name, p_constant}).second) {
		throw SyntaxError{p_line, "\"" + String(p_name) + "\" has the same name as a previously declared constant."};
	}
	r_class.constant_order.push_back(p_name);
}

// Makes the ClassCode for one class and, by recursion, for the classes inside it. Nothing is
// evaluated yet: constants and enums are entered as WRITTEN with a pointer to their node, and only
// inner classes are KNOWN, since their script objects exist at once.
std::shared_ptr<ClassCode> make_class(GDScript &r_script, const std::shared_ptr<ClassNode> &p_file,
		const ClassNode &p_source, ClassCode *p_outer, const String &p_path) {
	auto code = std::make_shared<ClassCode>();
	code->script = &r_script;
	code->script_id = r_script.get_instance_id();
	code->path = p_path;
	code->name = p_source.name;
	code->global_name = p_outer ? StringName() : p_source.name;
	code->outer = p_outer;
	// `source` and the constants hold plain pointers into the syntax tree, and this shared pointer
	// keeps the tree alive for them.
	code->file = p_file;
	code->source = &p_source;
	// The outer class's flag is already worked out at this point, so it reaches inner classes at
	// any depth.
	code->is_tool = p_source.is_tool || (p_outer && p_outer->is_tool);
	code->is_abstract = p_source.is_abstract;
	ScriptData::of(r_script).code = code;

	for (const script::VariableNode &constant : p_source.constants) {
		add_constant(*code, constant.name, constant.line, {Variant(), &constant, nullptr, ConstantValue::WRITTEN});
	}
	for (const script::EnumNode &list : p_source.enums) {
		const ConstantValue written = {Variant(), nullptr, &list, ConstantValue::WRITTEN};
		// `enum E { A, B }` adds the single constant E, while `enum { A, B }` adds A and B to the
		// class itself, both pointing at the same list.
		if (!list.name.is_empty()) {
			add_constant(*code, list.name, list.line, written);
			continue;
		}
		for (const script::EnumNode::Item &item : list.items) {
			add_constant(*code, item.name, item.line, written);
		}
	}
	for (const auto &inner : p_source.classes) {
		Ref<GDScript> inner_script;
		inner_script.instantiate();
		code->inner.push_back(make_class(*inner_script.ptr(), p_file, *inner, code.get(), p_path));
		// The constant holds a reference to the inner script, which keeps it alive once
		// `inner_script` goes out of scope.
		add_constant(*code, inner->name, inner->line, {inner_script, nullptr, nullptr, ConstantValue::KNOWN});
	}
	return code;
}

// Compiling what waits.

template <typename F>
void each_class(ClassCode &r_class, F &&p_do) {
	p_do(r_class);
	for (const auto &inner : r_class.inner) {
		each_class(*inner, p_do);
	}
}

// One error fails every class of the file, including inner classes that had no error, and clears
// the code of their functions so that no half of a file runs. Since `can_instantiate` checks the
// whole chain, scripts that extend one of these classes can't be instantiated either.
void fail_file(ClassCode &r_root) {
	each_class(r_root, [](ClassCode &r_class) {
		r_class.stage = ClassCode::FAILED;
		for (const auto &function : r_class.own_functions) {
			function->code.clear();
		}
	});
}

void compile_file(ClassCode &r_root) {
	SyntaxError first = {0, String()};
	auto note = [&first](const SyntaxError &p_error) {
		if (!first.line || p_error.line < first.line) {
			first = p_error;
		}
	};
	each_class(r_root, [&](ClassCode &r_class) {
		script::declare_class(r_class);
		if (r_class.stage == ClassCode::FAILED) {
			note(r_class.failure);
		}
	});
	if (!first.line) {
		each_class(r_root, [&](ClassCode &r_class) {
			// Caught for each class separately, so that the other classes are still tried: an
			// inner class may hold an error further up in the file.
			try {
				script::compile_class(r_class);
			} catch (const SyntaxError &error) {
				note(error);
			}
		});
	}
	if (first.line) {
		fail_file(r_root);
		report(r_root, first);
	}
}

void set_statics(ClassCode &r_class) {
	if (r_class.statics_are_set || r_class.stage != ClassCode::COMPILED) {
		return;
	}
	// Set before anything runs, because static initial values may load other scripts and lead back
	// here. Each class then gets its values once.
	r_class.statics_are_set = true;
	if (r_class.base) {
		// The base goes first, even if its own file comes later in the round, so that inherited
		// static variables have their values.
		set_statics(*r_class.base);
	}
	GDExtensionCallError error = {};
	script::call_function(*r_class.set_static_values, {}, nullptr, 0, error);
	const script::Function *start = r_class.function("_static_init");
	// The lookup can find an inherited `_static_init`, which has already run for the base, so only
	// the class's own one is called.
	if (start && start->owner == &r_class) {
		script::call_function(*start, {}, nullptr, 0, error);
	}
}

void compile_waiting() {
	Library &all = library();
	// Compiling a body can load another script and end up here again. The new file is already in
	// `waiting`, and the loop of the outer call picks it up.
	if (all.compiling) {
		return;
	}
	all.compiling = true;
	std::vector<std::shared_ptr<ClassCode>> done;
	while (!all.waiting.empty()) {
		// The entry is copied out and removed before compiling, because `compile_file` may add to
		// `waiting` and so move its elements.
		done.push_back(all.waiting.front());
		all.waiting.erase(all.waiting.begin());
		compile_file(*done.back());
	}
	// Cleared before static variables are set: their code may load scripts, and those have to be
	// compiled right away, not left waiting.
	all.compiling = false;
	// The trees go only when the queue is empty, since files of one round may still need each
	// other's declarations. `source` and `outer` are plain pointers and are cleared along with the
	// tree.
	for (const auto &root : done) {
		each_class(*root, [](ClassCode &r_class) {
			r_class.file.reset();
			r_class.source = nullptr;
			r_class.outer = nullptr;
		});
	}
	// A second loop, so that every file of the round is compiled before any static initial value
	// runs and can use a class from another file.
	for (const auto &root : done) {
		each_class(*root, set_statics);
	}
}

/// What a script that other files know by name says of itself at its beginning.
struct Introduction {
	StringName name;
	String base = "RefCounted";
};

// Reads only tokens, without parsing, and stops at the first function, variable or inner class.
// `class_name` and `extends` may come in either order.
Introduction introduction_of(const String &p_text) {
	using script::Token;
	Introduction found;
	try {
		script::Tokens tokens(p_text);
		for (script::TokenData token = tokens.next(); token.type != Token::END; token = tokens.next()) {
			if (token.type == Token::CLASS_NAME) {
				found.name = tokens.next().name;
			} else if (token.type == Token::EXTENDS) {
				const script::TokenData base = tokens.next();
				// A base given as a path in quotes isn't a name, so `found.base` stays
				// "RefCounted" then.
				found.base = base.type == Token::NAME ? String(base.name) : found.base;
			} else if (token.type == Token::FUNC || token.type == Token::VAR || token.type == Token::CLASS) {
				break;
			}
		}
	} catch (const SyntaxError &) {
		// Whoever loads the script is told what is wrong.
	}
	return found;
}

} // namespace

Ref<GDScript> load_script(const String &p_path) {
	const String path = p_path.simplify_path();
	auto found = library().loaded.find(path);
	if (found != library().loaded.end()) {
		return found->second;
	}
	String text;
	if (!read_text(path, text)) {
		// A file that can't be read leaves no entry, so a later call tries again.
		return nullptr;
	}
	Ref<GDScript> loaded;
	loaded.instantiate();
	loaded->take_over_path(path);
	loaded->set_source_code(text);
	// Has to come before compiling: a file that leads back to this path must find this object, or
	// the two would load each other without end.
	library().loaded[path] = loaded;
	// The result isn't looked at: a script with errors is kept and returned too, with its errors
	// reported and `can_instantiate` false.
	script::compile_script(*loaded.ptr(), path);
	return loaded;
}

/// The project's settings name its autoloaded nodes, so that scripts know them before the nodes are there.
static void register_autoloads() {
	library().autoloads.clear();
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	for (const Variant &entry : settings->get_property_list()) {
		const String setting = Dictionary(entry)["name"];
		if (setting.begins_with("autoload/")) {
			const String path = settings->get_setting(setting);
			library().autoloads[setting.trim_prefix("autoload/")] = path.trim_prefix("*");
		}
	}
}

// Searches the project's folders for scripts with a `class_name`, without compiling any. Both
// tables of names are rebuilt from nothing, so it can be called again after files have changed.
void register_global_scripts() {
	register_autoloads();
	namespace fs = std::filesystem;
	std::map<String, String> &paths = library().global_paths;
	paths.clear();
	TypedArray<Dictionary> records;
	const fs::path root = real_path("res://");
	std::vector<fs::path> files;
	std::error_code error;
	// A project may link its add-ons' folders, also in a circle.
	std::set<fs::path> seen;
	fs::recursive_directory_iterator entry(root,
			fs::directory_options::skip_permission_denied | fs::directory_options::follow_directory_symlink, error);
	for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
		const fs::path &file = entry->path();
		if (entry->is_directory()) {
			const bool is_another_project = fs::exists(file / "project.godot");
			// Skips hidden folders, folders with a `.gdignore` and other projects inside this one.
			// `canonical` resolves links, so a folder reached by a second way is already in `seen`
			// and isn't entered again.
			if (file.filename().string()[0] == '.' || fs::exists(file / ".gdignore") || is_another_project ||
					!seen.insert(fs::canonical(file)).second) {
				entry.disable_recursion_pending();
			}
		} else if (file.extension() == ".gd") {
			files.push_back(file);
		}
	}
	// The order in which folders list their files isn't fixed. Sorting makes the result the same
	// every time, also when two files claim one name: the later path then wins in `paths`.
	std::sort(files.begin(), files.end());
	for (const fs::path &file : files) {
		const String path = "res://" + String::utf8(file.lexically_relative(root).generic_string().c_str());
		String text;
		if (!read_file(path, text)) {
			continue;
		}
		const Introduction script = introduction_of(text);
		if (script.name.is_empty()) {
			continue;
		}
		paths[script.name] = path;
		Dictionary record;
		record["class"] = script.name;
		record["base"] = StringName(script.base);
		record["path"] = path;
		record["language"] = StringName("GDScript");
		record["icon"] = "";
		records.push_back(record);
	}
	set_global_classes(records);
}

// An empty text means that no script has this name, which `global_script` turns into nil.
String global_script_path(const StringName &p_name) {
	auto found = library().global_paths.find(p_name);
	return found == library().global_paths.end() ? String() : found->second;
}

void set_script_reader(ReadText p_read) { library().read = p_read; }
void set_resource_loader(LoadResource p_load) { library().load_resource = p_load; }

void forget_scripts() {
	std::map<String, Ref<GDScript>> loaded;
	// The shared table is empty before anything is taken apart, and the local one keeps every
	// script alive until the loop has been through all of them.
	loaded.swap(library().loaded);
	// Scripts that name each other keep each other alive through their constants.
	for (const auto &[path, loaded_script] : loaded) {
		if (const std::shared_ptr<ClassCode> code = ScriptData::of(*loaded_script.ptr()).code) {
			script::drop_constants(*code);
		}
	}
}

namespace script {

static void drop_constants(Function &r_function) {
	// Without its constants a function can't run, so its code goes with them.
	r_function.code.clear();
	r_function.constants.clear();
	for (const auto &lambda : r_function.lambdas) {
		drop_constants(*lambda);
	}
}

void drop_constants(ClassCode &r_class) {
	// A copy, so that the inner classes stay alive while the constants that refer to them are
	// dropped.
	const std::vector<std::shared_ptr<ClassCode>> inner = r_class.inner;
	for (const auto &code : inner) {
		drop_constants(*code);
	}
	auto drop = [](Function *r_function) {
		if (r_function) {
			drop_constants(*r_function);
		}
	};
	for (const auto &function : r_class.own_functions) {
		drop(function.get());
	}
	drop(r_class.set_initial_values.get());
	drop(r_class.set_ready_values.get());
	drop(r_class.set_static_values.get());
	for (const auto &[name, variable] : r_class.statics) {
		// A static variable can hold a script or an instance and so close a circle just as a
		// constant can.
		variable->value = Variant();
	}
	// Destroying the constants can free scripts that lead back to this class. Moved to a local,
	// they go at the end of the function, when the class's own table is already empty.
	const NameTable<ConstantValue> constants = std::move(r_class.own_constants);
	r_class.own_constants.clear();
}

Error compile_script(GDScript &r_script, const String &p_path) {
	ScriptData &data = ScriptData::of(r_script);
	const String path = p_path.is_empty() ? "gdscript://" + itos(r_script.get_instance_id()) + ".gd" : p_path;
	std::shared_ptr<ClassCode> root;
	try {
		std::shared_ptr<ClassNode> file = parse_script(data.source);
		root = make_class(r_script, file, *file, nullptr, path);
	} catch (const SyntaxError &error) {
		// `make_class` may have stored a half-built class before it threw. This bare one replaces
		// it, marked FAILED and holding the error, and isn't queued for compiling.
		root = std::make_shared<ClassCode>();
		root->script = &r_script;
		root->script_id = r_script.get_instance_id();
		root->path = path;
		root->stage = ClassCode::FAILED;
		root->failure = error;
		data.code = root;
		report(*root, error);
		return ERR_PARSE_ERROR;
	}
	library().waiting.push_back(root);
	compile_waiting();
	// In a nested call the file is still waiting at this point, so OK then only means that it
	// could be parsed; errors in its bodies are reported later by the outermost call.
	return root->stage == ClassCode::FAILED ? ERR_PARSE_ERROR : OK;
}

ClassCode *code_of(const GDScript *p_script) { return p_script ? ScriptData::of(*p_script).code.get() : nullptr; }

GDScript *script_of(const Variant &p_value) {
	return p_value.get_type() == Variant::OBJECT ? cast_to_script(p_value.get_validated_object()) : nullptr;
}

ClassCode *code_of_type(const ValueType &p_type) {
	ClassCode *code = p_type.script ? code_of(cast_to_script(ObjectDB::get_instance(p_type.script))) : nullptr;
	if (code) {
		// The class may only have been read so far. Declaring it here lets callers ask what it
		// extends and has.
		declare_class(*code);
	}
	return code;
}

// The script is loaded the first time somebody asks for its name and comes from the table of
// loaded ones after that.
Variant global_script(const StringName &p_name) {
	const String path = global_script_path(p_name);
	return path.is_empty() ? Variant() : Variant(load_script(path));
}

bool is_autoload(const StringName &p_name) { return library().autoloads.count(p_name) > 0; }

// The extension decides, in upper or lower case. Anything but a script goes to the loader given to
// `set_resource_loader`, and without one the result is nil.
Variant load_any(const String &p_path) {
	if (p_path.get_extension().to_lower() == "gd") {
		return load_script(p_path);
	}
	return library().load_resource ? library().load_resource(p_path) : Variant();
}

} // namespace script
} // namespace engine
