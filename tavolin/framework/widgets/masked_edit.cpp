#include "tavolin/framework/widgets/masked_edit.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/drawing/captions.h"

#include <algorithm>

namespace Framework
{

using Utility::Bounds;
using Utility::ColorKey;
using Utility::TextAlignment;

MaskedEdit::MaskedEdit(Object* parent) : HostedControl(parent)
{
    SetTextStyle({TextAlignment::HorizontalCentre});
}

int32_t MaskedEdit::GetNormalWidth()
{
    return theme::scaled(60);
}

int32_t MaskedEdit::GetNormalHeight()
{
    return theme::scaled(21);
}

void MaskedEdit::LoadAttributes(AttributeMap& attributes)
{
    HostedControl::LoadAttributes(attributes);
    LoadFormatAttributes(attributes);
    m_read_only = attributes["read-only"] == "true";
    m_clip_path = attributes["clip-path"] == "true";
    m_live = attributes["live"] == "true";
    m_dark = attributes["theme"] == "true";
    if (const std::string& responder = attributes["onChanged"]; !responder.empty())
        DataBinding::bind_event_to_responder(responder, m_changed);
    if (const std::string& size = attributes["font-size"]; !size.empty())
        m_font_size = Utility::UnitValue<float>::FromText(mb_to_w(size));
}

void MaskedEdit::CreateWithBounds(const Bounds& place)
{
    m_x.Set(place.x);
    m_y.Set(place.y);
    m_width.Set(place.width);
    m_height.Set(place.height);
    BindDataSource();
}

void MaskedEdit::BindDataSource()
{
    const TextAlignment style = GetTextStyle();
    const uint32_t aligned = style.Has(TextAlignment::Right)              ? ES_RIGHT
                             : style.Has(TextAlignment::HorizontalCentre) ? ES_CENTER
                                                                          : ES_LEFT;
    MakeControl({L"Edit", WS_TABSTOP | ES_AUTOHSCROLL | aligned | (m_read_only ? ES_READONLY : 0),
                 m_dark ? 0 : WS_EX_CLIENTEDGE, 1, true});
    set_window_font_height(GetInnerWindow(), int(m_font_size.GetOr(0)));
    BindFormatter([this] {
        if (GetSource())
            OnDataChanged(GetSource());
    });
    HostedControl::BindDataSource();
}

void MaskedEdit::FinishLoading()
{
    HostedControl::FinishLoading();
    if (!WantsKeyboardFocus())
        return;
    SetFocus(GetInnerWindow());
    SendMessage(GetInnerWindow(), EM_SETSEL, 0, -1); // what is typed takes the place of the text
}

// --- Numbers

void MaskedEdit::SetValueRange(float minimum, float maximum)
{
    if (MaskedEditDataFormatter* const numbers = GetNumberFormatter()) {
        numbers->SetMaximum(maximum);
        numbers->SetMinimum(minimum);
    }
}

void MaskedEdit::SetValuePrecision(int digits)
{
    if (MaskedEditDataFormatter* const numbers = GetNumberFormatter())
        numbers->SetPrecision(int16_t(digits));
}

void MaskedEdit::SetValueStep(float step)
{
    if (MaskedEditDataFormatter* const numbers = GetNumberFormatter())
        numbers->SetStep(step);
}

// From what was typed.
bool MaskedEdit::Step(void (MaskedEditDataFormatter::*step)(IDataSource& source))
{
    MaskedEditDataFormatter* const numbers = GetNumberFormatter();
    if (!numbers || !GetSource())
        return numbers;
    Commit();
    (numbers->*step)(*GetSource());
    return true;
}

bool MaskedEdit::StepUp()
{
    return Step(&MaskedEditDataFormatter::Increment);
}

bool MaskedEdit::StepDown()
{
    return Step(&MaskedEditDataFormatter::Decrement);
}

// --- The text

std::wstring MaskedEdit::GetText()
{
    return GetWindowText(GetInnerWindow());
}

void MaskedEdit::SetText(const std::wstring& text)
{
    const HWND field = GetInnerWindow();
    if (!field || GetText() == text)
        return;
    SetWindowTextW(field, text);
    SendMessage(field, EM_SETSEL, text.size(), LPARAM(text.size()));
    SendMessage(field, EM_SCROLLCARET, 0, 0);
}

bool MaskedEdit::FitsText(const std::wstring& text) const
{
    const HWND field = const_cast<MaskedEdit*>(this)->GetInnerWindow();
    return text.empty() || measure_window_text(field, text).cx <= m_width.GetOr(0) - theme::scaled(8);
}

void MaskedEdit::TellChanged()
{
    ChangedArguments arguments = {GetText()};
    m_changed.Fire(this, reinterpret_cast<intptr_t>(&arguments));
}

void MaskedEdit::OnDataChanged(DataBinding::IDataSource*)
{
    if (m_storing)
        return;
    const std::wstring before = GetText();
    ShowValue();
    if (GetText() != before)
        TellChanged();
}

void MaskedEdit::ShowValue()
{
    if (DataBinding::IDataSource* const source = GetSource())
        m_shown = Format(*source, this);
    SetText(m_shown);
}

// A pasted text may hold characters that nobody could have typed.
std::wstring MaskedEdit::WithoutRefused(std::wstring text) const
{
    if (!GetNumberFormatter())
        std::erase_if(text, [this](wchar_t character) { return !IsAllowed(character); });
    return text;
}

void MaskedEdit::Commit()
{
    Store();
    ShowValue(); // within its limits, and with its unit
}

void MaskedEdit::Store()
{
    const std::wstring written = GetText();
    const std::wstring text = WithoutRefused(written);
    if (written == m_shown || text == m_shown || (text.empty() && GetNumberFormatter()))
        return;
    m_shown = text;
    m_storing = true;
    if (DataBinding::IDataSource* const source = GetSource())
        Parse(text, *source);
    m_storing = false;
    TellChanged();
}

// --- Keys

bool MaskedEdit::IsAllowed(wchar_t character) const
{
    const auto* const filter = dynamic_cast<const IMaskedEditDataFilter*>(GetFormatter());
    return !filter || filter->IsCharAllowed(character);
}

bool MaskedEdit::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    result = 0;
    switch (message) {
    case WM_KILLFOCUS:
        Commit();
        m_left.Fire(this);
        break;
    case WM_KEYDOWN:
        if (w == VK_UP || w == VK_DOWN)
            return w == VK_UP ? StepUp() : StepDown();
        if (w == VK_ESCAPE && !IsInDialog()) {
            ShowValue();
            GiveFocusBack();
            return true;
        }
        break;
    case WM_CHAR:
        if (w == VK_RETURN) {
            Commit();
            GiveFocusBack();
            return !IsInDialog();
        }
        if (w >= ' ' && !IsAllowed(wchar_t(w)))
            return true;
        break;
    default:
        break;
    }
    return HostedControl::HandleMessage(window, message, w, l, result);
}

bool MaskedEdit::HandleHostMessage(UINT message, WPARAM w, LPARAM, LRESULT& result)
{
    if (message == WM_COMMAND && high_word(w) == EN_CHANGE && m_live && GetFocus() == GetInnerWindow())
        Store();
    if (message != WM_CTLCOLOREDIT || !m_dark)
        return false;
    static const HBRUSH black = CreateSolidBrush(0);
    const HDC context = HDC(w);
    const Utility::Color ink = Utility::system_color(COLOR_WINDOWTEXT);
    SetTextColor(context, color_of(GetDrawingTraits(), ColorKey::Foreground, ink).ToColorref());
    SetBkColor(context, 0);
    result = LRESULT(black);
    return true;
}

// --- Its place

Utility::Size MaskedEdit::GetCaptionExtent()
{
    if (m_dark)
        return HostedControl::GetCaptionExtent();
    return {GetClientRect().width, theme::scaled(theme::field_height) + 2}; // as high as a list that drops down
}

void MaskedEdit::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (m_font_size.FollowsMainWindow())
        set_window_font_height(GetInnerWindow(), int(m_font_size.Get()));
    HostedControl::SetBounds(x, y, width, height == Utility::kUnset ? height : std::min(height, GetCaptionExtent().y));
    if (GetFocus() != GetInnerWindow())
        ShowValue(); // a path is cut to the new width
}

} // namespace Framework
