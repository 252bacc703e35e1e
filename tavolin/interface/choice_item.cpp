#include "tavolin/interface/choice_item.h"

#include "platform/drawing/theme.h"

#include <algorithm>
#include <numeric>

RECT ChoiceItem::PlaceOf(size_t choice) const
{
    const RECT& place = Place();
    const int width = place.right - place.left, count = int(m_choices.size());
    const auto end = [&](size_t i) { return i < m_ends.size() ? m_ends[i] : width * (int(i) + 1) / count; };
    return {place.left + (choice > 0 ? end(choice - 1) : 0), place.bottom - theme::scaled(18), place.left + end(choice),
            place.bottom};
}

// Equal parts, or where a word would be cut, as much as each needs.
void ChoiceItem::ShareWidth(Graphics& graphics)
{
    const int width = Place().right - Place().left, count = int(m_choices.size()), around = theme::scaled(4);
    std::vector<int> wanted;
    for (const Choice& choice : m_choices)
        wanted.push_back(int(graphics.MeasureString(choice.text).cx) + around);
    const int all = std::accumulate(wanted.begin(), wanted.end(), 0);
    m_ends.clear();
    if (std::ranges::max(wanted) <= width / count)
        return;
    int sum = 0;
    for (size_t i = 0; i < wanted.size(); ++i) {
        sum += wanted[i];
        m_ends.push_back(all > width ? sum * width / all : sum + (width - all) * (int(i) + 1) / count);
    }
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
    graphics.DrawString(m_title, rect_of(heading), text, {Align::Near, Align::Centre, false, true, false});

    const RECT all = {place.left, PlaceOf(0).top, place.right, place.bottom};
    graphics.FillRect(all, theme::button);
    const int16_t chosen = m_source.read();
    graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
    ShareWidth(graphics);
    for (size_t i = 0; i < m_choices.size(); ++i) {
        const RECT segment = PlaceOf(i);
        const bool is_chosen = IsEnabled() && m_choices[i].value == chosen;
        if (is_chosen)
            graphics.FillRect(segment, theme::accent);
        else if (i > 0 && (!IsEnabled() || m_choices[i - 1].value != chosen))
            graphics.FillRect({segment.left, segment.top, segment.left + 1, segment.bottom}, theme::soft_border);
        graphics.DrawString(m_choices[i].text, rect_of(segment), is_chosen ? theme::accent_text : text,
                            {Align::Centre, Align::Centre, false, true, false});
    }
    graphics.FrameRect(all, theme::border);
}

void ChoiceItem::Click(const EventRecord& event)
{
    for (size_t i = 0; i < m_choices.size(); ++i) {
        const RECT segment = PlaceOf(i);
        if (event.where.h < segment.left || event.where.h >= segment.right || event.where.v < segment.top)
            continue;
        m_source.write(m_choices[i].value);
        ShowChange();
        return;
    }
}

bool ChoiceItem::Take(const palette_obj& sender)
{
    if (!IsEnabled() || (!sender.HasShortValue() && !sender.HasStateValue()))
        return false;
    const int16_t wanted = sender.HasShortValue() ? sender.GetShortValue() : int16_t(sender.GetState());
    if (std::ranges::find(m_choices, wanted, &Choice::value) == m_choices.end())
        return false;
    m_source.write(wanted);
    Redraw(false);
    return true;
}
