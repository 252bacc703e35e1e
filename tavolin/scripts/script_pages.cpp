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
        : m_library(std::move(from)),
          m_entry(index),
          m_serial(m_library->Find(index)->serial),
          m_writing(use == ScriptUse::Writing)
    {
        if (!m_writing)
            LoadPages();
    }
    ~LibraryScript() override
    {
        if (m_writing)
            LibraryScript::Finish();
    }

    bool Write(std::span<const uint8_t> bytes) override;
    bool Overwrite(std::span<const uint8_t> bytes) override;
    bool Read(std::span<uint8_t> out) override;
    ScriptPosition Tell() const override { return m_position; }
    bool Seek(ScriptPosition target) override;
    bool Flush() override;
    bool Finish() override;
    void Discard() override
    {
        m_writing = false;
        m_library->SetFlags(m_entry, 0); // or it would be kept
        m_library->Delete(m_entry);
    }
    StoredScript Stored() const override { return {{m_library, nullptr}, m_entry, m_serial}; }
    int64_t Room() const override { return m_library->Room(); }

private:
    struct Page {
        uint32_t number = 0;
        std::vector<uint8_t> bytes;
    };
    void LoadPages();
    // Of the pages that are loaded; the entry may have grown since.
    ScriptPosition Size() const
    {
        return m_pages.empty()
                   ? 0
                   : ScriptPosition((m_pages.size() - 1) * ScriptLibrary::page_room + m_pages.back().bytes.size());
    }
    bool StorePage(size_t index);

    const std::shared_ptr<ScriptLibrary> m_library;
    const int m_entry;
    const uint64_t m_serial;
    bool m_writing;
    std::vector<Page> m_pages;
    ScriptPosition m_position = 0;
};

void LibraryScript::LoadPages()
{
    const ScriptLibrary::Entry* const found = m_library->Find(m_entry);
    m_pages.clear();
    uint32_t next = found ? found->first_page : 0;
    const size_t most = found ? found->size / ScriptLibrary::page_room + 1 : 0;
    while (next != 0 && m_pages.size() < most) {
        Page page = {next, {}};
        if (!m_library->ReadPage(page.number, next, page.bytes))
            break;
        m_pages.push_back(std::move(page));
    }
}

bool LibraryScript::StorePage(size_t index)
{
    Page& page = m_pages[index];
    if (page.number != 0)
        return m_library->RewritePage(page.number, index + 1 < m_pages.size() ? m_pages[index + 1].number : 0,
                                      page.bytes);
    page.number = m_library->AddPage(index > 0 ? m_pages[index - 1].number : 0, page.bytes);
    return page.number != 0;
}

bool LibraryScript::Flush()
{
    const ScriptLibrary::Entry* const found = m_library->Find(m_entry);
    if (!found || m_pages.empty())
        return found != nullptr;
    if (!StorePage(m_pages.size() - 1))
        return false;
    ScriptLibrary::Entry updated = *found;
    updated.first_page = m_pages.front().number;
    updated.size = uint32_t((m_pages.size() - 1) * ScriptLibrary::page_room + m_pages.back().bytes.size());
    return m_library->UpdateEntry(m_entry, updated);
}

bool LibraryScript::Write(std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        if (m_pages.empty() || m_pages.back().bytes.size() == ScriptLibrary::page_room) {
            if (!Flush())
                return false;
            if (!m_pages.empty())
                m_pages.back().bytes = std::vector<uint8_t>(); // with its memory: a day's recording is long
            m_pages.emplace_back();
        }
        std::vector<uint8_t>& page = m_pages.back().bytes;
        const size_t part = std::min(bytes.size(), ScriptLibrary::page_room - page.size());
        page.insert(page.end(), bytes.begin(), bytes.begin() + ptrdiff_t(part));
        bytes = bytes.subspan(part);
    }
    return true;
}

bool LibraryScript::Overwrite(std::span<const uint8_t> bytes)
{
    for (const uint8_t& byte : bytes) {
        const size_t index = size_t(m_position) / ScriptLibrary::page_room;
        const size_t offset = size_t(m_position) % ScriptLibrary::page_room;
        if (index >= m_pages.size() || offset >= m_pages[index].bytes.size())
            return false;
        m_pages[index].bytes[offset] = byte;
        ++m_position;
        const bool page_ends = offset + 1 == ScriptLibrary::page_room;
        if ((page_ends || &byte == &bytes.back()) && !StorePage(index))
            return false;
    }
    return true;
}

bool LibraryScript::Read(std::span<uint8_t> out)
{
    if (Size() - m_position < ScriptPosition(out.size())) {
        m_position = Size();
        return false;
    }
    while (!out.empty()) {
        const size_t index = size_t(m_position) / ScriptLibrary::page_room;
        const size_t offset = size_t(m_position) % ScriptLibrary::page_room;
        if (index >= m_pages.size() || offset >= m_pages[index].bytes.size())
            return false;
        const size_t part = std::min(out.size(), m_pages[index].bytes.size() - offset);
        std::copy_n(m_pages[index].bytes.begin() + ptrdiff_t(offset), part, out.begin());
        out = out.subspan(part);
        m_position += ScriptPosition(part);
    }
    return true;
}

bool LibraryScript::Seek(ScriptPosition target)
{
    if (target < 0 || target > Size())
        return false;
    m_position = target;
    return true;
}

bool LibraryScript::Finish()
{
    m_writing = false;
    if (!Flush())
        return false;
    const ScriptLibrary::Entry* const found = m_library->Find(m_entry);
    return m_library->SetFlags(m_entry, uint16_t(found->flags & ~ScriptLibrary::EntryFlags::BeingWritten));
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
    const StoredScript script = written.Stored();
    return script.place.library && written.Flush() ? script.place.library->Read(script.id) : nullptr;
}
