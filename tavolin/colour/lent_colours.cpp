#include "tavolin/colour/lent_colours.h"

LentColours::LentColours(uint32_t main, uint32_t additional, const Chosen& chosen)
    : m_painters_main(current_colors().main),
      m_painters_additional(current_colors().additional),
      m_main_was_selected(main_color_is_selected()),
      m_main(FollowedColour::Main, [chosen](uint32_t rgb) { chosen(true, rgb); }),
      m_additional(FollowedColour::Additional, [chosen](uint32_t rgb) { chosen(false, rgb); })
{
    Show(main, additional);
}

LentColours::~LentColours()
{
    const ColourLoan nobody_chose;
    current_colors().main = m_painters_main;
    current_colors().additional = m_painters_additional;
    hand_colors_to_brush();
    select_main_color(m_main_was_selected);
}

void LentColours::Show(uint32_t main, uint32_t additional)
{
    const ColourLoan nobody_chose;
    set_main_and_additional_colors(main, additional);
    m_main.Pass();
    m_additional.Pass();
}
