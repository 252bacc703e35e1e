#pragma once

#include <cstdint>
#include <memory>

class IPictureDatabase;
struct PictureRecord;

// The counted handle through which pictures, undo entries and channels keep a tiled picture.
//
// Copies share the tiles; the last one to go disposes them. `dispose_database_ref` ends the tiles at once,
// for everybody who shares them: the other handles then hold nothing, and `database_ref_is_valid` says so.
class picture_database
{
public:
    picture_database() = default;

    // Only for a handle that holds a database.
    IPictureDatabase* operator->() const;

    uint8_t flag = 0;               // carried along by copies; for the code that sets it
    PictureRecord* owner = nullptr; // who holds the handle; never followed here

private:
    struct Holder;
    std::shared_ptr<Holder> m_holder;

    friend IPictureDatabase* database_ref_get(const picture_database& handle);
    friend void release_database_ref(picture_database& handle);
    friend void dispose_database_ref(picture_database& handle);
    friend bool adopt_database(picture_database& handle, PictureRecord* owner, IPictureDatabase* database,
                               uint8_t flag);
};

// The database, or null.
IPictureDatabase* database_ref_get(const picture_database& handle);
bool database_ref_is_valid(const picture_database& handle);

// Lets go of the tiles and leaves the handle empty.
void release_database_ref(picture_database& handle);
void dispose_database_ref(picture_database& handle);

// Replaces what the handle held by a new database, which becomes the handle's. An unusable one is disposed
// and leaves the handle empty: false.
bool adopt_database(picture_database& handle, PictureRecord* owner, IPictureDatabase* database, uint8_t flag);
