#pragma once

#include "tavolin/framework/core/attribute_binding.h"
#include "tavolin/framework/core/unit_value.h"
#include "tavolin/framework/drawing/drawing_client.h"
#include "tavolin/framework/services/native_helpers.h"
#include "tavolin/framework/widgets/tooltip_control.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

// An element of the interface, as layouts describe it: its place in the tree and on the screen, its texts, and whether
// it is shown and enabled. Everything that stands in a layout derives from it.
namespace Framework
{

using AttributeMap = std::map<std::string, std::string>;    // missing attributes read as empty texts
using NotificationMap = std::map<std::string, std::string>; // what receivers tell the sender and each other

enum AnchorBits : uint32_t {
    kAnchorTop = 1,
    kAnchorLeft = 2,
    kAnchorBottom = 4,
    kAnchorRight = 8,
    kAnchorHCentre = 0x10,
    kAnchorVCentre = 0x20,
};

enum DockBits : uint16_t { kDockTop = 1, kDockLeft = 2, kDockRight = 4, kDockBottom = 8, kDockFill = 15 };

enum class Flow {
    None,
    LeftToRight,
    TopToBottom,
    CounterClockwise,
    Clockwise,
    Auto,
    EqualVertical,
    EqualHorizontal,
    Fill,
    RightToLeft,
};

enum class Style { Mini, Small, Normal, SizeToFit, Toolbox };

class Object : public virtual Win::IWinObject,
               public DataBinding::IDataListener, // of its "data-source"
               public Utility::IDrawingClient,
               public DataBinding::Attributable
{
public:
    // With a parent the element is the last of its children and belongs to it.
    explicit Object(Object* parent);
    ~Object() override; // and everything inside

    // The tree. RemoveChild only unlinks: who deletes an element that has a parent unlinks it first.
    Object* GetParent() const { return m_parent; }
    void SetParent(Object* parent) { m_parent = parent; }
    std::vector<Object*>& GetChildren() { return m_children; }
    const std::vector<Object*>& GetChildren() const { return m_children; }
    virtual void AddChild(Object* child) { m_children.push_back(child); }
    virtual void RemoveChild(Object* child);
    Object* FindDescendantByToolTip(const std::wstring& text);
    const std::string& GetId() const { return m_id; }
    virtual bool IsDialog() const { return false; }

    // Its life, in this order; the children are made before the last step, which comes once more for each other layout
    // that an "extern" brings inside. Elements with a native window make it in BindDataSource.
    virtual void LoadAttributes(AttributeMap& attributes);
    virtual void ApplyDefaults();
    virtual void BindDataSource();
    virtual void FinishLoading();
    virtual void Reinitialize() {}

    // Shown and enabled. A modal dialog disables every element that doesn't say otherwise, and leaves the value of
    // "enabled" alone: it may be shared.
    virtual void Show();
    virtual void Hide();
    bool IsShown() const { return m_shown; }
    bool IsVisibleByDefault() const { return m_visible_by_default; }
    void SetVisibleByDefault(bool visible) { m_visible_by_default = visible; }
    bool IsVisibilityBound() const { return m_visible_binding.GetTypedSource() != nullptr; }
    virtual void Enable();
    virtual void Disable();
    bool IsEnabled() const { return !m_modal && m_enabled.GetValue(); }
    virtual void ShowEnabled(bool enabled); // whenever IsEnabled may have changed: its native window follows
    void HideThroughBinding() { ShowThroughBinding(false); }
    void ShowThroughBinding(bool show); // through the source of "visible", when it has one
    virtual void SetOpacity(float) {}
    virtual void Invalidate();

    // Texts
    virtual void SetCaption(const std::wstring& text); // elements that show it follow
    std::wstring GetCaption() const { return m_caption.GetValue(); }
    virtual bool HasCaption() const { return !GetCaption().empty(); }
    virtual Utility::Size GetCaptionExtent() { return {0, 0}; }
    void SetToolTip(const std::wstring& text);
    std::wstring GetToolTip() const { return m_tool_tip.GetValue(); }
    TooltipControl& GetToolTipControl() { return m_tool_tip_control; }
    Utility::TextAlignment GetTextStyle() const { return m_text_style; }
    void SetTextStyle(Utility::TextAlignment bits) { m_text_style.Merge(bits); }

    // The value that it shows, when it shows one: OnDataChanged tells of it.
    std::string GetDataSourceName() const { return m_data_source_name.GetValue(); }
    void SetDataSourceName(const std::string& name) { m_data_source_name.SetValue(name); } // before it is bound
    std::string GetContentSourceName() const { return m_content_source_name.GetValue(); }
    std::string GetPresetId() const { return m_preset_id.GetValue(); }
    void OnDataChanged(DataBinding::IDataSource* /*source*/) override {}

    // Events of the program, such as "application-loaded"; they go down the tree. Notify sends one from here.
    virtual void HandleNotification(const std::string& name, NotificationMap& arguments);
    void Notify(const std::string& name);

    // Its place, in the client area of its parent, and that of its children
    virtual void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height); // kUnset: as it is
    void SetPosition(int32_t x, int32_t y) { SetBounds(x, y, Utility::kUnset, Utility::kUnset); }
    void SetRect(const Utility::Bounds& place) { SetBounds(place.x, place.y, place.width, place.height); }
    void ReapplyBounds();
    Utility::Bounds GetBounds() const;
    virtual Utility::Bounds GetClientRect();
    virtual Utility::Size GetClientOrigin();
    Utility::Size GetPositionIn(Object* container);
    Utility::Bounds GetParentArea() const;
    bool FollowsMainWindow() const; // by its lengths; its bounds are applied again when that has another size
    virtual void ApplyAnchor();
    virtual void ApplyDock();
    virtual void UpdateLayout();
    virtual void ArrangeChildren();
    virtual bool LayoutChildren();                     // whether every child fitted
    virtual bool FitToContent(Utility::Bounds& place); // whether the width sufficed
    void PrepareCircularFlow();

    Flow GetFlow() const { return m_flow; }
    void SetFlow(Flow flow) { m_flow = flow; }
    bool IsCircularFlow() const { return m_flow == Flow::CounterClockwise || m_flow == Flow::Clockwise; }
    bool IsFlowable() const { return m_flowable.GetValue() && IsShown(); }
    void SetFlowable(bool flowable) { m_flowable.SetValue(flowable); }
    float GetWeight() const { return m_weight.GetValue(); }
    void SetWeight(float weight) { m_weight.SetValue(weight); }
    uint32_t GetAnchor() const { return m_anchor; }
    void SetAnchor(uint32_t bits) { m_anchor = bits; }
    uint16_t GetDock() const { return m_dock; }
    void SetDock(uint16_t bits) { m_dock = bits; }
    bool IsDockedTopOrBottom() const { return m_dock == kDockTop || m_dock == kDockBottom; }
    bool GetAutoSizeChildren() const { return m_auto_size_children.GetValue(); }
    double GetChildExtent() const { return m_child_extent; } // the side of each child in a parent that sizes them
    virtual int32_t GetIndentX() const { return m_indent_x.GetOr(0); }
    virtual int32_t GetIndentY() const { return m_indent_y.GetOr(0); }
    virtual int32_t GetSpacingX() const { return m_spacing.x == Utility::kUnset ? 0 : m_spacing.x; }
    virtual int32_t GetSpacingY() const { return m_spacing.y == Utility::kUnset ? 0 : m_spacing.y; }
    bool WantsKeyboardFocus() const { return m_keyboard_focus.GetValue(); }

    // Sizes when the layout gives none; kUnset: none either. Elements override those of their kind.
    Style GetStyle() const { return m_style; }
    void SetStyle(Style style) { m_style = style; }
    virtual int32_t GetDefaultWidth();
    virtual int32_t GetDefaultHeight();
    virtual int32_t GetDefaultX() { return 0; }
    virtual int32_t GetDefaultY() { return 0; }
    virtual int32_t GetNormalWidth() { return Utility::kUnset; }
    virtual int32_t GetSmallWidth() { return GetNormalWidth(); }
    virtual int32_t GetToolboxWidth() { return GetNormalWidth(); }
    virtual int32_t GetNormalHeight() { return Utility::kUnset; }
    virtual int32_t GetSmallHeight() { return GetNormalHeight(); }
    virtual int32_t GetToolboxHeight() { return GetNormalHeight(); }
    virtual double GetIndentFactor() const { return 1; }
    virtual double GetSpacingFactor() const { return 0.2; }

    // The pointer
    virtual void OnMouseEnter() { m_hover = true; }
    virtual void OnMouseLeave() { m_hover = false; }
    bool IsHovered() const { return m_hover; }

    // Exchanges the part of the interface that its "extern" names: at once, or when the event that asks for it is over.
    void LoadExtern();
    bool LoadsExternWhenActivated() const { return m_extern_triggers & 1; }

    Utility::IDrawingTraits* GetDrawingTraits() override; // the parent's

    // The window for the native windows of its children: that of the nearest element that has one.
    HWND GetParentWindow() const;

protected:
    virtual void OnPaddingChanged(DataBinding::IDataSource* /*source*/) {}
    virtual void OnVisibleChanged(DataBinding::IDataSource* source);
    virtual void OnEnabledChanged(DataBinding::IDataSource* source);
    virtual void OnCaptionChanged() { SetCaption(GetCaption()); }

    // Elements with a native window do this first when they end: what is inside goes before the window.
    void DeleteChildren();

    Utility::UnitValue<int32_t> m_x, m_y, m_width, m_height;

private:
    struct Pad {
        Utility::UnitValue<int32_t> length{0};
        std::string spec;
        DataBinding::AttributeBinding<int32_t, Object> binding;

        void Load(const std::string& text);
        int32_t Get() const
        {
            return binding.GetTypedSource() ? binding.GetTypedSource()->GetValue() : length.GetOr(0);
        }
    };
    struct CommandFollower;

    void LoadLengths(AttributeMap& attributes);
    void LoadFlow(AttributeMap& attributes);
    void LoadEnabled(const std::string& text);
    void LoadExternAttribute(const std::string& text);
    void OnBadAttribute(const std::string& name, const std::string& value) override;
    void TestProxyDispatcher(); // the element follows a command

    // --- object_layout.cpp
    std::vector<Object*> FlowingChildren() const; // shown, and not anchored
    void FollowEdges();                           // anchored and docked children, and those that follow the main window
    void FindChildExtent(const Utility::Bounds& area);
    void ArrangeInRow();
    void ArrangeInColumn();
    void ArrangeInCircle();
    void GrowToFit();
    bool ShareOut(bool horizontal);
    bool FillWithChildren();

    Object* m_parent;
    std::vector<Object*> m_children;
    Utility::TextAlignment m_text_style{Utility::TextAlignment::Left | Utility::TextAlignment::Ellipsis};
    Pad m_pad_left, m_pad_right, m_pad_top, m_pad_bottom;
    Utility::UnitValue<int32_t> m_indent_x, m_indent_y;
    Utility::Size m_spacing;
    uint32_t m_anchor = 0;
    uint16_t m_dock = 0;
    Flow m_flow = Flow::None;
    int16_t m_start_angle = 0;
    int16_t m_divisions = 1;
    double m_radius_factor = 0.3;
    int32_t m_flowable_children = 0;
    Style m_style = Style::Normal;
    double m_child_extent = 0;
    std::string m_id;
    TooltipControl m_tool_tip_control;
    bool m_shown = true;
    bool m_visible_by_default = false;
    bool m_hover = false;
    bool m_modal = false;
    bool m_respects_modal_state = true;
    std::string m_proxy_dispatcher; // key of a command
    std::unique_ptr<CommandFollower> m_command_follower;
    std::string m_extern_id, m_extern_source;
    uint32_t m_extern_triggers = 0;
    std::string m_visible_spec;
    DataBinding::AttributeBinding<bool, Object> m_visible_binding;

    DataBinding::Attribute<bool> m_enabled;
    DataBinding::Attribute<bool> m_flowable{*this, "flowable", true};
    DataBinding::Attribute<bool> m_keyboard_focus{*this, "keyboard-focus", false};
    DataBinding::Attribute<bool> m_auto_size_children{*this, "auto-size-children", false};
    DataBinding::Attribute<int32_t> m_flow_retry{*this, "flow-retry", 30};
    DataBinding::Attribute<float> m_weight{*this, "weight", 1.0f};
    DataBinding::Attribute<std::wstring> m_caption;
    DataBinding::Attribute<std::wstring> m_tool_tip;
    DataBinding::Attribute<std::string> m_data_source_name{*this, "data-source", ""};
    DataBinding::Attribute<std::string> m_content_source_name{*this, "content-source", ""};
    DataBinding::Attribute<std::string> m_preset_id{*this, "presetID", ""};
};

using IFrameworkObject = Object;

// A named text on its way from a layout: empty when the attribute is missing.
const std::string& attribute_text(const AttributeMap& attributes, const std::string& name);

// The elements that store their values with the presets of one control, by its id.
std::set<Object*>& preset_control_members(const std::string& id);

} // namespace Framework
