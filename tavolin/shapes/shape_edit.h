#pragma once

#include "tavolin/document/shape.h"
#include "tavolin/shapes/outline_state.h"
#include "tavolin/undo/document_change.h"

#include <cstdint>
#include <vector>

struct LayerPlace;
struct canvas;

// One change of shapes as one undo step, named by the opcode of its script command. At the end it brings bounds, view
// and palettes in line.
class ShapeEdit
{
public:
    enum class Keeps { Layers, SelectionToo };
    ShapeEdit(canvas& document, uint16_t undo_name, Keeps keeps = Keeps::Layers);
    ~ShapeEdit();
    ShapeEdit(const ShapeEdit&) = delete;
    ShapeEdit& operator=(const ShapeEdit&) = delete;

    void Change(shape& layer);                       // its outline, or that of a hole: before it happens
    void Changed(shape& layer, OutlineState before); // the same, afterwards
    void ChangeAttributes(shape& layer);             // before
    void Add(cruiser& made, const LayerPlace& place);
    void Remove(cruiser& object);                // the step owns it from now on
    void RemoveWithEmptyGroups(cruiser& object); // the same, with the groups that held nothing else
    void Move(cruiser& object, const LayerPlace& place);

private:
    void Touch(shape& layer);

    canvas& m_document;
    DocumentChange m_change;
    std::vector<shape*> m_touched;
};
