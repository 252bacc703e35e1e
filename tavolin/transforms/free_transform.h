#pragma once

#include "bristlon/host/picture_database.h"
#include "tavolin/document/pixels/transform_quad.h"

#include <vector>

struct canvas;
struct layer;
struct picture;

// Pulls at the corners of what is selected in the current layer, or in the document when there is none; without a
// selection, of all that it holds. While the painter tries, the document shows the result; it keeps its own pixels
// until `Apply`.
class FreeTransform
{
public:
    // A copy is pulled where the source is kept. In a pattern, only what the tile shows is pulled, and comes in on the
    // other side of an edge that it is pulled over, unless it is to be as in older scripts. What strokes near an edge
    // repeat beyond it would come along to another place.
    FreeTransform(canvas& document, bool keeps_source, bool of_tile = true);
    ~FreeTransform();
    FreeTransform(const FreeTransform&) = delete;
    FreeTransform& operator=(const FreeTransform&) = delete;

    const Rect& Area() const { return m_area; } // that the quads start from
    bool IsOfTile() const { return m_of_tile; } // of a pattern
    bool KeepsSource() const { return m_keeps_source; }
    void KeepSource(bool keep);

    // Both answer what has to be drawn anew.
    Rect Show(const transform_quad& quad);
    Rect Hide(); // the document is as it was before

    // One undo step; the selection comes along. False: no memory, and nothing was done.
    bool Apply(const transform_quad& quad);
    static constexpr int16_t undo_name = 185;

private:
    bool IsWholeLayer() const;
    bool Lift();
    bool CopyPlanes();
    void CopyColours(int row, std::vector<uint32_t>& colours, std::vector<uint32_t>& selection) const;
    void CopyRelief(int row, std::vector<uint32_t>& relief, std::vector<uint32_t>& selection) const;
    void PutBack();
    layer* NewPiece(const Rect& area) const;
    bool Render(const transform_quad& quad, layer& piece, const Rect& area, int step) const;

    bool ApplyToWholeLayer(const transform_quad& quad) const;
    bool ApplyToLayer(const transform_quad& quad) const;
    bool ApplyToDocument(const transform_quad& quad) const;
    void EraseSource(picture& target) const;
    Rect PulledTo(const transform_quad& quad) const;
    void MoveSelection(const transform_quad& quad) const;

    canvas& m_document;
    picture& m_target; // the layer, or the document
    bool m_keeps_source;
    const bool m_has_selection;
    const bool m_of_tile;
    const bool m_repeats; // the layer has copies beyond the tile
    const Rect m_area;

    // While it is shown. As large as the area: what is pulled, and what the target held there.
    picture_database m_colours, m_relief;
    picture_database m_saved_colours, m_saved_relief;
    std::vector<uint32_t> m_row; // to put it back also when memory has run out
    layer* m_shown = nullptr;    // above the target, in no list of layers
    Rect m_shown_area = {};
    Rect m_room = {}; // what the target covers in the meantime without showing it
};
