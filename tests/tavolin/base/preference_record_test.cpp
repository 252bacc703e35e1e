#include "tavolin/base/content/preference_record.h"

namespace
{

TEST(PreferenceRecord, TakesOnlyRecordsOfItsSizeAndVersion)
{
    std::vector<uint8_t> stored(PreferenceRecord::size, 0);
    stored[0] = 9;
    stored[preference_field::memory_percent] = 33;
    struct Case {
        size_t size;
        uint8_t version;
        uint32_t percent;
    };
    for (const Case& one : {Case{712, 9, 33}, Case{711, 9, 80}, Case{713, 9, 80}, Case{712, 8, 80}}) {
        stored.resize(one.size);
        stored[0] = one.version;
        PreferenceRecord record;
        EXPECT_EQ(record.Read(stored), one.percent == 33);
        EXPECT_EQ(record.Get<uint32_t>(preference_field::memory_percent), one.percent) << one.size;
    }
}

} // namespace
