#pragma once

#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/colour/colour_choices.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"

// The Colors palette works for a dialog that is open: it shows the dialog's colours, and tells it of those that the
// painter chooses there. His own come back afterwards; nothing else follows what he chose meanwhile.
class LentColours
{
public:
    using Chosen = std::function<void(bool is_main, uint32_t rgb)>;
    LentColours(uint32_t main, uint32_t additional, const Chosen& chosen);
    ~LentColours();
    LentColours(const LentColours&) = delete;
    LentColours& operator=(const LentColours&) = delete;

    void Show(uint32_t main, uint32_t additional); // as if the painter had not chosen them

private:
    const RepeatableRandomNumbers m_numbers; // brushes vary each colour by chance, but scripts hear of none
    const ColourLoan m_loan;
    const PaintColour m_painters_main, m_painters_additional;
    const bool m_main_was_selected;
    ColourChoices m_main, m_additional;
};
