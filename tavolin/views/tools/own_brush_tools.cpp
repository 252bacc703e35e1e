#include "tavolin/views/tools/own_brush_tools.h"

#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "tavolin/app/binding/source_registry.h"
#include "tavolin/app/localization/string_lists.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_xml.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/interface/property_bar.h"
#include "tavolin/painting/variant_swap.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <utility>

namespace Tools
{

namespace
{

namespace fs = std::filesystem;

fs::path file_of(const std::string& name)
{
    const fs::path folder = fs::path(user_folder(FolderId::settings)) / "Tool Brushes";
    std::error_code error;
    fs::create_directories(folder, error);
    return folder / (name + ".xml");
}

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
    BrushVariant brush = plain_tool_brush();
    brush.dab_flags = DabFlags::NewFormat;
    brush.pen_type = method;
    brush.behavior_flags = BehaviorFlags::Grain;
    brush.radius = 44.96f;
    brush.min_radius_fraction = 1;
    brush.base_angle = 24.9f;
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
    brush.diffuse_direction = 270;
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
    brush.profile = hard ? DabProfile::Flat : DabProfile::Rounded;
    brush.opacity = hard ? 1 : 0.3f;
    brush.wet = true;
    brush.advance = 0.1f;
    brush.min_advance = 1.1f;
    brush.opacity_animator = ExpressionSource::Pressure;
    return brush;
}

bool on_pad()
{
    const DbryEditArea* const area = get_current_edit_area();
    return area && area->IsBrushCreatorPad();
}

} // namespace

std::string CSubstitutedBrushTool::BrushName() const
{
    return Kind() == ToolKind::Dodge ? "Dodge" : "Burn";
}

BrushVariant CSubstitutedBrushTool::BuildDefaultVariant() const
{
    return Kind() == ToolKind::Dodge ? dodge_brush() : darkroom_brush(PaintMethod::IncreaseDensity);
}

// On the brush creator's pad painters try the brush that they are making.
void CSubstitutedBrushTool::LoadVariant()
{
    if (on_pad())
        return;
    m_loaded = BrushName();
    const fs::path file = file_of(m_loaded);
    std::ifstream in(file);
    if (!in || !read_brush_variant_xml(m_variant, in, to_wide(file)))
        m_variant = BuildDefaultVariant();
    get_variant_swap().Bind(&m_variant);
    invalidate_brush_ghost();
}

void CSubstitutedBrushTool::StoreAndRelease()
{
    if (m_loaded.empty())
        return;
    get_variant_swap().Unbind();
    write_variant_definition(m_variant, file_of(std::exchange(m_loaded, {})));
}

void CSubstitutedBrushTool::Activate(ToolKind previous)
{
    CBrushTool::Activate(previous);
    LoadVariant();
}

void CSubstitutedBrushTool::Deactivate(ToolKind next)
{
    StoreAndRelease();
    CBrushTool::Deactivate(next);
}

void CSubstitutedBrushTool::ResetTool()
{
    StoreAndRelease();
    std::error_code error;
    fs::remove(file_of(BrushName()), error);
    LoadVariant();
}

// --- Two brushes

CTwoBrushTool::CTwoBrushTool(ToolKind kind, const char* source) : CSubstitutedBrushTool(kind), m_source(source)
{
    if (DataBinding::IDataSource* const mode = DataBinding::DataSourceRegistry::Instance().Find(m_source))
        mode->AddListener(this, false);
}

bool CTwoBrushTool::UsesFirst() const
{
    const auto* const mode = DataBinding::find_source<bool>(m_source);
    return mode && mode->GetValue();
}

void CTwoBrushTool::OnDataChanged(DataBinding::IDataSource*)
{
    if (!IsInUse())
        return;
    StoreAndRelease();
    LoadVariant();
}

// --- Eraser

std::string CEraserTool::BrushName() const
{
    return IsHard() ? "Hard Eraser" : "Soft Eraser";
}

BrushVariant CEraserTool::BuildDefaultVariant() const
{
    return eraser_brush(IsHard());
}

void CEraserTool::LoadVariant()
{
    CTwoBrushTool::LoadVariant();
    show_eraser_mode(IsHard());
}

DocMouseEvent CEraserTool::WithToggle(const DocMouseEvent& event)
{
    const bool other = event.ToolModifiers() == optionKey;
    if (other != m_other && !HasPainted()) {
        StoreAndRelease();
        m_other = other;
        LoadVariant();
    }
    DocMouseEvent plain = event;
    if (other)
        plain.modifiers &= ~tool_modifiers;
    return plain;
}

void CEraserTool::MouseDown(const DocMouseEvent& event)
{
    CBrushTool::MouseDown(WithToggle(event));
}

void CEraserTool::AdjustCursor(const DocMouseEvent& event)
{
    CBrushTool::AdjustCursor(WithToggle(event));
}

// --- Rubber stamp

std::string CRubberStampTool::BrushName() const
{
    return UsesFirst() ? "Rubber Stamp 1" : "Rubber Stamp 2";
}

BrushVariant CRubberStampTool::BuildDefaultVariant() const
{
    return stamp_brush();
}

// Its points are its own: they are set anew for the stamp, and once more for the brush that comes back after it.
void CRubberStampTool::LoadVariant()
{
    CTwoBrushTool::LoadVariant();
    const ToolVariantInUse variant;
    set_clone_type(uint8_t(current_variant().clone_type), true, true);
    reset_clone_point_state();
}

void CRubberStampTool::StoreAndRelease()
{
    CTwoBrushTool::StoreAndRelease();
    set_clone_type(uint8_t(current_variant().clone_type), true, true);
    reset_clone_points();
}

// --- Cloner

namespace
{

std::string cloners_category()
{
    constexpr int16_t category_names = 1004;
    std::wstring name;
    get_ind_string_w(name, category_names, 3);
    return w_to_utf8(name);
}

} // namespace

void CClonerTool::Activate(ToolKind previous)
{
    CBrushTool::Activate(previous);
    const std::string cloners = cloners_category();
    const std::vector<BrushListItem> categories = current_brush_categories();
    const bool has_cloners = std::ranges::any_of(categories, [&](const auto& item) { return item.name == cloners; });
    if (!has_cloners || current_brush().category == cloners)
        return;
    m_category_before = current_brush().category;
    select_brush_variant(cloners);
}

// A category that was chosen meanwhile stays.
void CClonerTool::Deactivate(ToolKind next)
{
    if (!m_category_before.empty() && current_brush().category == cloners_category())
        select_brush_variant(m_category_before);
    CBrushTool::Deactivate(next);
}

} // namespace Tools

void take_up_brush()
{
    if (current_tool_kind() != ToolKind::Cloner || current_brush().category != Tools::cloners_category())
        new_tool(ToolKind::Brush);
}
