#pragma once

#include "nxcore/strings/wide_string.h"

#include <span>
#include <string>

// Documents that were open lately, the newest first. The user's preferences keep them, and the File menu shows them.

struct RecentDocument {
    std::wstring path;
    std::wstring title;          // as the menu shows it
    bool open = false;           // or was, when the program ended
    TNxStringUTF8 window_bounds; // see canvas::GetWindowBoundsText
};

std::span<const RecentDocument> recent_documents();
const RecentDocument* recent_document_of_menu_item(int item); // null: not an item of the list

// A document that is known stays in its place where `bring_to_top` is false.
void add_recent_document(const std::wstring& path, const std::wstring& title, const TNxStringUTF8& window_bounds,
                         bool bring_to_top = true);

// When its window closes.
void set_recent_document_frame(const std::wstring& path, const TNxStringUTF8& window_bounds);
void remove_recent_document(const std::wstring& path);
