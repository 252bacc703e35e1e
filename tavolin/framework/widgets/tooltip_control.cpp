#include "tavolin/framework/widgets/tooltip_control.h"

#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/framework/core/object.h"

namespace Framework
{

namespace
{

constexpr size_t longest = 254; // characters
constexpr LPARAM delay = 300;   // milliseconds

TOOLINFO tool_of(HWND owner, const std::wstring& text)
{
    TOOLINFO tool;
    tool.flags = TTF_IDISHWND | TTF_SUBCLASS;
    tool.window = owner;
    tool.id = uintptr_t(owner);
    tool.text = text.c_str();
    return tool;
}

HWND make_tip(HWND owner, const std::wstring& text)
{
    const HWND tip = CreateWindowExW(WS_EX_TOPMOST, L"tooltips_class32", L"", WS_POPUP | TTS_NOPREFIX | TTS_ALWAYSTIP,
                                     0, 0, 0, 0, owner, 0, nullptr, nullptr);
    const TOOLINFO tool = tool_of(owner, text);
    SendMessage(tip, TTM_ADDTOOLW, 0, LPARAM(&tool));
    SendMessage(tip, TTM_SETDELAYTIME, TTDT_INITIAL, delay);
    return tip;
}

} // namespace

TooltipControl::~TooltipControl()
{
    if (IsWindow(m_tip))
        DestroyWindow(m_tip);
}

HWND TooltipControl::Attach(Object& element)
{
    const HWND window = element.GetInnerWindow();
    if (!window)
        return nullptr;
    const std::wstring text = element.GetToolTip();
    if (IsWindow(m_tip) && m_owner == window && m_given == text)
        return m_owner;
    if (IsWindow(m_tip))
        DestroyWindow(m_tip);
    m_tip = nullptr;
    m_owner = window;
    m_given = text;
    m_text = text.substr(0, longest);
    if (text.find(L"data-source:") != text.npos)
        m_binding.Bind(w_to_utf8(text), [this](DataBinding::IDataSource* source) { OnTextChanged(source); });
    else
        m_binding.Unbind();
    m_tip = make_tip(m_owner, m_text);
    return m_owner;
}

void TooltipControl::OnTextChanged(DataBinding::IDataSource* source)
{
    const auto* const text = dynamic_cast<DataBinding::TypedDataSource<std::wstring>*>(source);
    if (!text || !IsWindow(m_owner))
        return;
    m_text = text->GetValue().substr(0, longest);
    const TOOLINFO tool = tool_of(m_owner, m_text);
    SendMessage(m_tip, TTM_UPDATETIPTEXTW, 0, LPARAM(&tool));
}

} // namespace Framework
