#pragma once

#include "platform/windows/handles.h"
#include "tavolin/framework/core/attribute_binding.h"

#include <string>

namespace Framework
{

class Object;

// The tip of an element with a native window: a text, or that of a source ("data-source: NAME;").
class TooltipControl
{
public:
    TooltipControl() = default;
    ~TooltipControl();
    TooltipControl(const TooltipControl&) = delete;
    TooltipControl& operator=(const TooltipControl&) = delete;

    HWND Attach(Object& element); // the window that the tip belongs to; null: the element has none
    void OnTextChanged(DataBinding::IDataSource* source);

private:
    HWND m_tip = nullptr;
    HWND m_owner = nullptr;
    std::wstring m_given; // what the element says, which may name a source
    std::wstring m_text;
    DataBinding::SourceBinding<std::wstring> m_binding;
};

} // namespace Framework
