#pragma once

#include "tavolin/framework/core/window_element.h"
#include "tavolin/framework/palettes/custom_type.h"
#include "tavolin/framework/services/mouse_over_tracker.h"

#include <memory>
#include <optional>
#include <string>

namespace Framework
{

// A palette of any shape, translucent, that fades while the pointer is elsewhere and makes way for strokes. Its type
// draws it and decides its manner. One with a "guid" comes back at its last place, with its last size.
//
// Two windows lie on each other: the frame, whose pixels are translucent, and above it the one that holds the elements,
// since these draw opaquely.
class CustomWindow : public WindowElement, public IMouseTrackedObject
{
public:
    explicit CustomWindow(Object* parent);
    ~CustomWindow() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void ApplyDefaults() override;
    void BindDataSource() override;
    void FinishLoading() override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override; // on the screen
    void ApplyAnchor() override {}
    void ApplyDock() override {}
    void UpdateLayout() override;
    void ArrangeChildren() override;
    Utility::Bounds GetClientRect() override;
    int32_t GetSpacingX() const override;
    void Show() override;
    void Hide() override;
    void ShowEnabled(bool enabled) override;
    void SetOpacity(float opacity) override; // while the pointer is elsewhere
    Utility::IDrawingTraits* GetDrawingTraits() override;

    // --- For its type
    CustomType* GetCustomType() const { return m_type.get(); }
    void SetAlpha(float alpha, bool apply);
    float GetAlpha() const { return m_alpha; }
    void CentreOn(POINT screen_point);
    void HideWindows();
    void Redraw();
    float GetAspectRatio() const { return m_aspect_ratio; } // width by height, of a docked one

    // --- The pointer, as the tracker sees it
    bool IsTrackingEnabled() override { return IsShown(); }
    bool IsMouseOver() override;
    void OnPressedOver() override;
    void OnPressReleased() override;
    void OnPointerEnter() override;
    void OnPointerLeave() override;

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    enum class Aspect { Free, Square, Fixed, FixedAuto };
    class Frame; // the lower window

    void SetSize(int32_t width, int32_t height);
    void DockToEdge();
    void KeepWithin(const Utility::Bounds& room); // on the screen
    Utility::Bounds WantedPlace() const;          // also while there is no room for it
    void FindAspectRatio();
    void LoadMetrics();
    void SaveMetrics() const;
    void PlaceWindows();
    void PressAt(POINT point, POINT screen_point);
    void DragTo(POINT point, POINT screen_point);
    void ReleaseAt(POINT point);
    void ResizeTo(POINT point);
    Utility::Size LimitedSize(double width, double height) const;

    std::unique_ptr<CustomType> m_type; // null: the layout names none, and there is no window
    std::unique_ptr<Frame> m_frame;
    std::string m_guid;
    Aspect m_aspect = Aspect::Free;
    float m_aspect_ratio = 1;
    double m_dock_ratio = 0; // of the main window's edge
    float m_alpha = 1;
    bool m_loaded = false; // the program is ready to show it
    struct Kept {
        Utility::Bounds wanted, place;
    };
    std::optional<Kept> m_kept; // within the main window
    struct Drag {
        HitArea area;
        POINT last; // on the screen
    };
    std::optional<Drag> m_drag;
};

bool is_custom_window(HWND window); // of any of them

namespace Win
{
using CustomWindow = Framework::CustomWindow;
}

} // namespace Framework
