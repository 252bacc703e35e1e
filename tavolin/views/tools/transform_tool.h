#pragma once

#include "tavolin/transforms/free_transform.h"
#include "tavolin/views/tools/tool.h"
#include "tavolin/views/tools/transform_dragging.h"

#include <memory>
#include <optional>

struct cruiser;

namespace Tools
{

// Pulls at the corners of the current layer, the selection or the document. Nothing is final until the painter says so;
// other tools and commands ask first.
class CTransformTool : public CTool
{
public:
    using CTool::CTool;

    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void KeyDown(const DocMouseEvent& event) override;
    void KeyUp(const DocMouseEvent& event) override;
    bool EnterKey() override;
    bool EscapeKey() override;

    void Activate(ToolKind previous) override;
    void Deactivate(ToolKind next) override;
    bool KeepsStateFor(ToolKind temporary) const override;
    void DocumentSwitched() override;

    bool MustCommitBefore(int command) const override;
    bool Commit() override;
    void Suspend() override;
    void Resume() override;
    void CommitTransform() override;
    void CancelTransform() override;

    void DrawFeedback(DbryEditArea& area) override;

    bool CanTransform() const { return m_transform != nullptr; }
    bool TellObstacle() const; // why it cannot; false: the painter may still agree that a layer becomes pixels
    TransformMode Mode() const { return m_mode; }
    void SetMode(TransformMode mode); // that the painter chose
    void ResetReferencePoint();

    const transform_quad& Quad() const { return m_quad; }
    void ShowQuad(const transform_quad& quad); // what applying would give
    bool CanPlayTransform(bool of_tile);       // what a script transforms becomes plain pixels now
    void ApplyRecordedTransform(const transform_quad& quad, bool of_copy);

private:
    void Begin(bool converts);               // whether a layer may become plain pixels for it
    void Begin(bool converts, bool of_tile); // see FreeTransform
    void End();
    bool Apply();
    void PutBack();
    void SetChanged(bool changed);
    TransformDrag GripAt(Point window_point) const;
    void Drag(const DocMouseEvent& event);
    quad_point PictureAt(Point window_point) const;
    TransformMode TemporaryMode(const TransformDrag& drag, uint32_t keys) const;
    void UseMode(TransformMode mode);
    void FollowKeys(uint32_t keys);
    void ReturnToStashedMode();
    Rect MarkedArea() const;
    void Redraw(const Rect& window_area) const;

    DbryEditArea* m_area = nullptr;     // null: there is nothing to transform
    const cruiser* m_refused = nullptr; // the layer that the painter keeps as it is; nobody asks twice
    std::unique_ptr<FreeTransform> m_transform;
    transform_quad m_untouched, m_quad;
    TransformMode m_mode = TransformMode::Move;
    std::optional<TransformMode> m_stashed_mode; // while modifier keys choose another one
    bool m_changed = false;
    bool m_busy = false; // with work of its own, which may look like a command
    bool m_dragging = false;
    bool m_marquee_was_shown = false;
};

// Null while another tool is current.
CTransformTool* current_transform_tool();

} // namespace Tools

// --- Commands. They take up the tool when it isn't current.
void choose_transform_mode(Tools::TransformMode mode);
void transform_copy();
void transform_by_angle(); // by dialogs
void transform_by_size();
void commit_transform();
void cancel_transform();
void reset_transform_centre();

// For scripts: writes what was applied.
void record_transform(const transform_quad& quad, const FreeTransform& applied);
