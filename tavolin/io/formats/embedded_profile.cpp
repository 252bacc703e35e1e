#include "tavolin/io/formats/embedded_profile.h"

#include "tavolin/colour/cmyk_converter.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_readers.h"

bool take_embedded_profile(canvas& document, std::span<const uint8_t> profile, const TNxStringUTF8& path,
                           const DocumentReadOptions& options)
{
    ProfileResolveRequest request;
    request.profile = profile;
    request.document_name = path.GetFileNameFromPathName();
    request.target = options.place_in;
    request.interactive = options.report;
    if (!colours_of(document).ResolveProfileOnOpen(request))
        return false;
    if (request.must_convert)
        convert_picture_to_profile(document, colours_of(*request.target).ShareProfile());
    return true;
}

bool prepare_for_inks(canvas& document, CMYKConverter& inks, std::span<const uint8_t> profile,
                      const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    CMDocument& colours = colours_of(document);
    if (options.place_in)
        colours.CopySettingsFrom(colours_of(*options.place_in));
    return inks.Prepare(colours, profile, path.GetFileNameFromPathName(), options.report && !options.place_in);
}

std::vector<uint8_t> profile_to_embed(canvas& document)
{
    const CMDocument& colours = colours_of(document);
    return colours.IsUntagged() || !colours.EmbedsProfile() ? std::vector<uint8_t>() : colours.GetProfile().GetBytes();
}
