#include "nxcore/memory/byte_swap.h"
#include "nxcore/memory/counted_object.h"
#include "nxcore/memory/exception.h"
#include "nxcore/memory/result.h"
#include "nxcore/memory/system_time.h"

namespace
{

struct Watched : TNxCountedObject {
    explicit Watched(bool& gone) : gone(gone) {}
    ~Watched() override { gone = true; }
    bool& gone;
};

TEST(CountedObject, EndsWithItsLastReference)
{
    bool gone = false;
    auto* object = new Watched(gone);
    EXPECT_EQ(object->QueryInterface(nullptr, nullptr), kNxNoInterface);
    EXPECT_EQ(object->AddRef(), 2);
    EXPECT_EQ(object->Release(), 1);
    EXPECT_FALSE(gone);
    EXPECT_EQ(object->Release(), 0);
    EXPECT_TRUE(gone);
}

TEST(ByteSwap, WorksInPlace)
{
    uint32_t value = 0x11223344;
    EXPECT_EQ(TNxByteSwap::SwapUInt32(value), 0x44332211u);
    EXPECT_EQ(value, 0x44332211u);
}

TEST(SystemTime, BecomesACalendarDate)
{
    const TNxSystemTime time = TNxSystemTime::FromTimespec({978307200, 500}); // 1 January 2001, a Monday
    EXPECT_EQ(time.ToTimespec().tv_sec, 978307200);
    TNxUserTimeRecord record;
    record.SysTimeToTimeRecord(time);
    EXPECT_EQ(record.year, 2001);
    EXPECT_EQ(record.month, 1);
    EXPECT_EQ(record.day, 1);
    EXPECT_EQ(record.hour, 0);
    EXPECT_EQ(record.dayOfWeek, 2);
}

TEST(Exception, CopiesShareTheDetail)
{
    struct Detail : TNxExceptionDetail {
        explicit Detail(int& ended) : ended(ended) {}
        ~Detail() override { ended++; }
        int& ended;
    };
    int ended = 0;
    {
        TNxException first(kNxIoFailure, "lost");
        first.SetDetail(std::make_unique<Detail>(ended));
        const TNxException second = first;
        EXPECT_STREQ(second.GetMessage(), "lost");
        EXPECT_EQ(second.GetDetail(), first.GetDetail());
    }
    EXPECT_EQ(ended, 1);
}

} // namespace
