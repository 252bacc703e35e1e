#pragma once

#include "tavolin/interface/button_item.h"

// Grey while there is nothing for it to act on. It asks whenever it is drawn: whoever changes the answer draws it anew.
class PossibleButton : public ButtonItem
{
public:
    PossibleButton(const char* icon, std::wstring help, Action action, bool (*is_possible)(),
                   int16_t object_id = kNoObjectId)
        : ButtonItem(icon, std::move(help), std::move(action), object_id), m_is_possible(is_possible)
    {
    }

    void Draw(Graphics& graphics) override
    {
        SetEnabled(m_is_possible());
        ButtonItem::Draw(graphics);
    }

private:
    bool (*const m_is_possible)();
};
