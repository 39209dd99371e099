// The kinds that repaint 3D things: their colour, their glow, and the picture on them.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/texture2d.hpp>

// Gives a 3D thing another colour or glow, at once or over time.
class SCSetMaterialColorAction : public SCMachineAction {
	SC_KIND(SCSetMaterialColorAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	enum Property : int { ALBEDO_COLOR, EMISSION };
	/// What _warn_colour has words for.
	enum Problem : int { NO_MESH_PART, NO_MESH_YET, OTHER_MATERIAL };

	NodePath node_path;
	Property property = ALBEDO_COLOR;
	Color color = Color(0.35f, 1, 0.45f);
	double emission_energy_multiplier = 1;
	bool include_children = true;
	double duration = 0;
	int64_t curve = 0;
	int64_t easing = 0;
	bool wait_for_end = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_colour(SCMachineBase *m, int index, int which, Node *node);

	static TypedArray<GeometryInstance3D> meshes_under(Node *node, bool children);
};

// Paints a 3D thing with another picture, moves the picture, or keeps it sliding.
class SCSetMaterialTextureAction : public SCMachineAction {
	SC_KIND(SCSetMaterialTextureAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	enum { ALBEDO_TEXTURE, UV1_OFFSET, SCROLL };
	/// What _warn_texture has words for.
	enum Problem : int { NO_MESH_PART, OTHER_MATERIAL };

	NodePath node_path;
	int64_t property = ALBEDO_TEXTURE;
	Ref<Texture2D> albedo_texture;
	Vector2 uv1_offset;
	Vector2 scroll_speed = Vector2(0.5f, 0);
	bool include_children = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_texture(SCMachineBase *m, int index, int which, Node *node);
};
