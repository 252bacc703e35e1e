#include "tavolin/palettes/layers_palette.h"

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/interface/command_button.h"
#include "tavolin/interface/method_pop_up.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/scroll_bar_item.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/palettes/layer_list.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int margin = 8, gap = 8, field_height = 24, control_height = 34, button_size = 30, usual_height = 320,
              least_height = 155, warning_size = 16;

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Layers Palette", key);
}

// A group shows that of its uppermost layer.
std::optional<LayerBlend> current_blend()
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return {};
    if (document->current_layer->type != CruiserType::Group)
        return blend_of(document->current_layer);
    const std::vector<cruiser*> members = selected_blended_layers(*document);
    return members.empty() ? std::nullopt : blend_of(members.back());
}

class LayerMethodPopUp : public MethodPopUp
{
public:
    LayerMethodPopUp() : MethodPopUp(objects::layer_composite_method) {}

protected:
    int16_t Method() const override
    {
        const std::optional<LayerBlend> current = current_blend();
        return current ? current->method : int16_t(0);
    }
    void Choose(int16_t method) override
    {
        if (current_blend())
            set_selected_layers_method(*current_document(), method);
    }
    std::optional<int16_t> ReliefMethod() const override
    {
        const canvas* const document = current_document();
        const layer* const relief = document ? as_relief_layer(document->current_layer) : nullptr;
        return relief ? std::optional(relief->depth_method) : std::nullopt;
    }
    void ChooseRelief(int16_t method) override { set_selected_layers_depth_method(*current_document(), method); }
};

// Stands beside the method while the brush does not suit it.
class MethodWarning : public PaletteItem
{
public:
    MethodWarning() : PaletteItem(objects::paint_warning) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        graphics.FillRect(place, theme::face);
        if (!composite_warning())
            return;
        constexpr uint32_t amber = 0xFFE0A020;
        const auto side = float(place.right - place.left), top = float(place.top + place.bottom) / 2 - side / 2;
        const auto left = float(place.left), stem = left + side / 2;
        graphics.FillPath(
            Path().MoveTo(stem, top).LineTo(left + side, top + side * 0.9f).LineTo(left, top + side * 0.9f).Close(),
            amber);
        const float line = side / 8;
        graphics.FillPath(Path().Rectangle({stem - line / 2, top + side * 0.34f, line, side * 0.28f}), theme::text);
        graphics.FillPath(Path().Rectangle({stem - line / 2, top + side * 0.7f, line, line}), theme::text);
    }

    std::wstring HelpText() const override
    {
        if (!composite_warning())
            return {};
        const bool builds_up = classify_method(brush_in_hand()) == PaintBuildup::BuildsUp;
        return palette_text(builds_up ? L"Brush Builds Up" : L"Brush Covers");
    }
};

// While it moves, the picture follows; letting it go makes one step of undo.
class OpacitySlider : public SliderItem
{
public:
    OpacitySlider() : SliderItem(palette_text(L"Opacity"), objects::layer_opacity) {}

protected:
    NumberScale Scale() const override { return {}; }
    float Number() const override
    {
        const std::optional<LayerBlend> current = current_blend();
        return current ? float(current->opacity) / 0xFFFF : 1;
    }

    void Change(float number) override
    {
        canvas* const document = current_document();
        if (m_before.empty())
            for (cruiser* const object : selected_blended_layers(*document))
                m_before.emplace_back(object, *blend_of(object));
        m_wanted = uint16_t(std::lround(number * 0xFFFF));
        for (const auto& [changed, old] : m_before) {
            set_blend(*changed, {m_wanted, old.method});
            note_layer_changed(document, changed);
        }
    }

    void Finish() override
    {
        for (const auto& [changed, old] : m_before)
            set_blend(*changed, old);
        m_before.clear();
        if (canvas* const document = current_document())
            set_selected_layers_opacity(*document, m_wanted);
    }

private:
    std::vector<std::pair<cruiser*, LayerBlend>> m_before;
    uint16_t m_wanted = 0xFFFF;
};

class LayerScrollBar : public ScrollBarItem
{
public:
    explicit LayerScrollBar(const PaletteItem& list) : ScrollBarItem(objects::layer_list), m_list(list) {}

protected:
    Range GetRange() const override
    {
        canvas* const document = current_document();
        if (!document)
            return {};
        return {int(listed_layers(*document).size()) + 1, CFloThumbList::RowsIn(m_list.Place()),
                document->first_visible_layer_row};
    }

    void MoveTo(int first_row) override
    {
        if (canvas* const document = current_document())
            document->first_visible_layer_row = int16_t(first_row);
        RedrawObjects(objects::layer_list, true);
    }

private:
    const PaletteItem& m_list;
};

struct LayerButton {
    const char* icon;
    const wchar_t* help;
    void (*action)(canvas& document);
    int16_t object;
};
constexpr LayerButton layer_buttons[] = {
    {"DuplicateLayer", L"Duplicate Layer", duplicate_selected_layers, objects::layer_buttons},
    {"DeleteLayer", L"Delete Layer", delete_selected_layers, objects::layer_buttons},
};

struct LayerToggle {
    const char* icon;
    const wchar_t* help;
    bool (*is_on)();
    void (*set)(bool on);
    int16_t object;
};
constexpr LayerToggle layer_toggles[] = {
    {"PreserveTransparency", L"Preserve Transparency", preserves_transparency, set_preserve_transparency,
     objects::preserve_transparency},
    {"PickUpColor", L"Pick Up Color", picks_up_underlying_color, set_pick_up_underlying_color,
     objects::pick_up_underlying_color},
};

} // namespace

LayersPalette::LayersPalette()
{
    RestDuringDialogs();
    m_method = Add(std::make_unique<LayerMethodPopUp>());
    m_warning = Add(std::make_unique<MethodWarning>());
    m_opacity = Add(std::make_unique<OpacitySlider>());
    m_list = Add(std::make_unique<PanelItem>(objects::layer_list, std::make_unique<CFloThumbList>()));
    m_scroll_bar = Add(std::make_unique<LayerScrollBar>(*m_list));
    m_buttons.push_back(Add(std::make_unique<CommandButton>(
        "NewLayer", palette_text(L"New Layer"),
        [](const EventRecord&) {
            if (CommandScope::Settle())
                new_layer_command(false, true);
        },
        "New Floater")));
    for (const LayerButton& button : layer_buttons)
        m_buttons.push_back(Add(std::make_unique<ButtonItem>(
            button.icon, palette_text(button.help),
            [&button](const EventRecord&) {
                if (canvas* const document = CommandScope::Settle() ? current_document() : nullptr)
                    button.action(*document);
            },
            button.object)));
    for (const LayerToggle& toggle : layer_toggles)
        m_toggles.push_back(Add(std::make_unique<ButtonItem>(
            toggle.icon, palette_text(toggle.help), [&toggle](const EventRecord&) { toggle.set(!toggle.is_on()); },
            toggle.object)));
}

int LayersPalette::HeightFor(int) const
{
    return theme::scaled(usual_height);
}

int LayersPalette::LeastHeight() const
{
    return theme::scaled(least_height);
}

MenuHandle LayersPalette::Menu() const
{
    constexpr int16_t palette_kind = 28;
    return get_palette_menu(palette_kind);
}

void LayersPalette::Layout(int width, int height)
{
    const int edge = theme::scaled(margin), between = theme::scaled(gap);
    const int right = width - edge, middle = width / 2;
    int top = edge;
    const int controls_bottom = top + theme::scaled(control_height);
    const int field_top = controls_bottom - theme::scaled(field_height), warning_right = middle - between / 2;
    const int warning_left = warning_right - theme::scaled(warning_size);
    m_method->SetPlace({edge, field_top, warning_left - between / 2, controls_bottom});
    m_warning->SetPlace({warning_left, field_top, warning_right, controls_bottom});
    m_opacity->SetPlace({middle + between / 2, top, right, controls_bottom});
    top = controls_bottom + between;

    const int buttons_top = height - edge / 2 - theme::scaled(button_size);
    const int bar = theme::scaled(theme::scroll_bar_width), list_bottom = std::max(top, buttons_top - edge / 2);
    m_list->SetPlace({edge, top, right - bar, list_bottom});
    m_scroll_bar->SetPlace({right - bar, top, right, list_bottom});
    const int size = theme::scaled(button_size);
    int left = edge;
    for (PaletteItem* const button : m_buttons) {
        button->SetPlace({left, buttons_top, left + size, buttons_top + size});
        left += size + edge / 2;
    }
    left = right - int(m_toggles.size()) * (size + edge / 2) + edge / 2;
    for (PaletteItem* const toggle : m_toggles) {
        toggle->SetPlace({left, buttons_top, left + size, buttons_top + size});
        left += size + edge / 2;
    }
}
