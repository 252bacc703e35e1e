#pragma once

#include "tavolin/colour/document_colours.h"

#include <cstdint>
#include <span>
#include <string>

// A picture in printing inks becomes one in light while it is read.
class CMYKConverter
{
public:
    // Chooses the profile of the inks, and perhaps that of the new document: by the settings, or the painter does.
    // False: the picture stays closed.
    bool Prepare(CMDocument& document, std::span<const uint8_t> embedded, const std::wstring& document_name,
                 bool interactive);

    // 0xCCMMYYKK, 255 being full ink, becomes 0x00RRGGBB; by the plain rule when there is no profile at all.
    void Convert(std::span<uint32_t> inks) const;

private:
    CMTransform m_transform;
};
