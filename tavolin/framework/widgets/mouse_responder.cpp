#include "tavolin/framework/widgets/mouse_responder.h"

#include "tavolin/framework/core/object.h"

namespace Framework
{

void MouseResponder::ForwardToParent(Object* parent, Step step)
{
    auto* const group = dynamic_cast<MouseResponder*>(parent);
    ((group ? group : this)->*step)(this);
}

} // namespace Framework
