#include "tavolin/palettes/property_bar.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/control_sections.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/palettes/property_brush_objects.h"

#include <algorithm>
#include <array>

namespace
{

constexpr int bar_height = 44, margin = 4, gap = 14, least_gap = 8, control_width = 104;
constexpr size_t most_dividers = 2;

// All that any kind of brush shows here.
constexpr std::array brush_objects = {objects::brush_size,
                                      objects::brush_opacity,
                                      objects::brush_grain,
                                      objects::brush_resaturation,
                                      objects::brush_bleed,
                                      objects::dab_location_randomness,
                                      objects::feature_size,
                                      objects::flow,
                                      objects::spread,
                                      objects::brush_smoothness,
                                      objects::brush_volume,
                                      objects::wet_brush_diffusion,
                                      objects::wet_brush_fringe,
                                      objects::digital_oil_viscosity,
                                      objects::digital_oil_blend,
                                      objects::digital_oil_wetness,
                                      objects::digital_oil_dirty_mode};

class Divider : public PaletteItem
{
public:
    void Draw(Graphics& graphics) override { graphics.FillRect(Place(), theme::soft_border); }
};

PropertyBar* bar = nullptr;

// By what is selected there, not only by the tool.
bool changes_document(PropertySection section)
{
    using enum PropertySection;
    constexpr PropertySection changing[] = {ShapeSelection,  PathAdjuster,     Text,      Transform,
                                            PerspectiveGrid, DivineProportion, LayoutGrid};
    return std::ranges::find(changing, section) != std::end(changing);
}

} // namespace

PropertyBar::PropertyBar() : m_listener(listen_to_brush_selection([this] { Rearrange(); }))
{
    for (PropertyItem& made : make_property_items())
        m_options.push_back({Add(std::move(made.item)), made.width, std::move(made.sections)});
    for (std::unique_ptr<PaletteItem>& control : copy_brush_controls(brush_objects)) {
        const std::wstring number = std::to_wstring(control->ObjectId());
        if (StringTable::Instance().Contains(L"Short Brush Controls", number))
            control->SetTitle(StringTable::Instance().Lookup(L"Short Brush Controls", number));
        m_brush_controls.push_back(Add(std::move(control)));
    }
    for (size_t i = 0; i < most_dividers; ++i)
        m_dividers.push_back(Add(std::make_unique<Divider>()));
    bar = this;
}

PropertyBar::~PropertyBar()
{
    bar = nullptr;
    stop_listening_to_brush_selection(m_listener);
}

int PropertyBar::HeightFor(int) const
{
    return theme::scaled(bar_height);
}

int PropertyBar::WidthFor(int) const
{
    constexpr int usual_controls = 6;
    return theme::scaled(usual_controls * (control_width + least_gap) + 2 * gap);
}

void PropertyBar::ExchangeSection(int16_t wanted)
{
    const int16_t before = std::exchange(m_section, wanted);
    RestDuringDialogs(changes_document(PropertySection(wanted)));
    if (before != wanted)
        Rearrange();
}

void PropertyBar::ShowSection(int16_t wanted)
{
    m_section_before_loan.reset();
    ExchangeSection(wanted);
}

bool PropertyBar::LendSection(int16_t wanted)
{
    if (IsLent())
        return false;
    m_section_before_loan = m_section;
    ExchangeSection(wanted);
    return true;
}

void PropertyBar::GiveBackSection()
{
    if (const std::optional<int16_t> before = std::exchange(m_section_before_loan, std::nullopt))
        ExchangeSection(*before);
}

std::vector<std::pair<PaletteItem*, int>> PropertyBar::Wanted() const
{
    std::vector<std::pair<PaletteItem*, int>> wanted;
    for (const Option& option : m_options)
        if (std::ranges::find(option.sections, PropertySection(m_section)) != option.sections.end())
            wanted.emplace_back(option.item, option.width);
    if (!shows_brush_controls(m_section))
        return wanted;
    auto divider = m_dividers.begin();
    for (const int16_t object : property_brush_objects(get_variant_swap().ToolVariantOrCurrent())) {
        if (object == property_divider)
            wanted.emplace_back(*divider++, 1);
        else
            wanted.emplace_back(
                m_brush_controls[size_t(std::ranges::find(brush_objects, object) - brush_objects.begin())],
                control_width);
    }
    return wanted;
}

// Where it is too long, first the gaps become narrower, then the controls.
void PropertyBar::Layout(int width, int height)
{
    for (const Option& option : m_options)
        option.item->SetShown(false);
    for (const std::vector<PaletteItem*>* const items : {&m_brush_controls, &m_dividers})
        for (PaletteItem* const item : *items)
            item->SetShown(false);

    constexpr double least_share = 0.6;
    const std::vector<std::pair<PaletteItem*, int>> wanted = Wanted();
    if (wanted.empty())
        return;
    int length = 0;
    for (const auto& [item, own] : wanted)
        length += own;
    const double room = width / theme::scale(), count = double(wanted.size());
    const double between = std::clamp((room - length) / count, double(least_gap), double(gap));
    const double share = std::clamp((room - between * count) / length, least_share, 1.0);
    double left = between / 2;
    for (const auto& [item, own] : wanted) {
        const double right = left + std::max(own * share, 1.0);
        item->SetShown(true);
        item->SetPlace({theme::scaled(int(left)), theme::scaled(margin), theme::scaled(int(right)),
                        height - theme::scaled(margin)});
        left = right + between;
    }
}

void show_property_section(int16_t section)
{
    if (bar)
        bar->ShowSection(section);
}

bool lend_property_section(int16_t section)
{
    return bar && bar->LendSection(section);
}

bool property_section_is_lent()
{
    return bar && bar->IsLent();
}

void give_back_property_section()
{
    if (bar)
        bar->GiveBackSection();
}
