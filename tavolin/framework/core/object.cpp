#include "tavolin/framework/core/object.h"

#include "platform/windows/window.h"
#include "tavolin/base/content/features.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/data/presets_serializer.h"
#include "tavolin/framework/widgets/preset_control.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/upcalls/ui_bindings.h"

#include <algorithm>
#include <utility>

namespace Framework
{

namespace
{

struct Word {
    const char* text;
    uint32_t value;
};

constexpr Word anchor_words[] = {{"left", kAnchorLeft},     {"top", kAnchorTop},          {"right", kAnchorRight},
                                 {"bottom", kAnchorBottom}, {"h-center", kAnchorHCentre}, {"v-center", kAnchorVCentre}};
constexpr Word dock_words[] = {{"top", kDockTop}, {"left", kDockLeft}, {"right", kDockRight}, {"bottom", kDockBottom}};
constexpr std::pair<const char*, Flow> flow_words[] = {
    {"left-to-right", Flow::LeftToRight},
    {"top-to-bottom", Flow::TopToBottom},
    {"counter-clockwise", Flow::CounterClockwise},
    {"clockwise", Flow::Clockwise},
    {"auto", Flow::Auto},
    {"equal-vertical", Flow::EqualVertical},
    {"equal-horizontal", Flow::EqualHorizontal},
    {"fill", Flow::Fill},
    {"right-to-left", Flow::RightToLeft},
};
constexpr std::pair<const char*, Style> style_words[] = {{"normal", Style::Normal},
                                                         {"mini", Style::Mini},
                                                         {"small", Style::Small},
                                                         {"size-to-fit", Style::SizeToFit},
                                                         {"toolbox", Style::Toolbox}};

uint32_t bits_of_words(const std::string& text, std::span<const Word> words)
{
    uint32_t bits = 0;
    for (const auto& [word, bit] : words)
        if (text.find(word) != text.npos)
            bits |= bit;
    return bits;
}

bool names_source(const std::string& text)
{
    return text.find("data-source:") != text.npos;
}

} // namespace

// Learns from the program's state that the command may have become possible or impossible. Being told twice in a row is
// usual: the command is asked when that is over.
struct Object::CommandFollower final : palette_obj {
    CommandFollower(Object& element, const std::string& key) : element(element)
    {
        for (const UiBindingRule& rule : binding_rules(get_command_id_by_key(key)))
            bind_control(Control(), rule);
    }
    ~CommandFollower() override { unbind_control(Control()); }

    BoundControl Control() { return {0, 0, this}; }
    void SetEnabled(bool) override
    {
        if (!std::exchange(*asked, true))
            run_after_event([this, asked = std::weak_ptr(asked)] {
                if (asked.expired())
                    return;
                *this->asked = false;
                element.TestProxyDispatcher();
            });
    }

    Object& element;
    const std::shared_ptr<bool> asked = std::make_shared<bool>(false);
};

const std::string& attribute_text(const AttributeMap& attributes, const std::string& name)
{
    static const std::string none;
    const auto found = attributes.find(name);
    return found == attributes.end() ? none : found->second;
}

std::set<Object*>& preset_control_members(const std::string& id)
{
    static std::map<std::string, std::set<Object*>> members;
    return members[id];
}

Object::Object(Object* parent)
    : m_parent(parent),
      m_enabled(*this, "enabled", true, [this](auto* source) { OnEnabledChanged(source); }),
      m_caption(*this, "caption", L"", [this](auto*) { OnCaptionChanged(); }),
      m_tool_tip(*this, "tool-tip", L"", [this](auto*) { m_tool_tip_control.Attach(*this); })
{
    if (parent)
        parent->AddChild(this);
}

Object::~Object()
{
    DeleteChildren();
    if (const std::string preset = GetPresetId(); !preset.empty())
        preset_control_members(preset).erase(this);
    ItemFactory::Instance().Forget(this);
}

void Object::DeleteChildren()
{
    while (!m_children.empty()) {
        Object* child = m_children.front();
        m_children.erase(m_children.begin());
        delete child;
    }
}

void Object::RemoveChild(Object* child)
{
    if (const auto found = std::ranges::find(m_children, child); found != m_children.end())
        m_children.erase(found);
}

Object* Object::FindDescendantByToolTip(const std::wstring& text)
{
    for (Object* child : m_children) {
        if (child->GetToolTip() == text)
            return child;
        if (Object* found = child->FindDescendantByToolTip(text))
            return found;
    }
    return nullptr;
}

HWND Object::GetParentWindow() const
{
    for (Object* each = m_parent; each; each = each->GetParent())
        if (HWND window = each->GetWindow())
            return window;
    return nullptr;
}

Utility::IDrawingTraits* Object::GetDrawingTraits()
{
    return m_parent ? m_parent->GetDrawingTraits() : nullptr;
}

// --- Life

void Object::Pad::Load(const std::string& text)
{
    if (names_source(text))
        spec = text;
    else if (!text.empty())
        length = Utility::UnitValue<int32_t>::FromText(mb_to_w(text));
}

void Object::LoadLengths(AttributeMap& attributes)
{
    const std::pair<const char*, Utility::UnitValue<int32_t>*> lengths[] = {
        {"x", &m_x}, {"y", &m_y}, {"width", &m_width}, {"height", &m_height}};
    for (const auto& [name, length] : lengths)
        if (const std::string& text = attributes[name]; !text.empty())
            *length = Utility::UnitValue<int32_t>::FromText(mb_to_w(text));

    const std::wstring indent = mb_to_w(attributes["indent"]);
    if (indent.find(L"%aw") != indent.npos || indent.find(L"%ah") != indent.npos) {
        const bool pair = indent.find(L"x:") != indent.npos || indent.find(L"y:") != indent.npos;
        m_indent_x = Utility::UnitValue<int32_t>::FromText(pair ? Utility::field_text(indent, L"x:") : indent);
        m_indent_y = Utility::UnitValue<int32_t>::FromText(pair ? Utility::field_text(indent, L"y:") : indent);
    } else {
        const Utility::Size both = Utility::parse_extent_pair(attributes["indent"], GetIndentFactor());
        m_indent_x.Set(both.x);
        m_indent_y.Set(both.y);
    }
    m_spacing = Utility::parse_extent_pair(attributes["spacing"], GetSpacingFactor());
}

void Object::LoadFlow(AttributeMap& attributes)
{
    const auto word = std::ranges::find(flow_words, attributes["flow"], &std::pair<const char*, Flow>::first);
    if (word != std::end(flow_words))
        m_flow = word->second;
    if (!IsCircularFlow())
        return;
    read_number(attributes["start-angle"], m_start_angle);
    read_number(attributes["divisions"], m_divisions);
    read_number(attributes["radius-factor"], m_radius_factor);
    m_start_angle = int16_t(m_start_angle % 360);
    m_divisions = std::max<int16_t>(m_divisions, 1);
    m_auto_size_children.SetValue(true);
}

void Object::LoadEnabled(const std::string& text)
{
    if (names_source(text))
        return;
    if (text.find("proxy-dispatcher:") != text.npos) {
        m_enabled.SetValue(true);
        m_proxy_dispatcher = Utility::field_text(text, std::string("proxy-dispatcher:"));
        return;
    }
    m_enabled.SetValue(text != "false" && text != "0");
    if (text != "false" && text != "true" && text != "0" && text != "1")
        m_proxy_dispatcher = text;
}

void Object::LoadExternAttribute(const std::string& text)
{
    m_extern_id = Utility::field_text(text, std::string("id:"));
    m_extern_source = Utility::field_text(text, std::string("src:"));
    const std::string trigger = Utility::field_text(text, std::string("trigger:"));
    m_extern_triggers =
        (trigger.find("activate") != trigger.npos ? 1 : 0) | (trigger.find("load") != trigger.npos ? 2 : 0);
}

void Object::LoadAttributes(AttributeMap& attributes)
{
    ApplyAttributes(attributes);
    LoadLengths(attributes);
    m_anchor = bits_of_words(attributes["anchor"], anchor_words);
    m_pad_left.Load(attributes["pad-left"]);
    m_pad_right.Load(attributes["pad-right"]);
    m_pad_top.Load(attributes["pad-top"]);
    m_pad_bottom.Load(attributes["pad-bottom"]);
    const std::string& dock = attributes["dock"];
    m_dock = dock == "fill" ? uint16_t(kDockFill) : uint16_t(bits_of_words(dock, dock_words));
    LoadFlow(attributes);
    for (const auto& [word, style] : style_words)
        if (attributes["style"].find(word) != std::string::npos) {
            m_style = style;
            break;
        }
    if (const std::string& visible = attributes["visible"]; names_source(visible))
        m_visible_spec = visible;
    else
        m_shown = m_visible_by_default = visible != "false";
    LoadEnabled(attributes["enabled"]);
    m_text_style.Merge(Utility::TextAlignment::FromText(mb_to_w(attributes["text-style"])));
    LoadExternAttribute(attributes["extern"]);
    m_id = attributes["id"];
    if (const std::string& respects = attributes["respect-modal-state"]; !respects.empty())
        m_respects_modal_state = respects == "true";
}

// "enabled" may name a command.
void Object::OnBadAttribute(const std::string& name, const std::string& value)
{
    if (name != "enabled")
        report_layout_problem(name + "=\"" + value + "\" is not understood");
}

int32_t Object::GetDefaultWidth()
{
    switch (m_style) {
    case Style::Mini:
    case Style::Small:
        return GetSmallWidth();
    case Style::Normal:
        return GetNormalWidth();
    case Style::Toolbox:
        return GetToolboxWidth();
    case Style::SizeToFit:
        break;
    }
    return Utility::kUnset;
}

int32_t Object::GetDefaultHeight()
{
    switch (m_style) {
    case Style::Mini:
    case Style::Small:
        return GetSmallHeight();
    case Style::Normal:
        return GetNormalHeight();
    case Style::Toolbox:
        return GetToolboxHeight();
    case Style::SizeToFit:
        break;
    }
    return Utility::kUnset;
}

void Object::ApplyDefaults()
{
    const std::pair<Utility::UnitValue<int32_t>*, int32_t (Object::*)()> defaults[] = {
        {&m_width, &Object::GetDefaultWidth},
        {&m_height, &Object::GetDefaultHeight},
        {&m_x, &Object::GetDefaultX},
        {&m_y, &Object::GetDefaultY}};
    for (const auto& [length, value] : defaults)
        if (!length->IsSet())
            length->Set((this->*value)());
    ApplyAnchor();
    ApplyDock();
}

void Object::BindDataSource()
{
    DataBinding::DataSourceRegistry& registry = DataBinding::DataSourceRegistry::Instance();
    if (const std::string name = GetDataSourceName(); !name.empty()) {
        if (DataBinding::IDataSource* source = registry.Find(name))
            source->AddListener(this, true);
        else
            registry.SetPending(name, this);
    }
    if (!GetToolTip().empty())
        m_tool_tip_control.Attach(*this);
    for (Pad* pad : {&m_pad_left, &m_pad_right, &m_pad_top, &m_pad_bottom})
        if (!pad->spec.empty())
            pad->binding.Bind(pad->spec, nullptr, this, &Object::OnPaddingChanged);
    if (!m_visible_spec.empty()) {
        m_visible_binding.Bind(m_visible_spec, &m_shown, this, &Object::OnVisibleChanged);
        m_visible_by_default = m_shown;
    }
}

void Object::FinishLoading()
{
    if (m_extern_triggers & 2)
        LoadExtern();
    ArrangeChildren();
    if (const std::string preset = GetPresetId(); !preset.empty()) {
        preset_control_members(preset).insert(this);
        if (PresetControl* const control = PresetControl::Find(preset))
            control->CollectPresetMembers();
        else
            PresetsSerializer::ForName(preset).LoadMemberValue(GetSource(), GetDataSourceName());
    }
    if (IsVisibleByDefault())
        Show();
    if (!m_proxy_dispatcher.empty()) {
        m_command_follower = std::make_unique<CommandFollower>(*this, m_proxy_dispatcher);
        TestProxyDispatcher();
    }
}

void Object::LoadExtern()
{
    if (m_extern_id.empty() || m_extern_source.empty())
        return;
    if (ExternObject* place = find_extern_by_id(m_extern_id))
        place->SetSource(m_extern_source);
}

// --- Shown and enabled

void Object::Show()
{
    m_shown = true;
}

void Object::Hide()
{
    m_shown = false;
}

void Object::Enable()
{
    m_enabled.SetValue(true);
    ShowEnabled(IsEnabled());
}

void Object::Disable()
{
    m_enabled.SetValue(false);
    ShowEnabled(IsEnabled());
}

void Object::ShowEnabled(bool enabled)
{
    if (HWND window = GetInnerWindow())
        EnableWindow(window, enabled);
}

void Object::TestProxyDispatcher()
{
    if (m_proxy_dispatcher.empty())
        return;
    if (is_command_key_enabled(m_proxy_dispatcher))
        Enable();
    else
        Disable();
}

void Object::ShowThroughBinding(bool show)
{
    if (auto* const source = m_visible_binding.GetTypedSource())
        source->SetValue(show);
}

void Object::Invalidate()
{
    if (HWND window = GetWindow())
        InvalidateRect(window, nullptr, false);
}

void Object::OnVisibleChanged(DataBinding::IDataSource* source)
{
    if (auto* const shown = dynamic_cast<DataBinding::TypedDataSource<bool>*>(source)) {
        if (shown->GetValue())
            Show();
        else
            Hide();
    }
    if (m_parent)
        m_parent->ArrangeChildren();
}

void Object::OnEnabledChanged(DataBinding::IDataSource* /*source*/)
{
    ShowEnabled(IsEnabled());
}

// --- Texts

void Object::SetCaption(const std::wstring& text)
{
    m_caption.SetValue(text);
}

void Object::SetToolTip(const std::wstring& text)
{
    m_tool_tip.SetValue(text);
}

// --- Notifications

void Object::Notify(const std::string& name)
{
    NotificationMap arguments;
    HandleNotification(name, arguments);
}

void Object::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if ((name == "show-modal" || name == "close-modal") && m_respects_modal_state) {
        m_modal = name == "show-modal";
        ShowEnabled(IsEnabled());
    }
    if (name == "close-modal")
        TestProxyDispatcher(); // no command was possible meanwhile, also for who was loaded then
    if (!m_parent &&
        (name == "main-frame-resize-complete" || name == "main-frame-resize" || name == "application-loaded")) {
        if (feature_enabled("Chromeless-Mode"))
            arguments["docked-area-changed"] = "true";
        UpdateLayout();
    } else if (name == "palette-visibility-change") {
        TestProxyDispatcher();
    }
    if (name == "application-loaded" && IsVisibleByDefault())
        Show();
    const std::vector<Object*> children = m_children; // they may come and go meanwhile
    for (Object* child : children)
        if (std::ranges::find(m_children, child) != m_children.end())
            child->HandleNotification(name, arguments);
}

} // namespace Framework
