#include "tavolin/materials/paper_selector.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/material_commands.h"
#include "tavolin/materials/paper_library.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

constexpr int picture_side = 30;
int changes = 0; // of the library: a paper may be another one under its name

// A stroke of the brush in use, on the paper that is installed.
std::shared_ptr<const NativeBitmap> sample_of_brush()
{
    const BrushImage stroke = render_stroke_preview(current_variant());
    auto picture = std::make_shared<NativeBitmap>(stroke.width, stroke.height);
    std::ranges::transform(stroke.pixels, picture->Row(0), [](uint32_t pixel) { return 0xFF000000 | pixel; });
    return picture;
}

std::wstring papers_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Papers Palette", key);
}

class CPaperSelector : public CDropDownListControl
{
public:
    CPaperSelector() : CDropDownListControl(objects::current_paper)
    {
        listen_to_papers([] {
            ++changes;
            RedrawObjects(objects::current_paper, false);
        });
    }

    std::wstring HelpText() const override { return papers_text(L"Paper"); }

protected:
    CellInfo CurrentCell() const override
    {
        const std::string& name = get_current_paper().name;
        if (name.empty() || m_current.name != name || std::exchange(m_seen_changes, changes) != changes) {
            m_current = {name, name.empty() ? papers_text(L"Not Listed") : utf8_to_wide(name), nullptr, nullptr};
            if (const std::optional<PaperTexture> texture = current_paper_texture())
                m_current.picture = grain_picture(*texture, picture_side, picture_side);
        }
        return m_current;
    }

    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const std::string& name : paper_names()) {
            const std::optional<PaperTexture> texture = load_paper_texture(name);
            if (texture && install_paper_texture(*texture))
                cells.push_back(
                    {name, utf8_to_wide(name), grain_picture(*texture, picture_side, picture_side), sample_of_brush()});
        }
        reload_paper();
        return cells;
    }

    void SelectionChanged(const CellInfo& chosen) override { select_paper(chosen.name); }
    PaletteCommand MakeCommand(const CellInfo& cell) const override
    {
        return std::make_unique<Mivex::Daubery::Commands::CCmdSetPaper>(get_paper_library_name(), cell.name, cell.name);
    }
    CellOrder Order() const override { return {"papers", {}}; }

private:
    mutable CellInfo m_current; // drawn often
    mutable int m_seen_changes = 0;
};

} // namespace

std::unique_ptr<PaletteItem> make_paper_selector()
{
    return std::make_unique<CPaperSelector>();
}
