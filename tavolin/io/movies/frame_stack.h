#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// The file that keeps the frames of a movie: a short header, and uncompressed pictures of one size behind it. It knows
// no document. Other programs may have it open: frames that they add stay, and count from the next change on.

enum class FrameKind : int16_t {
    Full = 1,      // 32 bits a pixel
    Thousands = 2, // 5 bits a channel
    Cube = 3,      // 6 levels a channel
    Grey = 4,
};

struct FrameFormat {
    int height = 0;
    int width = 0;
    FrameKind kind = FrameKind::Full;

    int64_t FrameBytes() const;
    friend bool operator==(const FrameFormat&, const FrameFormat&) = default;
};

// From 5 bits a channel, red the highest; the top bit is the whole of the top byte.
uint32_t pixel_from_thousands(uint16_t pixel);

class FrameStack
{
public:
    static constexpr int most_frames = 32767;

    // An empty one, in place of any file that was there. False: it cannot be written.
    static bool Create(const TNxStringUTF8& path, const FrameFormat& format);
    // Null: it cannot be written, or is no such file. Frames that the header counts and the file lacks do not count.
    static std::unique_ptr<FrameStack> Open(const TNxStringUTF8& path);
    ~FrameStack();
    FrameStack(const FrameStack&) = delete;

    const FrameFormat& Format() const { return m_format; }
    int FrameCount() const { return m_frame_count; }
    const TNxStringUTF8& Path() const { return m_path; } // another one after the file was replaced by others

    // One frame at a time stands in memory. Rows count from the top; pixels are 0xAARRGGBB.
    bool LoadFrame(int index);
    // The one behind the last is added, as the last: others may have added some before it. Who adds hundreds that can
    // be had again does not wait for the disk.
    bool StoreFrame(int index, bool awaits_disk = true);
    void GetRow(int v, uint32_t* pixels) const;
    void PutRow(int v, const uint32_t* pixels);
    void FillFrame(uint32_t colour);

    // The frames that the file is to have from now on: its own by their number, those of another stack of the same
    // format, and new ones in one colour. The file stays as it is until the new one is whole. False: there is no room.
    struct Frame {
        int index = 0;
        const FrameStack* other = nullptr;
        bool blank = false;
    };
    bool Rearrange(std::span<const Frame> frames, uint32_t blank_colour = 0);
    std::vector<Frame> Frames() const; // those that it has

private:
    explicit FrameStack(const TNxStringUTF8& place) : m_path(place) {}
    bool ReadHeader();
    bool RenewFrameCount();
    bool ReturnToDisk();
    void FollowDisk();
    bool GoOnIn(const std::string& path);
    bool WriteFrameCount(int count);
    bool ReplaceFrame(int index);
    void FinishPendingFrame();
    bool AddBehind(std::span<const Frame> frames, uint32_t blank_colour);
    bool Fetch(const Frame& frame, uint32_t blank_colour); // into memory
    int64_t OffsetOf(int index) const { return m_data_offset + index * m_frame_bytes; }
    std::vector<uint8_t> Header(int count) const;

    TNxStringUTF8 m_path;
    int m_file = -1;
    int m_turns = 0; // see FileTurn
    FrameFormat m_format;
    int m_frame_count = 0;
    int64_t m_data_offset = 0;
    int64_t m_frame_bytes = 0; // from one frame to the next
    bool m_high_byte_first = false;
    std::vector<uint8_t> m_frame;
};
