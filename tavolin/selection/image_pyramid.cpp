#include "tavolin/selection/image_pyramid.h"

#include "tavolin/document/picture.h"

void release_image_pyramid(image_pyramid* pyramid)
{
    if (!pyramid || --pyramid->use_count > 0)
        return;
    for (const image_pyramid::level& level : pyramid->levels)
        release_cruiser(level.pixels);
    delete pyramid;
}
