#include "tavolin/base/dialogs/edit_control_helper.h"

#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/dialogs/units.h"

#include <algorithm>

namespace
{

constexpr uint8_t down_arrow_key = 0x7D;
constexpr uint8_t up_arrow_key = 0x7E;

// Up or down; 0 for other events.
int direction_of(const EventRecord& event)
{
    if (event.what != keyDown && event.what != autoKey)
        return 0;
    const auto key = uint8_t(event.message >> 8);
    return key == up_arrow_key ? 1 : key == down_arrow_key ? -1 : 0;
}

// Between what a field shows and pixels; without a unit both are the same.
struct Scale {
    explicit Scale(const EditControlHelper::Unit& unit)
        : code(unit.unit && unit.dpi ? *unit.unit : int16_t(kPixels)),
          dpi(unit.dpi ? *unit.dpi : 0),
          reference(unit.reference)
    {
    }
    double Shown(double pixels) const { return pixels_to_units(pixels, code, dpi, reference); }
    double Pixels(double shown) const { return units_to_pixels(shown, code, dpi, reference); }

    const int16_t code;
    const double dpi, reference;
};

} // namespace

void EditControlHelper::AddRealField(int16_t item, const Limits& limits, const Unit& unit)
{
    m_fields.push_back({item, false, limits, unit});
}

void EditControlHelper::AddIntField(int16_t item, int32_t minimum, int32_t maximum, int32_t step)
{
    m_fields.push_back({item, true, {double(minimum), double(maximum), double(step)}, {nullptr, nullptr, 0}});
}

bool EditControlHelper::HandleArrowKey(int16_t item, const EventRecord& event) const
{
    const int direction = direction_of(event);
    const auto field = std::ranges::find(m_fields, item, &NumericField::item);
    if (!direction || field == m_fields.end())
        return false;
    Handle text = nullptr;
    GetDialogItem(m_dialog, item, nullptr, &text, nullptr);
    const auto& [minimum, maximum, step] = field->limits;
    const Scale scale(field->unit);
    constexpr double rounding = 0.0005; // of what fields show
    double value = 0;
    if (!text ||
        !get_item_real_checked(text, value, scale.Shown(minimum) - rounding, scale.Shown(maximum) + rounding, false))
        return false;
    value = std::clamp(scale.Pixels(value) + direction * step, minimum, maximum);
    Write(*field, text, scale.Shown(value));
    constexpr int16_t end_of_text = 32767;
    SelectDialogItemText(m_dialog, item, 0, end_of_text);
    return true;
}

void EditControlHelper::Write(const NumericField& field, Handle text, double value) const
{
    if (field.whole)
        set_item_text_long(text, int32_t(value));
    else if (field.unit.unit)
        set_item_real(text, value, *field.unit.unit);
    else
        set_item_text_real(text, value);
}
