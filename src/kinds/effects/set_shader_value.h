// The Set Shader Parameter kind: one value that a shader reads.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/shader_material.hpp>

// Changes a value of the shader that something is drawn with, at once or over time.
class SCSetShaderParameterAction : public SCMachineAction {
	SC_KIND(SCSetShaderParameterAction, SCMachineAction, .uses_run_mode = false)

public:
	/// What _warn_shader has words for.
	enum Problem : int { NO_NAME, NO_SHADER, NO_SUCH_VALUE, WRONG_KIND };

	NodePath node_path;
	StringName shader_value;
	Variant value = 1.0;
	double over_seconds = 0;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	/// wanted: the type that the shader holds.
	void _warn_shader(SCMachineBase *m, int index, int which, Node *node, int wanted);

	/// The shader material that the node is drawn with, in 3D that of its first surface. Null for none.
	static Ref<ShaderMaterial> material_of(Node *node);
};
