#pragma once

#include <cstdint>

// How large the pictures in the lists of layers and channels are; kept with the settings.

enum class ThumbnailSetting : int32_t { None = 0, Small = 1, Medium = 2, Large = 3 };

ThumbnailSetting layer_thumbnail_setting();
ThumbnailSetting channel_thumbnail_setting();
void set_layer_thumbnail_setting(ThumbnailSetting setting);
void set_channel_thumbnail_setting(ThumbnailSetting setting);

// In pixels at scale 1; 0: none are shown.
int layer_thumbnail_size();
int channel_thumbnail_size();

void load_thumbnail_settings(); // start-up step
