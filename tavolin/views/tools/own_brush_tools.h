#pragma once

#include "bristlon/host/brush_variant.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/tool_brushes.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/views/tools/brush_tool.h"

#include <optional>
#include <string>

namespace Tools
{

// Paints with a brush of its own in place of the one that the painter chose. What is changed about it while the tool is
// in use is kept for the next time.
class CSubstitutedBrushTool : public CBrushTool
{
public:
    using CBrushTool::CBrushTool;

    void Activate(ToolKind previous) override;
    void Deactivate(ToolKind next) override;
    void ResetTool() override;
    bool UsesOwnVariant() const override { return true; }

    void RecordBrush() const; // after the record of the tool

protected:
    virtual void LoadVariant();
    virtual void StoreAndRelease();
    virtual ToolBrush Brush() const { return Kind() == ToolKind::Dodge ? ToolBrush::Dodge : ToolBrush::Burn; }
    bool IsInUse() const { return m_loaded.has_value(); }

private:
    BrushVariant KnownToScripts() const; // before its differences are recorded

    // What recordings change about the brush of the tool that the painter holds is given back.
    struct HeldBrush {
        ToolBrush which;
        BrushVariant variant;
    };
    static std::optional<HeldBrush> HeldByPainter();
    static void GiveBack(const std::optional<HeldBrush>& held);
    static const KeptWhilePlaying<HeldByPainter, GiveBack> painters;
    static inline CSubstitutedBrushTool* in_use = nullptr;

    BrushVariant m_variant;
    std::optional<ToolBrush> m_loaded;  // while it is in use
    std::optional<BrushVariant> m_told; // what recordings know of it, when not only the tool
    bool m_is_scripts = false;          // and not the painter's
};

// One that has two brushes, between which a named value chooses.
class CTwoBrushTool : public CSubstitutedBrushTool, private DataBinding::IDataListener
{
public:
    CTwoBrushTool(ToolKind kind, const char* source);

protected:
    bool UsesFirst() const;

private:
    void OnDataChanged(DataBinding::IDataSource* source) override;
    const std::string m_source;
};

// Hard or soft; Option held takes the other one.
class CEraserTool : public CTwoBrushTool
{
public:
    explicit CEraserTool(ToolKind kind) : CTwoBrushTool(kind, "eraser-mode-source") {}

    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    void LoadVariant() override;
    ToolBrush Brush() const override { return IsHard() ? ToolBrush::HardEraser : ToolBrush::SoftEraser; }

private:
    bool IsHard() const { return UsesFirst() != m_other; }
    DocMouseEvent WithToggle(const DocMouseEvent& event); // the same without the key

    bool m_other = false;
};

// Paints with what lies elsewhere on the same picture; a click with Option tells where.
class CRubberStampTool : public CTwoBrushTool
{
public:
    explicit CRubberStampTool(ToolKind kind) : CTwoBrushTool(kind, "rubber-stamp-mode-source") {}
    bool KeepsStateFor(ToolKind kind) const override { return changes_only_the_view(kind); } // its source stays

protected:
    void LoadVariant() override;
    void StoreAndRelease() override;
    ToolBrush Brush() const override { return UsesFirst() ? ToolBrush::FirstStamp : ToolBrush::SecondStamp; }
};

// The brush tool with the brushes that clone, as long as the library has some.
class CClonerTool : public CBrushTool
{
public:
    using CBrushTool::CBrushTool;
    void Activate(ToolKind previous) override;
};

void give_back_brush_category(); // that the cloner replaced

// The current one, or the one that it is to give back.
BrushName painters_brush();

} // namespace Tools
