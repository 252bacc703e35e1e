#include "tavolin/framework/palettes/color_set.h"

#include "bristlon/shared/pixels.h"
#include "platform/drawing/theme.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/widgets/button.h"

#include <algorithm>

namespace Framework
{

namespace
{

constexpr const char* colour_source = "current-color-rgb";
constexpr int usual_width = 25;
constexpr int most_swatches = 1000; // layouts may ask for anything

} // namespace

class ColorSet::ClickHandler : public DataBinding::EventResponder
{
public:
    ClickHandler() : EventResponder("") {}
    void OnClick(intptr_t sender, intptr_t) override
    {
        auto* const swatch = DataBinding::event_sender<Button>(sender);
        auto* const colour = DataBinding::find_source<uint32_t>(colour_source);
        if (!swatch || !colour)
            return;
        const uint32_t rgb = Utility::color_of(swatch->GetDrawingTraits(), Utility::ColorKey::Background, {}).ToArgb();
        if (colour->GetValue() == (rgb & 0xFFFFFF))
            colour->NotifyChanged(); // also when it is the current one
        else
            colour->SetValue(rgb & 0xFFFFFF);
    }
};

ColorSet::ColorSet(Object* parent)
    : Object(parent),
      m_least_width(*this, "min-swatch-width", Utility::UnitValue<int32_t>(theme::scaled(usual_width))),
      m_handler(std::make_unique<ClickHandler>())
{
}

ColorSet::~ColorSet() = default;

void ColorSet::LoadAttributes(AttributeMap& attributes)
{
    Object::LoadAttributes(attributes);
    if (m_least_width.GetValue().Get() < 1)
        m_least_width.SetValue(Utility::UnitValue<int32_t>(theme::scaled(usual_width)));
    if (m_columns.GetValue() < 1)
        m_columns.SetValue(get_main_screen_rect().width / m_least_width.GetValue().Get());
    m_rows.SetValue(std::clamp(m_rows.GetValue(), 1, most_swatches));
    m_columns.SetValue(std::clamp(m_columns.GetValue(), 1, most_swatches / m_rows.GetValue()));
}

void ColorSet::BindDataSource()
{
    Object::BindDataSource();
    for (int swatch = 0; swatch < m_rows.GetValue() * m_columns.GetValue(); ++swatch) {
        auto* const button = dynamic_cast<Button*>(ItemFactory::Instance().CreateChild(
            "button", GetParent(),
            {{"image-button-type", "iconic; show-border"}, {"image-align", "size-to-fit"}, {"visible", "false"}}));
        if (!button)
            return;
        button->SetFlowable(false);
        button->SetHasBackground(false); // it would hide the colour below the pointer
        button->ClickEvent().AddResponder(m_handler.get());
        m_swatches.push_back(button);
    }
    ReapplyBounds();
}

void ColorSet::UpdateLayout()
{
    Object::UpdateLayout();
    ReapplyBounds();
}

int ColorSet::VisibleColumns(int32_t width) const
{
    const int fit = width / std::max(m_least_width.GetValue().Get(), 1);
    return std::clamp(fit, 1, m_columns.GetValue());
}

void ColorSet::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    const Utility::Bounds place = GetBounds();
    const int rows = m_rows.GetValue(), columns = m_columns.GetValue();
    if (place.width == Utility::kUnset || place.height == Utility::kUnset || int(m_swatches.size()) < rows * columns)
        return;
    const int visible = VisibleColumns(place.width);
    const int32_t cell_width = std::max(place.width / columns, visible < columns ? m_least_width.GetValue().Get() : 0);
    const int32_t cell_height = place.height / rows;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < visible; ++column)
            m_swatches[size_t(row * columns + column)]->SetRect(
                {place.x + column * cell_width + GetSpacingX() / 2, place.y + row * cell_height + GetSpacingY() / 2,
                 cell_width - GetSpacingX(), cell_height - GetSpacingY()});
    FillSwatches(visible);
}

// The ramp of hues runs downwards from 0 in the third column.
uint32_t ColorSet::SwatchColour(int row, int column, int rows, int columns)
{
    const bool below = rows > 1 && row > 0;
    if (column == 0)
        return below ? 0xAAAAAA : 0x000000;
    if (column == 1)
        return below ? 0x444444 : 0xFFFFFF;
    const int step = 255 / (std::max(columns, 3) - 2);
    const auto hue = uint8_t((column - 2) * step * 255);
    return hls_to_rgb(uint32_t(hue) << 24 | 0xFF0000 | (row == 0 ? 128u : 200u) << 8) & 0xFFFFFF;
}

void ColorSet::FillSwatches(int visible)
{
    if (std::exchange(m_filled_columns, visible) == visible)
        return;
    const int rows = m_rows.GetValue(), columns = m_columns.GetValue();
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            Button& swatch = *m_swatches[size_t(row * columns + column)];
            if (column >= visible) {
                swatch.Disable();
                swatch.Hide();
                continue;
            }
            if (auto* const traits = dynamic_cast<Utility::DrawingTraits*>(swatch.GetDrawingTraits()))
                traits->SetColor(Utility::ColorKey::Background,
                                 Utility::Color::FromTransparency(SwatchColour(row, column, rows, visible)));
            swatch.Enable();
            swatch.Show();
            swatch.Invalidate();
        }
}

} // namespace Framework
