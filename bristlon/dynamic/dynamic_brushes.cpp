#include "bristlon/dynamic/dynamic_brushes.h"

#include "bristlon/dynamic/bristles/blend_brush.h"
#include "bristlon/dynamic/bristles/knife_brush.h"
#include "bristlon/dynamic/bristles/spray_brush.h"
#include "bristlon/dynamic/oil/oil_tool.h"
#include "bristlon/dynamic/pure_airbrush.h"
#include "bristlon/dynamic/rendered_brush.h"
#include "bristlon/dynamic/spatter_brush.h"
#include "bristlon/engine/brushes_aside.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/state.h"
#include "bristlon/store/mixing.h"

namespace
{

using MakeBrush = std::unique_ptr<CBrush> (*)(int type, DynamicBrushShared& shared);

template <class Brush>
std::unique_ptr<CBrush> make(int type, DynamicBrushShared& shared)
{
    return std::make_unique<Brush>(type, shared);
}

// The brushes by their place in the table.
constexpr struct {
    DabType dab_type;
    MakeBrush make;
} brush_kinds[DynamicBrushTable::size] = {
    {DabType::CamelHair, make<CBristleBrush>},
    {DabType::Flat, make<CBristleBrush>},
    {DabType::Airbrush, make<CSpatterBrush>},
    {DabType::PixelAirbrush, make<CSpatterBrush>},
    {DabType::Projection, make<CPureAirbrush>},
    {DabType::Rendered, make<CRenderedBrush>},
    {DabType::PaletteKnife, make<CKnifeBrush>},
    {DabType::BristleSpray, make<CSprayBrush>},
    {DabType::LineAirbrush, make<CSpatterBrush>},
    {DabType::LiquidInkCamelHair, make<CBristleBrush>},
    {DabType::LiquidInkFlat, make<CBristleBrush>},
    {DabType::LiquidInkPaletteKnife, make<CKnifeBrush>},
    {DabType::LiquidInkBristleSpray, make<CSprayBrush>},
    {DabType::LiquidInkAirbrush, make<CSpatterBrush>},
    {DabType::WaterColorCamelHair, make<CBristleBrush>},
    {DabType::WaterColorFlat, make<CBristleBrush>},
    {DabType::WaterColorPaletteKnife, make<CKnifeBrush>},
    {DabType::WaterColorBristleSpray, make<CSprayBrush>},
    {DabType::WaterColorAirbrush, make<CSpatterBrush>},
    {DabType::BlendCamelHair, make<CBristleBlendBrush>},
    {DabType::BlendFlat, make<CBristleBlendBrush>},
    {DabType::DigitalOilTool, make<CDigitalOilTool>},
};

DynamicBrushShared shared_record;
DynamicBrushTable brush_table;

} // namespace

CBrush* DynamicBrushTable::ForDabType(int dab_type) const
{
    for (size_t place = 0; place < brushes.size(); ++place)
        if (int(brush_kinds[place].dab_type) == dab_type)
            return brushes[place].get();
    return nullptr;
}

namespace bristlon
{

void create_dynamic_brushes()
{
    shared_record.random.state = random_state();
    decltype(brush_table.brushes) made;
    for (size_t place = 0; place < made.size(); ++place) {
        made[place] = brush_kinds[place].make(int(place), shared_record);
        made[place]->SetSeed(shared_record.random.state);
    }
    shared_record.current = nullptr;
    brush_table.brushes = std::move(made);
    *context.dynamic_brush_slot = &shared_record;
    *context.dynamic_brush_table = &brush_table;
}

void dispose_dynamic_brushes()
{
    shared_record.current = nullptr;
    brush_table.brushes = {};
}

void reload_dynamic_brush(uint32_t color)
{
    shared_record.color = color;
    host.cmyk_preview_color(&shared_record.color);
    if (shared_record.current && !is_classic_dab(variant().dab_type))
        shared_record.current->Reload();
}

} // namespace bristlon

int32_t brush_random_state()
{
    return shared_record.random.state;
}

void restart_brushes(int32_t random_state)
{
    const bool exist = brush_table.brushes[0] != nullptr;
    if (exist)
        bristlon::create_dynamic_brushes();
    bristlon::set_stroke_number(0);
    shared_record.random.state = random_state; // the hairs of the new brushes grow by it
    if (exist)
        select_dynamic_brush();
}

void select_dynamic_brush()
{
    using namespace bristlon;
    const DabType type = variant().dab_type;
    if (is_classic_dab(type))
        return;
    if (type >= DabType::CamelHair && type <= DabType::DigitalOilTool)
        shared_record.current = brush_table.ForDabType(int(type));
    else if (!shared_record.current)
        shared_record.current = brush_table.brushes[0].get();
    reload_dynamic_brush(*context.main_color);
}

struct BrushesAside::Kept {
    decltype(DynamicBrushTable::brushes) brushes = std::move(brush_table.brushes);
    const DynamicBrushShared shared = shared_record;
    const int32_t random = random_state();
    const uint32_t stroke = bristlon::stroke_number();

    ~Kept()
    {
        brush_table.brushes = std::move(brushes);
        shared_record = shared;
        random_seed(random);
        bristlon::set_stroke_number(stroke);
    }
};

BrushesAside::BrushesAside() : m_kept(std::make_unique<Kept>())
{
    if (m_kept->brushes[0])
        bristlon::create_dynamic_brushes();
}

BrushesAside::~BrushesAside() = default;
