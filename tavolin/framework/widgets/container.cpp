#include "tavolin/framework/widgets/container.h"

namespace Framework
{

void Container::LoadAttributes(AttributeMap& attributes)
{
    Object::LoadAttributes(attributes);
    m_linked = attributes["link"] == "true";
}

// Its children count from here, but are placed in the window around it.
Utility::Size Container::GetClientOrigin()
{
    return GetPositionIn(GetParent());
}

void Container::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    for (Object* child : GetChildren())
        child->ReapplyBounds();
}

// What stands in it has windows of its own.
void Container::Show()
{
    const bool changes = !IsShown();
    Object::Show();
    for (Object* child : GetChildren())
        if (changes && child->IsVisibleByDefault())
            child->Show();
}

void Container::Hide()
{
    Object::Hide();
    for (Object* child : GetChildren())
        child->Hide();
}

void Container::FinishLoading()
{
    Object::FinishLoading();
    if (!IsShown())
        Hide();
}

HWND Container::GetWindow()
{
    return GetParent() ? GetParent()->GetWindow() : nullptr;
}

HWND Container::GetInnerWindow()
{
    return GetParent() ? GetParent()->GetInnerWindow() : nullptr;
}

void Container::PassOn(Step step, MouseResponder* origin)
{
    if (!m_linked) {
        if (origin)
            (origin->*step)(this);
        return;
    }
    for (Object* child : GetChildren())
        if (auto* const responder = dynamic_cast<MouseResponder*>(child))
            (responder->*step)(this);
}

} // namespace Framework
