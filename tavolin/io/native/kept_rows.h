#pragma once

#include "tavolin/io/native/row_coding.h"

#include <cstdint>
#include <filesystem>
#include <iosfwd>
#include <map>
#include <span>
#include <vector>

class IPictureDatabase;

// Coded rows that outlive the file that they were written to. A document that is copied again and again is coded only
// where it has changed, and a copy that was broken off goes on where it was. The rows lie in a file without a name,
// which ends with the program.
class KeptRowStore
{
public:
    // Some rows of a picture, from `first` on, as one channel of a record has them.
    struct Part {
        const IPictureDatabase* pixels;
        PixelKind kind;
        int top, left, width; // of the channel, in the picture
        bool is_inverted;
        int first, end;

        auto operator<=>(const Part&) const = default;
    };

    explicit KeptRowStore(const std::filesystem::path& folder);
    KeptRowStore(const KeptRowStore&) = delete;
    KeptRowStore& operator=(const KeptRowStore&) = delete;
    ~KeptRowStore();

    // A file is begun, from nothing or over the one that was broken off.
    void BeginFile(bool is_over_broken_off);
    void BreakOff(int64_t end); // the last byte written
    void EndFile();             // it is whole: what it did not need is forgotten

    // The code of a record, by its first channel. It serves until most of the picture has changed; null: there is none.
    const HuffmanCode* FindCode(const IPictureDatabase& pixels);
    const HuffmanCode& KeepCode(const IPictureDatabase& pixels, const HuffmanCode& code);

    // The next part of a record whose code was found or kept last. False: it has changed.
    bool Write(const Part& rows, std::ostream& stream);
    // `period` began before the pixels were read; the part ends where the stream stands.
    void Keep(const Part& rows, uint64_t period, std::span<const std::vector<uint8_t>> coded, std::ostream& stream);

private:
    struct KeptCode {
        HuffmanCode code;
        int number = 0;
        int64_t pixels_coded = 0; // with it
        int last_file = 0;
    };
    struct KeptPart {
        uint64_t period = 0;
        int code = 0; // its number
        int64_t place = 0, size = 0;
        int last_file = 0;
        size_t attempt = 0; // at that file
        int64_t place_in_file = 0;
    };

    void Forget(const KeptPart& dropped);
    bool IsInPlace(const KeptPart& kept, int64_t place) const;

    int m_store = -1;
    int64_t m_end = 0;
    int64_t m_wasted = 0;           // bytes that the disk did not take back
    int m_file = 0;                 // grows with every one that is begun from nothing
    std::vector<int64_t> m_reached; // by the attempts at it that were broken off
    int m_last_code = 0;
    KeptCode* m_current = nullptr;
    std::map<const IPictureDatabase*, KeptCode> m_codes;
    std::map<Part, KeptPart> m_parts;
    std::vector<uint8_t> m_buffer;
};
