#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>

struct canvas;
struct channel_item;
struct mask_channel;

// The values of a mask or channel, by default of the one that a document is editing in place of its colours.
class MaskValues
{
public:
    explicit MaskValues(const canvas& document);
    MaskValues(const canvas& document, const channel_item* item);

    bool Exist() const { return m_channel != nullptr; }
    const Rect& Place() const { return m_place; } // in the document; so are the rows and columns below
    void Read(int row, int column, int count, uint8_t* values) const;
    void Write(int row, int column, int count, const uint8_t* values) const;

private:
    const mask_channel* m_channel = nullptr;
    Rect m_place = {};
};

// Begins a change of them, inside a rectangle of the document.
void prepare_undo_of_mask(canvas& document, const Rect& area, int16_t name_id);
void prepare_undo_of_mask(canvas& document, const channel_item& item, const Rect& area, int16_t name_id);

// Gives each value in `area` anew, from the old one and from how much of it the selection's pixel protects (0 to 255,
// meaningless without a selection), as a step of Undo. False: all was so before.
bool change_mask_values(canvas& document, const MaskValues& mask, const Rect& area, int16_t name_id,
                        const std::function<uint8_t(uint8_t value, int kept)>& changed);
