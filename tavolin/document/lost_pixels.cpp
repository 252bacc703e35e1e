#include "tavolin/document/lost_pixels.h"

#include "riplib/picture_database.h"
#include "tavolin/document/picture_databases.h"

bool has_lost_pixels(canvas& document)
{
    bool lost = false;
    for_each_database(document, [&](IPictureDatabase& database) { lost |= database.HasLostPixels(); });
    return lost;
}

void forget_lost_pixels(canvas& document)
{
    for_each_database(document, [](IPictureDatabase& database) { database.ForgetLostPixels(); });
}
