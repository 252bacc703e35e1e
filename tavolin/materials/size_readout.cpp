#include "tavolin/materials/size_readout.h"

#include "platform/drawing/theme.h"

SizeReadout::SizeReadout(std::wstring title, int16_t object, std::function<int16_t()> side)
    : PaletteItem(object), m_title(std::move(title)), m_side(std::move(side))
{
}

void SizeReadout::Draw(Graphics& graphics)
{
    const RECT& place = Place();
    const FRect area = {float(place.left), float(place.top), float(place.right - place.left),
                        float(place.bottom - place.top)};
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(m_title, area, theme::text, {Align::Near, Align::Near, false, true, false});
    graphics.DrawString(std::to_wstring(GetShortValue()), area, theme::text,
                        {Align::Near, Align::Far, false, false, false});
}
