#include "nxcore/resources/resource_file.h"
#include "platform/toolbox/resource_file.h"
#include "tests/nxcore/temporary_folder.h"

namespace
{

constexpr uint32_t kType = 0x54455354;

class Resources : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(ResourceFile::Create(path)); }
    std::unique_ptr<TNxResourceFile> Open() { return TNxResourceFile::Open(path); }

    TemporaryFolder place;
    const std::string path = place / "file";
};

TEST_F(Resources, ComeBackFromTheFile)
{
    auto file = Open();
    auto* added = new TNxResource("abc", 3, 5, kType, TNxString31("name"));
    EXPECT_EQ(file->AddResource(*added), kNxGood);
    EXPECT_EQ(file->AddResource(*added), kNxResourceListed);
    EXPECT_EQ(file->UpdateResFile(nullptr), kNxGood);
    EXPECT_EQ(added->ReleaseResource(), kNxGood);

    file = Open();
    TNxResource* found = nullptr;
    ASSERT_EQ(file->GetNamedResource(kType, TNxString31("name"), found, false), kNxGood);
    EXPECT_TRUE(found->data.empty());
    TNxResource* again = nullptr;
    ASSERT_EQ(file->GetResource(kType, 5, again, true), kNxGood);
    EXPECT_EQ(again, found);
    EXPECT_EQ(std::string(again->data.begin(), again->data.end()), "abc");
    EXPECT_NE(file->UniqueResourceID(kType), 5);
    EXPECT_EQ(file->GetResource(kType, 6, found, true), kNxResourceNotFound);
    again->ReleaseResource();
    again->ReleaseResource();
}

TEST_F(Resources, KeepTheirDataWhenTheyAreRemoved)
{
    auto file = Open();
    auto* added = new TNxResource("abc", 3, 5, kType, TNxString31());
    file->AddResource(*added);
    file->UpdateResFile(nullptr);
    added->ReleaseResource();
    file = Open();
    TNxResource* resource = nullptr;
    ASSERT_EQ(file->GetResource(kType, 5, resource, false), kNxGood);
    EXPECT_EQ(resource->Remove(), kNxGood);
    EXPECT_TRUE(resource->IsDetached());
    EXPECT_EQ(resource->data.size(), 3u);
    EXPECT_EQ(file->UpdateResFile(nullptr), kNxGood);
    resource->ReleaseResource();
    EXPECT_EQ(Open()->GetResource(kType, 5, resource, false), kNxResourceNotFound);
}

TEST_F(Resources, HoldNumberedTexts)
{
    auto file = Open();
    auto* list = new TNxResource("\0\2\3one\3two", 10, 128, 0x53545223, TNxString31());
    file->AddResource(*list);
    TNxString255 text;
    EXPECT_EQ(file->GetIndexedString(text, 128, 2), kNxGood);
    EXPECT_STREQ(text.StrGet(), "two");
    EXPECT_EQ(file->GetIndexedString(text, 128, 3), kNxResourceNotFound);
    EXPECT_EQ(file->GetIndexedString(text, 128, 0), kNxResourceNotFound);
    EXPECT_EQ(file->GetIndexedString(text, 129, 1), kNxResourceNotFound);
    EXPECT_EQ(list->ReleaseResource(), kNxResourceNotChanged) << "not written yet";
}

} // namespace
