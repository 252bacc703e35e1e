#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace Mivex::Ostro
{

// What the program tells the messaging service at its start.
struct BridgeInitInfo {
    std::wstring application_folder;
    std::wstring data_library_name; // the service's texts and pages in the painter's language
    std::wstring data_library_folder;
    std::wstring language_code;
    std::wstring registry_key; // of the product, in the settings of the user and the machine
    std::wstring product_name;
    std::wstring resource_library_name;
    std::wstring product_id;
    std::wstring second_product_id;
    bool default_mode = true;
};

// The program's only way to the messaging service; for the UI thread.
class IBridge
{
public:
    virtual ~IBridge() = default;

    virtual int32_t Init(const BridgeInitInfo& info) = 0; // 0: it runs; otherwise the program goes on without messages
    virtual bool Shutdown() = 0;
    virtual bool CheckForUpdates() = 0;                  // true when there are some
    virtual bool SetCommunicationOptIn(bool opt_in) = 0; // true when all of it was kept
    virtual bool IsCommunicationOptedIn() = 0;
    virtual void ShowMessageWindow(const std::wstring& type) = 0;
    // Names between "<" and ">", in place; false when the buffer of `size` characters is too small.
    virtual bool ExpandTokens(wchar_t* buffer, int32_t& size) = 0;
};

} // namespace Mivex::Ostro

// Null when there is no service: every caller has to go on without.
std::unique_ptr<Mivex::Ostro::IBridge> OstroCreateBridge();
