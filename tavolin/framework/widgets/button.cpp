#include "tavolin/framework/widgets/button.h"

#include "nxcore/strings/wide_string.h"
#include "platform/windows/touch.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/widgets/badge.h"

#include <algorithm>
#include <charconv>

namespace Framework
{

using Utility::Color;
using Utility::ColorKey;
using Utility::field_text;
using Utility::TextAlignment;

namespace
{

bool has_word(const std::string& text, const char* word)
{
    return text.find(word) != text.npos;
}

} // namespace

Button::Button(Object* parent) : HostedControl(parent), m_manner(parent)
{
    SetTextStyle({TextAlignment::HorizontalCentre | TextAlignment::Ellipsis});
}

Button::~Button()
{
    StopHoldTimer();
}

// --- What the layout says

void Button::LoadCommand(AttributeMap& attributes)
{
    m_manner.command_text = attributes["command"];
    if (m_manner.command_text.empty())
        read_number(attributes["command-id"], m_manner.command_id);
    m_manner.on_click = attributes["onClick"];
    if (const std::string& responder = attributes["onDoubleClick"]; !responder.empty())
        DataBinding::bind_event_to_responder(responder, m_double_click);
    const std::string& behaviour = attributes["behaviour"];
    m_manner.toggle = has_word(behaviour, "toggle");
    m_manner.sticky = has_word(behaviour, "sticky");
    m_manner.retain_focus = has_word(behaviour, "retain-focus");
    m_drag_drop = has_word(behaviour, "drag-drop");
}

void Button::LoadType(const std::string& words)
{
    m_manner.has_background = !has_word(words, "no-background");
    m_manner.type = has_word(words, "iconic")       ? ButtonType::Iconic
                    : has_word(words, "tactiva")    ? ButtonType::Tactiva
                    : has_word(words, "pushbutton") ? ButtonType::Push
                                                    : ButtonType::Standard;
    m_inactive = has_word(words, "inactive");
    m_manner.overlay_background = has_word(words, "overlay-background");
    m_manner.colorize = has_word(words, "colorize");
    m_manner.show_border = has_word(words, "show-border");
}

// A picture by its name, or "location: FOLDER; data-source: NAME; type: 4-State;" and the like.
void Button::LoadImageFile(const std::string& text)
{
    const auto field = [&](const char* key) { return field_text(text, std::string(key)); };
    const std::string type = field("type:"), source = field("data-source:");
    m_location = utf8_to_w(field("location:"));
    m_disabled_path = utf8_to_w(field("disabled:"));
    if (type.find("colorize") != type.npos) {
        m_manner.colorize = m_manner.overlay_colorize = true;
        m_manner.has_background = false;
    }
    if (DataBinding::find_source<NativePicture*>(source)) {
        m_image_path = utf8_to_w(text);
        return;
    }
    const bool is_static = type.find("static") != type.npos;
    if (const std::string underlay = field("underlay:"); !underlay.empty())
        m_underlay = LoadUiImage(utf8_to_w(underlay));
    if (const std::string scale = field("scale:"); !scale.empty()) {
        read_number(scale, m_image_scale);
        if (field("position:") == "top-center")
            m_manner.align = ImageAlign::TopCentre;
    }
    if (source.empty()) {
        m_image_kind = is_static ? ImageKind::Static : ImageKind::Plain;
        const std::string enabled = field("enabled:");
        m_image_path = !enabled.empty() ? utf8_to_w(enabled) : !m_location.empty() ? m_location : utf8_to_w(text);
        return;
    }
    m_image_kind = type == "4-State"   ? ImageKind::FourState
                   : type == "2-State" ? ImageKind::TwoState
                   : type == "1-State" ? ImageKind::OneState
                   : is_static         ? ImageKind::Static
                                       : ImageKind::Plain;
    m_manner.has_background |= m_image_kind == ImageKind::FourState;
    if (!DataBinding::DataSourceRegistry::Instance().Find(source))
        m_own_image_name = std::make_unique<DataBinding::DataSource<TNxStringUTF8>>(source, TNxStringUTF8());
    m_image_name.Bind(source, [this](auto*) { ShowNamedImages(m_image_name.GetValue()); });
}

void Button::LoadOverlay(const std::string& text)
{
    m_has_overlay = !text.empty();
    m_overlay_location = utf8_to_w(field_text(text, std::string("location:")));
    read_number(field_text(text, std::string("scale:")), m_overlay_scale);
    if (const std::string colorize = field_text(text, std::string("colorize:")); !colorize.empty())
        m_manner.overlay_colorize = colorize != "false";
}

void Button::LoadColours(AttributeMap& attributes)
{
    m_manner.traits.SetFromText(mb_to_w(attributes["color"]));
    const std::string& ground = attributes["bg-color"];
    if (has_word(ground, "data-source:")) {
        m_background_colour.Bind(ground, [this](auto*) {
            const uint32_t colour = m_background_colour.GetValue();
            m_manner.traits.SetColor(ColorKey::Background, Color::FromTransparency(colour));
            Invalidate();
        });
    } else if (!ground.empty()) {
        uint32_t colour = 0;
        std::from_chars(ground.data(), ground.data() + ground.size(), colour, 16);
        m_manner.traits.SetColor(ColorKey::Background, Color::FromTransparency(colour));
    }
}

void Button::LoadStatePaths(AttributeMap& attributes)
{
    constexpr const char* names[] = {"image-up", "image-over", "image-down", "image-pushed"};
    for (size_t state = 0; m_manner.has_background && state < std::size(names); ++state)
        if (const std::string& name = attributes[names[state]]; !name.empty())
            m_manner.state_paths[state] = resolve_ui_image_path(name);
}

void Button::LoadTimes(AttributeMap& attributes)
{
    read_number(attributes["hold-time"], m_hold_time);
    read_number(attributes["interval-time"], m_interval_time);
    read_number(attributes["disabled-opacity"], m_disabled_opacity);
    m_disabled_opacity = std::clamp(m_disabled_opacity, 0.0F, 1.0F);
    m_click_on_touch = attributes["click-on-touch"] == "true";
}

void Button::LoadAttributes(AttributeMap& attributes)
{
    HostedControl::LoadAttributes(attributes);
    DropStatePictures();
    LoadCommand(attributes);
    LoadType(attributes["image-button-type"]);
    const bool may_be_square = m_manner.type == ButtonType::Iconic || m_manner.type == ButtonType::Tactiva;
    m_manner.constrain_square = may_be_square && attributes["constrain-square"] == "true";
    if (m_manner.colorize)
        m_manner.has_background = false;
    LoadColours(attributes);
    if (const std::string& image = attributes["image-file"]; !image.empty())
        LoadImageFile(image);
    LoadOverlay(attributes["overlay"]);
    constexpr std::pair<const char*, ImageAlign> aligns[] = {
        {"left", ImageAlign::Left}, {"size-to-fit", ImageAlign::SizeToFit}, {"center-scale", ImageAlign::CentreScale}};
    for (const auto& [word, align] : aligns)
        if (attributes["image-align"] == word)
            m_manner.align = align;
    m_image_resolution = std::max(m_width.GetOr(0), 0);
    read_number(attributes["image-resolution"], m_image_resolution);
    const std::string& crop = attributes["image-crop"];
    m_crop = has_word(crop, "largest-square") ? Crop::LargestSquare
             : has_word(crop, "to-center")    ? Crop::ToCentre
                                              : Crop::None;
    m_image_overlay_path = utf8_to_w(attributes["image-overlay"]);
    m_manner.default_pushed = attributes["default-pushed"] == "true";
    if (m_manner.toggle) {
        m_manner.pushed = m_manner.default_pushed;
        m_state = m_manner.pushed ? VisualState::Pushed : VisualState::Normal;
    }
    LoadStatePaths(attributes);
    LoadTimes(attributes);
}

// --- Life

// Names that nobody answers to are commands.
void Button::BindClick()
{
    m_click.RemoveAllResponders();
    m_command_key.clear();
    const std::string& name = m_manner.on_click;
    if (!name.empty() && !DataBinding::bind_event_to_responder(name, m_click))
        m_command_key = name;
}

void Button::BindDataSource()
{
    if (DataBinding::IDataSource* const source = GetSource())
        source->RemoveListener(this);
    ApplyImagePath();
    GrowToPictures();
    if (GetInnerWindow())
        SetWindowLong(GetInnerWindow(), GWL_STYLE, intptr_t(GetControlStyle() | WS_CHILD | WS_VISIBLE));
    MakeControl({L"Button", GetControlStyle(), 0, 99});
    if (m_inactive)
        EnableWindow(GetInnerWindow(), false);
    if (m_click_on_touch && GetInnerWindow())
        RegisterTouchWindow(GetInnerWindow(), 0);
    HostedControl::BindDataSource();
    BindClick();
}

void Button::FinishLoading()
{
    HostedControl::FinishLoading();
    if (m_manner.default_pushed)
        StoreValue();
}

void Button::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "group-loaded" && m_manner.default_pushed)
        StoreValue();
    else if (name == "application-refresh")
        Invalidate();
    HostedControl::HandleNotification(name, arguments);
}

void Button::Setup(const Descriptor& descriptor)
{
    const Utility::Bounds& place = descriptor.place;
    m_manner.type = descriptor.type;
    m_item_value = descriptor.item_value;
    m_x.Set(place.x == Utility::kUnset ? 0 : place.x);
    m_y.Set(place.y == Utility::kUnset ? 0 : place.y);
    m_width.Set(place.width == Utility::kUnset ? GetDefaultWidth() : place.width);
    m_height.Set(place.height == Utility::kUnset ? GetDefaultHeight() : place.height);
    BindDataSource();
}

void Button::CopyTo(Button& other) const
{
    other.SetAnchor(GetAnchor());
    other.SetDock(GetDock());
    other.SetCaption(GetCaption());
    other.SetToolTip(GetToolTip());
    other.SetDataSourceName(GetDataSourceName());
    other.m_manner = m_manner;
    other.DropStatePictures();
    other.SetPicture(m_picture.get());
    other.BindDataSource();
}

void Button::AttachBadge(const BadgeSetup& setup)
{
    m_badge = new Badge(this); // the last of the children, which belong to this
    m_badge->Configure(setup);
}

} // namespace Framework
