#include <filesystem>
#include <fstream>
#include <sstream>
#include <vector>

#include "platform/media/movies.h"
#include "platform/media/riff.h"
#include "tests/platform/bytes_read.h"

TEST(NativeDocuments, TellTheirSizeAndResolution)
{
    std::string header(64, '\0');
    header.replace(0, 8, std::string("\0\x02\x20\0\x01\x02\x03\x04", 8));
    header.replace(30, 4, std::string("\0\x48\x80\0", 4));
    std::istringstream stream(header);
    int16_t height = 0, width = 0;
    EXPECT_TRUE(riffOpenFile(stream, &height, &width));
    EXPECT_EQ(height, 0x102);
    EXPECT_EQ(width, 0x304);
    std::string native = header;
    riffByteSwapHeader(native.data());
    EXPECT_EQ(getPictureResolution(native.data()), 72.5);
    riffByteSwapHeader(native.data());
    EXPECT_EQ(native, header);
    std::istringstream text("no document at all, but long enough to be taken for one, as texts often are");
    EXPECT_FALSE(riffOpenFile(text, &height, &width));
}

TEST(NativeDocuments, SwapPreviewsByTheWidthOfTheirSamples)
{
    const std::string bounds("\0\0\0\0\0\x01\0\x02", 8);
    std::string words = bounds + "abcdefgh", halves = bounds + "abcd", bytes = bounds + "ab";
    for (std::string* preview : {&words, &halves, &bytes})
        riffByteSwapPixMap(preview->data(), int32_t(preview->size()));
    EXPECT_EQ(words.substr(8), "dcbahgfe");
    EXPECT_EQ(halves.substr(8), "badc");
    EXPECT_EQ(bytes.substr(8), "ab");
}

TEST(Movies, ReadBackWhatTheyWrote)
{
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "movies_test.avi";
    constexpr int width = 101, height = 3, row = 304;
    std::vector<std::vector<uint8_t>> frames;
    {
        const auto writer = MovieWriter::Create(path.wstring(), {width, height, 30});
        ASSERT_TRUE(writer);
        for (uint8_t i = 1; i < 4; i++) {
            frames.emplace_back(size_t(row * height), i);
            EXPECT_TRUE(writer->WriteFrame(frames.back().data()));
        }
        EXPECT_FALSE(std::filesystem::exists(path));
        EXPECT_TRUE(writer->Finish());
    }
    uint32_t sizes[2];
    std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(sizes), sizeof sizes);
    EXPECT_EQ(sizes[1] + 8, std::filesystem::file_size(path));
    const auto reader = MovieReader::Open(path.wstring());
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->info().width, width);
    EXPECT_EQ(reader->info().frame_count, 3);
    EXPECT_NEAR(reader->info().frames_per_second, 30, 0.01);
    MovieFrame frame;
    for (int i = 0; i < 3; i++) {
        ASSERT_TRUE(reader->ReadFrame(i, frame));
        EXPECT_EQ(frame.bits, 24);
        EXPECT_EQ(frame.rows, frames[size_t(i)]);
    }
    EXPECT_FALSE(reader->ReadFrame(3, frame));

    // A file that was cut off gives what it still has.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2);
    const auto damaged = MovieReader::Open(path.wstring());
    ASSERT_TRUE(damaged);
    EXPECT_TRUE(damaged->ReadFrame(0, frame));
    EXPECT_FALSE(damaged->ReadFrame(2, frame));
    std::filesystem::remove(path);
}

TEST(Movies, WhoseDownloadBrokeOffEndWhereTheirFramesDo)
{
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "unfilled_movies_test.avi";
    constexpr int width = 4, height = 64, frame_size = width * 3 * height;
    {
        const auto writer = MovieWriter::Create(path.wstring(), {width, height, 30});
        ASSERT_TRUE(writer);
        const std::vector<uint8_t> rows(frame_size, 1);
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(writer->WriteFrame(rows.data()));
        EXPECT_TRUE(writer->Finish());
    }
    const auto size = std::filesystem::file_size(path);
    // Room for the third frame and for much more was set aside.
    std::fstream file(path, std::ios::binary | std::ios::in | std::ios::out);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    const size_t frames = bytes.find("movi"), third = frames + 4 + 2 * (8 + frame_size);
    file.seekp(std::streamoff(third)) << std::string(size - third, '\0');
    file.seekp(4) << std::string("\0\0\0\1", 4);
    file.seekp(std::streamoff(frames - 4)) << std::string("\0\0\0\1", 4);
    file.close();
    constexpr int64_t whole = 16 << 20;
    std::filesystem::resize_file(path, whole);

    const int64_t before = bytes_read();
    const auto reader = MovieReader::Open(path.wstring());
    ASSERT_TRUE(reader);
    EXPECT_LT(bytes_read() - before, whole);
    MovieFrame frame;
    EXPECT_TRUE(reader->ReadFrame(1, frame));
    EXPECT_FALSE(reader->ReadFrame(2, frame));
    std::filesystem::remove(path);
}

TEST(Movies, OfImpossibleHeightsAreRefused)
{
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "tall_movies_test.avi";
    {
        const auto writer = MovieWriter::Create(path.wstring(), {4, 1, 30});
        ASSERT_TRUE(writer);
        EXPECT_TRUE(writer->WriteFrame(std::vector<uint8_t>(12).data()));
        EXPECT_TRUE(writer->Finish());
    }
    std::fstream file(path, std::ios::binary | std::ios::in | std::ios::out);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    const size_t format = bytes.find("strf");
    ASSERT_NE(format, bytes.npos);
    file.seekp(std::streamoff(format + 16)) << std::string("\0\0\0\x80", 4); // whose opposite is no number
    file.close();
    const auto reader = MovieReader::Open(path.wstring());
    MovieFrame frame;
    EXPECT_FALSE(reader && reader->ReadFrame(0, frame));
    std::filesystem::remove(path);
}

TEST(Movies, AreNearlyTheSameAfterCompression)
{
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "compressed_movies_test.avi";
    constexpr int width = 31, height = 17, row = 96;
    std::vector<uint8_t> rows(size_t(row * height));
    for (int i = 0; i < row * height; ++i)
        rows[size_t(i)] = uint8_t(i / row * 10 + (i % 3) * 20); // rows of one colour each, brighter upwards
    {
        const auto writer = MovieWriter::Create(path.wstring(), {width, height, 12, MovieCompression::Jpeg});
        ASSERT_TRUE(writer);
        EXPECT_TRUE(writer->WriteFrame(rows.data()));
        EXPECT_TRUE(writer->WriteFrame(rows.data()));
        EXPECT_TRUE(writer->Finish());
    }
    const auto reader = MovieReader::Open(path.wstring());
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->info().frame_count, 2);
    MovieFrame frame;
    ASSERT_TRUE(reader->ReadFrame(1, frame));
    for (int v = 0; v < height; ++v)
        for (int i = 0; i < 3 * width; ++i)
            ASSERT_NEAR(frame.rows[size_t(v * row + i)], rows[size_t(v * row + i)], 12) << v << ' ' << i;
    std::filesystem::remove(path);
}

TEST(Movies, OfTheOtherTypeReadBackWhatTheyWrote)
{
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "movies_test.mov";
    constexpr int width = 21, height = 3, row = 64;
    std::vector<uint8_t> rows(size_t(row * height));
    for (const MovieCompression compression : {MovieCompression::None, MovieCompression::Jpeg}) {
        const auto writer = MovieWriter::Create(path.wstring(), {width, height, 15, compression, MovieContainer::Mov});
        ASSERT_TRUE(writer);
        for (uint8_t frame = 1; frame < 4; ++frame) {
            for (int v = 0; v < height; ++v)
                for (int h = 0; h < width; ++h) {
                    rows[size_t(v * row + 3 * h)] = uint8_t(40 * frame); // blue
                    rows[size_t(v * row + 3 * h + 1)] = uint8_t(30 * v);
                }
            EXPECT_TRUE(writer->WriteFrame(rows.data()));
        }
        EXPECT_TRUE(writer->Finish());
        const auto reader = MovieReader::Open(path.wstring());
        ASSERT_TRUE(reader);
        EXPECT_EQ(reader->info().frame_count, 3);
        EXPECT_NEAR(reader->info().frames_per_second, 15, 0.01);
        MovieFrame frame;
        ASSERT_TRUE(reader->ReadFrame(2, frame));
        ASSERT_EQ(frame.rows.size(), rows.size());
        const int allowed = compression == MovieCompression::None ? 0 : 14;
        for (int v = 0; v < height; ++v)
            for (int i = 0; i < 3 * width; ++i)
                ASSERT_NEAR(frame.rows[size_t(v * row + i)], rows[size_t(v * row + i)], allowed) << v << ' ' << i;
        EXPECT_FALSE(reader->ReadFrame(3, frame));
    }

    // Damaged tables are not followed out of the file.
    std::ostringstream whole;
    whole << std::ifstream(path, std::ios::binary).rdbuf();
    for (size_t i = whole.str().find("moov"); i < whole.str().size(); i += 3) {
        std::string bytes = whole.str();
        bytes[i] = char(0xFF);
        if (i % 8 == 0)
            bytes.resize(i);
        std::ofstream(path, std::ios::binary) << bytes;
        const auto damaged = MovieReader::Open(path.wstring());
        MovieFrame frame;
        for (int number = 0; damaged && number < 4; ++number)
            damaged->ReadFrame(number, frame);
    }
    std::filesystem::remove(path);
}
