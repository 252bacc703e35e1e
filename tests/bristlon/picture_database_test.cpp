#include "bristlon/host/picture_database.h"

#include "riplib/rip.h"
#include "tests/test_framework.h"

TEST(PictureDatabase, IsLetGoOfWhereItCannotBeMade)
{
    picture_database handle;
    ASSERT_TRUE(RIP_instance().init());
    EXPECT_TRUE(adopt_database(handle, nullptr, RIP_instance().CreatePictureDatabase(8, 8, 0), 1));
    EXPECT_FALSE(adopt_database(handle, nullptr, RIP_instance().CreatePictureDatabase(0, 8, 0), 1));
    EXPECT_FALSE(database_ref_is_valid(handle));
}
