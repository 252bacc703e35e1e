#include "tavolin/io/formats/embedded_profile.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/cmyk_converter.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_readers.h"

#include <array>

namespace
{

void change_greys(picture& object, std::span<const uint32_t, 256> greys)
{
    std::vector<uint32_t> row(size_t(object.width));
    for (int v = 0; v < object.height; v++) {
        object.pixels->pb_get(v, 0, object.width, row.data());
        for (uint32_t& pixel : row)
            if (const uint32_t level = pixel & 0xFF; (pixel & 0xFFFFFF) == level * 0x010101) // paper has colours
                pixel = (pixel & 0xFF000000) | greys[level];
        object.pixels->pb_put(v, 0, object.width, row.data());
    }
}

// Documents have colours: greys with a profile of their own become those of the program's.
bool take_greys(canvas& document, std::span<const uint8_t> profile)
{
    CMTransform transform;
    if (profile.empty() || !transform.BuildFromGreys(profile, get_working_rgb_profile(), get_cms_intent()))
        return false;
    std::array<uint32_t, 256> greys;
    for (uint32_t level = 0; level < greys.size(); level++)
        greys[level] = level * 0x010101;
    if (!transform.Translate(greys))
        return false;
    change_greys(document, greys);
    for_each_layer_in(document, [&](cruiser& object) {
        if (object.type == CruiserType::Image)
            change_greys(static_cast<layer&>(object), greys);
    });
    return true;
}

} // namespace

bool take_embedded_profile(canvas& document, std::span<const uint8_t> profile, const TNxStringUTF8& path,
                           const DocumentReadOptions& options)
{
    std::vector<uint8_t> own;
    if (take_greys(document, profile)) {
        own = get_working_rgb_profile().GetBytes();
        profile = own;
    }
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
    save_format_of(document).file_holds_more = true; // which is saved in RGB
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
