#include "tavolin/base/content/digest.h"
#include "tests/tavolin/app/scratch_folder.h"

namespace
{

// The digests that content files were stamped with.
TEST(Digest, NeverChanges)
{
    const auto text_digest = [](const std::string& text) {
        std::string hex;
        for (const uint8_t byte : FileFingerprint::OfMemory(text.data(), text.size()))
            hex += "0123456789abcdef"[byte >> 4], hex += "0123456789abcdef"[byte & 15];
        return hex;
    };
    EXPECT_EQ(text_digest(""), "1a4493b069efb624607e177919073b78");
    EXPECT_EQ(text_digest("abc"), "8b4cba716e84af9eab76e9b3e9d268a7");
}

TEST(Digest, DoesNotDependOnThePieces)
{
    const std::string text(200, 'x');
    const Fingerprint whole = FileFingerprint::OfMemory(text.data(), text.size());
    for (const size_t piece : {1, 55, 56, 64, 65}) {
        CacheDigest digest;
        for (size_t at = 0; at < text.size(); at += piece)
            digest.Update(text.data() + at, std::min(piece, text.size() - at));
        EXPECT_EQ(digest.Final(), whole) << piece;
    }
}

TEST(Digest, OfLargeFilesLooksAtTheirStart)
{
    ScratchFolder place;
    const auto of_size = [&](size_t size, char last) {
        return *FileFingerprint::OfPath(place.Write("file", std::string(size - 1, 'a') + last));
    };
    EXPECT_NE(of_size(524288, 'a'), of_size(524288, 'b'));
    EXPECT_EQ(of_size(524289, 'a'), of_size(524289, 'b'));
    EXPECT_FALSE(FileFingerprint::OfPath(L"/missing"));
}

} // namespace
