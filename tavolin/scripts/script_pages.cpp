#include "tavolin/scripts/script_pages.h"

#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_storage.h"

#include <algorithm>

namespace
{

class LibraryScript : public ScriptStorage
{
public:
    LibraryScript(std::shared_ptr<ScriptLibrary> from, int index, ScriptUse use)
        : library(std::move(from)),
          entry(index),
          serial(library->Find(index)->serial),
          writing(use == ScriptUse::Writing)
    {
        if (!writing)
            LoadPages();
    }
    ~LibraryScript() override
    {
        if (writing)
            LibraryScript::Finish();
    }

    bool Write(std::span<const uint8_t> bytes) override;
    bool Overwrite(std::span<const uint8_t> bytes) override;
    bool Read(std::span<uint8_t> out) override;
    ScriptPosition Tell() const override { return position; }
    bool Seek(ScriptPosition target) override;
    bool Finish() override;
    void Discard() override
    {
        writing = false;
        library->SetFlags(entry, 0); // or it would be kept
        library->Delete(entry);
    }
    StoredScript Stored() const override { return {{library, nullptr}, entry, serial}; }
    int64_t Room() const override { return library->Room(); }

    bool Flush(); // what gathered for the last page

private:
    struct Page {
        uint32_t number = 0;
        std::vector<uint8_t> bytes;
    };
    void LoadPages();
    // Of the pages that are loaded; the entry may have grown since.
    ScriptPosition Size() const
    {
        return pages.empty()
                   ? 0
                   : ScriptPosition((pages.size() - 1) * ScriptLibrary::page_room + pages.back().bytes.size());
    }
    bool StorePage(size_t index);

    const std::shared_ptr<ScriptLibrary> library;
    const int entry;
    const uint64_t serial;
    bool writing;
    std::vector<Page> pages;
    ScriptPosition position = 0;
};

void LibraryScript::LoadPages()
{
    const ScriptLibrary::Entry* const found = library->Find(entry);
    pages.clear();
    uint32_t next = found ? found->first_page : 0;
    const size_t most = found ? found->size / ScriptLibrary::page_room + 1 : 0;
    while (next != 0 && pages.size() < most) {
        Page page = {next, {}};
        if (!library->ReadPage(page.number, next, page.bytes))
            break;
        pages.push_back(std::move(page));
    }
}

bool LibraryScript::StorePage(size_t index)
{
    Page& page = pages[index];
    if (page.number != 0)
        return library->RewritePage(page.number, index + 1 < pages.size() ? pages[index + 1].number : 0, page.bytes);
    page.number = library->AddPage(index > 0 ? pages[index - 1].number : 0, page.bytes);
    return page.number != 0;
}

bool LibraryScript::Flush()
{
    const ScriptLibrary::Entry* const found = library->Find(entry);
    if (!found || pages.empty())
        return found != nullptr;
    if (!StorePage(pages.size() - 1))
        return false;
    ScriptLibrary::Entry updated = *found;
    updated.first_page = pages.front().number;
    updated.size = uint32_t((pages.size() - 1) * ScriptLibrary::page_room + pages.back().bytes.size());
    return library->UpdateEntry(entry, updated);
}

bool LibraryScript::Write(std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        if (pages.empty() || pages.back().bytes.size() == ScriptLibrary::page_room) {
            if (!Flush())
                return false;
            if (!pages.empty())
                pages.back().bytes = {}; // a day's recording is long
            pages.emplace_back();
        }
        std::vector<uint8_t>& page = pages.back().bytes;
        const size_t part = std::min(bytes.size(), ScriptLibrary::page_room - page.size());
        page.insert(page.end(), bytes.begin(), bytes.begin() + ptrdiff_t(part));
        bytes = bytes.subspan(part);
    }
    return true;
}

bool LibraryScript::Overwrite(std::span<const uint8_t> bytes)
{
    for (const uint8_t& byte : bytes) {
        const size_t index = size_t(position) / ScriptLibrary::page_room;
        const size_t offset = size_t(position) % ScriptLibrary::page_room;
        if (index >= pages.size() || offset >= pages[index].bytes.size())
            return false;
        pages[index].bytes[offset] = byte;
        ++position;
        const bool page_ends = offset + 1 == ScriptLibrary::page_room;
        if ((page_ends || &byte == &bytes.back()) && !StorePage(index))
            return false;
    }
    return true;
}

bool LibraryScript::Read(std::span<uint8_t> out)
{
    if (Size() - position < ScriptPosition(out.size())) {
        position = Size();
        return false;
    }
    while (!out.empty()) {
        const size_t index = size_t(position) / ScriptLibrary::page_room;
        const size_t offset = size_t(position) % ScriptLibrary::page_room;
        if (index >= pages.size() || offset >= pages[index].bytes.size())
            return false;
        const size_t part = std::min(out.size(), pages[index].bytes.size() - offset);
        std::copy_n(pages[index].bytes.begin() + ptrdiff_t(offset), part, out.begin());
        out = out.subspan(part);
        position += ScriptPosition(part);
    }
    return true;
}

bool LibraryScript::Seek(ScriptPosition target)
{
    if (target < 0 || target > Size())
        return false;
    position = target;
    return true;
}

bool LibraryScript::Finish()
{
    writing = false;
    if (!Flush())
        return false;
    const ScriptLibrary::Entry* const found = library->Find(entry);
    return library->SetFlags(entry, uint16_t(found->flags & ~ScriptLibrary::EntryFlags::BeingWritten));
}

} // namespace

std::unique_ptr<ScriptStorage> open_library_script(std::shared_ptr<ScriptLibrary> library, int entry, ScriptUse use)
{
    return std::make_unique<LibraryScript>(std::move(library), entry, use);
}

std::unique_ptr<ScriptStorage> new_library_script()
{
    const std::shared_ptr<ScriptLibrary>& library = current_script_library();
    return library ? library->WriteNew("") : nullptr;
}

std::unique_ptr<ScriptStorage> open_live_library_script(ScriptStorage& written)
{
    auto* const writer = dynamic_cast<LibraryScript*>(&written);
    const StoredScript script = written.Stored();
    return writer && writer->Flush() ? script.place.library->Read(script.id) : nullptr;
}
