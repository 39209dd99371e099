// 500 belts whose picture slides in every frame. The figures are for one of them in one idle frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/csg_box3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

using namespace godot;

BENCH("A belt slides its picture") {
	constexpr int COUNT = 500;
	constexpr double FRAME = 1.0 / 60;
	const Array slide = Array::make(bench::make("SCSetMaterialTextureAction", {{"property", 2}}));
	const bench::Crowd<CSGBox3D> belts(COUNT, slide, [](int i) { return Vector3((float)i, 0, 0); });
	const auto slide_plainly = [&] {
		for (const CSGBox3D *belt : belts.bodies) {
			const Ref<BaseMaterial3D> material = belt->get_material_override();
			const Vector3 now = material->get_uv1_offset();
			material->set_uv1_offset(Vector3((float)Math::fposmod(now.x + 0.5 * FRAME, 1.0), now.y, now.z));
		}
	};
	bench::compare(
			20, [] { engine::run_idle_frame(FRAME); }, slide_plainly, COUNT);
}
