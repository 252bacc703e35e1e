#include "tavolin/text/text_block.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"

#include <new>

void dispose_text_block(text_block* text)
{
    delete text;
}

bool text_is_empty(const text_block& text)
{
    return text.placement.IsEmpty();
}

TNxStringUTF8 text_get_string(const text_block& text)
{
    return text.placement.Text();
}

void text_set_string(text_block& text, const TNxStringUTF8& string)
{
    const std::wstring letters = letters_of_stored_text(string.GetWide());
    if (letters == text.placement.Text())
        return;
    text.placement.Erase(0, text.placement.Count());
    text.placement.Insert(0, letters);
    lay_text_out(text);
}

TNxPoint text_place(const text_block& text)
{
    return fixed_point(text.curve.Origin());
}

void place_text(text_block& text, TNxPoint place)
{
    move_text_to(text, in_pixels(place));
}

// The layer's bounds move with its letters.
void offset_text(text_block& text, int dh, int dv)
{
    if (dh || dv)
        move_text_to(text, text.curve.Origin() + PlanePoint{double(dh), double(dv)});
}

text_cruiser* new_text_layer(TNxPoint position, canvas* document)
{
    auto* const made = new (std::nothrow) text_cruiser;
    auto* const text = new (std::nothrow) text_block;
    if (!made || !text) {
        release_cruiser(made);
        delete text;
        return nullptr;
    }
    made->text = text;
    made->depth = 1;
    get_ind_string_utf8(made->name, 1, 635);
    text->layer = made;
    text->document = document;
    text->style = style_of_new_texts();
    const auto whole = [](Fixed place) { return double((int64_t(place) + 0x8000) >> 16); };
    move_text_to(*text, {whole(position.x), whole(position.y)});
    return made;
}

text_cruiser* duplicate_text_layer(const text_cruiser& original)
{
    if (!original.text)
        return nullptr;
    text_cruiser* const copy = new_text_layer({0, 0}, original.text->document);
    if (!copy)
        return nullptr;
    text_block& text = *copy->text;
    const text_block& source = *original.text;
    text.style = source.style;
    text.curve = source.curve;
    text.curve.SelectCurveNode(-1);
    text.placement = source.placement;
    text.setting_a = source.setting_a;
    text.setting_b = source.setting_b;
    text.flag_j = source.flag_j;
    text.flag_k = source.flag_k;
    lay_text_out(text);
    copy->flags = original.flags;
    return copy;
}
