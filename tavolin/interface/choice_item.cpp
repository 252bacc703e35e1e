#include "tavolin/interface/choice_item.h"

#include "platform/drawing/theme.h"

#include <algorithm>

RECT ChoiceItem::PlaceOf(size_t choice) const
{
    const RECT& place = Place();
    const int width = place.right - place.left, count = int(choices.size());
    return {place.left + width * int(choice) / count, place.bottom - theme::scaled(18),
            place.left + width * (int(choice) + 1) / count, place.bottom};
}

void ChoiceItem::Draw(Graphics& graphics)
{
    const RECT& place = Place();
    const auto rect_of = [](const RECT& area) -> FRect {
        return {float(area.left), float(area.top), float(area.right - area.left), float(area.bottom - area.top)};
    };
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    const RECT heading = {place.left, place.top, place.right, PlaceOf(0).top};
    const uint32_t text = IsEnabled() ? theme::text : theme::disabled_text;
    graphics.DrawString(title, rect_of(heading), text, {Align::Near, Align::Centre, false, true, false});

    const RECT all = {place.left, PlaceOf(0).top, place.right, place.bottom};
    graphics.FillRect(all, theme::button);
    const int16_t chosen = source.read();
    graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
    for (size_t i = 0; i < choices.size(); ++i) {
        const RECT segment = PlaceOf(i);
        const bool is_chosen = IsEnabled() && choices[i].value == chosen;
        if (is_chosen)
            graphics.FillRect(segment, theme::accent);
        else if (i > 0 && (!IsEnabled() || choices[i - 1].value != chosen))
            graphics.FillRect({segment.left, segment.top, segment.left + 1, segment.bottom}, theme::soft_border);
        graphics.DrawString(choices[i].text, rect_of(segment), is_chosen ? theme::accent_text : text,
                            {Align::Centre, Align::Centre, false, true, false});
    }
    graphics.FrameRect(all, theme::border);
}

void ChoiceItem::Click(const EventRecord& event)
{
    for (size_t i = 0; i < choices.size(); ++i) {
        const RECT segment = PlaceOf(i);
        if (event.where.h < segment.left || event.where.h >= segment.right || event.where.v < segment.top)
            continue;
        source.write(choices[i].value);
        ShowChange();
        return;
    }
}

bool ChoiceItem::Take(const palette_obj& sender)
{
    if (!IsEnabled() || (!sender.HasShortValue() && !sender.HasStateValue()))
        return false;
    const int16_t wanted = sender.HasShortValue() ? sender.GetShortValue() : int16_t(sender.GetState());
    if (std::ranges::find(choices, wanted, &Choice::value) == choices.end())
        return false;
    source.write(wanted);
    Redraw(false);
    return true;
}
