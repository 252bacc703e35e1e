#include <cstring>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "tavolin/io/native/record_reader.h"
#include "tavolin/io/native/record_writer.h"
#include "tavolin/io/native/resources.h"

// A small sound document to start from.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    std::ofstream file("build/fuzz/corpus/native_records/sound", std::ios::binary);
    for (const bool is_last : {false, true}) {
        RecordHeader header;
        header.version = version_with_channels;
        header.height = header.width = 20;
        header.flags = is_last ? record_flag::layer | record_flag::no_levels : record_flag::document;
        header.kind = int16_t(PixelKind::colour);
        header.levels = 256;
        RiffRecordWriter writer(file, header, 6);
        std::vector<uint32_t> pixels;
        for (uint32_t i = 0; i < 20; i++)
            pixels.push_back(i * i * 0x01020304);
        const auto rows_of = [&](PixelKind kind) {
            return [&, bytes = 20 * size_t(bytes_per_pixel(kind))](int, void* row) {
                std::memcpy(row, pixels.data(), bytes);
            };
        };
        const auto after_some = [](int) {};
        writer.BuildCodeTable(rows_of(PixelKind::colour), after_some);
        for (const auto& [kind, slot] : {std::pair(PixelKind::colour, 0), {PixelKind::mask, 3}})
            writer.WriteChannel(kind, slot, rows_of(kind), after_some);
        writer.WriteResource(resource_type("IPAR"), 0, "Name", std::vector<uint8_t>(544, 1));
        writer.Finish(!is_last);
    }
    return 0;
}

// Reads whatever it is given as a native document, record by record.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    static std::vector<uint32_t> pixels(16382);
    std::istringstream stream(std::string(reinterpret_cast<const char*>(bytes), size));
    std::optional<int64_t> place = 0;
    while (place) {
        const auto record = RiffRecordReader::Open(stream, *place);
        if (!record)
            break;
        for (int slot = 0; slot < 8; slot++)
            if (record->SeekChannel(slot))
                while (record->ReadRow(pixels.data()) == RowResult::delivered)
                    ;
        for (const char* type : {"IPAR", "MASK", "QWKT", "ANNO", "RETP", "QWPG", "GUID"})
            record->ReadResource(OSType(type[0]) << 24 | OSType(type[1]) << 16 | OSType(type[2]) << 8 |
                                 OSType(type[3]));
        place = record->next();
    }
    return 0;
}
