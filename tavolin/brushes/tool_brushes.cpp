#include "tavolin/brushes/tool_brushes.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_xml.h"

#include <fstream>
#include <numbers>
#include <optional>
#include <sstream>

namespace fs = std::filesystem;

namespace
{

enum RecordType : OSType { kAsLeft = 'SBBC', kAsShipped = 'SBBD' };

// What all four have in common.
BrushVariant plain_tool_brush()
{
    BrushVariant brush;
    brush.radius_log = 1.05f;
    brush.thinness = 1;
    brush.min_x_squeeze = brush.min_y_squeeze = brush.max_x_squeeze = brush.max_y_squeeze = 1;
    brush.squeeze_log = 2;
    brush.transition_finish = 1.571f;
    brush.profile = DabProfile::Rounded;
    brush.oil_profile = DabProfile::SoftRound;
    brush.bristle_fraction = 0.42f;
    brush.z_drawing_type = ImpastoDepthMethod::Pen;
    brush.depth = 1;
    brush.v_jitter = 1;
    brush.resat = 1;
    brush.mouse_pressure = brush.mouse_wheel = 1;
    brush.velocity_bias = 1;
    brush.min_feature_size = brush.feature_size = 1;
    return brush;
}

BrushVariant darkroom_brush(PaintMethod method)
{
    constexpr float radian = std::numbers::pi_v<float> / 180; // of a degree
    BrushVariant brush = plain_tool_brush();
    brush.dab_flags = DabFlags::NewFormat;
    brush.pen_type = method;
    brush.behavior_flags = BehaviorFlags::Grain;
    brush.radius = 44.96f;
    brush.min_radius_fraction = 1;
    brush.base_angle = 24.9f * radian;
    brush.spread = 0.7f;
    brush.factor = 0.25f;
    brush.rand_rad = 0.5f;
    brush.speckle_scale = 5;
    brush.random_size = 0.3f;
    brush.bristle_random_size = 0.7f;
    brush.opacity = 0.033f;
    brush.grain = 1;
    brush.smoothing = brush.plow = 1;
    brush.smoothness = 1.42f;
    brush.volume = 1.2f;
    brush.min_volume = 1;
    brush.random_volume = 0.3f;
    brush.bristle_random_volume = 0.6f;
    brush.wetness = 38;
    brush.dry_rate = 0.03f;
    brush.evaporation_threshold = 0.53f;
    brush.diffusion_amount = 0.87f;
    brush.diffuse_direction = 270 * radian;
    brush.advance = 0.499f;
    brush.min_advance = 1;
    brush.flow = 400;
    brush.damping = 0.5f;
    brush.ncubicintermediates = 3;
    brush.njitter = 10;
    brush.opacity_animator = ExpressionSource::Pressure;
    return brush;
}

BrushVariant dodge_brush()
{
    BrushVariant brush = darkroom_brush(PaintMethod::RemoveDensity);
    brush.dab_flags |= DabFlags::SaveRestoreDamping | DabFlags::SaveRestoreMouseParams;
    brush.min_radius_fraction = 0.356f;
    brush.radius_animator = ExpressionSource::Pressure;
    return brush;
}

BrushVariant stamp_brush()
{
    BrushVariant brush = plain_tool_brush();
    brush.pen_type = PaintMethod::CloneOpacity;
    brush.radius = 25;
    brush.min_radius_fraction = 1;
    brush.spread = 0.7f;
    brush.profile = DabProfile::Trapezoid;
    brush.opacity = 1;
    brush.grain = 0.35f;
    brush.advance = 0.5f;
    brush.min_advance = 1;
    brush.clone_type = CloneType::NormalClone1;
    return brush;
}

BrushVariant eraser_brush(bool hard)
{
    BrushVariant brush = plain_tool_brush();
    brush.dab_type = DabType::Eraser;
    brush.pen_type = PaintMethod::Eraser;
    brush.liquid_ink_type = LiquidInkType::Erase;
    brush.volume = brush.min_volume = 1; // of ink that it takes away
    brush.radius = 15;
    brush.min_radius_fraction = 0.5f;
    brush.profile = hard ? DabProfile::Trapezoid : DabProfile::Rounded;
    brush.opacity = hard ? 1 : 0.3f;
    brush.wet = true;
    brush.advance = 0.1f;
    brush.min_advance = 1.1f;
    brush.opacity_animator = ExpressionSource::Pressure;
    return brush;
}

BrushVariant built_in_brush(ToolBrush which)
{
    switch (which) {
    case ToolBrush::HardEraser:
    case ToolBrush::SoftEraser:
        return eraser_brush(which == ToolBrush::HardEraser);
    case ToolBrush::FirstStamp:
    case ToolBrush::SecondStamp:
        return stamp_brush();
    case ToolBrush::Dodge:
        return dodge_brush();
    case ToolBrush::Burn:
        break;
    }
    return darkroom_brush(PaintMethod::IncreaseDensity);
}

// --- Where they are kept

bool is_eraser(ToolBrush which)
{
    return which == ToolBrush::HardEraser || which == ToolBrush::SoftEraser;
}

fs::path eraser_file(ToolBrush which, BrushRoot root)
{
    const wchar_t* const key = which == ToolBrush::HardEraser ? L"HardEraserXMLPath" : L"SoftEraserXMLPath";
    return brushes_folder(root) / to_path(StringTable::Instance().Lookup(L"BrushDefaults", key));
}

std::optional<BrushVariant> read_brush(std::istream& text, const std::wstring& source)
{
    BrushVariant brush;
    return text && read_brush_variant_xml(brush, text, source) ? std::optional(brush) : std::nullopt;
}

std::optional<BrushVariant> read_file(const fs::path& path)
{
    std::ifstream in(path);
    return read_brush(in, to_wide(path.stem()));
}

std::optional<BrushVariant> read_record(ToolBrush which, RecordType type)
{
    const auto bytes = read_resource_bytes(main_resource_file(), type, int16_t(which));
    if (!bytes)
        return {};
    std::istringstream in(std::string(bytes->begin(), bytes->end()));
    return read_brush(in, L"Settings");
}

} // namespace

BrushVariant default_tool_brush(ToolBrush which)
{
    const std::optional<BrushVariant> shipped =
        is_eraser(which) ? read_file(eraser_file(which, BrushRoot::Program)) : read_record(which, kAsShipped);
    return shipped ? *shipped : built_in_brush(which);
}

BrushVariant recorded_tool_brush(ToolBrush which)
{
    if (which == ToolBrush::SecondStamp)
        return default_tool_brush(ToolBrush::FirstStamp);
    return default_tool_brush(is_eraser(which) ? ToolBrush::SoftEraser : which);
}

BrushVariant load_tool_brush(ToolBrush which)
{
    const std::optional<BrushVariant> left =
        is_eraser(which) ? read_file(eraser_file(which, BrushRoot::User)) : read_record(which, kAsLeft);
    return left ? *left : default_tool_brush(which);
}

void store_tool_brush(ToolBrush which, const BrushVariant& brush)
{
    if (is_eraser(which)) {
        write_variant_definition(brush, eraser_file(which, BrushRoot::User));
        return;
    }
    if (main_resource_file() == -1)
        return;
    std::ostringstream out;
    write_brush_variant_xml(out, brush);
    const std::string text = out.str();
    int16_t number = int16_t(which);
    write_resource_bytes(renewed_res_file(main_resource_file()),
                         {reinterpret_cast<const uint8_t*>(text.data()), text.size()}, kAsLeft, number, {}, true);
}
