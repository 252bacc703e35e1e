#include "tavolin/colour/colour_choices.h"

#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"

#include <utility>

namespace
{

uint32_t rgb_of(FollowedColour which)
{
    const CurrentColors& colours = current_colors();
    if (which == FollowedColour::Selected && colours.selected)
        return colours.selected->rgb & 0xFFFFFF;
    return (which == FollowedColour::Additional ? colours.additional : colours.main).rgb & 0xFFFFFF;
}

} // namespace

ColourChoices::ColourChoices(FollowedColour which, Chosen chosen)
    : m_which(which), m_chosen(std::move(chosen)), m_loans_before(ColourLoan::Count()), m_known(rgb_of(which))
{
    m_listener = listen_to_colors([this] { Tell(); });
}

ColourChoices::~ColourChoices()
{
    stop_listening_to_colors(m_listener);
}

void ColourChoices::Pass()
{
    m_known = rgb_of(m_which);
}

void ColourChoices::Tell()
{
    if (ColourLoan::Count() > m_loans_before)
        return;
    const uint32_t colour = rgb_of(m_which);
    if (std::exchange(m_known, colour) != colour)
        m_chosen(colour);
}
