#pragma once

#include <cstdint>
#include <string>

struct canvas;

// Names and folders for documents of the touch mode, which never asks for them: the folder of pictures, the usual file
// type, and no name that another file has.

// The usual extension in place of a known other one, or behind it when `keep_other`.
std::wstring EnsureExtension(const std::wstring& name, bool keep_other);

// "Tree.rif", "Tree 2.rif", "Tree 3.rif": the first that no file there has.
std::wstring free_name(const std::wstring& folder, const std::wstring& name);

void NormalizeDocumentName(canvas& document); // the same for a document's name
void SetFormatFromName(canvas& document);

// Both, and a folder for a document that has none: Save asks for nothing after that.
void EnsureDocumentLocation(canvas& document);

// "Tree", " sketch ", 1: "Tree sketch 1.rif", or with the next number that is free. The document gets that type.
std::wstring NextFreeDocumentName(canvas& document, const std::wstring& suffix, int32_t counter);

// For the names of new documents: `counter`, or the next one that no file has.
int32_t NextFreeDefaultNumber(int32_t counter);
std::wstring default_document_name(int32_t number);
