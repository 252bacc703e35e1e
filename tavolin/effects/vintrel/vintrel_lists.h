#pragma once

#include "tavolin/effects/vintrel/vintrel_token.h"

#include "platform/toolbox/controls.h"
#include "platform/toolbox/dialogs.h"

#include <optional>
#include <vector>

// One of the lists of tokens in the dialog of the colour transform, with its scroll bar.
class VintrelPalette
{
public:
    VintrelPalette(DialogPtr dialog, int16_t item, int palette); // its scroll bar takes the place of the next item
    VintrelPalette(const VintrelPalette&) = delete;
    VintrelPalette& operator=(const VintrelPalette&) = delete;

    const Rect& Place() const { return m_place; }
    void Draw() const;
    void DrawScrollBar() const { Draw1Control(m_scroll_bar); }

    const VintrelToken* TokenAt(Point place) const; // null: none
    void Select(const VintrelToken* token);         // null: none; draws what changes
    void ClickScrollBar(Point place);

private:
    static void ScrollByPart(ControlRef control, int16_t part);
    void ScrollTo(int row);
    int VisibleRows() const;
    void DrawRow(int row) const; // counted from the first visible one

    DialogPtr m_dialog;
    Rect m_place = {};
    VintrelTokens m_tokens;
    ControlRef m_scroll_bar = nullptr; // the dialog disposes of it
    int m_first = 0;
};

// The program as a row of tokens, and what the compiler says about it.
class VintrelBar
{
public:
    VintrelBar(DialogPtr dialog, int16_t item);

    const Rect& Place() const { return m_place; }
    const VintrelTokens& Tokens() const { return m_tokens; }
    void Show(VintrelTokens tokens);
    void Draw() const;

    // Places between tokens count from 0 on.
    size_t InsertionAt(Point place) const;
    void InvertCaret(size_t insertion) const;
    std::optional<size_t> TokenAt(Point place) const;

    void Insert(size_t insertion, VintrelToken token); // it becomes the only selected one
    void Move(size_t token, size_t insertion);
    void Select(size_t token, bool others_stay); // in turn, where others stay
    void SelectNone();
    bool DeleteSelected();

    // Messages stand below the tokens that they are about, until the program changes.
    struct Note {
        std::string text;
        size_t token;
        bool behind;
    };
    void ShowNotes(std::vector<Note> notes);

private:
    int LeftOf(size_t token) const; // of all tokens: where the row ends
    void BringIntoView(size_t token);
    void Changed();

    DialogPtr m_dialog;
    Rect m_place = {};
    VintrelTokens m_tokens;
    std::vector<Note> m_notes;
    int m_scrolled = 0; // pixels
};

int vintrel_token_width(DialogPtr dialog, const std::string& name);
