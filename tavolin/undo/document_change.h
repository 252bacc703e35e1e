#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <optional>

struct canvas;

// One change of a document. Whoever makes it opens this scope, prepares an undo step, changes pixels, layers or the
// selection, and calls Finish: the step is complete then, and whatever shows the document or depends on it knows: the
// window, the lists of layers and channels, readouts, menus.
//
// A scope that is left without Finish, by a return or an exception, takes back the steps that were made in it, and only
// them: the change failed, or the painter stopped it.
//
//     DocumentChange change(document);
//     prepare_undo_layers(step, &document);
//     if (!do_it())
//         return false;
//     change.Redraw(area);
//     change.Finish();
//     record_it();
class DocumentChange
{
public:
    explicit DocumentChange(canvas& document);
    ~DocumentChange();
    DocumentChange(const DocumentChange&) = delete;
    DocumentChange& operator=(const DocumentChange&) = delete;

    // All that looks different, in pixels of the document. Without it, the whole view is drawn anew.
    void Redraw(const Rect& area);
    void IsDrawn() { m_is_drawn = true; } // the view has followed already

    void Finish();

private:
    void TakeBack();

    canvas& m_document;
    const uint64_t m_newest_before; // by its serial
    std::optional<Rect> m_area;
    bool m_is_open = true, m_is_drawn = false;
};

// Painting does without the scope: each dab is drawn and noted while the pen moves. This completes its step; lists
// follow in the next quiet moment, so that the next stroke begins at once.
void finish_painting(canvas& document);

// Takes the step away that was just filled with pixels, when every one is as it was before: an eraser on blank paper.
// Painting calls it before it finishes.
void drop_step_without_change();

// A change that has no step of Undo of its own, and that was drawn already: guides, rulers, annotations, names, which
// layers are chosen, shown, open or locked, what a new document holds. Everybody knows then, as after the scope.
void tell_document_changed(canvas& document);

// While something goes on, or is part of what tells in the end: lists follow in the next quiet moment.
void note_document_changed(canvas& document);

// The lists, readouts and menus that show the current document, when another one has taken its place.
void show_document_state();
