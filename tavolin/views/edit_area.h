#pragma once

#include "platform/toolbox/regions.h"
#include "tavolin/document/canvas.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/brush_ghost.h"
#include "tavolin/views/document_overlays.h"
#include "tavolin/views/view_tree.h"

#include <memory>
#include <set>
#include <span>
#include <utility>
#include <vector>

class BLEventHandler;

// Zoom factors are 16.16.
inline constexpr Fixed smallest_zoom = 0x10000 / 100;
inline constexpr Fixed largest_zoom = 16 << 16;
std::span<const Fixed> zoom_steps(); // ascending

// Shows the picture of a document window, and keeps its place in the window. What it knows of zoom, turn and scroll
// position stands in the document's `view_state`, whose maps every tool uses through the document.
class DbryEditArea : public DbryView, public DocumentView
{
public:
    DbryEditArea(const TNxRect& rect, canvas& document, WindowRecord* window, bool is_pad);
    ~DbryEditArea() override;

    canvas* GetPicture() const override { return &m_document; }
    WindowRecord* GetWindow() const { return m_window; }

    // The brush creator's scratch document, which its handler frames with controls; it may have none yet.
    bool IsBrushCreatorPad() const { return m_is_pad; }
    BLEventHandler* GetPadHandler() const { return m_pad_handler.get(); }
    void SetPadHandler(std::unique_ptr<BLEventHandler> handler);

    // --- Place of the picture in the window
    void SetContentRect(const Rect& content);  // also its centre, which shows the same point of the picture as before
    void Recompute();                          // after any change of the view state
    void ScrollBy(int dx, int dy, bool clamp); // the view moves over the picture, in window pixels
    void ScrollBySteps(int steps_h, int steps_v); // steps of the scroll bars
    Fixed NextZoomStep(bool zoom_in) const;

    // --- Drawing
    bool Invalidate() override;
    void InvalidateWindowRect(const Rect& area) override;
    void ShowPixels(const Rect& area, const uint32_t* pixels) override;
    void DrawMarks() override;
    void PaintBackground();
    void UpdateTitle() override;
    void PictureResized() override;
    void RefreshLayerMarks(); // after layers were chosen, moved or changed, or another tool was
    const std::vector<LayerMark>& MarkedLayers() const { return m_marked_layers; }
    Rect GetToolRect() const; // the content without the rulers: what tools may draw on

    bool RefinesAtRest() const override { return true; }
    void RefineAtRest(const std::vector<Rect>& parts) override;
    void Refine(); // some of the parts at a time

    // The cursor in the shape of the brush; null when the program shows none.
    CBrushGhost* GetBrushGhost();

    void StartIdleTimer(uint32_t milliseconds = 500); // brings cursor and ghost back, later after drawing

private:
    void ComputeScrollBounds();
    void ComputeVisibleRect();
    void ScrollPixels(const Rect& area, int dx, int dy);

    canvas& m_document;
    WindowRecord* const m_window;
    const bool m_is_pad;
    std::unique_ptr<BLEventHandler> m_pad_handler;
    std::unique_ptr<CBrushGhost> m_brush_ghost;
    GhostKind m_ghost_kind = GhostKind::None;
    std::vector<LayerMark> m_marked_layers; // as they are drawn
    std::set<std::pair<int, int>> m_coarse; // rows and columns of blocks that are still to be refined
    RgnHandle m_shown;                      // since the marks were drawn: they are still missing there
};

DbryEditArea* get_current_edit_area(); // null without a document
bool brush_creator_pad_is_current();
void set_current_edit_area(DbryEditArea* area); // only the switch of documents does this

DbryEditArea* find_edit_area_for_window(const WindowRecord* window);
DbryEditArea* find_edit_area_at_point(Point screen_point);

// After a change of the view state: lays out and redraws.
void redraw_edit_area(DbryEditArea& area);
