#include "tavolin/interface/thumb_list_settings.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

namespace
{

constexpr OSType setting_type = 'ThSz';
constexpr int64_t setting_bytes = 4;
constexpr uint8_t setting_name[] = "\4PRTS";

struct ThumbnailList {
    int16_t record;
    int16_t object;
    ThumbnailSetting setting = ThumbnailSetting::Small;
};
ThumbnailList layers = {1, objects::layer_list}, channels = {2, objects::mask_list};

struct UserResources : ResFileScope {
    UserResources() : ResFileScope(renewed_res_file(main_resource_file())) {}
};

int size_of(ThumbnailSetting setting)
{
    constexpr int sizes[] = {0, 32, 64, 96};
    return sizes[int32_t(setting)];
}

// A damaged or missing record gives small pictures.
ThumbnailSetting read_setting(int16_t id)
{
    const Handle record = Get1Resource(setting_type, id);
    if (!record || !*record || GetHandleSize(record) < setting_bytes)
        return ThumbnailSetting::Small;
    const uint8_t* const bytes = *record;
    const bool is_known = !bytes[0] && !bytes[1] && !bytes[2] && bytes[3] <= 3;
    return is_known ? ThumbnailSetting(bytes[3]) : ThumbnailSetting::Small;
}

void write_setting(const ThumbnailList& list)
{
    if (main_resource_file() == -1)
        return;
    const UserResources user;
    Handle record = Get1Resource(setting_type, list.record);
    const bool is_new = !record;
    if (is_new)
        record = NewHandle(setting_bytes);
    else
        SetHandleSize(record, setting_bytes);
    const uint8_t bytes[setting_bytes] = {0, 0, 0, uint8_t(list.setting)};
    std::copy(bytes, bytes + setting_bytes, *record);
    if (is_new)
        AddResource(record, setting_type, list.record, setting_name);
    else
        ChangedResource(record);
    UpdateResFile(main_resource_file());
}

void change(ThumbnailList& list, ThumbnailSetting setting)
{
    if (list.setting == setting)
        return;
    list.setting = setting;
    RedrawObjects(list.object, false);
    write_setting(list);
}

} // namespace

ThumbnailSetting layer_thumbnail_setting()
{
    return layers.setting;
}

ThumbnailSetting channel_thumbnail_setting()
{
    return channels.setting;
}

void set_layer_thumbnail_setting(ThumbnailSetting setting)
{
    change(layers, setting);
}

void set_channel_thumbnail_setting(ThumbnailSetting setting)
{
    change(channels, setting);
}

int layer_thumbnail_size()
{
    return size_of(layers.setting);
}

int channel_thumbnail_size()
{
    return size_of(channels.setting);
}

void load_thumbnail_settings()
{
    if (main_resource_file() == -1)
        return;
    const UserResources user;
    for (ThumbnailList* list : {&layers, &channels})
        list->setting = read_setting(list->record);
}
