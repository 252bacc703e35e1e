#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/framework/drawing/drawing_traits.h"
#include "tavolin/framework/widgets/hosted_control.h"
#include "tavolin/framework/widgets/mouse_responder.h"

#include <array>
#include <memory>
#include <optional>
#include <string>

// Everything that is clicked: push buttons with a caption, pictures in the toolbox's manner, toggles and choices bound
// to a named value, swatches, the entries of picture lists.
//
// A click stores the button's value, tells the responders of "onClick", and runs the command that "onClick" names when
// nobody answers to that name. What the value is depends on its source: "command" for texts, "command-id" for numbers,
// whether it is pushed for switches. Buttons that share a source are choices of one group.
namespace Framework
{

class Badge;
struct BadgeSetup;

enum class ButtonType { Push, Iconic, Standard, Tactiva };

enum class ImageAlign {
    Centre,
    Left,
    SizeToFit,
    CentreScale, // fitted, and grown by what the picture is larger than the main one
    RightEdge,   // this and the next two are of badges
    TopRight,
    TopLeft,
    TopCentre,
    BottomCentre,
};

enum class VisualState { Normal, Hover, Pushed, Pressed };

class Button : public HostedControl, public DataBinding::IClickSender, public MouseResponder
{
public:
    explicit Button(Object* parent);
    ~Button() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override; // may run again when its manner has changed
    void FinishLoading() override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;

    // For elements that build their own parts. kUnset sizes are those of its style.
    struct Descriptor {
        Utility::Bounds place;
        ButtonType type = ButtonType::Standard;
        std::wstring item_value = {};
    };
    void Setup(const Descriptor& descriptor);
    void CopyTo(Button& other) const; // its value and its look, not its place
    void AttachBadge(const BadgeSetup& setup);

    // --- What a click does (button_interaction.cpp)
    DataBinding::EventClick& ClickEvent() { return m_click; }
    DataBinding::EventClickAndHold& ClickAndHoldEvent() { return m_click_and_hold; }
    DataBinding::EventDrag& DragEvent() { return m_drag; }
    bool Click(); // whether a command ran
    void DoubleClick();
    void StoreValue();
    void SetPushed(bool pushed); // of toggles
    bool IsPushed() const { return m_manner.pushed; }
    int16_t GetCommandId() const { return m_manner.command_id; }
    const std::string& GetCommandText() const { return m_manner.command_text; }
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void ShowEnabled(bool enabled) override;
    void SetHoldTime(int milliseconds) { m_hold_time = milliseconds; }
    void SetDragDrop(bool on) { m_drag_drop = on; }

    void MouseDown();
    void MouseUp();
    void MouseEnter();
    void MouseLeave();
    void StopHoldTimer();
    bool IsHolding() const { return m_holding; }
    void MouseDownStep(MouseResponder* origin) override;
    void MouseUpStep(MouseResponder* origin) override;
    void MouseEnterStep(MouseResponder* origin) override;
    void MouseLeaveStep(MouseResponder* origin) override;

    // The entry of a list that it stands for: its picture has a frame, and it stays pushed while it is the chosen one.
    void SetFramed();
    const std::wstring& GetItemValue() const { return m_item_value; }
    void SetItemValue(const std::wstring& value) { m_item_value = value; }
    std::wstring GetValueText() const override;

    // --- Its pictures (button_pictures.cpp)
    enum class Crop { None, ToCentre, LargestSquare };
    void SetPicture(const NativePicture* picture); // a copy; null: none
    void SetImagePath(const std::wstring& path);
    void SetImageOverlayPath(const std::wstring& path);
    void SetCrop(Crop crop) { m_crop = crop; }
    void SetImageAlign(ImageAlign align) { m_manner.align = align; }
    void SetHasBackground(bool has) { m_manner.has_background = has; }
    void SetColorize(bool on) { m_manner.colorize = on; }
    void SetRetainFocus(bool on) { m_manner.retain_focus = on; }
    void SetDisabledOpacity(float opacity);
    void RescaleImages(int size, bool horizontal); // picks the variants for it
    Utility::IDrawingTraits* GetDrawingTraits() override { return &m_manner.traits; }

    // --- Its window (button_window.cpp)
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void Hide() override;
    void Invalidate() override;
    bool HasCaption() const override { return m_manner.type != ButtonType::Tactiva && HostedControl::HasCaption(); }
    Utility::Size GetCaptionExtent() override;
    int32_t GetNormalWidth() override;
    int32_t GetSmallWidth() override { return GetNormalWidth() / 2; }
    int32_t GetToolboxWidth() override;
    int32_t GetNormalHeight() override;
    int32_t GetSmallHeight() override { return Button::GetNormalHeight(); }
    int32_t GetToolboxHeight() override;

protected:
    // What CopyTo hands on.
    struct Manner {
        explicit Manner(Utility::IDrawingClient* parent) : traits(parent) {}

        std::string on_click;
        std::string command_text;
        int16_t command_id = -1; // none
        ButtonType type = ButtonType::Standard;
        bool toggle = false, sticky = false, pushed = false, default_pushed = false;
        bool retain_focus = false;
        std::array<std::wstring, 4> state_paths; // of what lies below the picture, by visual state
        ImageAlign align = ImageAlign::Centre;
        bool has_background = true, overlay_background = false;
        bool colorize = false, overlay_colorize = false;
        bool show_border = false, constrain_square = false;
        Utility::DrawingTraits traits;
    };

    virtual uint32_t GetControlStyle() const;
    virtual void DrawCaption(HDC context);
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

    Manner m_manner;
    std::wstring m_image_path;

private:
    enum class ImageKind { OneState, TwoState, FourState, Plain, Static };

    // --- button.cpp
    void LoadCommand(AttributeMap& attributes);
    void LoadType(const std::string& words);
    void LoadImageFile(const std::string& text);
    void LoadOverlay(const std::string& text);
    void LoadColours(AttributeMap& attributes);
    void LoadStatePaths(AttributeMap& attributes);
    void LoadTimes(AttributeMap& attributes);
    void BindClick();

    // --- button_interaction.cpp
    void RequestState(VisualState state);
    void HoldTick();
    void StartHoldTimer();

    // --- button_pictures.cpp
    using Picture = std::unique_ptr<NativePicture>;
    void ApplyImagePath();
    void LoadImage();
    void ShowNamedImages(const std::wstring& name);
    void DropStatePictures();
    void PictureChanged();
    void BuildFrameImages();
    void GrowToPictures();
    uint32_t StateColour(VisualState state); // opaque
    NativePicture* StateBackground(VisualState state);
    NativePicture* MainPicture(VisualState state);
    NativePicture* DisabledPicture();
    NativePicture* FramePicture(VisualState state);
    NativePicture* OverlayPicture(VisualState state, bool disabled);
    Picture LoadUiImage(const std::wstring& name) const;

    // --- button_drawing.cpp
    void DrawPushButton(Graphics& graphics);
    void DrawIconic(Graphics& graphics);
    void DrawTactiva(Graphics& graphics);
    float FittedTextSize();
    void DrawGround(Graphics& graphics);
    void DrawPicture(Graphics& graphics, const NativePicture* picture, ImageAlign align, float scale, int offset = 0);
    FRect PicturePlace(const NativePicture& picture, ImageAlign align, float scale, int offset) const;
    void DrawItem(HDC context, const RECT& place);

    // --- button_window.cpp
    bool IsOverBadge(POINT point);
    void ShapeWindow(int width, int height, bool round);
    void FollowFinger(HWND window, WPARAM w, LPARAM l);

    std::wstring m_item_value;
    std::string m_command_key; // when nobody answers to "onClick"
    bool m_framed = false;
    VisualState m_state = VisualState::Normal;
    int m_hold_time = -1; // milliseconds; below 0: none
    int m_interval_time = 0;
    bool m_drag_drop = false;
    bool m_click_on_touch = false; // a finger presses it at once, and doesn't wait for a second one
    bool m_inactive = false;
    bool m_holding = false;
    std::optional<POINT> m_pressed_at;

    DataBinding::EventClick m_click;
    DataBinding::EventDoubleClick m_double_click;
    DataBinding::EventDrag m_drag;
    DataBinding::EventClickAndHold m_click_and_hold;

    std::wstring m_disabled_path, m_image_overlay_path;
    ImageKind m_image_kind = ImageKind::Plain;
    std::wstring m_location, m_overlay_location; // folders below the interface's images
    Crop m_crop = Crop::None;
    ImageAlign m_overlay_align = ImageAlign::BottomCentre;
    bool m_has_overlay = false;
    float m_image_scale = 1, m_overlay_scale = 1;
    int m_image_resolution = 0;
    float m_disabled_opacity = 1;

    Picture m_picture, m_disabled, m_underlay, m_image_overlay;
    std::array<Picture, 4> m_backgrounds, m_tinted, m_frames;
    std::array<Picture, 5> m_overlays; // the last one: disabled
    DataBinding::SourceBinding<TNxStringUTF8> m_image_name;
    std::unique_ptr<DataBinding::DataSource<TNxStringUTF8>> m_own_image_name; // when nobody else has it
    DataBinding::SourceBinding<NativePicture*> m_image_source;
    DataBinding::SourceBinding<uint32_t> m_background_colour;
    Badge* m_badge = nullptr; // a child
};

namespace Win
{
using Button = Framework::Button;

// While themes are off: the native control shows the picture itself.
namespace W2K
{
class Button : public Framework::Button
{
public:
    using Framework::Button::Button;

    void BindDataSource() override;
    int32_t GetNormalHeight() override;

protected:
    uint32_t GetControlStyle() const override;
    void DrawCaption(HDC context) override;

private:
    std::unique_ptr<NativeIcon> m_icon;
};
} // namespace W2K
} // namespace Win

} // namespace Framework
