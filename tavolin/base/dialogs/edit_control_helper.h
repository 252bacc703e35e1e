#pragma once

#include "platform/toolbox/dialogs.h"

#include <cstdint>
#include <vector>

// Lets the up and down arrow keys step the numbers in a dialog's text items between their limits.
//
//     EditControlHelper fields(dialog);
//     fields.AddRealField(width_item, {1, 16382, 1}, {&unit, &dpi, picture_width});
//     …
//     if (event.what == keyDown && fields.HandleArrowKey(int16_t(dialog->editField + 1), event)) …
class EditControlHelper
{
public:
    struct Limits {
        double minimum, maximum, step; // in pixels when the field has a unit
    };
    // What the field is shown in, as it is when a key comes.
    struct Unit {
        const int16_t* unit; // null: the field is shown as it is
        const double* dpi;
        double reference; // for percent, in pixels
    };

    explicit EditControlHelper(DialogPtr dialog) : m_dialog(dialog) {}

    void AddRealField(int16_t item, const Limits& limits, const Unit& unit);
    void AddIntField(int16_t item, int32_t minimum, int32_t maximum, int32_t step);

    // True when the key has changed the field.
    bool HandleArrowKey(int16_t item, const EventRecord& event) const;

private:
    struct NumericField {
        int16_t item;
        bool whole;
        Limits limits;
        Unit unit;
    };

    void Write(const NumericField& field, Handle text, double value) const;

    const DialogPtr m_dialog;
    std::vector<NumericField> m_fields;
};
