#include "tavolin/base/files/gif_options.h"

GifExportOptions& gif_options()
{
    static GifExportOptions options;
    return options;
}
