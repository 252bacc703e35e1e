#include "bristlon/host/picture_database.h"

#include "riplib/picture_database.h"

struct picture_database::Holder {
    explicit Holder(IPictureDatabase* made) : database(made) {}
    Holder(const Holder&) = delete;
    Holder& operator=(const Holder&) = delete;
    ~Holder() { Dispose(); }

    void Dispose()
    {
        if (database && database->IsValid())
            database->dispose_database();
        database = nullptr;
    }

    IPictureDatabase* database;
};

IPictureDatabase* picture_database::operator->() const
{
    return m_holder->database;
}

IPictureDatabase* database_ref_get(const picture_database& handle)
{
    return handle.m_holder ? handle.m_holder->database : nullptr;
}

bool database_ref_is_valid(const picture_database& handle)
{
    const IPictureDatabase* database = database_ref_get(handle);
    return database && database->IsValid();
}

void release_database_ref(picture_database& handle)
{
    handle.m_holder.reset();
}

void dispose_database_ref(picture_database& handle)
{
    if (!database_ref_is_valid(handle))
        return;
    handle.m_holder->Dispose();
    release_database_ref(handle);
}

bool adopt_database(picture_database& handle, PictureRecord* owner, IPictureDatabase* database, uint8_t flag)
{
    release_database_ref(handle);
    if (!database)
        return false;
    if (!database->IsValid()) {
        database->dispose_database();
        return false;
    }
    handle.m_holder = std::make_shared<picture_database::Holder>(database);
    handle.owner = owner;
    handle.flag = flag;
    return true;
}
