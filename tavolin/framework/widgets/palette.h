#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/framework/core/window_element.h"
#include "tavolin/framework/drawing/drawing_traits.h"
#include "tavolin/framework/widgets/touch_inertia.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace Framework
{

// A window full of elements. One with a title and an id takes its place among the program's palettes, like those;
// others stand where the layout says, or at an edge of the main window.
class Palette : public WindowElement, public DataBinding::IEventSender, public IInertObject
{
public:
    enum WindowStyle : uint32_t {
        ThinBorder = 1,
        ThickBorder = 2,
        TopLine = 4,
        LeftLine = 8,
        BottomLine = 0x10,
        RightLine = 0x20,
        Caption = 0x40,
        ForceChild = 0x80,
        Close = 0x100,
        Resize = 0x200,
        Tool = 0x400,
        AutoHide = 0x800, // when the keys go elsewhere, or at Escape
        Moveable = 0x1000,
        Inertia = 0x2000,
        Tactiva = 0x4000, // the round frame of touch screens
    };
    static uint32_t StyleFromText(const std::string& text);

    explicit Palette(Object* parent);
    ~Palette() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void FinishLoading() override;
    void OnDataChanged(DataBinding::IDataSource* source) override; // shows it when its command is the value
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;

    void Show() override;
    void Hide() override;
    void DismissAutoHide(); // through the source of "visible" when there is one
    void UpdateLayout() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    Utility::Bounds GetClientRect() override;
    Utility::IDrawingTraits* GetDrawingTraits() override { return &m_traits; }
    int32_t GetNormalWidth() override { return 48; }
    int32_t GetNormalHeight() override { return 44; }

    void MoveTo(float x, float y) override;
    float GetX() override { return float(GetBounds().x); }
    float GetY() override { return float(GetBounds().y); }

    DataBinding::Event& CloseEvent() { return m_closed; }
    int16_t GetCommandId() const { return m_command_id; }
    uint32_t GetWindowStyle() const { return m_window_style; }
    bool HasPaintingFocusCountChanged();

    // While it stands among the program's palettes they place it.
    void ShowNativeWindow(bool show);
    void PlaceNativeWindow(const RECT& on_screen);

protected:
    void OnPaddingChanged(DataBinding::IDataSource* /*source*/) override { UpdateLayout(); }
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    bool HasStyle(uint32_t bits) const { return m_window_style & bits; }
    bool IsChildWindow() const { return GetDock() || HasStyle(ForceChild); }
    bool DrawsBorders() const { return HasStyle(TopLine | LeftLine | BottomLine | RightLine | Tactiva); }
    bool TakesPlaceAmongPalettes() const;
    Utility::Bounds PlaceOnScreen(); // for its native window
    void BringIntoView();
    void StartInertia();
    bool KeepOnScreen();
    void TakeUserSize();
    LRESULT HitTest(WPARAM w, LPARAM l);
    void Paint(Graphics& graphics) override;
    void DrawBorderLines(Graphics& graphics, const Utility::Bounds& area);
    void DrawTouchFrame(Graphics& graphics);

    Utility::DrawingTraits m_traits;
    DataBinding::Event m_closed;
    int16_t m_command_id = -1;
    uint32_t m_window_style = 0;
    bool m_screen_bound = false;
    bool m_arranged = false;
    bool m_joined = false;
    std::optional<int32_t> m_focus_count;
    std::unique_ptr<TouchInertiaHandler> m_inertia;
};

namespace Win
{
using Palette = Framework::Palette;
}

} // namespace Framework
