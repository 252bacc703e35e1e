#include "tavolin/materials/mover_library.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_list.h"
#include "tavolin/scripts/script_transport.h"

#include <algorithm>

namespace
{

// --- Layers: portfolios, patterns and nozzles. Those in use may be two files; the first takes what is added.

class LayerMoverLibrary : public MoverLibrary
{
public:
    using Files = std::vector<std::shared_ptr<AttrLibrary>>;
    explicit LayerMoverLibrary(Files files) : m_files(std::move(files)) {}

    std::wstring Name() const override
    {
        const std::wstring first = m_files.front()->GetFileName(), other = m_files.back()->GetFileName();
        return first == other ? first : first + L", " + other;
    }
    bool MayAdd() const override { return MayWrite(*m_files.front()); }
    bool MayChange(const MoverItem& item) const override
    {
        const AttrLibrary* const file = FileWith(item);
        return file && MayWrite(*file);
    }

    bool SharesFile(const MoverLibrary& other) const override
    {
        const Files& others = static_cast<const LayerMoverLibrary&>(other).m_files;
        return std::ranges::find_first_of(m_files, others) != m_files.end();
    }

    std::vector<std::string> ItemNames() const override
    {
        std::vector<std::string> names;
        for (const std::shared_ptr<AttrLibrary>& file : m_files)
            std::ranges::copy(library_item_names(*file), std::back_inserter(names));
        return names;
    }

    std::vector<MoverItem> Items() const override
    {
        std::vector<MoverItem> items;
        m_listed.clear();
        for (int file = 0; file < int(m_files.size()); ++file) {
            m_listed.push_back(library_item_pictures(*m_files[size_t(file)]));
            for (const LibraryItemPicture& listed : m_listed.back())
                items.emplace_back(listed.name, file);
        }
        return items;
    }

    std::shared_ptr<const NativeBitmap> Picture(const MoverItem& item) const override
    {
        if (size_t(item.place) >= m_listed.size())
            return nullptr;
        const std::vector<LibraryItemPicture>& listed = m_listed[size_t(item.place)];
        const auto found = std::ranges::find(listed, item.name, &LibraryItemPicture::name);
        return found == listed.end() ? nullptr : found->picture;
    }

    bool TakesInItsPlace(const std::string& name) const override { return library_item_exists(*m_files.front(), name); }

    bool Copy(const MoverLibrary& source, const MoverItem& item) override
    {
        const AttrLibrary* const from = static_cast<const LayerMoverLibrary&>(source).FileWith(item);
        StructuredCloneParams cells;
        const OwnedCruiser<cruiser> copied(from ? load_library_item(*from, item.name, {}, &cells) : nullptr);
        const bool is_nozzle = m_files.front()->GetType() == AttrLibrary::nozzle_type;
        if (!copied || !save_library_item(*m_files.front(), *copied, item.name, is_nozzle ? &cells : nullptr))
            return false;
        copy_item_preview(*from, *m_files.front(), item.name);
        return true;
    }

    bool Rename(const MoverItem& item, const std::string& name) override
    {
        AttrLibrary* const file = FileWith(item);
        return file && TellUnless(rename_item(*file, item.name, name));
    }

    bool Delete(const MoverItem& item) override
    {
        AttrLibrary* const file = FileWith(item);
        return file && TellUnless(delete_item_by_name(*file, item.name));
    }

private:
    static bool TellUnless(bool written)
    {
        if (!written)
            show_alert_message(message_not_saved);
        return written;
    }

    static bool MayWrite(const AttrLibrary& file)
    {
        return !file.IsReadOnly() &&
               !file.GetPath().starts_with(GetContentsManager().GetFolderPath(FolderKind::Shipped));
    }

    AttrLibrary* FileWith(const MoverItem& item) const
    {
        const auto has_it = [&](const auto& file) { return library_item_exists(*file, item.name); };
        if (item.place != MoverItem::any_place)
            return has_it(m_files[size_t(item.place)]) ? m_files[size_t(item.place)].get() : nullptr;
        const auto found = std::ranges::find_if(m_files, has_it);
        return found == m_files.end() ? nullptr : found->get();
    }

    const Files m_files;
    mutable std::vector<std::vector<LibraryItemPicture>> m_listed; // by file
};

std::unique_ptr<MoverLibrary> layers_in(LayerMoverLibrary::Files files)
{
    std::erase(files, nullptr);
    files.erase(std::unique(files.begin(), files.end()), files.end());
    return files.empty() ? nullptr : std::make_unique<LayerMoverLibrary>(std::move(files));
}

std::unique_ptr<MoverLibrary> layers_of_kind(LibraryKind kind)
{
    if (kind == LibraryKind::Portfolio)
        return layers_in({portfolio_library()});
    const LibraryPair& pair =
        material_libraries(kind == LibraryKind::Patterns ? MaterialKind::Patterns : MaterialKind::Nozzles);
    return layers_in({pair.user, pair.base});
}

// --- Scripts: libraries of them, and resource files of older programs

class ScriptMoverLibrary : public MoverLibrary
{
public:
    ScriptMoverLibrary(ScriptPlace place, const std::wstring& path)
        : m_place(std::move(place)), m_name(to_wide(to_path(path).filename()))
    {
    }

    std::wstring Name() const override { return m_name; }
    bool MayAdd() const override { return true; }
    bool MayChange(const MoverItem&) const override { return true; }
    bool SharesFile(const MoverLibrary& other) const override
    {
        return m_place == static_cast<const ScriptMoverLibrary&>(other).m_place;
    }

    std::vector<std::string> ItemNames() const override
    {
        std::vector<std::string> names;
        for (const MoverItem& item : Items())
            names.push_back(item.name);
        return names;
    }

    std::vector<MoverItem> Items() const override
    {
        std::vector<MoverItem> items;
        for (const ScriptListItem& script : list_scripts(m_place))
            if (!script.being_written)
                items.emplace_back(shown_script_name(script), script.script.id);
        return items;
    }

    std::shared_ptr<const NativeBitmap> Picture(const MoverItem& item) const override
    {
        const std::optional<StoredScript> script = Find(item);
        const std::optional<ScriptThumbnail> thumbnail = script ? read_script_thumbnail(*script) : std::nullopt;
        if (!thumbnail)
            return nullptr;
        auto picture = std::make_shared<NativeBitmap>(script_thumbnail_side, script_thumbnail_side);
        std::ranges::transform(*thumbnail, picture->Row(0), [](uint32_t pixel) { return pixel | 0xFF000000; });
        return picture;
    }

    bool Copy(const MoverLibrary& source, const MoverItem& item) override
    {
        const std::optional<StoredScript> original = static_cast<const ScriptMoverLibrary&>(source).Find(item),
                                          before = find_script(item.name, m_place);
        const std::optional<ScriptBytes> script = original ? read_whole_script(*original) : std::nullopt;
        if (!script)
            return false;
        const std::optional<StoredScript> copy =
            before ? rewrite_script(*before, *script) : add_script(m_place, item.name, *script);
        if (const std::optional<ScriptThumbnail> thumbnail = copy ? read_script_thumbnail(*original) : std::nullopt)
            write_script_thumbnail(*copy, *thumbnail);
        return copy.has_value();
    }

    bool Rename(const MoverItem& item, const std::string& name) override
    {
        const std::optional<StoredScript> script = Find(item);
        return script && rename_script(*script, name);
    }

    bool Delete(const MoverItem& item) override
    {
        const std::optional<StoredScript> script = Find(item);
        return script && delete_script(*script);
    }

private:
    std::optional<StoredScript> Find(const MoverItem& item) const
    {
        if (item.place == MoverItem::any_place)
            return find_script(item.name, m_place);
        for (const ScriptListItem& script : list_scripts(m_place))
            if (script.script.id == item.place)
                return script.script;
        return {};
    }

    const ScriptPlace m_place;
    const std::wstring m_name;
};

std::unique_ptr<MoverLibrary> scripts_in(ScriptPlace place, const std::wstring& path)
{
    return place.IsOpen() ? std::make_unique<ScriptMoverLibrary>(std::move(place), path) : nullptr;
}

} // namespace

std::unique_ptr<MoverLibrary> current_mover_library(LibraryKind kind)
{
    switch (library_kind(kind).storage) {
    case LibraryStorage::Attributes:
        return layers_of_kind(kind);
    case LibraryStorage::Scripts:
        return scripts_in(current_script_place(), script_library_path());
    case LibraryStorage::Resources:
        return current_resource_library(kind);
    }
    return nullptr;
}

std::unique_ptr<MoverLibrary> open_mover_library(LibraryKind kind, const std::wstring& path)
{
    switch (library_kind(kind).storage) {
    case LibraryStorage::Attributes: {
        std::shared_ptr<AttrLibrary> file = AttrLibrary::Open(path);
        return file && file->GetType() == library_kind(kind).type ? layers_in({std::move(file)}) : nullptr;
    }
    case LibraryStorage::Scripts:
        return scripts_in(open_script_place(path), path);
    case LibraryStorage::Resources:
        return open_resource_library(kind, path);
    }
    return nullptr;
}

namespace
{

// What is in use has another name, or is gone.
bool is_lost(const LibraryItemPlace& item)
{
    return item.library && !library_item_exists(*item.library, item.name);
}

void follow_item(LibraryKind kind, const std::string& before, const std::string& now)
{
    switch (kind) {
    case LibraryKind::Papers:
        return paper_renamed(before, now);
    case LibraryKind::Selections:
        return library_path_renamed(before, now);
    case LibraryKind::Looks:
        return look_renamed(before, now);
    case LibraryKind::Gradients:
        return gradation_renamed(before, now);
    case LibraryKind::Weaves:
        return weave_renamed(before, now);
    case LibraryKind::Patterns:
        if (is_lost(current_pattern_place()))
            current_pattern_renamed(now);
        return;
    case LibraryKind::Nozzles:
        if (is_lost(current_nozzle_place()))
            current_nozzle_renamed(now);
        return;
    case LibraryKind::Scripts:
        if (before == selected_script())
            check_selected_script(now);
        return;
    default:
        return;
    }
}

} // namespace

void current_library_changed(LibraryKind kind, const std::string& before, const std::string& now)
{
    if (!before.empty())
        follow_item(kind, before, now);
    if (const ResourceLibrary* const library = ResourceLibrary::Find(kind))
        library->ItemsChanged();
    switch (kind) {
    case LibraryKind::Papers:
        return paper_library_changed();
    case LibraryKind::Selections:
        path_library_changed();
        return;
    case LibraryKind::Scripts:
        return refresh_script_selector();
    case LibraryKind::Looks:
        return look_library_changed();
    case LibraryKind::Gradients:
        RedrawObjects(objects::current_grad, false);
        return RedrawObjects(objects::fill_selector, false);
    case LibraryKind::Weaves:
        return RedrawObjects(objects::fill_selector, false);
    case LibraryKind::Patterns:
        return RedrawObjects(objects::current_pattern, false);
    case LibraryKind::Nozzles:
        return RedrawObjects(objects::current_nozzle, false);
    case LibraryKind::Portfolio:
        portfolio_changed();
        return reload_image_list();
    case LibraryKind::Lighting:
    case LibraryKind::BrushLibrary:
    case LibraryKind::BrushVariant:
        return;
    }
}

void current_item_replaced(LibraryKind kind, const std::string& name)
{
    const LibraryItemPlace pattern = own_material_item(MaterialKind::Patterns, name),
                           nozzle = own_material_item(MaterialKind::Nozzles, name);
    if (kind == LibraryKind::Papers && get_current_paper().name == name)
        select_paper(name);
    else if (kind == LibraryKind::Gradients)
        gradation_replaced(name);
    else if (kind == LibraryKind::Scripts)
        reload_script_list();
    else if (kind == LibraryKind::Weaves && current_weave() == name)
        select_weave(name);
    else if (kind == LibraryKind::Patterns && current_pattern_place() == pattern)
        select_pattern_entry(pattern, true);
    else if (kind == LibraryKind::Nozzles && current_nozzle_place() == nozzle)
        select_nozzle_entry(nozzle);
}
