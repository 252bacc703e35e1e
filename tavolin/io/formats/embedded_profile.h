#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <span>
#include <vector>

class CMYKConverter;
struct canvas;
struct DocumentReadOptions;

// Lets a document that was just read take the profile of its file, of the program, or of the document that it will be
// placed into. False: the user does not want the document.
bool take_embedded_profile(canvas& document, std::span<const uint8_t> profile, const TNxStringUTF8& path,
                           const DocumentReadOptions& options);

// The same for a picture in inks, before its pixels are read: they are converted on the way.
bool prepare_for_inks(canvas& document, CMYKConverter& inks, std::span<const uint8_t> profile,
                      const TNxStringUTF8& path, const DocumentReadOptions& options);

// The bytes that a document's file carries; empty for none.
std::vector<uint8_t> profile_to_embed(canvas& document);
