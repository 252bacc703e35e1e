#pragma once

#include "tavolin/upcalls/library_kinds.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

class NativeBitmap;

// One of the items of a library. Where several have one name, the place tells them apart: that of their file in a
// library of two, or of the script in its library.
struct MoverItem {
    MoverItem(std::string name, int place = any_place) : name(std::move(name)), place(place) {}
    MoverItem(const char* name) : name(name) {}

    static constexpr int any_place = -1;
    std::string name;
    int place = any_place; // from 0
};

// A library as the mover shows it: items with names and pictures, whatever its file is made of.
class MoverLibrary
{
public:
    virtual ~MoverLibrary() = default;

    virtual std::wstring Name() const = 0; // of its file
    virtual bool MayAdd() const = 0;
    virtual bool MayChange(const MoverItem& item) const = 0;      // shipped files stay as they are
    virtual bool SharesFile(const MoverLibrary& other) const = 0; // of the same kind, like the next

    virtual std::vector<std::string> ItemNames() const = 0;
    virtual std::vector<MoverItem> Items() const
    {
        const std::vector<std::string> names = ItemNames();
        return {names.begin(), names.end()};
    }
    virtual std::shared_ptr<const NativeBitmap> Picture(const MoverItem& item) const = 0; // null: none

    virtual bool TakesInItsPlace(const std::string& name) const // a copy of that name, that of another item
    {
        return std::ranges::count(ItemNames(), name) > 0;
    }

    // Each writes at once. False: nothing has changed.
    virtual bool Copy(const MoverLibrary& source, const MoverItem& item) = 0; // in the place of one of that name
    virtual bool Rename(const MoverItem& item, const std::string& name) = 0;
    virtual bool Delete(const MoverItem& item) = 0;
};

std::unique_ptr<MoverLibrary> current_mover_library(LibraryKind kind); // the one that the program works with
std::unique_ptr<MoverLibrary> open_mover_library(LibraryKind kind, const std::wstring& path); // null: not of that kind

// Where the program shows a kind of material, it looks again.
// `before` is gone or is called `now`: whoever uses it goes on with it, or with the first item.
void current_library_changed(LibraryKind kind, const std::string& before = {}, const std::string& now = {});
void current_item_replaced(LibraryKind kind, const std::string& name); // by another one: whoever uses it takes that

// --- By what they are made of; null when there is none.
std::unique_ptr<MoverLibrary> current_resource_library(LibraryKind kind);
std::unique_ptr<MoverLibrary> open_resource_library(LibraryKind kind, const std::wstring& path);
