#include "riplib/rip.h"

#include <new>

IRIP& RIP_instance()
{
    static IRIP instance;
    return instance;
}

bool IRIP::init()
{
    GetRandomData();
    return GetTileManager().init_tiles();
}

void IRIP::SetFreeMemoryRequestCallback(bool (*callback)())
{
    GetTileManager().SetFreeMemoryRequestCallback(callback);
}

void IRIP::SetReportRipErrorCallback(void (*callback)(int16_t code))
{
    GetTileManager().SetReportErrorCallback(callback);
}

void IRIP::SetSystemPreferences(const wchar_t* paging_folder, bool)
{
    GetTileManager().SetTempFileFolder(paging_folder ? paging_folder : L"");
}

void IRIP::SetPhysicalMemoryUsage(int percent)
{
    GetTileManager().SetPhysicalMemoryUsage(percent);
}

void IRIP::SetTempFileName(const wchar_t* name)
{
    if (name && *name)
        GetTileManager().SetTempFileName(name);
}

IPictureDatabase* IRIP::CreatePictureDatabase(int width, int height, uint32_t constant, tile_data_type type, double min,
                                              double max)
{
    auto* picture = new (std::nothrow) IPictureDatabase;
    if (picture)
        picture->new_database(width, height, constant, type, min, max);
    return picture;
}

IPictureDatabase* IRIP::CreatePictureDatabase(int width, int height, const IPictureDatabase& model)
{
    auto* picture = new (std::nothrow) IPictureDatabase;
    if (picture)
        picture->new_database(width, height, model);
    return picture;
}

ITileManager& IRIP::GetTileManager()
{
    return ITileManager::instance();
}

IRandomData& IRIP::GetRandomData()
{
    static IRandomData data;
    return data;
}

RIPInfo IRIP::GetRIPInfo()
{
    const ITileManager& tiles = GetTileManager();
    return {tiles.get_n_tiles(), tiles.locked_tiles(), tiles.free_tiles()};
}

uint64_t IRIP::GetTotalMemForApp()
{
    return GetTileManager().GetTotalMemForApp();
}
