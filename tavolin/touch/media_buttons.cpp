#include "tavolin/touch/media_buttons.h"

#include "tavolin/base/content/features.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <iterator>

namespace
{

constexpr char category[] = "Sketch_Pad";
constexpr const char* brushes[] = {"Oil",         "Acrylic", "Watercolor", "Pencil", "Chalk",  "Pen",
                                   "Calligraphy", "Marker",  "Airbrush",   "Eraser", "Blender"};
static_assert(std::size(brushes) == media_count);

bool is_medium(int16_t value)
{
    return value >= 0 && value < media_count;
}

bool comes_back()
{
    return feature_enabled("Drafton-UI");
}

Medium medium_in_use()
{
    const BrushName& brush = current_brush();
    const auto found = std::ranges::find(brushes, brush.variant);
    return brush.category == category && found != std::end(brushes) ? Medium(found - brushes) : Medium::None;
}

// Brushes also come from lists, from scripts, and back from the program's own painting.
void follow_brush_selection()
{
    get_current_sketch_pad_brush_source().SetValue(int16_t(medium_in_use()));
}

} // namespace

DataSourceCurrentSketchPadBrush::DataSourceCurrentSketchPadBrush()
    : DataSource("current-brush", int16_t(comes_back() ? Medium::Pencil : Medium::None), comes_back())
{
    AddListener(this, false);
}

void DataSourceCurrentSketchPadBrush::OnDataChanged(DataBinding::IDataSource*)
{
    if (is_medium(GetValue()) && Medium(GetValue()) != medium_in_use())
        select_library_category_variant(brush_of_program(category, brushes[GetValue()]), false);
}

DataSourceCurrentSketchPadBrush& get_current_sketch_pad_brush_source()
{
    static auto& source = *new DataSourceCurrentSketchPadBrush;
    static const int listener = listen_to_brush_selection(follow_brush_selection);
    (void)listener;
    return source;
}

void take_up_medium(Medium medium)
{
    get_current_sketch_pad_brush_source().SetValue(int16_t(medium));
    take_up_brush();
}

bool restore_medium()
{
    if (comes_back())
        get_current_sketch_pad_brush_source().NotifyChanged();
    follow_brush_selection(); // the last brush may be a medium that a list gave
    return true;
}
