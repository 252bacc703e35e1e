#include "tavolin/framework/palettes/custom_type.h"

#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/palettes/custom_window.h"
#include "tavolin/framework/services/mouse_over_tracker.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>

namespace Framework
{

namespace
{

std::map<std::string, ITypeCreator*>& type_creators()
{
    static std::map<std::string, ITypeCreator*> creators;
    return creators;
}

int32_t limit_after(const std::string& text, const std::string& key, int32_t otherwise)
{
    const size_t found = text.find(key);
    if (found == text.npos)
        return otherwise;
    const size_t start = found + key.size();
    return Utility::evaluate_unit_text(mb_to_w(text.substr(start, text.find(';', start) - start)));
}

} // namespace

void RegisterTypeCreator(const std::string& name, ITypeCreator* creator)
{
    type_creators()[name] = creator;
}

std::unique_ptr<CustomType> create_custom_type(const std::string& name, CustomWindow& window)
{
    const auto found = type_creators().find(name);
    return found == type_creators().end() ? nullptr : found->second->Create(window);
}

void read_number(const std::string& text, float& number)
{
    const size_t start = std::min(text.find_first_not_of(' '), text.size());
    std::from_chars(text.data() + start, text.data() + text.size(), number);
}

void read_number_after(const std::string& text, const std::string& key, float& number)
{
    if (const size_t found = text.find(key); found != text.npos)
        read_number(text.substr(found + key.size()), number);
}

CustomType::CustomType(CustomWindow& window)
    : m_window(window),
      m_traits(window.GetParent()),
      m_fade([this](float alpha) { return Step(alpha); }, [this](float alpha) { End(alpha); })
{
    m_traits.SetColor(Utility::ColorKey::Background, Utility::Color::FromArgb(theme::face));
    m_traits.SetColor(Utility::ColorKey::Foreground, Utility::Color::FromArgb(theme::text));
}

CustomType::~CustomType()
{
    m_fade.Stop();
}

void CustomType::LoadAttributes(AttributeMap& attributes)
{
    const std::string &scale = attributes["scale"], &limit = attributes["limit"];
    read_number_after(scale, "default:", m_scales.usual);
    read_number_after(scale, "maximum:", m_scales.most);
    read_number_after(scale, "minimum:", m_scales.least);
    m_limit_maximum = limit_after(limit, "maximum:", m_limit_maximum);
    m_limit_minimum = limit_after(limit, "minimum:", m_limit_minimum);
    const std::pair<const char*, float*> numbers[] = {
        {"maximum-alpha", &m_maximum_alpha},
        {"minimum-alpha", &m_minimum_alpha},
        {"animation-duration-show", &m_seconds.show},
        {"animation-duration-hide", &m_seconds.hide},
        {"animation-duration-brushover-hide", &m_seconds.brush_over_hide},
        {"animation-duration-brushup-show", &m_seconds.brush_up_show},
        {"animation-duration-activate", &m_seconds.activate},
        {"animation-duration-deactivate", &m_seconds.deactivate},
    };
    for (const auto& [name, number] : numbers)
        read_number(attributes[name], *number);
    m_traits.SetFromText(mb_to_w(attributes["color"]));
    m_window.SetAlpha(m_minimum_alpha, false);
}

// --- Sizes

int32_t CustomType::Limited(int32_t length) const
{
    if (m_limit_minimum != Utility::kUnset)
        length = std::max(length, m_limit_minimum);
    return m_limit_maximum == Utility::kUnset ? length : std::min(length, m_limit_maximum);
}

void CustomType::RecomputeSizes()
{
    const Utility::Bounds screen = get_main_screen_rect();
    const auto sized = [&](float scale) -> Utility::Size {
        return {Limited(int32_t(double(scale) * screen.width)), Limited(int32_t(double(scale) * screen.height))};
    };
    m_default = sized(m_scales.usual);
    m_maximum = sized(m_scales.most);
    m_minimum = sized(m_scales.least);
}

// --- Fades

// The painter goes on with a stroke, or presses something: no time to lose.
bool CustomType::Step(float alpha)
{
    if (get_mouse_over_tracker().IsPressedOverAny())
        return false;
    m_window.SetAlpha(alpha, true);
    return true;
}

void CustomType::End(float alpha)
{
    constexpr float nothing = 0.001f;
    m_window.SetAlpha(alpha, true);
    if (std::abs(alpha) < nothing)
        m_window.HideWindows();
}

void CustomType::ShowAnimated()
{
    m_active = !IsPinned();
    if (!IsPinned()) {
        POINT pointer = {};
        GetCursorPos(&pointer);
        m_window.CentreOn(pointer);
    }
    m_fade.Start(0, m_active ? m_maximum_alpha : m_minimum_alpha,
                 m_brush_mode ? m_seconds.brush_up_show : m_seconds.show);
}

void CustomType::HideAnimated()
{
    m_fade.Start(m_window.GetAlpha(), 0, m_brush_mode ? m_seconds.brush_over_hide : m_seconds.hide);
}

void CustomType::Activate()
{
    m_active = true;
    m_fade.Start(m_window.GetAlpha(), m_maximum_alpha, m_seconds.activate);
}

void CustomType::Deactivate()
{
    m_active = false;
    m_fade.Start(m_window.GetAlpha(), m_minimum_alpha, m_seconds.deactivate);
}

void CustomType::SetMinimumAlpha(float alpha)
{
    m_minimum_alpha = alpha;
    if (m_window.IsShown() && !m_active)
        m_fade.Start(m_window.GetAlpha(), alpha, m_seconds.activate);
}

} // namespace Framework
