#pragma once

#include "ostro/bridge/core.h"
#include "platform/toolbox/text.h"
#include "scratch_settings.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

// A product that was installed with the service's data.
class Product : public ScratchSettings
{
protected:
    void SetUp() override
    {
        ScratchSettings::SetUp();
        std::filesystem::create_directories(folder / "program/Data");
        WriteData({});
        texts.application_folder = utf8_to_wide(folder / "program");
        texts.resource_library = L"Data";
        texts.product_key = L"Maker";
        texts.product_id = L"AP01";
    }

    // A header with the licence "LIC", and records.
    void WriteData(std::vector<uint8_t> records)
    {
        std::vector<uint8_t> block(44);
        block[0] = 'L', block[1] = 'I', block[2] = 'C';
        block[14] = 0xff, block[15] = 0xff, block[18] = 2;
        block.insert(block.end(), records.begin(), records.end());
        ASSERT_TRUE(MVXHESK::encipher_module_data(block, L"data"));
        std::ofstream(folder / "program/Data/M104", std::ios::binary)
            .write(reinterpret_cast<const char*>(block.data()), std::streamsize(block.size()));
    }

    static std::vector<uint8_t> Record(int type, std::vector<uint8_t> payload)
    {
        std::vector<uint8_t> record(18);
        record[0] = uint8_t(payload.size()), record[1] = uint8_t(payload.size() >> 8), record[4] = uint8_t(type);
        record.insert(record.end(), payload.begin(), payload.end());
        return record;
    }

    static std::vector<uint8_t> Asset(const std::string& name, const std::string& path)
    {
        std::vector<uint8_t> asset(384);
        std::ranges::copy(name, asset.begin());
        std::ranges::copy(path, asset.begin() + 128);
        return asset;
    }

    CoreTexts texts;
};
