#include "tavolin/views/tools/own_brush_tools.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/variant_differences.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/lent_brush_tool.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

namespace Tools
{

const KeptWhilePlaying<CSubstitutedBrushTool::HeldByPainter, CSubstitutedBrushTool::GiveBack>
    CSubstitutedBrushTool::painters;

std::optional<CSubstitutedBrushTool::HeldBrush> CSubstitutedBrushTool::HeldByPainter()
{
    return in_use ? std::optional(HeldBrush{*in_use->m_loaded, in_use->m_variant}) : std::nullopt;
}

void CSubstitutedBrushTool::GiveBack(const std::optional<HeldBrush>& held)
{
    if (!held)
        return;
    store_tool_brush(held->which, held->variant);
    if (in_use && in_use->m_loaded == held->which) {
        in_use->m_variant = held->variant;
        in_use->m_is_scripts = false;
        get_variant_swap().Bind(&in_use->m_variant);
    }
}

// On the brush creator's pad painters try the brush that they are making.
void CSubstitutedBrushTool::LoadVariant()
{
    if (brush_creator_pad_is_current())
        return;
    m_loaded = Brush();
    in_use = this;
    m_is_scripts = is_script_playing() && current_playback()->is_recording;
    m_variant = m_is_scripts ? recorded_tool_brush(*m_loaded) : load_tool_brush(*m_loaded);
    if (m_is_scripts && current_playback()->mapping.active)
        m_variant.radius =
            std::min(m_variant.radius * float(current_playback()->mapping.scale_h / 65536.0), greatest_brush_radius());
    if (!m_is_scripts)
        round_variant_differences(m_variant, KnownToScripts());
    get_variant_swap().Bind(&m_variant);
    invalidate_brush_ghost();
    RecordBrush();
}

BrushVariant CSubstitutedBrushTool::KnownToScripts() const
{
    return m_told ? *m_told : recorded_tool_brush(*m_loaded);
}

void CSubstitutedBrushTool::RecordBrush() const
{
    if (m_loaded && is_script_recording())
        record_variant_differences(*get_variant_swap().ToolVariant(), KnownToScripts());
}

void CSubstitutedBrushTool::StoreAndRelease()
{
    if (!m_loaded)
        return;
    get_variant_swap().Unbind();
    in_use = nullptr;
    m_told = m_variant;
    const ToolBrush loaded = *std::exchange(m_loaded, {});
    if (!m_is_scripts)
        store_tool_brush(loaded, m_variant);
}

void CSubstitutedBrushTool::Activate(ToolKind previous)
{
    CBrushTool::Activate(previous);
    m_told.reset();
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
    store_tool_brush(Brush(), default_tool_brush(Brush()));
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

// What the cloner put its own brushes in place of. It comes back with the brush tool, not before: between them the
// painter may push the page or pick a colour. Recordings begin without one, and leave the painter's.
struct BrushesBeforeCloners {
    std::optional<BrushName> painters, recordings;
};

BrushesBeforeCloners& brushes_before_cloners()
{
    static BrushesBeforeCloners brushes;
    return brushes;
}

std::optional<BrushName>& brush_before_cloners()
{
    const bool is_recordings = is_script_playing() && current_playback()->is_recording;
    return is_recordings ? brushes_before_cloners().recordings : brushes_before_cloners().painters;
}

const PlaybackWatcher watcher([](PlaybackMode) { brushes_before_cloners().recordings.reset(); }, [](bool) {});

std::string cloners_category()
{
    constexpr int16_t category_names = 1004;
    std::wstring name;
    get_ind_string_w(name, category_names, 3);
    return w_to_utf8(name);
}

bool holds_cloner_brush()
{
    return brush_before_cloners() && current_brush().category == cloners_category();
}

} // namespace

void CClonerTool::Activate(ToolKind previous)
{
    CBrushTool::Activate(previous);
    clone_from_photograph();
    if (brush_before_cloners())
        return;
    const BrushName before = current_brush();
    const std::string cloners = cloners_category();
    if (before.category == cloners || select_library_category_variant(brush_of_program(cloners), false))
        brush_before_cloners() = before;
}

BrushName painters_brush()
{
    return holds_cloner_brush() ? *brush_before_cloners() : current_brush();
}

// A category that was chosen meanwhile stays.
void give_back_brush_category()
{
    const bool comes_back = holds_cloner_brush();
    const std::optional<BrushName> before = std::exchange(brush_before_cloners(), {});
    if (comes_back && before->category != cloners_category())
        select_library_category_variant({before->library, before->category, {}}, false);
    else if (before && before->library != current_brush().library)
        choose_current_brush_library(); // which the next start has to find, too
}

} // namespace Tools

void lend_brush_tool()
{
    const std::optional<BrushName> kept = Tools::brush_before_cloners();
    new_tool(ToolKind::Brush);
    Tools::brush_before_cloners() = kept;
}

void take_up_brush()
{
    using namespace Tools;
    new_tool(holds_cloner_brush() ? ToolKind::Cloner : ToolKind::Brush);
}
