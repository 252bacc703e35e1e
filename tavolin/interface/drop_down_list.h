#pragma once

#include "tavolin/interface/palette_item.h"

#include <memory>
#include <vector>

// One thing to choose: its picture, its name in the painter's language, and perhaps a sample of what it does.
struct CellInfo {
    std::string name;
    std::wstring label;
    std::shared_ptr<const NativeBitmap> picture;
    std::shared_ptr<const NativeBitmap> sample;
};

// What an open list shows of its cells.
enum class CellView : int32_t { Names = 1, Pictures = 2, Everything = 3 };

// A field that shows what is chosen, and a list of all there is while it is open.
class CDropDownListControl : public PaletteItem
{
public:
    using PaletteItem::PaletteItem;

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;

protected:
    virtual CellInfo CurrentCell() const = 0;
    virtual std::vector<CellInfo> Cells() const = 0; // for the list
    virtual void SelectionChanged(const CellInfo& chosen) = 0;
    virtual CellView View() const { return CellView::Everything; }
    virtual bool ActsAgain() const { return false; } // choosing what is chosen already means something

private:
    bool is_open = false;
};

// Shows a list below (else above) a place on the screen, until something is chosen or it is left: its index, or -1.
int choose_cell(const std::vector<CellInfo>& cells, int current, const RECT& anchor);
