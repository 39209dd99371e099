// Vectors, colours, transforms and most packed arrays are rows of plain numbers in memory. These two functions tell, for
// a type at run time, which C++ types it is made of, so that text formats need one template for all of them.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace engine {

/// Calls back with pointers (null ones) to the type and to that of its numbers. False for a type that is no such row.
template <typename F>
bool with_number_row(godot::Variant::Type p_type, F &&p_call) {
	using namespace godot;
	constexpr float *REAL = nullptr;
	constexpr int32_t *WHOLE = nullptr;
	switch (p_type) {
		case Variant::VECTOR2: p_call((Vector2 *)nullptr, REAL); return true;
		case Variant::VECTOR2I: p_call((Vector2i *)nullptr, WHOLE); return true;
		case Variant::RECT2: p_call((Rect2 *)nullptr, REAL); return true;
		case Variant::RECT2I: p_call((Rect2i *)nullptr, WHOLE); return true;
		case Variant::VECTOR3: p_call((Vector3 *)nullptr, REAL); return true;
		case Variant::VECTOR3I: p_call((Vector3i *)nullptr, WHOLE); return true;
		case Variant::TRANSFORM2D: p_call((Transform2D *)nullptr, REAL); return true;
		case Variant::VECTOR4: p_call((Vector4 *)nullptr, REAL); return true;
		case Variant::VECTOR4I: p_call((Vector4i *)nullptr, WHOLE); return true;
		case Variant::PLANE: p_call((Plane *)nullptr, REAL); return true;
		case Variant::QUATERNION: p_call((Quaternion *)nullptr, REAL); return true;
		case Variant::AABB: p_call((AABB *)nullptr, REAL); return true;
		case Variant::BASIS: p_call((Basis *)nullptr, REAL); return true;
		case Variant::TRANSFORM3D: p_call((Transform3D *)nullptr, REAL); return true;
		case Variant::PROJECTION: p_call((Projection *)nullptr, REAL); return true;
		case Variant::COLOR: p_call((Color *)nullptr, REAL); return true;
		default: return false;
	}
}

/// The same for packed arrays; the second type is that of the items' numbers.
template <typename F>
bool with_packed_numbers(godot::Variant::Type p_type, F &&p_call) {
	using namespace godot;
	constexpr float *REAL = nullptr;
	switch (p_type) {
		case Variant::PACKED_BYTE_ARRAY: p_call((PackedByteArray *)nullptr, (uint8_t *)nullptr); return true;
		case Variant::PACKED_INT32_ARRAY: p_call((PackedInt32Array *)nullptr, (int32_t *)nullptr); return true;
		case Variant::PACKED_INT64_ARRAY: p_call((PackedInt64Array *)nullptr, (int64_t *)nullptr); return true;
		case Variant::PACKED_FLOAT32_ARRAY: p_call((PackedFloat32Array *)nullptr, REAL); return true;
		case Variant::PACKED_FLOAT64_ARRAY: p_call((PackedFloat64Array *)nullptr, (double *)nullptr); return true;
		case Variant::PACKED_VECTOR2_ARRAY: p_call((PackedVector2Array *)nullptr, REAL); return true;
		case Variant::PACKED_VECTOR3_ARRAY: p_call((PackedVector3Array *)nullptr, REAL); return true;
		case Variant::PACKED_COLOR_ARRAY: p_call((PackedColorArray *)nullptr, REAL); return true;
		case Variant::PACKED_VECTOR4_ARRAY: p_call((PackedVector4Array *)nullptr, REAL); return true;
		default: return false;
	}
}

inline bool is_number(const godot::Variant &p_value) {
	return p_value.get_type() == godot::Variant::INT || p_value.get_type() == godot::Variant::FLOAT;
}

/// All numbers of a row or a packed array in their order, empty for other types.
inline godot::Array numbers_of(const godot::Variant &p_value) {
	godot::Array numbers;
	const auto add = [&]<typename Part>(const void *p_from, size_t p_bytes, Part *) {
		for (size_t i = 0; i < p_bytes / sizeof(Part); i++) {
			numbers.push_back(static_cast<const Part *>(p_from)[i]);
		}
	};
	with_number_row(p_value.get_type(), [&]<typename T, typename Part>(T *, Part *p_part) {
		const T value = p_value;
		add(&value, sizeof(T), p_part);
	});
	with_packed_numbers(p_value.get_type(), [&]<typename T, typename Part>(T *, Part *p_part) {
		const T list = p_value;
		add(list.ptr(), (size_t)list.size() * sizeof(*list.ptr()), p_part);
	});
	return numbers;
}

/// Builds a row or a packed array from its numbers. Null, with what is wrong with them in `r_error`, when it can't.
inline godot::Variant from_numbers(godot::Variant::Type p_type, const godot::Array &p_numbers, godot::String &r_error) {
	for (const godot::Variant &number : p_numbers) {
		if (!is_number(number)) {
			r_error = "Expected number in constructor";
			return godot::Variant();
		}
	}
	godot::Variant made;
	const auto fill = [&]<typename Part>(void *r_to, Part *, int64_t p_count) {
		for (int64_t i = 0; i < p_count; i++) {
			static_cast<Part *>(r_to)[i] = p_numbers[i];
		}
	};
	with_number_row(p_type, [&]<typename T, typename Part>(T *, Part *p_part) {
		constexpr int64_t COUNT = sizeof(T) / sizeof(Part);
		if (p_numbers.size() != COUNT) {
			r_error = "Expected " + godot::String::num_int64(COUNT) + " arguments for constructor";
			return;
		}
		T value;
		fill(&value, p_part, COUNT);
		made = value;
	});
	with_packed_numbers(p_type, [&]<typename T, typename Part>(T *, Part *p_part) {
		T list;
		const int64_t parts = sizeof(*list.ptr()) / sizeof(Part);
		list.resize(p_numbers.size() / parts);
		fill(list.ptrw(), p_part, list.size() * parts);
		made = list;
	});
	return made;
}

} // namespace engine
