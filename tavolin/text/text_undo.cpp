#include "tavolin/text/text_undo.h"

#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/undo/undo_changes.h"

#include <memory>

namespace
{

class TextChange : public UndoChange
{
public:
    explicit TextChange(text_cruiser& layer) : object(layer) {}

    void Swap(bool, Rect& changed) override
    {
        text_rect area = text_damage_bounds(*object.text);
        Exchange(*object.text);
        area.Add(text_damage_bounds(*object.text));
        const Rect pixels = area.Pixels();
        if (changed == Rect{})
            changed = pixels;
        else
            MacUnionRect(&changed, &pixels, &changed);
        show_text_controls();
    }

protected:
    virtual void Exchange(text_block& text) = 0;

    text_cruiser& object;
};

class StyleChange : public TextChange
{
public:
    explicit StyleChange(text_cruiser& layer)
        : TextChange(layer), style(layer.text->style), origin(layer.text->curve.Origin())
    {
    }

private:
    void Exchange(text_block& text) override
    {
        const PlanePoint place = text.curve.Origin();
        std::swap(text.style, style);
        move_text_to(text, std::exchange(origin, place));
    }

    text_style style;
    PlanePoint origin;
};

class CurveChange : public TextChange
{
public:
    explicit CurveChange(text_cruiser& layer) : TextChange(layer), curve(layer.text->curve) {}

private:
    void Exchange(text_block& text) override
    {
        std::swap(text.curve, curve);
        text.curve.SelectCurveNode(-1);
        lay_text_out(text);
    }

    DTCurveTransformation curve;
};

class LettersChange : public TextChange
{
public:
    LettersChange(text_cruiser& layer, size_t start, std::wstring letters, bool present)
        : TextChange(layer), start(start), letters(std::move(letters)), name(layer.name), present(present)
    {
    }

private:
    void Exchange(text_block& text) override
    {
        if (present)
            text.placement.Erase(start, start + letters.size());
        else
            text.placement.Insert(start, letters);
        present = !present;
        lay_text_out(text);
        std::swap(object.name, name);
    }

    const size_t start;
    const std::wstring letters;
    TNxStringUTF8 name; // typing names the layer anew
    bool present;
};

} // namespace

void undo_entry_save_text_style(text_cruiser& layer)
{
    undo_entry_add_change(std::make_unique<StyleChange>(layer));
}

void undo_entry_save_text_content(text_cruiser& layer)
{
    undo_entry_add_change(std::make_unique<CurveChange>(layer));
}

void undo_entry_add_text_insert(text_cruiser& layer, size_t start, const std::wstring& inserted)
{
    undo_entry_add_change(std::make_unique<LettersChange>(layer, start, inserted, true));
}

void undo_entry_add_text_delete(text_cruiser& layer, size_t start, size_t end)
{
    undo_entry_add_change(std::make_unique<LettersChange>(layer, start, layer.text->placement.Text(start, end), false));
}
