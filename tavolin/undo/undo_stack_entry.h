#pragma once

#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/pixel_snapshot.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/undo/undo_steps.h"

#include <memory>
#include <optional>
#include <vector>

struct canvas;
struct cruiser;
struct picture;

// One step of one picture: the tiles that it changed, and whatever else its action recorded, in order.
struct undo_stack_entry : base_undo_stack_entry {
    undo_stack_entry(canvas* document, picture* target, UndoKind kind, int16_t name_id);
    ~undo_stack_entry() override;

    void Undo() override;
    void Redo() override;
    void ReleaseSnapshots() override;
    void Swap() override;

    void Add(std::unique_ptr<UndoChange> change) { m_changes.push_back(std::move(change)); }
    bool ChangesOtherPictures() const; // than its target
    bool KeepsAllOf(const cruiser& object) const;

    const UndoKind kind;
    canvas* const document;
    picture* const target; // the document, or a layer of it
    const uint32_t created_ticks;

    std::unique_ptr<PixelSnapshot> pixels;
    bool selection_changes = false;           // the selection's state stands among the changes
    std::optional<ChosenLayers> other_layers; // that are chosen after the next swap
    bool in_use = true;                       // being filled or swapped: not to be given up for memory

private:
    void SwapChanges();
    void FitLayer();
    void ShowChange();

    std::vector<std::unique_ptr<UndoChange>> m_changes;
    bool m_undone = false;
    Rect m_changed = {}; // by the last swap, in document coordinates
};

struct group_undo_stack_entry : base_undo_stack_entry {
    void Undo() override;
    void Redo() override;
    void ReleaseSnapshots() override;
    void Swap() override;

    UndoQueue members;

private:
    bool m_undone = false;
};

// The step that an action fills: that of the last preparation, unless that made none or it was undone. Members of
// groups count.
undo_stack_entry* open_undo_step();
void forget_undo_step(const undo_stack_entry& step); // it ends

// As many as the painter wants, or all that there can be while a script plays: it undoes as much as whoever recorded
// it.
int16_t undo_steps_kept();
