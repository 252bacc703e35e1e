#pragma once

#include "platform/drawing/jpeg_codec.h"
#include "tavolin/base/dialogs/preview_control.h"
#include "tavolin/base/files/gif_options.h"

// What a document will look like as a file.

// In the colours of the file. Lines through transparent parts tell them from others.
class IGIFPreviewCtrl : public virtual IPreviewCtrl
{
public:
    virtual void SetOptions(const GifExportOptions& options) = 0; // and draws it
};

// The part that is seen, written and read again.
class IJPEGPreviewCtrl : public virtual IPreviewCtrl
{
public:
    virtual void SetOptions(const JpegSettings& settings) = 0; // and draws it
};
