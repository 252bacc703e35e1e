#pragma once

#include "tavolin/interface/palette_item.h"
#include "tavolin/upcalls/palette_command.h"

#include <memory>
#include <vector>

// One thing to choose: its picture, its name in the painter's language, and perhaps a sample of what it does.
struct CellInfo {
    std::string name;
    std::wstring label;
    std::shared_ptr<const NativeBitmap> picture;
    std::shared_ptr<const NativeBitmap> sample;
    bool sample_fits = false; // drawn in the pixels of this screen; other pictures grow with the interface
};

// Whose cells they are, for the order that the painter gives them: "papers" of a library. Without a kind they stay as
// they come.
struct CellOrder {
    std::string kind, key;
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
    bool Take(const palette_obj& sender) override; // the place in the list, from 0

protected:
    virtual CellInfo CurrentCell() const = 0;
    virtual std::vector<CellInfo> Cells() const = 0; // for the list
    virtual void SelectionChanged(const CellInfo& chosen) = 0;
    virtual CellView View() const { return CellView::Everything; }
    virtual bool ActsAgain() const { return false; } // choosing what is chosen already means something

    // What a cell does as a button of a custom palette, when it is dragged out of the list; null: it stays there.
    virtual PaletteCommand MakeCommand(const CellInfo& /*cell*/) const { return nullptr; }
    virtual CellOrder Order() const { return {}; } // a cell that is dragged to another place in the list stays there

private:
    std::vector<CellInfo> ArrangedCells() const;

    bool m_is_open = false;
};

// Shows a list below (else above) a place on the screen, until something is chosen or it is left.
struct CellAnswer {
    int cell = -1;        // none
    int place = -1;       // of another cell, where it was dragged to
    bool dragged = false; // out of the list, and let go there:
    POINT where = {0, 0};
};
struct CellDrags {
    bool out = false, within = false; // of the list
};
CellAnswer choose_cell(const std::vector<CellInfo>& cells, int current, const RECT& anchor, CellDrags drags);
