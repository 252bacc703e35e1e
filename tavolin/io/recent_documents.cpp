#include "tavolin/io/recent_documents.h"

#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/quitting.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int most_entries = 15;

int entries_wanted()
{
    static const int wanted = ApplicationDefaults::Instance().GetInt("recent-documents", most_entries);
    return wanted >= 1 && wanted <= most_entries ? wanted : most_entries;
}

std::string value_name(const char* field)
{
    return std::string("MostRecentlyUsedList-") + field;
}

std::string value_name(const char* field, size_t index)
{
    return value_name(field) + "-" + std::to_string(index);
}

std::vector<RecentDocument> load_entries()
{
    int16_t count = 0;
    DataBinding::read_preference(value_name("count"), count);
    std::vector<RecentDocument> entries(size_t(std::clamp<int>(count, 0, entries_wanted())));
    for (size_t i = 0; i < entries.size(); i++) {
        DataBinding::read_preference(value_name("path", i), entries[i].path);
        DataBinding::read_preference(value_name("title", i), entries[i].title);
        DataBinding::read_preference(value_name("open", i), entries[i].open);
        DataBinding::read_preference(value_name("frame", i), entries[i].window_bounds);
    }
    std::erase_if(entries, [](const RecentDocument& entry) { return entry.path.empty(); });
    return entries;
}

void store_entry(size_t index, const RecentDocument& entry)
{
    DataBinding::write_preference(value_name("path", index), entry.path);
    DataBinding::write_preference(value_name("title", index), entry.title);
    DataBinding::write_preference(value_name("open", index), entry.open);
    DataBinding::write_preference(value_name("frame", index), entry.window_bounds);
}

std::vector<RecentDocument>& the_list()
{
    static std::vector<RecentDocument> entries = load_entries();
    return entries;
}

// Entries that are no more are emptied.
void save_recent_documents()
{
    const std::vector<RecentDocument>& entries = the_list();
    DataBinding::write_preference(value_name("count"), int16_t(entries.size()));
    for (size_t i = 0; i < size_t(entries_wanted()); i++)
        store_entry(i, i < entries.size() ? entries[i] : RecentDocument());
}

std::vector<RecentDocument>::iterator find_recent_document(const std::wstring& path)
{
    return std::ranges::find(the_list(), path, &RecentDocument::path);
}

} // namespace

std::span<const RecentDocument> recent_documents()
{
    return the_list();
}

const RecentDocument* recent_document_of_menu_item(int item)
{
    const std::span<const RecentDocument> documents = recent_documents();
    return item >= 1 && size_t(item) <= documents.size() ? &documents[size_t(item - 1)] : nullptr;
}

void add_recent_document(const std::wstring& path, const std::wstring& title, const TNxStringUTF8& window_bounds,
                         bool bring_to_top)
{
    if (path.empty())
        return;
    std::vector<RecentDocument>& entries = the_list();
    const auto known = find_recent_document(path);
    if (known != entries.end() && !bring_to_top) {
        known->open = true;
        known->window_bounds = window_bounds;
    } else {
        if (known != entries.end())
            entries.erase(known);
        entries.insert(entries.begin(), {path, title.empty() ? path : title, true, window_bounds});
        if (entries.size() > size_t(entries_wanted()))
            entries.pop_back();
    }
    save_recent_documents();
    build_recent_documents_menu();
}

void set_recent_document_frame(const std::wstring& path, const TNxStringUTF8& window_bounds)
{
    const auto known = find_recent_document(path);
    if (known == the_list().end())
        return;
    known->window_bounds = window_bounds;
    if (!is_quitting()) // those that are open then are opened again at the next start
        known->open = false;
    save_recent_documents();
}

void remove_recent_document(const std::wstring& path)
{
    const auto known = find_recent_document(path);
    if (known == the_list().end())
        return;
    the_list().erase(known);
    save_recent_documents();
    build_recent_documents_menu();
}
