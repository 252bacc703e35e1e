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
    explicit TextChange(text_cruiser& layer) : m_object(layer) {}

    void Swap(bool, Rect& changed) override
    {
        TextRect area = text_damage_bounds(*m_object.text);
        Exchange(*m_object.text);
        area.Add(text_damage_bounds(*m_object.text));
        const Rect pixels = area.Pixels();
        if (changed == Rect{})
            changed = pixels;
        else
            MacUnionRect(&changed, &pixels, &changed);
        show_text_controls();
    }

protected:
    virtual void Exchange(text_block& text) = 0;

    text_cruiser& m_object;
};

class StyleChange : public TextChange
{
public:
    explicit StyleChange(text_cruiser& layer)
        : TextChange(layer), m_style(layer.text->style), m_origin(layer.text->curve.Origin())
    {
    }

private:
    void Exchange(text_block& text) override
    {
        const PlanePoint place = text.curve.Origin();
        std::swap(text.style, m_style);
        move_text_to(text, std::exchange(m_origin, place));
    }

    LetterStyle m_style;
    PlanePoint m_origin;
};

class CurveChange : public TextChange
{
public:
    explicit CurveChange(text_cruiser& layer) : TextChange(layer), m_curve(layer.text->curve) {}

private:
    void Exchange(text_block& text) override
    {
        std::swap(text.curve, m_curve);
        text.curve.SelectCurveNode(-1);
        lay_text_out(text);
    }

    DTCurveTransformation m_curve;
};

class LettersChange : public TextChange
{
public:
    LettersChange(text_cruiser& layer, size_t start, std::wstring letters, bool present)
        : TextChange(layer), m_start(start), m_letters(std::move(letters)), m_name(layer.name), m_present(present)
    {
    }

private:
    void Exchange(text_block& text) override
    {
        if (m_present)
            text.placement.Erase(m_start, m_start + m_letters.size());
        else
            text.placement.Insert(m_start, m_letters);
        m_present = !m_present;
        lay_text_out(text);
        std::swap(m_object.name, m_name);
    }

    const size_t m_start;
    const std::wstring m_letters;
    TNxStringUTF8 m_name; // typing names the layer anew
    bool m_present;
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
