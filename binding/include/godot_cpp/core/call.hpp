// Calls to the engine: each kind of function is looked up by its name at its first call, then called through a pointer.
//
// The records stand in functions as `static constinit`, so that no call has to ask whether they are made.
#pragma once

#include <godot_cpp/core/wire.hpp>

#include <atomic>

namespace godot::internal {

/// Hands values over as the engine reads them, and gives back its answer. `p_call` gets the addresses and the room.
template <typename R, typename F, typename... S>
R exchange(const F &p_call, const S &...p_sent) {
	const void *const list[sizeof...(S) + 1] = {&p_sent...};
	if constexpr (std::is_void_v<R>) {
		p_call(list, nullptr);
	} else {
		// An empty list or table would be made only to be let go of. To the engine, zeros are as good.
		Bare<typename Wire<R>::Room> room;
		std::memset(static_cast<void *>(&room), 0, sizeof(room));
		p_call(list, &room);
		return Wire<R>::take(room.value);
	}
}

/// A pointer that is found once, by whichever thread comes first.
template <typename T>
class Found {
	std::atomic<T> pointer = nullptr;

public:
	template <typename F>
	T get(const F &p_find) {
		T found = pointer.load(std::memory_order_relaxed);
		if (unlikely(!found)) {
			found = p_find();
			pointer.store(found, std::memory_order_relaxed);
		}
		return found;
	}
};

class ClassMethod {
	const char *class_name;
	const char *name;
	int64_t hash;
	Found<GDExtensionMethodBindPtr> method;

	GDExtensionMethodBindPtr find() const;

public:
	constexpr ClassMethod(const char *p_class, const char *p_name, int64_t p_hash) :
			class_name(p_class), name(p_name), hash(p_hash) {}

	template <typename R, typename... P>
	R call(const Wrapped *p_of, const P &...p_args) {
		const auto ask = [&](const void *const *p_list, void *r_room) {
			object_method_bind_ptrcall(
					method.get([&] { return find(); }), p_of ? p_of->_owner : nullptr, p_list, r_room);
		};
		return exchange<R>(ask, Wire<P>::send(p_args)...);
	}

	Variant call_packed(const Wrapped *p_of, const Variant *const *p_args, int p_count);
	template <typename R>
	R call_with(const Wrapped *p_of, const Variant *const *p_args, int p_count) {
		if constexpr (std::is_void_v<R>) {
			call_packed(p_of, p_args, p_count);
		} else {
			return VariantCaster<R>::cast(call_packed(p_of, p_args, p_count));
		}
	}
};

class ValueMethod {
	GDExtensionVariantType type;
	const char *name;
	int64_t hash;
	Found<GDExtensionPtrBuiltInMethod> method;

	GDExtensionPtrBuiltInMethod find() const;

public:
	constexpr ValueMethod(GDExtensionVariantType p_type, const char *p_name, int64_t p_hash) :
			type(p_type), name(p_name), hash(p_hash) {}

	template <typename R, typename... P>
	R call(const void *p_of, const P &...p_args) {
		const auto ask = [&](const void *const *p_list, void *r_room) {
			method.get([&] { return find(); })(const_cast<void *>(p_of), p_list, r_room, sizeof...(P));
		};
		return exchange<R>(ask, Wire<P>::send(p_args)...);
	}
	template <typename R>
	R call_with(const void *p_of, const Variant *const *p_args, int p_count) {
		const auto ask = [&](const void *const *, void *r_room) {
			method.get([&] { return find(); })(
					const_cast<void *>(p_of), reinterpret_cast<const void *const *>(p_args), r_room, p_count);
		};
		return exchange<R>(ask);
	}
};

class UtilityFunction {
	const char *name;
	int64_t hash;
	Found<GDExtensionPtrUtilityFunction> function;

	GDExtensionPtrUtilityFunction find() const;

public:
	constexpr UtilityFunction(const char *p_name, int64_t p_hash) : name(p_name), hash(p_hash) {}

	template <typename R, typename... P>
	R call(std::nullptr_t, const P &...p_args) {
		const auto ask = [&](const void *const *p_list, void *r_room) {
			function.get([&] { return find(); })(r_room, p_list, sizeof...(P));
		};
		return exchange<R>(ask, Wire<P>::send(p_args)...);
	}
	template <typename R>
	R call_with(std::nullptr_t, const Variant *const *p_args, int p_count) {
		const auto ask = [&](const void *const *, void *r_room) {
			function.get([&] { return find(); })(r_room, reinterpret_cast<const void *const *>(p_args), p_count);
		};
		return exchange<R>(ask);
	}
};

/// Makes a value in the bare memory of its object.
class Constructor {
	GDExtensionVariantType type;
	int32_t index;
	Found<GDExtensionPtrConstructor> constructor;

public:
	constexpr Constructor(GDExtensionVariantType p_type, int32_t p_index) : type(p_type), index(p_index) {}

	template <typename... P>
	void make(void *r_value, const P &...p_args) {
		const auto ask = [&](const void *const *p_list, void *) {
			constructor.get([&] { return variant_get_ptr_constructor(type, index); })(r_value, p_list);
		};
		exchange<void>(ask, Wire<P>::send(p_args)...);
	}
};

class Operator {
	GDExtensionVariantOperator kind;
	GDExtensionVariantType left;
	GDExtensionVariantType right;
	Found<GDExtensionPtrOperatorEvaluator> evaluator;

public:
	constexpr Operator(
			GDExtensionVariantOperator p_kind, GDExtensionVariantType p_left, GDExtensionVariantType p_right) :
			kind(p_kind),
			left(p_left), right(p_right) {}

	template <typename R>
	R of(const void *p_left, const void *p_right) {
		const auto ask = [&](const void *const *, void *r_room) {
			evaluator.get([&] { return variant_get_ptr_operator_evaluator(kind, left, right); })(
					p_left, p_right, r_room);
		};
		return exchange<R>(ask);
	}
};

class Singleton {
	const char *name;
	Found<Object *> object;

	Object *find() const;

public:
	constexpr Singleton(const char *p_name) : name(p_name) {}

	template <typename T>
	T *get() {
		return static_cast<T *>(object.get([&] { return find(); }));
	}
};

} // namespace godot::internal
