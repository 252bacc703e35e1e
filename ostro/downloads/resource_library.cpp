#include "ostro/downloads/resource_library.h"

#include "nxcore/strings/wide_string.h"
#include "ostro/downloads/blowfish.h"
#include "ostro/util/service_log.h"
#include "ostro/util/utilities.h"

#include <algorithm>

namespace MVXHESK
{

namespace
{

constexpr size_t kHeaderSize = 44, kRecordHeaderSize = 18, kAssetSize = 384, kAssetNameSize = 128;
constexpr const char* kFixedKey = "Ostro data 11.2.";

bool process_module_data(std::span<uint8_t> block, const std::wstring& module_name, bool (*process)(std::span<uint8_t>))
{
    const std::string key = kFixedKey + w_to_mb(module_name);
    const std::lock_guard lock(cipher_lock());
    return BlowfishSetKey({reinterpret_cast<const uint8_t*>(key.data()), key.size()}) && process(block);
}

} // namespace

bool encipher_module_data(std::span<uint8_t> block, const std::wstring& module_name)
{
    return process_module_data(block, module_name, BlowfishEncryptBuffer);
}

bool decipher_module_data(std::span<uint8_t> block, const std::wstring& module_name)
{
    return process_module_data(block, module_name, BlowfishDecryptBuffer);
}

bool CHeskNLRFileHandler::SetUp(const std::wstring& library, const std::wstring& product_id,
                                const std::wstring& product_key)
{
    m_product_id = product_id;
    m_product_key = product_key;
    return Load(library);
}

bool CHeskNLRFileHandler::Load(const std::wstring& library)
{
    m_library = library;
    m_name = library.substr(library.rfind(L'/') + 1);
    std::ranges::transform(m_name, m_name.begin(), [](wchar_t c) { return c >= L'A' && c <= L'Z' ? c + 32 : c; });
    return FolderExists(library);
}

std::vector<uint8_t> CHeskNLRFileHandler::ReadDecipheredResource(int number) const
{
    std::vector<uint8_t> block = read_module_data(m_library, number).value_or(std::vector<uint8_t>());
    return decipher_module_data(block, m_name) ? block : std::vector<uint8_t>();
}

bool CHeskNLRFileHandler::LoadData(int number)
{
    const std::vector<uint8_t> block = ReadDecipheredResource(number);
    if (block.size() < kHeaderSize)
        return false;
    std::span<const uint8_t> rest = block;
    m_identifier = read_fixed_text(rest.first(9));
    for (int kind = 0; kind < 4; ++kind)
        m_mode_values[kind] = int16_t(read_little_endian(rest.subspan(14 + kind * 2, 2)));
    if (number != 0)
        return true;
    for (rest = rest.subspan(kHeaderSize); rest.size() >= kRecordHeaderSize;) {
        const uint32_t length = read_little_endian(rest.first(4)), type = read_little_endian(rest.subspan(4, 2));
        rest = rest.subspan(kRecordHeaderSize);
        if (length > rest.size() || !LoadRecord(type, rest.first(length)))
            return false;
        rest = rest.subspan(length);
    }
    return true;
}

bool CHeskNLRFileHandler::LoadRecord(uint32_t type, std::span<const uint8_t> payload)
{
    switch (type) {
    case 1:
        if (!m_features.LoadRecords(make_data_block(payload)))
            return false;
        m_exposure.LoadFeatureRecords(m_features);
        return true;
    case 2:
        return m_modes.LoadRecords(make_data_block(payload));
    case 4:
        if (payload.empty())
            return false;
        for (; payload.size() >= kAssetSize; payload = payload.subspan(kAssetSize))
            m_assets[read_fixed_text(payload.first(kAssetNameSize))] =
                read_fixed_text(payload.subspan(kAssetNameSize, kAssetSize - kAssetNameSize));
        return true;
    default:
        return type <= 5;
    }
}

std::wstring CHeskNLRFileHandler::LookupAsset(const std::wstring& name) const
{
    const auto found = m_assets.find(name);
    return found == m_assets.end() ? std::wstring() : found->second;
}

int CHeskNLRFileHandler::GetModeValue(int kind) const
{
    return m_mode_values[kind == 1 || kind == 2 || kind == 4 ? kind - 1 : 2];
}

int32_t CHeskNLRFileHandler::GetFeatureExposure(int kind, const std::wstring& feature) const
{
    const int mode = GetModeValue(kind);
    if (mode == -1)
        return 1;
    return mode == 0 ? 0 : m_exposure.GetExposure(feature, kind);
}

std::optional<int32_t> CHeskNLRFileHandler::FindFeatureExposure(int kind, const std::wstring& feature) const
{
    return m_exposure.FindExposure(feature, kind);
}

WHeskScheduleDataIter& CHeskNLRFileHandler::LoadResourceCenterSchedule()
{
    if (!m_schedule.IsLoaded()) {
        const std::string code = w_to_mb(m_name.substr(0, 4));
        // At the first start, once.
        static constexpr std::array<uint8_t, 12> once{1, 0, 0, 0, 1, 0, 1, 0, 0, 0, 0, 0};
        m_schedule.Load(make_data_block(once), m_product_key + L"\\ResourceCenter",
                        PackFourCharCodes(code, code, code));
    }
    return m_schedule;
}

} // namespace MVXHESK

void HeskUILaunchInfo::Set(int trigger, bool flag)
{
    if (trigger == 0 || trigger == 1)
        m_flags[trigger] = flag;
}

bool HeskUILaunchInfo::IsSet(int trigger) const
{
    const auto found = m_flags.find(trigger);
    return found != m_flags.end() && found->second;
}

bool HeskUILaunchInfo::AnySet() const
{
    return std::ranges::any_of(m_flags, [](const auto& flag) { return flag.second; });
}
