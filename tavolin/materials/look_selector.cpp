#include "tavolin/materials/look_selector.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/bitmap.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/open_library.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/materials/look_library.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/material_commands.h"

#include <utility>

namespace
{

constexpr int picture_side = 30;

std::wstring looks_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Looks", key);
}

class CLookSelector : public CDropDownListControl
{
public:
    CLookSelector() : CDropDownListControl(objects::current_brush_look) {}
    std::wstring HelpText() const override { return looks_text(L"Look"); }

protected:
    CellInfo CurrentCell() const override
    {
        if (current_look().empty())
            return {{}, looks_text(L"Choose Look"), nullptr, nullptr};
        if (m_current.name != current_look() ||
            std::exchange(m_seen_changes, look_library_changes()) != look_library_changes())
            m_current = CellOf(current_look());
        return m_current;
    }

    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const std::string& name : look_names())
            cells.push_back(CellOf(name));
        return cells;
    }

    void SelectionChanged(const CellInfo& chosen) override { apply_look(chosen.name); }
    PaletteCommand MakeCommand(const CellInfo& cell) const override
    {
        return std::make_unique<Mivex::Daubery::Commands::CCmdSetBrushLook>(
            w_to_utf8(library_path_to_keep(look_library_path())), cell.name, cell.name);
    }
    CellOrder Order() const override { return {"looks", {}}; }
    bool ActsAgain() const override { return true; }

private:
    static CellInfo CellOf(const std::string& name)
    {
        CellInfo cell = {name, utf8_to_wide(name), nullptr, nullptr};
        if (const std::unique_ptr<NativeBitmap> picture = look_picture(name))
            cell.picture = scaled_bitmap(*picture, picture_side, picture_side);
        return cell;
    }

    mutable CellInfo m_current; // drawn often
    mutable int m_seen_changes = 0;
};

} // namespace

std::unique_ptr<PaletteItem> make_look_selector()
{
    return std::make_unique<CLookSelector>();
}
