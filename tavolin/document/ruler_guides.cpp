#include "tavolin/document/ruler_guides.h"

#include "tavolin/document/canvas.h"

#include <algorithm>

size_t insert_guide(RulerGuides& guides, const RulerGuide& guide)
{
    const auto place = std::ranges::upper_bound(guides, guide.position, {}, &RulerGuide::position);
    const auto index = size_t(place - guides.begin());
    guides.insert(place, guide);
    return index;
}

void add_guide(canvas* document, Fixed position, bool vertical)
{
    if (document)
        insert_guide(document->guides.Along(vertical), {.position = position});
}

void delete_all_guides(canvas& document)
{
    for (const bool vertical : {true, false})
        document.guides.Along(vertical).clear();
}

void set_all_guides_colour(canvas& document, uint32_t colour)
{
    for (const bool vertical : {true, false})
        for (RulerGuide& guide : document.guides.Along(vertical))
            guide.colour = colour;
}

void delete_all_guides()
{
    if (canvas* const document = current_document())
        delete_all_guides(*document);
}

void set_all_guides_colour(uint32_t colour)
{
    if (canvas* const document = current_document())
        set_all_guides_colour(*document, colour);
}
