#pragma once

#include "tavolin/base/binding/click_responder.h"
#include "tavolin/framework/data/formatter_object.h"
#include "tavolin/framework/drawing/drawing_traits.h"
#include "tavolin/framework/widgets/hosted_control.h"
#include "tavolin/framework/widgets/mouse_responder.h"

#include <string>

// A text, or the formatted value of the element's source. It may act as a small text button: then a click tells the
// responder that "onClick" names, or runs the command of that name.
namespace Framework
{

class Label : public HostedControl, public FormatterObject, public DataBinding::IClickSender, public MouseResponder
{
public:
    explicit Label(Object* parent);

    // For elements that build their own parts: makes the window, too.
    void CreateWithText(const std::wstring& text, const Utility::Bounds& place);
    void SetFontSize(float size, uint32_t style_bit = 0); // 0 keeps the size
    void SetDisabledOpacity(float opacity);

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetCaption(const std::wstring& text) override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    bool FitToContent(Utility::Bounds& place) override;
    Utility::IDrawingTraits* GetDrawingTraits() override { return &m_traits; }
    int32_t GetNormalWidth() override;
    int32_t GetSmallWidth() override;
    int32_t GetNormalHeight() override;

    DataBinding::EventClick& ClickEvent() { return m_click; }
    DataBinding::Event& MouseEnterEvent() { return m_entered; }
    DataBinding::Event& MouseDownEvent() { return m_pressed; }
    DataBinding::Event& MouseUpEvent() { return m_released; }
    std::wstring GetValueText() const override { return GetCaption(); }

    void HandleClick();
    void HandleMouseEnter();
    void HandleMouseLeave();
    void HandleMouseDown();
    void HandleMouseUp();
    void MouseDownStep(MouseResponder* origin) override;
    void MouseUpStep(MouseResponder* origin) override;
    void MouseEnterStep(MouseResponder* origin) override;
    void MouseLeaveStep(MouseResponder* origin) override;

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    enum class Look { Normal, Hot, Pressed };

    bool Reacts() const { return IsEnabled() && !m_static; }
    void ShowLook(Look look);
    void FitFontToSize(int width, int height);
    void Draw(HDC context, const RECT& place);

    Utility::DrawingTraits m_traits;
    Utility::UnitValue<float> m_wanted_size{0};
    float m_font_size = 0; // 0: the interface's
    float m_disabled_opacity = 1;
    std::string m_on_click, m_command_key;
    bool m_static = false;
    bool m_retain_focus = true;
    bool m_always_sticky = false;
    std::string m_sticky_spec;
    DataBinding::SourceBinding<bool> m_sticky;
    Look m_look = Look::Normal;
    bool m_pressed_here = false;

    DataBinding::EventClick m_click;
    DataBinding::Event m_entered, m_pressed, m_released;

    bool IsSticky() const { return m_always_sticky || m_sticky.GetValue(); }
};

namespace Win
{
using Label = Framework::Label;
}

} // namespace Framework
