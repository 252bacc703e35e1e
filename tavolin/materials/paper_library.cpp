#include "tavolin/materials/paper_library.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/binding/string_preference.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/document_paper.h"
#include "tavolin/materials/library_icons.h"
#include "tavolin/materials/library_mover.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/paper_settings.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/upcalls/library_kinds.h"

#include <filesystem>
#include <map>

namespace fs = std::filesystem;

namespace
{

constexpr OSType grey_paper = 'QWPG';
constexpr OSType colour_paper = 'QWFP';
constexpr OSType paper_icon = 'QWPI';   // with the id of its paper
constexpr OSType changed_mark = 'MODI'; // papers were added to the library
constexpr int16_t changed_mark_id = 1;
constexpr char chosen_preference[] = "current_paper";

constexpr int16_t no_papers = 143; // messages

struct InPaperLibrary : ResFileScope {
    explicit InPaperLibrary(int16_t file = paper_library_refnum()) : ResFileScope(file) {}
};

DauberyContents& library()
{
    return GetContentsManager().Record(ContentName::PaperLibrary);
}

// It is always the painter's copy that is open: other libraries are copied into its place.
class PaperLibrary : public ResourceLibrary
{
public:
    PaperLibrary() : ResourceLibrary(LibraryKind::Papers, ContentName::PaperLibrary, "grain_file") {}
    std::wstring Path() const override { return library().GetPath(); }
    void TakeName(const std::wstring& name) { m_library.ChooseNamed(name); }
    void TakeLastName() { m_library.UseChosenName(); }
};

PaperLibrary& paper_library()
{
    static PaperLibrary papers;
    return papers;
}

std::vector<std::function<void()>>& listeners()
{
    static std::vector<std::function<void()>> all;
    return all;
}

// Coloured papers count only in a library without grey ones.
OSType paper_type()
{
    return CountResources(grey_paper) > 0 ? grey_paper : colour_paper;
}

bool refuse(const std::wstring& path)
{
    tell_file_problem(L"Library could not be opened", path);
    return false;
}

bool holds_papers(const std::wstring& path)
{
    const bool is_open = ResourceFileAlreadyOpenW(path) != -1; // as a library of another kind
    const int16_t file = open_res_file_once(path, false);
    if (file == -1)
        return false;
    bool any = false;
    {
        const InPaperLibrary other(file);
        any = CountResources(paper_type()) > 0;
    }
    if (!is_open)
        CloseResFile(file);
    return any;
}

bool is_changed()
{
    const InPaperLibrary papers;
    return paper_library_refnum() != -1 && Get1Resource(changed_mark, changed_mark_id);
}

// Papers that the painter added go with the library. They may be taken elsewhere first.
bool may_replace_papers()
{
    constexpr int16_t question = 1545, stay = 2, move = 3;
    if (!is_changed())
        return true;
    const int16_t answer = caution_alert(question);
    if (answer == move)
        run_library_mover(LibraryKind::Papers);
    return answer != stay && answer != move;
}

// Without reading the records.
void for_each_resource(OSType type, const std::function<void(int16_t id, const std::string& name)>& use)
{
    SetResLoad(false);
    for (int16_t i = 1; i <= CountResources(type); ++i) {
        int16_t id = 0;
        uint8_t name[256] = {};
        GetResInfo(Get1IndResource(type, i), &id, nullptr, name);
        use(id, std::string(reinterpret_cast<const char*>(name) + 1, name[0]));
    }
    SetResLoad(true);
}

std::map<int16_t, std::string> names_by_id(OSType type)
{
    std::map<int16_t, std::string> names;
    for_each_resource(type, [&](int16_t id, const std::string& name) { names[id] = name; });
    return names;
}

// The grain in all four bytes of each pixel.
void add_icon(int16_t id, const std::string& paper)
{
    constexpr int16_t side = 30;
    const std::optional<PaperTexture> texture = load_paper_texture(paper);
    if (!texture)
        return;
    std::vector<uint32_t> pixels;
    for (int v = 0; v < side; ++v)
        for (int h = 0; h < side; ++h)
            pixels.push_back(texture->Grey(v % texture->height, h % texture->width) * 0x01010101u);
    add_library_icon(paper_icon, id, paper, side, pixels);
}

void mark_as_changed()
{
    if (Get1Resource(changed_mark, changed_mark_id))
        return;
    const uint8_t no_name[1] = {0};
    if (const Handle mark = NewHandle(4)) {
        std::fill_n(*mark, 4, uint8_t(0));
        AddResource(mark, changed_mark, changed_mark_id, no_name);
    }
}

void apply_grain_state(const GrainState& state)
{
    PaperRecord& paper = get_current_paper();
    set_paper_scale(state.scale);
    set_paper_contrast(state.contrast);
    set_paper_brightness(state.brightness);
    paper.inverted = state.inverted; // the map follows when the paper is installed
    SetObjectsState(objects::paper_inverted, state.inverted, true);
}

// Without a name: the library does not have it.
bool use_paper(const PaperTexture& texture, const std::string& name)
{
    PaperRecord& paper = get_current_paper();
    remember_grain_state();
    apply_grain_state(name.empty() ? GrainState() : fetch_grain_state(name));
    if (!install_paper_texture(texture)) {
        apply_grain_state(fetch_grain_state(paper.name));
        return false;
    }
    paper.name = name;
    paper.not_listed = name.empty() ? std::optional(texture) : std::nullopt;
    record_paper();
    if (canvas* const document = current_document())
        keep_current_paper(*document);
    DataBinding::set_source_value("current-texture-preview", TNxStringUTF8(utf8_to_wide(name)));
    const std::vector<std::function<void()>> told = listeners();
    for (const auto& listener : told)
        listener();
    return true;
}

const DataBinding::ClickResponder paper_click("paper-texture-click",
                                              [](const std::wstring& paper) { select_paper(w_to_utf8(paper)); });

} // namespace

int16_t paper_library_refnum()
{
    return paper_library().File();
}

static bool open_painters_copy()
{
    if (paper_library_refnum() != -1 || library().Open() == 0)
        return true;
    const std::wstring name = ContentsManager::GetContentName(ContentName::PaperLibrary);
    std::error_code error;
    if (fs::exists(to_path(library().GetPath()), error))
        return refuse(name);
    tell_file_problem(L"File could not be created", name); // at the first start
    return false;
}

bool open_last_paper_library()
{
    paper_library().TakeLastName();
    return open_painters_copy();
}

static bool replace_papers(const std::wstring& path)
{
    std::error_code error;
    if (!fs::exists(to_path(path), error))
        return refuse(path);
    if (fs::equivalent(to_path(path), to_path(library().GetPath()), error))
        return true;
    if (!holds_papers(path)) {
        show_alert_message(no_papers);
        return false;
    }

    // The copy is whole before the papers of now go; those stay beside it.
    const fs::path installed = to_path(GetContentsManager().GetFolderPath(FolderKind::User) +
                                       ContentsManager::GetContentName(ContentName::PaperLibrary));
    const fs::path copy = installed.native() + ".new", replaced = installed.native() + ".before";
    fs::copy_file(to_path(path), copy, fs::copy_options::overwrite_existing, error);
    if (!error) // it may come from where nobody may write
        fs::permissions(copy, fs::perms::owner_write, fs::perm_options::add, error);
    if (error) {
        std::error_code ignored;
        fs::remove(copy, ignored); // the part that the disk had room for
        return refuse(path);
    }
    save_grain_states();
    if (is_changed() && !keep_library_in_documents(library().GetPath(), utf8_to_wide(get_paper_library_name()))) {
        fs::remove(copy, error);
        show_alert_message(message_not_saved);
        return false;
    }
    forget_grain_states();
    library().Close();
    fs::rename(installed, replaced, error);
    fs::rename(copy, installed, error);
    if (error) {
        fs::rename(replaced, installed, error);
        if (open_painters_copy())
            select_start_paper();
        return refuse(path);
    }
    paper_library().TakeName(to_wide(to_path(path).filename()));
    if (!open_painters_copy())
        return false;
    {
        const InPaperLibrary papers;
        tell_items_apart(paper_type());
    }
    rebuild_paper_icons();
    return true;
}

std::string get_paper_library_name()
{
    return paper_library().Name();
}

bool run_open_paper_library()
{
    if (!may_replace_papers())
        return false;
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Papers);
    return path && replace_papers(*path) && select_start_paper();
}

bool open_paper_library(const std::wstring& path)
{
    return may_replace_papers() && replace_papers(path) && select_start_paper();
}

bool open_default_paper_library()
{
    return open_paper_library(find_shipped_file(ContentsManager::GetContentName(ContentName::PaperLibrary)));
}

std::vector<std::string> paper_names()
{
    RenewResFile(paper_library_refnum());
    const InPaperLibrary papers;
    std::vector<std::string> names;
    for_each_resource(paper_type(), [&](int16_t, const std::string& name) { names.push_back(name); });
    return names;
}

std::optional<PaperTexture> load_paper_texture(const std::string& name)
{
    const InPaperLibrary papers;
    const OSType type = paper_type();
    const Handle record = Get1NamedResource(type, PascalName(name).text);
    if (!record || !*record)
        return std::nullopt;
    const std::optional<PaperTexture> texture =
        read_paper_texture({*record, size_t(GetHandleSize(record))}, type == colour_paper);
    ReleaseResource(record);
    return texture;
}

bool select_paper(const std::string& name)
{
    const std::optional<PaperTexture> texture = load_paper_texture(name);
    if (!texture) {
        message_box_text(StringTable::Instance().Lookup(L"Error Messages", L"Paper Resource Not Found"),
                         utf8_to_wide(name));
        return false;
    }
    if (!use_paper(*texture, name))
        return false;
    DataBinding::string_preference(chosen_preference).Set(utf8_to_wide(name)); // papers of documents do not count
    return true;
}

bool select_paper(const PaperTexture& texture)
{
    for (const std::string& name : paper_names())
        if (load_paper_texture(name) == texture)
            return use_paper(texture, name);
    return use_paper(texture, {});
}

std::optional<PaperTexture> current_paper_texture()
{
    const PaperRecord& paper = get_current_paper();
    return paper.not_listed || paper.name.empty() ? paper.not_listed : load_paper_texture(paper.name);
}

bool reload_paper()
{
    const std::optional<PaperTexture> texture = current_paper_texture();
    return texture && install_paper_texture(*texture);
}

bool select_start_paper()
{
    const std::vector<std::string> names = paper_names();
    if (names.empty())
        return false;
    const auto chosen = std::ranges::find(names, wide_to_utf8(DataBinding::string_preference(chosen_preference).Get()));
    return select_paper(chosen == names.end() ? names.front() : *chosen);
}

bool has_only_coloured_papers(int16_t library)
{
    const InPaperLibrary papers(library);
    return CountResources(grey_paper) == 0 && CountResources(colour_paper) > 0;
}

bool add_paper_to_library(const PaperTexture& texture, const std::string& name, bool replace)
{
    RenewResFile(paper_library_refnum());
    const InPaperLibrary papers;
    const PascalName record_name(name);
    const bool among_coloured = has_only_coloured_papers(paper_library_refnum());
    const OSType type = among_coloured ? colour_paper : grey_paper;
    const Handle older = Get1NamedResource(type, record_name.text);
    if (older && !replace)
        return false;
    const std::vector<uint8_t> block = write_paper_texture(among_coloured ? in_colour(texture) : texture);
    const Handle record = NewHandle(int64_t(block.size()));
    if (!record)
        return false;
    std::copy(block.begin(), block.end(), *record);
    swap_resource_bytes(ByteOrderChange::ToNative, type, int32_t(block.size()), *record);
    AddResource(record, type, Unique1ID(type), record_name.text);
    if (ResError() != 0) {
        DisposeHandle(record);
        return false;
    }
    delete_resource(older);
    mark_as_changed();
    if (!save_resource_file(paper_library_refnum()))
        return false;
    paper_library_changed();
    return true;
}

void paper_library_changed()
{
    const InPaperLibrary papers;
    mark_as_changed();
    rebuild_paper_icons();
    const std::vector<std::function<void()>> told = listeners();
    for (const auto& listener : told)
        listener();
}

void paper_renamed(const std::string& before, const std::string& now)
{
    rename_grain_state(before, now);
    PaperRecord& paper = get_current_paper();
    if (before != paper.name)
        return;
    if (now.empty()) {
        paper.name.clear(); // nothing is kept for it
        select_start_paper();
        return;
    }
    paper.name = now;
    DataBinding::string_preference(chosen_preference).Set(utf8_to_wide(now));
    record_paper_selection();
}

void rebuild_paper_icons()
{
    if (paper_library_refnum() == -1)
        return;
    const InPaperLibrary papers;
    const std::map<int16_t, std::string> names = names_by_id(paper_type());
    for (const auto& [id, name] : names_by_id(paper_icon)) {
        const auto paper = names.find(id);
        if (paper == names.end() || paper->second != name)
            delete_resource(Get1Resource(paper_icon, id));
    }
    for (const auto& [id, name] : names)
        if (!Get1Resource(paper_icon, id))
            add_icon(id, name);
    UpdateResFile(paper_library_refnum());
}

void listen_to_papers(std::function<void()> listener)
{
    listeners().push_back(std::move(listener));
}
