#include "tavolin/materials/material_selectors.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/bitmap.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_commands.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/materials/weave_library.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr int picture_side = 30, sample_width = 150;

std::wstring selector_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Material Selectors", key);
}

// A kind of material: what is in use, and what there is.
class Materials
{
public:
    virtual ~Materials() = default;
    virtual std::wstring HelpText() const = 0;
    virtual CellInfo Current() const = 0;
    virtual std::vector<CellInfo> All() const = 0;
    virtual void Choose(const std::string& name) const = 0;
    virtual PaletteCommand CommandFor(const std::string& /*name*/) const { return nullptr; }
    virtual const char* Kind() const { return ""; } // under which the workspace knows them
};

// --- Gradients

CellInfo gradient_cell(const std::string& name, const Gradation& gradation)
{
    return {name, utf8_to_wide(name), gradation_picture(gradation, picture_side, picture_side),
            gradation_picture(gradation, sample_width, picture_side)};
}

// The colours that the painter has now.
Gradation shown_gradation(Gradation gradation)
{
    if (gradation.of_current_colours)
        gradation.colours = {current_colors().additional.rgb, current_colors().main.rgb};
    return gradation;
}

class Gradients : public Materials
{
public:
    std::wstring HelpText() const override { return selector_text(L"Gradient"); }
    CellInfo Current() const override { return gradient_cell(current_gradation_name(), current_gradation()); }
    std::vector<CellInfo> All() const override
    {
        std::vector<CellInfo> cells;
        for (const std::string& name : gradient_names())
            if (const std::optional<Gradation> gradation = load_gradation(name))
                cells.push_back(gradient_cell(name, shown_gradation(*gradation)));
        return cells;
    }
    void Choose(const std::string& name) const override { select_gradation_by_name(name); }
    const char* Kind() const override { return "gradients"; }
    PaletteCommand CommandFor(const std::string& name) const override
    {
        const ResourceLibrary* const library = ResourceLibrary::Find(LibraryKind::Gradients);
        return std::make_unique<Mivex::Daubery::Commands::CCmdSetGrad>(
            library ? w_to_utf8(library_path_to_keep(library->Path())) : std::string(), name, name);
    }
};

// --- Patterns and nozzles: items of two libraries, which may both have one of a name

std::string cell_name(MaterialKind kind, const LibraryItemPlace& item)
{
    const LibraryPair& pair = material_libraries(kind);
    return (item.library == pair.user ? "own/" : item.library == pair.base ? "base/" : "other/") + item.name;
}

CellInfo cell_of(MaterialKind kind, const LibraryItemPlace& item)
{
    return {cell_name(kind, item), utf8_to_wide(item.name),
            item.library ? item_picture(*item.library, item.name) : nullptr, nullptr};
}

std::vector<CellInfo> cells_of(MaterialKind kind)
{
    std::vector<CellInfo> cells;
    for (const std::shared_ptr<AttrLibrary>& library : listed_material_libraries(kind))
        for (const LibraryItemPicture& item : library_item_pictures(*library))
            cells.push_back({cell_name(kind, {library, item.name}), utf8_to_wide(item.name), item.picture, nullptr});
    return cells;
}

std::optional<LibraryItemPlace> item_of_cell(MaterialKind kind, const std::string& cell)
{
    for (const LibraryItemPlace& item : list_material_items(kind))
        if (cell_name(kind, item) == cell)
            return item;
    return {};
}

template <class Command>
PaletteCommand command_for(MaterialKind kind, const std::string& cell)
{
    const std::optional<LibraryItemPlace> item = item_of_cell(kind, cell);
    return item ? std::make_unique<Command>(library_in_scripts(kind, *item), item->name, item->name) : nullptr;
}

class Patterns : public Materials
{
public:
    std::wstring HelpText() const override { return selector_text(L"Pattern"); }

    CellInfo Current() const override
    {
        picture* const source = clone_points().clone_source;
        if (source && source->is_canvas) {
            auto& document = static_cast<canvas&>(*source);
            return {{}, document.file_name, document.RenderPreview(picture_side, picture_side), nullptr};
        }
        if (get_current_pattern_name().empty())
            return {{}, selector_text(L"No Pattern"), nullptr, nullptr};
        return cell_of(MaterialKind::Patterns, current_pattern_place());
    }

    std::vector<CellInfo> All() const override { return cells_of(MaterialKind::Patterns); }
    void Choose(const std::string& cell) const override
    {
        if (const std::optional<LibraryItemPlace> item = item_of_cell(MaterialKind::Patterns, cell))
            select_pattern_entry(*item);
    }
    PaletteCommand CommandFor(const std::string& cell) const override
    {
        return command_for<Mivex::Daubery::Commands::CCmdSetPattern>(MaterialKind::Patterns, cell);
    }
    const char* Kind() const override { return "patterns"; }
};

class Nozzles : public Materials
{
public:
    std::wstring HelpText() const override { return selector_text(L"Nozzle"); }

    CellInfo Current() const override
    {
        if (current_nozzle_place().library)
            return cell_of(MaterialKind::Nozzles, current_nozzle_place());
        const std::vector<LibraryItemPlace> items = list_material_items(MaterialKind::Nozzles);
        if (!current_nozzle().nozzle && !items.empty()) // the brush will take it
            return cell_of(MaterialKind::Nozzles, items.front());
        return OfLayers();
    }

    std::vector<CellInfo> All() const override
    {
        std::vector<CellInfo> cells = cells_of(MaterialKind::Nozzles);
        cells.push_back(OfLayers());
        return cells;
    }

    void Choose(const std::string& cell) const override
    {
        if (const std::optional<LibraryItemPlace> item = item_of_cell(MaterialKind::Nozzles, cell))
            select_nozzle_entry(*item);
        else if (!make_nozzle_from_layers())
            message_box_by_key("No Nozzle");
    }
    PaletteCommand CommandFor(const std::string& cell) const override
    {
        return command_for<Mivex::Daubery::Commands::CCmdSetNozzle>(MaterialKind::Nozzles, cell);
    }
    const char* Kind() const override { return "nozzles"; }

private:
    static CellInfo OfLayers() { return {{}, selector_text(L"Nozzle of Layers"), nullptr, nullptr}; }
};

// --- Weaves

class Weaves : public Materials
{
public:
    std::wstring HelpText() const override { return selector_text(L"Weave"); }
    CellInfo Current() const override { return CellOf(current_weave()); }
    std::vector<CellInfo> All() const override
    {
        std::vector<CellInfo> cells;
        for (const std::string& name : weave_names())
            cells.push_back(CellOf(name));
        return cells;
    }
    void Choose(const std::string& name) const override
    {
        select_weave(name);
        set_fill_source(FillSource::Weave);
    }
    const char* Kind() const override { return "weaves"; }

private:
    static CellInfo CellOf(const std::string& name)
    {
        CellInfo cell = {name, utf8_to_wide(name), nullptr, nullptr};
        const std::optional<WeavingDraft> draft = load_weaving_draft(name);
        if (const std::optional<Cloth> cloth = draft ? Cloth::Weave(*draft) : std::nullopt) {
            cell.picture = cloth_picture(*cloth, picture_side, picture_side);
            cell.sample = cloth_picture(*cloth, sample_width, picture_side);
        }
        return cell;
    }
};

// --- The main colour: there is no list, but a dialog.

class Colour : public Materials
{
public:
    std::wstring HelpText() const override { return selector_text(L"Color"); }
    CellInfo Current() const override
    {
        auto picture = std::make_shared<NativeBitmap>(picture_side, picture_side);
        for (int v = 0; v < picture_side; ++v)
            std::fill_n(picture->Row(v), picture_side, current_colors().main.rgb | 0xFF000000);
        return {{}, selector_text(L"Main Color"), picture, nullptr};
    }
    std::vector<CellInfo> All() const override { return {}; }
    void Choose(const std::string&) const override {}
};

const Materials& materials_of(FillSource source)
{
    static const Colour colour;
    static const Gradients gradients;
    static const Patterns patterns;
    static const Weaves weaves;
    switch (source) {
    case FillSource::Gradation:
        return gradients;
    case FillSource::CloneSource:
        return patterns;
    case FillSource::Weave:
        return weaves;
    case FillSource::Colour:
        break;
    }
    return colour;
}

class MaterialSelector : public CDropDownListControl
{
public:
    MaterialSelector(int16_t object_id, const Materials& shown) : CDropDownListControl(object_id), m_shown(shown) {}
    std::wstring HelpText() const override { return Shown().HelpText(); }

protected:
    CellInfo CurrentCell() const override { return Shown().Current(); }
    std::vector<CellInfo> Cells() const override { return Shown().All(); }
    void SelectionChanged(const CellInfo& chosen) override { Shown().Choose(chosen.name); }
    PaletteCommand MakeCommand(const CellInfo& cell) const override { return Shown().CommandFor(cell.name); }
    CellOrder Order() const override { return {Shown().Kind(), {}}; }
    bool ActsAgain() const override { return true; } // what was changed since then comes back

    virtual const Materials& Shown() const { return m_shown; }

private:
    const Materials& m_shown;
};

class FillSelector : public MaterialSelector
{
public:
    FillSelector()
        : MaterialSelector(objects::fill_selector, materials_of(FillSource::Colour)),
          m_listener(listen_to_colors([this] {
              if (fill_source() == FillSource::Colour || current_gradation().of_current_colours)
                  Redraw(false);
          }))
    {
    }
    ~FillSelector() override { stop_listening_to_colors(m_listener); }

    void Click(const EventRecord& event) override
    {
        if (fill_source() == FillSource::Colour)
            choose_main_color();
        else
            MaterialSelector::Click(event);
    }

private:
    const Materials& Shown() const override { return materials_of(fill_source()); }

    const int m_listener;
};

class GradientSelector : public MaterialSelector
{
public:
    GradientSelector()
        : MaterialSelector(objects::current_grad, materials_of(FillSource::Gradation)),
          m_listener(listen_to_colors([this] {
              if (current_gradation().of_current_colours)
                  Redraw(false);
          }))
    {
    }
    ~GradientSelector() override { stop_listening_to_colors(m_listener); }

private:
    const int m_listener;
};

} // namespace

std::unique_ptr<PaletteItem> make_gradient_selector()
{
    return std::make_unique<GradientSelector>();
}

std::unique_ptr<PaletteItem> make_pattern_selector()
{
    return std::make_unique<MaterialSelector>(objects::current_pattern, materials_of(FillSource::CloneSource));
}

std::unique_ptr<PaletteItem> make_weave_selector()
{
    return std::make_unique<MaterialSelector>(objects::fill_selector, materials_of(FillSource::Weave));
}

std::unique_ptr<PaletteItem> make_nozzle_selector()
{
    static const Nozzles nozzles;
    return std::make_unique<MaterialSelector>(objects::current_nozzle, nozzles);
}

std::unique_ptr<PaletteItem> make_fill_selector()
{
    return std::make_unique<FillSelector>();
}
