// What every class of the engine and of a module has in common, and the macro that makes a C++ class known.
//
// A C++ object stands for one of the engine's, which it names in `_owner`. The engine keeps it and tells when to let go
// of it. What a class of C++ is can be told while compiling: all that it derives from, and which hooks it has of its own.
#pragma once

#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/templates/list.hpp>
#include <godot_cpp/templates/vector.hpp>

#include <type_traits>

namespace godot {

class ClassDB;
class Object;
class Wrapped;

namespace internal {

/// Tells the hooks of a class, for which it may look inside.
template <typename T>
struct HooksOf;
/// The hooks that a class has of its own; what it inherits stands with its parents.
struct ClassHooks {
	void (*notification)(Wrapped *, int) = nullptr;
	bool (*set)(Wrapped *, const StringName &, const Variant &) = nullptr;
	bool (*get)(Wrapped *, const StringName &, Variant &) = nullptr;
	const GDExtensionPropertyInfo *(*get_property_list)(void *, uint32_t *) = nullptr;
	void (*validate_property)(Wrapped *, PropertyInfo &) = nullptr;
	bool (*property_can_revert)(Wrapped *, const StringName &) = nullptr;
	bool (*property_get_revert)(Wrapped *, const StringName &, Variant &) = nullptr;
	bool (*to_string)(Wrapped *, String &) = nullptr;
};

/// A class with all that it derives from, so that a cast is one comparison.
struct ClassInfo {
	static constexpr int MOST = 16;

	/// From `Object` down to itself.
	const ClassInfo *line[MOST] = {};
	int depth = 0;
	const ClassHooks *hooks;

	constexpr ClassInfo(int p_depth, const ClassInfo *p_parent, const ClassHooks *p_hooks) :
			depth(p_depth), hooks(p_hooks) {
		for (int i = 0; i < depth; i++) {
			line[i] = p_parent->line[i];
		}
		if (depth >= 0) {
			line[depth] = this;
		}
	}
	bool derives_from(const ClassInfo &p_other) const { return line[p_other.depth] == &p_other; }
};

/// Filled when a class is registered. The engine's own classes have none.
template <typename T>
inline constinit ClassHooks hooks_of;

template <typename T>
inline constexpr ClassInfo class_info{
		class_info<typename T::parent_type>.depth + 1, &class_info<typename T::parent_type>, &hooks_of<T>};
/// `Object` comes first.
template <>
inline constexpr ClassInfo class_info<Wrapped>{-1, nullptr, nullptr};

/// The engine's object that a C++ object will stand for.
struct Owner {
	GDExtensionObjectPtr object;
	bool is_new;
	static Owner make(const StringName &p_class);
};

/// The C++ object that stands for one of the engine's, made when it is met for the first time.
Object *met(GDExtensionObjectPtr p_object);

/// What the engine calls when it runs a virtual method that a class overrides.
class Virtuals {
	struct Entry {
		StringName name;
		uint32_t hash;
		GDExtensionClassCallVirtual call;
	};
	std::vector<Entry> entries;

public:
	/// The engine's class declares `METHOD`; `Own` is the type of that of the class in question.
	template <auto METHOD, typename Own>
	void note(const char *p_name, uint32_t p_hash);
	GDExtensionClassCallVirtual find(const StringName &p_name, uint32_t p_hash) const;
};

} // namespace internal

class Wrapped {
public:
	const GDExtensionObjectPtr _owner;
	const uint64_t _id;

	Wrapped(const Wrapped &) = delete;
	void operator=(const Wrapped &) = delete;
	virtual ~Wrapped();

	virtual const internal::ClassInfo &_get_class_info() const = 0;

	template <typename T>
	static void list_virtuals(internal::Virtuals &r_list) {}

protected:
	explicit Wrapped(internal::Owner p_owner);

	void _notification(int p_what) {}
	bool _set(const StringName &p_name, const Variant &p_value) { return false; }
	bool _get(const StringName &p_name, Variant &r_ret) const { return false; }
	void _get_property_list(List<PropertyInfo> *p_list) const {}
	void _validate_property(PropertyInfo &p_property) const {}
	bool _property_can_revert(const StringName &p_name) const { return false; }
	bool _property_get_revert(const StringName &p_name, Variant &r_property) const { return false; }
	String _to_string() const { return String(); }
	static void _bind_methods() {}
};

} // namespace godot

#define _CLASS_BODY(m_class, m_inherits, m_name)                                                                       \
	friend class ::godot::ClassDB;                                                                                     \
	template <typename T>                                                                                              \
	friend struct ::godot::internal::HooksOf;                                                                          \
                                                                                                                       \
public:                                                                                                                \
	typedef m_class self_type;                                                                                         \
	typedef m_inherits parent_type;                                                                                    \
	static const ::godot::StringName &get_class_static() {                                                             \
		static const ::godot::StringName name(m_name);                                                                 \
		return name;                                                                                                   \
	}

/// A class of a module.
#define GDCLASS(m_class, m_inherits)                                                                                   \
	_CLASS_BODY(m_class, m_inherits, #m_class)                                                                         \
	static constexpr bool IS_OF_ENGINE = false;                                                                        \
	static const ::godot::StringName &get_parent_class_static() { return m_inherits::get_class_static(); }             \
	const ::godot::internal::ClassInfo &_get_class_info() const override {                                             \
		return ::godot::internal::class_info<m_class>;                                                                 \
	}                                                                                                                  \
                                                                                                                       \
private:

/// A class of the engine. Its objects are made, or met where the engine hands one over.
#define ENGINE_CLASS(m_class, m_inherits, m_name)                                                                      \
	_CLASS_BODY(m_class, m_inherits, m_name)                                                                           \
	static constexpr bool IS_OF_ENGINE = true;                                                                         \
	m_class();                                                                                                         \
	~m_class() override;                                                                                               \
	const ::godot::internal::ClassInfo &_get_class_info() const override;                                              \
	static ::godot::Wrapped *_meet(GDExtensionObjectPtr p_object);                                                     \
                                                                                                                       \
protected:                                                                                                             \
	explicit m_class(::godot::internal::Owner p_owner);

#define ENGINE_CLASS_BODIES(m_class, m_inherits)                                                                       \
	m_class::m_class() : m_class(::godot::internal::Owner::make(get_class_static())) {}                                \
	m_class::m_class(::godot::internal::Owner p_owner) : m_inherits(p_owner) {}                                        \
	m_class::~m_class() {}                                                                                             \
	const ::godot::internal::ClassInfo &m_class::_get_class_info() const {                                             \
		return ::godot::internal::class_info<m_class>;                                                                 \
	}                                                                                                                  \
	::godot::Wrapped *m_class::_meet(GDExtensionObjectPtr p_object) { return new m_class({p_object, false}); }
