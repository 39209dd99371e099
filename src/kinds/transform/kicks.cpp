// Where a node belongs; see the header.
#include "kinds/transform/kicks.h"

#include "common/tween_step.h"

namespace {

class SetWithoutKicks final : public SCTweenStep {
	const NodePath property;

	void step(Object *owner, const Variant &value) const override {
		const SCWithoutKicks own(static_cast<Node *>(owner));
		owner->set_indexed(property, value);
	}

public:
	SetWithoutKicks(const Node *node, const NodePath &property) :
			SCTweenStep(node, "change without kicks"), property(property) {}
};

} // namespace

Callable set_without_kicks(const Node *node, const NodePath &property) {
	return Callable(memnew(SetWithoutKicks(node, property)));
}
