// Where a node belongs; see the header.
#include "kinds/transform/kicks.h"

#include "common/callable.h"

Callable set_without_kicks(const Node *node, const NodePath &property) {
	return when_called(node, "change without kicks", [property](Node *changed, const Variant &value) {
		const SCWithoutKicks own(changed);
		changed->set_indexed(property, value);
	});
}
