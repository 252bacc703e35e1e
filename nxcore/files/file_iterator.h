#pragma once

#include "nxcore/files/file.h"

#include <memory>
#include <string>
#include <vector>

class TNxFileType;

// Walks the entries of one folder, sorted by name without regard to case:
//
//     auto entries = TNxFileIterator::Create(folder, nullptr, false);
//     for (entries->Start(file); entries->HasEntry(); entries->Next(file))
//
// The same file object is filled for every entry. While an iterator lives, a second one for the same folder text finds
// nothing: let it go as soon as the walk is over. One thread only.
class TNxFileIterator
{
public:
    // With a filter only files of that type are visited, folders always. With `resolveShortcuts` a link is replaced by
    // what it points to, and skipped when that is missing or leads back above the folder.
    static std::unique_ptr<TNxFileIterator> Create(const TNxStringUTF8& folder, const TNxFileType* filter,
                                                   bool resolveShortcuts);
    ~TNxFileIterator();
    TNxFileIterator(const TNxFileIterator&) = delete;
    TNxFileIterator& operator=(const TNxFileIterator&) = delete;

    void Start(INxFile* file);
    void Next(INxFile* file); // leaves the file alone behind the last entry
    bool HasEntry() const { return m_has_entry; }

private:
    TNxFileIterator(const TNxStringUTF8& folder, const TNxFileType* filter, bool resolveShortcuts);
    bool Accept(const std::string& name, INxFile* file) const;

    TNxStringUTF8 m_folder; // as it was given; empty when another iterator walks it
    const TNxFileType* m_filter;
    bool m_resolve_shortcuts;
    bool m_has_entry = false;
    std::vector<std::string> m_names;
    size_t m_next = 0;
};
