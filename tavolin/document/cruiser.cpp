#include "tavolin/document/cruiser.h"

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/upcalls/ended_pictures.h"

#include <atomic>
#include <new>

namespace
{

// Members first, groups in them included.
void release_members(ListLink& members)
{
    while (!list_is_empty(&members)) {
        auto& first = static_cast<cruiser&>(*members.next);
        take_layer_out(first);
        first.Release();
    }
}

} // namespace

cruiser::cruiser() : key(std::to_string(reinterpret_cast<uintptr_t>(this)))
{
    static std::atomic<uint64_t> made = 0;
    number = ++made;
}

cruiser::~cruiser()
{
    if (flags & cruiser_flag::clone_source)
        RedrawObjects(objects::cs_palette_update, false);
    drop_masked_copy(*this);
    free_layer_mask(this);
    forget_thumbnails(this); // the next object may get the same address
}

void cruiser::Release()
{
    delete this;
}

cruiser_group::~cruiser_group()
{
    release_members(members);
}

text_cruiser::~text_cruiser()
{
    if (text)
        dispose_text_block(text);
}

void release_cruiser(cruiser* object)
{
    if (object)
        object->Release();
}

cruiser_group* new_cruiser_group()
{
    const BusyCursor busy;
    auto* group = new (std::nothrow) cruiser_group;
    if (group)
        group->type = CruiserType::Group;
    return group;
}
