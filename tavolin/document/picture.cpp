#include "tavolin/document/picture.h"

#include "bristlon/store/well.h"
#include "bristlon/wet/digital_wet.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/frisket.h"
#include "tavolin/upcalls/ended_pictures.h"

picture::~picture()
{
    reset_stroke_capture(this);
    forget_clone_source(this);
    forget_loading_point(this);
    delete attachment;
    for (annotation& note : list_members<annotation>(annotations))
        delete &note;

    release_database_ref(wet_plane);
    release_database_ref(digital_wet_plane);
    dispose_database_ref(digital_wet_plane2);
    release_database_ref(depth_plane);
    dispose_database_ref(pixels);

    dispose_picture_channels(this);
    if (!list_is_empty(&friskets))
        frisket_list_dispose(friskets);
    delete digital_wet;
}

void picture::Release()
{
    if (use_count < 2)
        delete this;
    else
        --use_count;
}
