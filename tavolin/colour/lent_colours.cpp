#include "tavolin/colour/lent_colours.h"

#include <utility>

LentColours::LentColours(uint32_t main, uint32_t additional, Chosen chosen)
    : m_painters_main(current_colors().main),
      m_painters_additional(current_colors().additional),
      m_main_was_selected(main_color_is_selected()),
      m_chosen(std::move(chosen))
{
    Show(main, additional);
    m_listener = listen_to_colors([this] { Tell(); });
}

LentColours::~LentColours()
{
    stop_listening_to_colors(m_listener);
    current_colors().main = m_painters_main;
    current_colors().additional = m_painters_additional;
    hand_colors_to_brush();
    select_main_color(m_main_was_selected);
}

void LentColours::Show(uint32_t main, uint32_t additional)
{
    m_shows = true;
    set_main_and_additional_colors(main, additional);
    m_main = current_colors().main.rgb;
    m_additional = current_colors().additional.rgb;
    m_shows = false;
}

void LentColours::Tell()
{
    if (m_shows)
        return;
    const uint32_t main = current_colors().main.rgb, additional = current_colors().additional.rgb;
    if (std::exchange(m_main, main) != main)
        m_chosen(true, main);
    if (std::exchange(m_additional, additional) != additional)
        m_chosen(false, additional);
}
