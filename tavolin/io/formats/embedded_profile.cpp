#include "tavolin/io/formats/embedded_profile.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/io/document_readers.h"

namespace
{

void convert_pixels(picture& object, const CMTransform& transform)
{
    std::vector<uint32_t> row(size_t(object.width));
    for (int v = 0; v < object.height; v++) {
        object.pixels->pb_get(v, 0, object.width, row.data());
        transform.Translate(row);
        object.pixels->pb_put(v, 0, object.width, row.data());
    }
}

void convert_to_profile(canvas& document, const CMProfile& profile)
{
    CMTransform transform;
    if (!transform.Build(colours_of(document).GetProfile(), profile, get_cms_intent()))
        return;
    convert_pixels(document, transform);
    for_each_layer_in(document, [&](cruiser& object) {
        if (auto* image = dynamic_cast<picture*>(&object); image && database_ref_is_valid(image->pixels))
            convert_pixels(*image, transform);
    });
}

} // namespace

bool take_embedded_profile(canvas& document, std::span<const uint8_t> profile, const TNxStringUTF8& path,
                           const document_read_options& options)
{
    ProfileResolveRequest request;
    request.profile = profile;
    request.document_name = path.GetFileNameFromPathName();
    request.target = options.place ? current_document() : nullptr;
    request.interactive = options.report;
    if (!colours_of(document).ResolveProfileOnOpen(request))
        return false;
    if (request.must_convert)
        convert_to_profile(document, colours_of(*request.target).GetProfile());
    return true;
}

std::vector<uint8_t> profile_to_embed(canvas& document)
{
    const CMDocument& colours = colours_of(document);
    return colours.IsUntagged() || !colours.EmbedsProfile() ? std::vector<uint8_t>() : colours.GetProfile().GetBytes();
}
