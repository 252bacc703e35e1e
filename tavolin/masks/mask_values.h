#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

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
