#pragma once

#include "bristlon/host/brush_variant.h"
#include "tavolin/views/tools/brush_tool.h"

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

protected:
    void LoadVariant();
    void StoreAndRelease();
    virtual std::string BrushName() const; // of the file that keeps it
    virtual BrushVariant BuildDefaultVariant() const;

private:
    BrushVariant m_variant;
    bool m_in_use = false;
};

// Hard or soft, by the property bar; Option held takes the other one.
class CEraserTool : public CSubstitutedBrushTool
{
public:
    using CSubstitutedBrushTool::CSubstitutedBrushTool;

    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    std::string BrushName() const override;
    BrushVariant BuildDefaultVariant() const override;

private:
    bool IsHard() const;
    DocMouseEvent WithToggle(const DocMouseEvent& event); // the same without the key

    bool m_other = false;
};

// The brush tool with the brushes that clone, as long as the library has some.
class CClonerTool : public CBrushTool
{
public:
    using CBrushTool::CBrushTool;
    void Activate(ToolKind previous) override;
    void Deactivate(ToolKind next) override;

private:
    std::string m_category_before; // empty: it was not changed
};

} // namespace Tools
