#pragma once

#include <cstdint>

#include "riplib/combine.h"
#include "riplib/picture_database.h"
#include "riplib/random_data.h"
#include "riplib/tile_manager.h"

// The entry to the picture library: sets it up, makes pictures, and selects how runs of pixels are combined.

struct RIPInfo {
    int32_t tiles_in_use;
    int32_t locked_tiles;
    int32_t free_tiles;
};

// Lays the pixels of tiles of successive frames over each other for tracing paper. `area` is in pixels of a tile;
// every `sampling`th pixel is taken.
using ViewTracingProc = void (*)(const uint32_t* const tiles[5], uint32_t* out, int source_stride, int out_stride,
                                 int sampling, const Rect* area);

class IRIP
{
public:
    // --- Set-up, in this order

    // Asked, on whatever thread needs the room, when the disk is full. True: something was freed, try again.
    void SetFreeMemoryRequestCallback(bool (*callback)());

    // 603: the paging file cannot be created. Called once for each failure, from the program's idle pass.
    void SetReportRipErrorCallback(void (*callback)(int16_t code));

    bool init();

    void SetSystemPreferences(const wchar_t* paging_folder, bool flag);
    void SetPhysicalMemoryUsage(int percent);
    void SetTempFileName(const wchar_t* name); // nothing for an empty name

    // For the density methods: 256 densities, and 10000 channel values by density (getAbsorptionTable and
    // getDensityTable). The caller keeps them.
    void SetAbsorbtionDensityTables(const int16_t* density_of_channel, const uint8_t* channel_of_density);

    // --- Pictures

    // Null only when there is no memory at all; ask IsValid whether the picture can be used.
    IPictureDatabase* CreatePictureDatabase(int width, int height, uint32_t constant,
                                            tile_data_type type = tile_data_colour, double min = 0, double max = 0);
    IPictureDatabase* CreatePictureDatabase(int width, int height, const IPictureDatabase& model);

    ITileManager& GetTileManager();
    IRandomData& GetRandomData();
    RIPInfo GetRIPInfo();
    uint64_t GetTotalMemForApp();

    // For 2 to 5 frames, else null.
    ViewTracingProc get_view_tracing(int frames);

    // --- Combining. Each thread has a selection of its own: select, then for each row set the coordinates and call the
    // procedure.

    void float_combine_setup(uint16_t opacity, bool show_transparency, int method, bool use_transparency,
                             bool invert_transparency, bool mask_on, bool mask_inverted, bool transparent_destination);
    void float_combine_setup_shapes(uint16_t opacity, int method);

    CombineProc GetFloatCombineProc() { return float_combine_proc; }
    void SetFloatCombineProc(CombineProc procedure) { float_combine_proc = procedure; }
    uint16_t GetFloatCombineOpacity() { return float_combine_opacity; }
    void SetFloatCombineOpacity(uint16_t opacity) { float_combine_opacity = opacity; }

    // The picture column and row of the next run's first pixel.
    void SetCombineCoordinates(int x, int y);

    static constinit thread_local CombineProc float_combine_proc;
    static constinit thread_local uint16_t float_combine_opacity; // 0xffff: full

private:
    using CoordinatesProc = void (*)(int x, int y);
    static constinit thread_local CoordinatesProc set_combine_coords;
};

IRIP& RIP_instance();
