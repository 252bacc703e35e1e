#pragma once

#include "tavolin/base/binding/open_library.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/upcalls/library_kinds.h"

#include <span>
#include <string>
#include <vector>

class NativeBitmap;

// For a library whose place another one takes: it stays in the painter's documents, where libraries are looked for.
// False: it cannot be kept there.
bool keep_library_in_documents(const std::wstring& library, const std::wstring& name);

// Items are known by their names: whatever has the name of another one, or none, gets one. Of the current resource
// file.
void tell_items_apart(OSType type);

// The number of its resource file, open now; -1: it cannot be had, or it holds other kinds of items alone.
int16_t open_library_resources(LibraryKind kind, const std::wstring& path);

bool may_change_library(const std::wstring& path); // true also for one that was deleted, and can be there again
void tell_unsaved_library(const std::wstring& path);

std::vector<uint8_t> read_shipped_record(ContentName content, OSType type, const std::string& name); // empty: none

// A library whose items are the named records of one resource file: the painter's copy of the shipped one, until
// another is opened. It comes back at the next start.
class ResourceLibrary
{
public:
    ResourceLibrary(LibraryKind kind, ContentName content, const char* preference);
    virtual ~ResourceLibrary() = default;
    static const ResourceLibrary* Find(LibraryKind kind); // null: that kind has none

    bool OpenLast();
    bool Open(const std::wstring& path); // false after a message, and the one of before stays
    bool Use(const std::wstring& path);  // the same in silence, and only until the program ends
    bool OpenDefault();                  // as it is shipped; what the painter made stays in a library in his documents

    virtual std::wstring Path() const;
    std::string Name() const;                     // of the file, as scripts tell it
    bool OpenNamed(const std::string& file_name); // beside the present one, for scripts; true also for the present one
    std::vector<std::string> ItemNames() const;
    std::vector<uint8_t> Read(const std::string& item) const;                   // empty: there is none
    std::vector<uint8_t> ReadShipped(const std::string& item) const;            // as it came with the program
    bool Write(const std::string& item, std::span<const uint8_t> record) const; // in the place of one of that name

    // Beside an item of that name, for programs that show what there is by its pictures.
    bool WritePicture(const std::string& item, OSType type, const NativeBitmap& picture) const;

    void ItemsChanged() const; // by others than those above

    int16_t File() const; // -1: none is open

protected:
    OpenLibrary m_library; // the usual one is the painter's copy

private:
    OSType ItemType() const { return library_kind(m_kind).item; }
    bool OpenFile(const std::wstring& path);
    void CloseOpened();
    bool HasOwnItems() const;
    bool Uses(int16_t file) const;

    const LibraryKind m_kind;
    const ContentName m_content;
    int16_t m_opened = -1;
};
