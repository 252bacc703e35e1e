#include "tavolin/shapes/shape_edit.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>

ShapeEdit::ShapeEdit(canvas& document, uint16_t undo_name, Keeps keeps) : m_document(document), m_change(document)
{
    if (keeps == Keeps::Layers) {
        prepare_undo_layers(int16_t(undo_name), &document);
        return;
    }
    prepare_undo_with_selection(&document, nullptr, int16_t(undo_name));
    if (undo_stack_entry* const step = open_undo_step())
        step->other_layers.emplace(document);
}

ShapeEdit::~ShapeEdit()
{
    show_within_memory([this] {
        for (shape* const layer : m_touched) {
            refresh_shape(*layer);
            note_layer_changed(&m_document, layer);
            if (cruiser* const row = find_top_level_ancestor(m_document, layer); row && row->type == CruiserType::Group)
                update_group_bounds(static_cast<cruiser_group&>(*row));
        }
        if (!m_document.current_layer)
            choose_next_layer(m_document); // of those that are still selected
    });
    m_change.IsDrawn();
    m_change.Finish();
}

void ShapeEdit::Touch(shape& layer)
{
    if (std::ranges::find(m_touched, &layer) != m_touched.end())
        return;
    note_layer_changed(&m_document, &layer);
    m_touched.push_back(&layer);
}

void ShapeEdit::Change(shape& layer)
{
    Touch(layer);
    undo_entry_save_shape_outline(layer);
}

void ShapeEdit::Changed(shape& layer, OutlineState before)
{
    Touch(layer);
    undo_entry_keep_shape_outline(std::move(before));
}

void ShapeEdit::ChangeAttributes(shape& layer)
{
    Touch(layer);
    undo_entry_save_shape_attributes(&layer);
}

void ShapeEdit::Add(cruiser& made, const LayerPlace& place)
{
    put_layer(made, place);
    undo_entry_add_object(&made);
    if (made.type == CruiserType::Shape)
        Touch(static_cast<shape&>(made));
    else
        note_layer_changed(&m_document, &made);
}

void ShapeEdit::Remove(cruiser& object)
{
    note_layer_changed(&m_document, &object);
    std::erase(m_touched, &object);
    if (m_document.current_layer == &object)
        m_document.current_layer = nullptr;
    undo_entry_add_removed_layer(&object);
}

void ShapeEdit::RemoveWithEmptyGroups(cruiser& object)
{
    cruiser_group* const holder = object.holder;
    Remove(object);
    if (holder && holder->type == CruiserType::Group && list_is_empty(&holder->members))
        RemoveWithEmptyGroups(*holder);
}

void ShapeEdit::Move(cruiser& object, const LayerPlace& place)
{
    if (object.type == CruiserType::Shape)
        Touch(static_cast<shape&>(object));
    undo_entry_add_layer_move(&object);
    put_layer(object, place);
}
