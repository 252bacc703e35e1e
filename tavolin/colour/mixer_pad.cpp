#include "tavolin/colour/mixer_pad.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace
{

constexpr float first_brush_size = 24;

float within(float value, float least, float greatest, float otherwise)
{
    return std::isfinite(value) ? std::clamp(value, least, greatest) : otherwise;
}

// Layouts choose the tool by this source.
struct ToolListener : DataBinding::IDataListener {
    void OnDataChanged(DataBinding::IDataSource*) override
    {
        const auto tool = MixerTool(DataBinding::find_source<int16_t>("current-mixer-tool")->GetValue());
        if (CColorMixerPad::Instance().Tool() != tool)
            CColorMixerPad::Instance().SetTool(tool);
    }
};

void follow_tool_source()
{
    static ToolListener listener;
    if (auto* const source = DataBinding::find_source<int16_t>("current-mixer-tool"))
        source->Connect(&listener, false);
}

} // namespace

CColorMixerPad& CColorMixerPad::Instance()
{
    static CColorMixerPad pad;
    return pad;
}

CColorMixerPad::CColorMixerPad()
{
    SetBrushSize(first_brush_size);
}

bool CColorMixerPad::Create()
{
    if (IsCreated())
        return true;
    try {
        m_pixels.assign(size_t(mixer_side) * mixer_side, 0);
    } catch (const std::bad_alloc&) {
        return false;
    }
    const auto first_tool = int16_t(ApplicationDefaults::Instance().GetInt("Default-Mixer-Tool", 0));
    SetTool(MixerTool(first_tool));
    DataBinding::set_source_value<int16_t>("current-mixer-tool", first_tool);
    follow_tool_source();
    return true;
}

void CColorMixerPad::Clear()
{
    if (!Create())
        return;
    std::ranges::fill(m_pixels, 0);
    m_view.scale = 1;
    Changed();
}

void CColorMixerPad::Changed()
{
    DataBinding::set_source_value<bool>("mixer-needs-update", true);
    RedrawObjects(objects::mixer_pad, true);
}

void CColorMixerPad::SetTool(MixerTool new_tool)
{
    m_tool = new_tool >= MixerTool::Oil && new_tool <= MixerTool::Pan ? new_tool : MixerTool::None;
    SetObjectsShortValue(objects::mixer_tool, int16_t(m_tool), true);
}

std::unique_ptr<CColorMixToolBase> CColorMixerPad::NewStroke() const
{
    if (m_tool == MixerTool::Oil)
        return std::make_unique<CColorMixOilPaint>(m_oil);
    return m_tool == MixerTool::Smear ? std::make_unique<CColorMixSmearTool>(m_smear) : nullptr;
}

CColorMixToolBase* CColorMixerPad::PaintingTool()
{
    switch (m_tool) {
    case MixerTool::Oil:
        return &m_oil;
    case MixerTool::Smear:
        return &m_smear;
    default:
        return nullptr;
    }
}

void CColorMixerPad::SetBrushSize(float size)
{
    m_oil.SetBrushSize(size);
    m_smear.SetBrushSize(size);
}

void CColorMixerPad::ToggleSubtractive()
{
    m_oil.ToggleSubtractive();
    m_smear.ToggleSubtractive();
}

void CColorMixerPad::SetView(const MixerView& new_view)
{
    m_view.scale = within(new_view.scale, least_scale, greatest_scale, 1);
    m_view.pan_x = within(new_view.pan_x, 0, 1, 0.5f);
    m_view.pan_y = within(new_view.pan_y, 0, 1, 0.5f);
    m_view.background = new_view.background;
    RedrawObjects(objects::mixer_pad, true);
}

void CColorMixerPad::ZoomIn()
{
    m_view.scale = std::min(m_view.scale * 2, greatest_scale);
    RedrawObjects(objects::mixer_pad, true);
}

void CColorMixerPad::ZoomOut()
{
    m_view.scale = std::max(m_view.scale / 2, least_scale);
    RedrawObjects(objects::mixer_pad, true);
}
