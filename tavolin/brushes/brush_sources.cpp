#include "tavolin/brushes/brush_sources.h"

#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "nxcore/strings/wide_string.h"
#include "platform/drawing/bitmap_size.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_previews.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

#include <cmath>

using DataBinding::set_source_value;

namespace
{

// The source only points to the picture, up to the program's end.
void publish_picture(std::unique_ptr<NativePicture> picture)
{
    static auto& shown = *new std::unique_ptr<NativePicture>;
    set_source_value<NativePicture*>("current-variant-picture", picture.get());
    shown = std::move(picture);
}

std::unique_ptr<NativePicture> picture_of_variant()
{
    const std::filesystem::path file = find_variant_file(current_brush(), VariantFile::DabPreview);
    std::unique_ptr<NativeBitmap> bitmap = file.empty() ? nullptr : load_bitmap(to_wide(file), most_icon_pixels);
    return std::make_unique<NativePicture>(bitmap ? std::move(*bitmap) : NativeBitmap());
}

bool paints_with_pattern(const BrushVariant& variant)
{
    return variant.dab_type == DabType::Rendered && variant.brush_source >= BrushSource::Pattern;
}

TNxStringUTF8 decimal_text(float value)
{
    return TNxStringUTF8(std::to_string(int16_t(std::lround(value))));
}

} // namespace

void publish_current_variant()
{
    publish_picture(picture_of_variant());
    publish_brush_previews();
    set_source_value("current-variant-name",
                     StringTable::Instance().Lookup(L"Toolbox Tooltips", L"Brush Tool Tooltip Prefix") +
                         utf8_to_wide(current_brush_label()));

    const BrushVariant& variant = current_variant();
    show_brush_size(variant.radius);
    SetObjectsValue(objects::brush_opacity, nearest_fixed(variant.opacity), false);
    const bool hose = painted_stroke(variant) == StrokeType::DuridAzar;
    const bool grain = !hose && variant_dab_method_test(variant);
    set_source_value("current-nozzle-brush", hose);
    set_source_value("current-grain-brush", grain);
    set_source_value("current-pattern-brush", !hose && !grain && paints_with_pattern(variant));
}

void publish_brush_previews()
{
    const std::string& name = current_brush().variant;
    if (brush_previews(BrushPreviewKind::Brushes).HasKey(utf8_to_wide(name)))
        set_source_value("current-brush-preview", TNxStringUTF8(name));
    const BrushVariant& variant = get_variant_swap().ToolVariantOrCurrent();
    set_source_value("current-brush-size-preview", decimal_text(variant.radius));
    set_source_value("brush-opacity-enabled", !variant.fixed_opacity);
    if (!variant.fixed_opacity)
        set_source_value("current-brush-opacity-preview", decimal_text(variant.opacity * 100));
}
