// The root of all classes: properties, methods, signals and metadata by name.
#pragma once

#include <godot_cpp/classes/wrapped.hpp>
#include <godot_cpp/core/type_info.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace engine {
struct ObjectExtra;
struct ObjectAccess;
} // namespace engine

namespace godot {

// Lets properties, methods and signals be reached by name, with values carried as Variants. The
// templates emit_signal, call and call_deferred turn their C++ arguments into an array of Variants
// and hand it to one plain method each, which keeps the real work out of the header. cast_to
// relies on the engine's own class records and not on C++ type information.
class Object : public Wrapped {
	_GD_CLASS_BODY(Object)

public:
	// Single bits, joined with a bitwise or into the p_flags of connect(): deferred and one-shot
	// together are 1 + 4 = 5.
	enum ConnectFlags {
		CONNECT_DEFERRED = 1,
		CONNECT_PERSIST = 2,
		CONNECT_ONE_SHOT = 4,
		CONNECT_REFERENCE_COUNTED = 8,
		CONNECT_APPEND_SOURCE_OBJECT = 16,
	};
	static constexpr int NOTIFICATION_POSTINITIALIZE = 0;
	static constexpr int NOTIFICATION_PREDELETE = 1;
	static constexpr int NOTIFICATION_EXTENSION_RELOADED = 2;

	Object();
	~Object() override;
	// An object is known by its instance_id, so a copy would give two objects one identity.
	Object(const Object &) = delete;

	String get_class() const;
	bool is_class(const StringName &p_class) const;
	void set(const StringName &p_property, const Variant &p_value);
	Variant get(const StringName &p_property) const;
	void set_indexed(const NodePath &p_property_path, const Variant &p_value);
	Variant get_indexed(const NodePath &p_property_path) const;
	TypedArray<Dictionary> get_property_list() const;
	TypedArray<Dictionary> get_method_list() const;
	bool property_can_revert(const StringName &p_property) const;
	Variant property_get_revert(const StringName &p_property) const;
	void notification(int32_t p_what, bool p_reversed = false);
	String to_string();
	uint64_t get_instance_id() const { return instance_id; }
	void set_script(const Variant &p_script);
	Variant get_script() const;
	void set_meta(const StringName &p_name, const Variant &p_value);
	void remove_meta(const StringName &p_name);
	Variant get_meta(const StringName &p_name, const Variant &p_default = Variant()) const;
	bool has_meta(const StringName &p_name) const;
	TypedArray<StringName> get_meta_list() const;
	void add_user_signal(const String &p_signal, const Array &p_arguments = Array());
	bool has_user_signal(const StringName &p_signal) const;
	void remove_user_signal(const StringName &p_signal);
	void set_deferred(const StringName &p_property, const Variant &p_value);
	Variant callv(const StringName &p_method, const Array &p_arg_array);
	bool has_method(const StringName &p_method) const;
	int32_t get_method_argument_count(const StringName &p_method) const;
	bool has_signal(const StringName &p_signal) const;
	TypedArray<Dictionary> get_signal_list() const;
	TypedArray<Dictionary> get_signal_connection_list(const StringName &p_signal) const;
	TypedArray<Dictionary> get_incoming_connections() const;
	Error connect(const StringName &p_signal, const Callable &p_callable, uint32_t p_flags = 0);
	void disconnect(const StringName &p_signal, const Callable &p_callable);
	bool is_connected(const StringName &p_signal, const Callable &p_callable) const;
	bool has_connections(const StringName &p_signal) const;
	void set_block_signals(bool p_enable);
	bool is_blocking_signals() const;
	void notify_property_list_changed();
	void set_message_translation(bool p_enable);
	bool can_translate_messages() const;
	String tr(const StringName &p_message, const StringName &p_context = StringName()) const;
	String tr_n(const StringName &p_message, const StringName &p_plural_message, int32_t p_n,
			const StringName &p_context = StringName()) const;
	bool is_queued_for_deletion() const;
	void cancel_free();

	template <typename... Args>
	Error emit_signal(const StringName &p_signal, const Args &...p_args) {
		// The spare empty Variant at the end keeps the array from having length zero, which C++
		// forbids, when there are no arguments. It is not counted: two arguments make an array of
		// three and a count of 2.
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		return emit_with(p_signal, values, (int)sizeof...(p_args));
	}
	template <typename... Args>
	Variant call(const StringName &p_method, const Args &...p_args) {
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		return call_with(p_method, values, (int)sizeof...(p_args));
	}
	template <typename... Args>
	Variant call_deferred(const StringName &p_method, const Args &...p_args) {
		// This array is gone when the method returns, while the call happens later, so call_later
		// must not hold on to the pointer it is given.
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		call_later(p_method, values, (int)sizeof...(p_args));
		// There is no result yet, so the caller gets an empty Variant whatever the method will
		// return.
		return Variant();
	}

	template <typename T>
	static T *cast_to(Object *p_object) {
		// The class check has to come before the static_cast, which checks nothing itself. Null
		// and an object of an unrelated class both give nullptr.
		return p_object && p_object->derives_from(T::_class_static()) ? static_cast<T *>(p_object) : nullptr;
	}
	template <typename T>
	static const T *cast_to(const Object *p_object) {
		// Constness is dropped only to share the check above; the result is const again.
		return cast_to<T>(const_cast<Object *>(p_object));
	}

	/// An engine class tells here which of its virtuals a class made from it overrides.
	template <typename T, typename B>
	static void register_virtuals() {}

protected:
	explicit Object(bool p_counted);
	static void _bind_methods();

	/// A class that answers to more names than its bound methods says so here.
	virtual bool _call_own(const StringName &p_method, const Variant **p_args, int p_count, Variant &r_result,
			GDExtensionCallError &r_error) {
		// False means that the name is not known here; r_result and r_error are left as they were.
		return false;
	}

	// Override this together with _call_own, or the names reported and the names answered would
	// differ.
	virtual bool _has_own_method(const StringName &p_method) const { return false; }

private:
	friend struct engine::ObjectAccess;
	// Has no initial value here, so both constructors must set it.
	uint64_t instance_id;
	// Null at first, so look before following it.
	engine::ObjectExtra *extra = nullptr;
	bool queued_for_deletion = false;

	bool derives_from(const engine::ClassInfo *p_class) const;
	Error emit_with(const StringName &p_signal, const Variant *p_values, int p_count);
	Variant call_with(const StringName &p_method, const Variant *p_values, int p_count);
	void call_later(const StringName &p_method, const Variant *p_values, int p_count);
	// The bound forms take any number of arguments and have no parameter for the name, which
	// therefore arrives in p_args too.
	Variant _call_bind(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);
	Variant _call_deferred_bind(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);
	Variant _emit_signal_bind(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);
};

// Defined here because it needs cast_to, and so the complete Object. Const is stripped for the
// lookup and returns with the result type T *.
template <typename T>
T *VariantCaster<T *, std::enable_if_t<std::is_base_of_v<Wrapped, std::remove_const_t<T>>>>::cast(
		const Variant &p_variant) {
	return Object::cast_to<std::remove_const_t<T>>(p_variant.get_validated_object());
}

} // namespace godot

VARIANT_ENUM_CAST(godot::Object::ConnectFlags)
