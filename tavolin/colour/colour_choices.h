#pragma once

#include <cstdint>
#include <functional>

enum class FollowedColour { Main, Additional, Selected };

// Tells a dialog of each colour that the painter chooses while it is open. Samples that brushes paint meanwhile borrow
// his colours and bring them back: by that nothing was chosen.
class ColourChoices
{
public:
    using Chosen = std::function<void(uint32_t rgb)>;
    ColourChoices(FollowedColour which, Chosen chosen);
    ~ColourChoices();
    ColourChoices(const ColourChoices&) = delete;
    ColourChoices& operator=(const ColourChoices&) = delete;

    void Pass(); // the colour as it is now was not chosen

private:
    void Tell();

    const FollowedColour m_which;
    const Chosen m_chosen;
    const int m_loans_before;
    uint32_t m_known = 0;
    int m_listener = 0;
};
