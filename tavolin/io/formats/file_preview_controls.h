#pragma once

#include "tavolin/colour/colour_histogram.h"
#include "tavolin/plugins/written_previews.h"

#include <cstdint>
#include <vector>

struct canvas;

// The pictures in the dialogs that ask how to write GIF and JPEG files: what the file would look like.

class CGIFPreviewCtrl : public CPreviewCtrl, public IGIFPreviewCtrl
{
public:
    CGIFPreviewCtrl(DialogPtr dialog, int16_t item, canvas& document);
    void SetOptions(const GifExportOptions& options) override;
    void ReleaseImage() override { m_shown.clear(); }

private:
    void DrawImage(const Rect& from, const Rect& to) override;

    const size_t m_width;
    std::vector<uint32_t> m_source;
    ColourHistogram m_seen;
    std::vector<uint32_t> m_shown;
};

class CJPEGPreviewCtrl : public CPreviewCtrl, public IJPEGPreviewCtrl
{
public:
    CJPEGPreviewCtrl(DialogPtr dialog, int16_t item, canvas& document);
    void SetOptions(const JpegSettings& settings) override;

private:
    void DrawImage(const Rect& from, const Rect& to) override;

    canvas& m_document;
    JpegSettings m_settings;
};
