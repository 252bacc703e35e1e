#include "platform/drawing/bitmap.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/document/frisket.h"
#include "tavolin/materials/gradation_layout.h"
#include "tavolin/materials/look_library.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/mover_library.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/materials/weave.h"
#include "tavolin/upcalls/library_kinds.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr int picture_side = 54;

using Record = std::vector<uint8_t>;

// What belongs to an item besides its record.
struct Companions {
    LibraryKind kind;
    std::vector<OSType> pictures; // with the name of the item
    OSType pages;                 // with the numbers that follow the item's; 0: none
    bool copies_pictures;         // else they are made again where they are needed
};

const Companions& companions_of(LibraryKind kind)
{
    static const Companions rows[] = {
        {LibraryKind::Papers, {'QWPI'}, 0, false},
        {LibraryKind::Selections, {'QWPI'}, 0, false},
        {LibraryKind::Looks, {'PIKT', 'PICT'}, 'BLKC', true},
        {LibraryKind::Gradients, {'QWRI'}, 0, true},
        {LibraryKind::Weaves, {'QWWI'}, 0, true},
        {LibraryKind::Lighting, {'LITP'}, 0, true},
    };
    return *std::ranges::find(rows, kind, &Companions::kind);
}

std::shared_ptr<const NativeBitmap> picture_of_path(const Record& record, const std::string& name)
{
    std::vector<uint32_t> words(record.size() / 4);
    std::memcpy(words.data(), record.data(), words.size() * 4);
    frisket_list paths;
    return read_library_path(words, name, paths) ? path_picture(paths) : nullptr;
}

std::shared_ptr<const NativeBitmap> picture_of_record(LibraryKind kind, const Record& record, const std::string& name)
{
    if (kind == LibraryKind::Papers) {
        const std::optional<PaperTexture> texture = read_paper_texture(record, false);
        return texture ? grain_picture(*texture, picture_side, picture_side) : nullptr;
    }
    if (kind == LibraryKind::Selections)
        return picture_of_path(record, name);
    if (kind == LibraryKind::Lighting)
        return lighting_picture(record, picture_side);
    if (kind == LibraryKind::Gradients) {
        const std::optional<Gradation> gradation = read_gradation(record);
        return gradation ? gradation_picture(*gradation, picture_side, picture_side) : nullptr;
    }
    if (kind == LibraryKind::Weaves) {
        const std::optional<WeavingDraft> draft = read_weaving_draft(record);
        const std::optional<Cloth> cloth = draft ? Cloth::Weave(*draft) : std::nullopt;
        return cloth ? cloth_picture(*cloth, picture_side, picture_side) : nullptr;
    }
    return nullptr;
}

// The number of an open resource file, and whether to close it in the end.
struct OpenFile {
    int16_t number;
    std::wstring path;
    std::wstring name;
    bool is_owned;
};

class ResourceMoverLibrary : public MoverLibrary
{
public:
    ResourceMoverLibrary(LibraryKind kind, OpenFile file)
        : m_kind(kind), m_type(library_kind(kind).item), m_companions(companions_of(kind)), m_file(std::move(file))
    {
    }
    ~ResourceMoverLibrary() override
    {
        if (m_file.is_owned)
            CloseResFile(m_file.number);
    }

    std::wstring Name() const override { return m_file.name; }
    bool MayAdd() const override { return may_change_library(m_file.path); }
    bool MayChange(const MoverItem&) const override { return MayAdd(); }
    bool SharesFile(const MoverLibrary& other) const override
    {
        return m_file.number == static_cast<const ResourceMoverLibrary&>(other).m_file.number;
    }

    std::vector<std::string> ItemNames() const override
    {
        RenewResFile(m_file.number);
        const ResFileScope scope(m_file.number);
        std::vector<std::string> names;
        for (int16_t i = 1; i <= CountResources(m_type); ++i)
            names.push_back(NameOf(Get1IndResource(m_type, i)));
        return names;
    }

    std::shared_ptr<const NativeBitmap> Picture(const MoverItem& item) const override
    {
        if (m_kind == LibraryKind::Looks)
            return look_picture(m_file.number, item.name);
        const std::optional<Item> found = Read(item.name);
        return found ? picture_of_record(m_kind, found->pages.front(), item.name) : nullptr;
    }

    bool Copy(const MoverLibrary& source, const MoverItem& copied) override
    {
        RenewResFile(m_file.number);
        if (m_kind == LibraryKind::Papers && has_only_coloured_papers(m_file.number)) {
            message_box_by_key("Only Coloured Papers");
            return false;
        }
        const std::string& name = copied.name;
        const std::optional<Item> item = static_cast<const ResourceMoverLibrary&>(source).Read(name);
        const ResFileScope scope(m_file.number);
        if (!item || IsLastOfCurrentColours(name))
            return false;
        const Handle before = Find(m_type, name);
        const int16_t same_id = before ? IdOf(before) : Unique1ID(m_type);
        Remove(name);
        if (!Put(name, *item, m_companions.pages ? NextFreeId() : same_id))
            RevertResFile(m_file.number);
        else if (save_resource_file(m_file.number))
            return true;
        show_alert_message(message_library_is_full);
        return false;
    }

    bool Rename(const MoverItem& item, const std::string& name) override
    {
        RenewResFile(m_file.number);
        const ResFileScope scope(m_file.number);
        const Handle record = Find(m_type, item.name);
        if (!record)
            return false;
        SetName(record, name);
        for (const OSType type : m_companions.pictures)
            if (const Handle picture = Find(type, item.name))
                SetName(picture, name);
        return Save();
    }

    bool Delete(const MoverItem& item) override
    {
        RenewResFile(m_file.number);
        return !IsLastOfCurrentColours(item.name) && Remove(item.name) && Save();
    }

private:
    struct Item {
        int16_t id;
        std::vector<Record> pages; // the first is the item's own record
        std::vector<std::pair<OSType, Record>> pictures;
    };

    // The painter's own library keeps a gradient that follows the two current colours.
    bool IsLastOfCurrentColours(const std::string& name) const
    {
        if (m_kind != LibraryKind::Gradients ||
            m_file.number != GetContentsManager().Record(ContentName::GradientLibrary).GetRefNum())
            return false;
        const auto follows = [this](const std::string& each) {
            const std::optional<Item> item = Read(each);
            const std::optional<Gradation> gradation = item ? read_gradation(item->pages.front()) : std::nullopt;
            return gradation && gradation->of_current_colours;
        };
        return follows(name) && std::ranges::count_if(ItemNames(), follows) == 1;
    }

    bool Save() const
    {
        if (save_resource_file(m_file.number))
            return true;
        tell_unsaved_library(m_file.path);
        return false;
    }

    // In memory, like the next.
    bool Remove(const std::string& name)
    {
        const ResFileScope scope(m_file.number);
        const Handle record = Find(m_type, name);
        if (!record)
            return false;
        int16_t id = IdOf(record);
        delete_resource(record);
        for (const OSType type : m_companions.pictures)
            delete_resource(Find(type, name));
        if (m_companions.pages)
            for (Handle page = Get1Resource(m_companions.pages, ++id); page;
                 page = Get1Resource(m_companions.pages, ++id))
                delete_resource(page);
        return true;
    }

    static Handle Find(OSType type, const std::string& name) { return Get1NamedResource(type, PascalName(name).text); }
    static std::string NameOf(Handle record)
    {
        uint8_t name[256] = {};
        GetResInfo(record, nullptr, nullptr, name);
        return pstring_to_string(name);
    }
    static int16_t IdOf(Handle record)
    {
        int16_t id = 0;
        GetResInfo(record, &id, nullptr, nullptr);
        return id;
    }
    static void SetName(Handle record, const std::string& name)
    {
        SetResInfo(record, IdOf(record), PascalName(name).text);
        ChangedResource(record);
    }

    std::optional<Item> Read(const std::string& name) const
    {
        const ResFileScope scope(m_file.number);
        const Handle record = Find(m_type, name);
        if (!record)
            return {};
        Item item = {IdOf(record), {}, {}};
        const auto bytes_of = [&](OSType type, int16_t id) { return read_resource_bytes(m_file.number, type, id); };
        std::optional<Record> page = bytes_of(m_type, item.id);
        if (!page)
            return {};
        for (int16_t id = item.id; page; page = m_companions.pages ? bytes_of(m_companions.pages, ++id) : std::nullopt)
            item.pages.push_back(std::move(*page));
        for (const OSType type : m_companions.pictures)
            if (const Handle picture = Find(type, name))
                item.pictures.emplace_back(type, bytes_of(type, IdOf(picture)).value_or(Record()));
        return item;
    }

    bool Put(const std::string& name, const Item& item, int16_t id)
    {
        OSType type = m_type;
        for (size_t i = 0; i < item.pages.size(); ++i, type = m_companions.pages) {
            auto page_id = int16_t(id + int16_t(i));
            if (!put_resource_bytes(m_file.number, item.pages[i], type, page_id, i == 0 ? name : std::string(), false))
                return false;
        }
        for (const auto& [picture_type, picture] : item.pictures) {
            int16_t picture_id = m_companions.pages ? int16_t(-1) : id;
            if (m_companions.copies_pictures &&
                !put_resource_bytes(m_file.number, picture, picture_type, picture_id, name, true))
                return false;
        }
        return true;
    }

    // Behind all items and their pages.
    int16_t NextFreeId() const
    {
        const ResFileScope scope(m_file.number);
        int16_t largest = 0;
        for (const OSType type : {m_type, m_companions.pages})
            for (int16_t i = 1; i <= CountResources(type); ++i)
                largest = std::max(largest, IdOf(Get1IndResource(type, i)));
        return int16_t(largest + 1);
    }

    const LibraryKind m_kind;
    const OSType m_type;
    const Companions& m_companions;
    const OpenFile m_file;
};

OpenFile file_in_use(LibraryKind kind)
{
    const ResourceLibrary* const library = ResourceLibrary::Find(kind);
    return library ? OpenFile{library->File(), library->Path(), utf8_to_wide(library->Name()), false}
                   : OpenFile{-1, {}, {}, false};
}

} // namespace

std::unique_ptr<MoverLibrary> current_resource_library(LibraryKind kind)
{
    OpenFile file = file_in_use(kind);
    return file.number == -1 ? nullptr : std::make_unique<ResourceMoverLibrary>(kind, std::move(file));
}

std::unique_ptr<MoverLibrary> open_resource_library(LibraryKind kind, const std::wstring& path)
{
    const bool is_open = ResourceFileAlreadyOpenW(path) != -1;
    const int16_t number = open_library_resources(kind, path);
    if (number == -1)
        return nullptr;
    return std::make_unique<ResourceMoverLibrary>(kind,
                                                  OpenFile{number, path, to_wide(to_path(path).filename()), !is_open});
}
