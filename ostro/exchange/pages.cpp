#include "ostro/exchange/pages.h"

#include "ostro/exchange/http_client.h"
#include "ostro/exchange/page_content.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "platform/windows/messages.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <list>
#include <sstream>
#include <thread>

namespace
{

constexpr UINT kLookEvery = 50; // milliseconds, while a page is on its way
constexpr std::chrono::seconds kLongestForPictures{30};

struct Order {
    std::optional<Permit> permit;
    std::function<void(std::wstring)> done;
    std::wstring file;
    std::atomic<bool> finished = false;
    std::jthread worker; // ends before the rest goes
};

PageSource source;
std::list<Order> orders;
uintptr_t timer = 0;
int next_folder = 0;

std::string read_file(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

std::wstring fetch_whole_page(const Permit& permit, const HttpClient& client, const std::wstring& folder)
{
    const std::string path = wide_to_utf8(folder) + "/page.htm";
    if (!client.http_get_if_modified_since(permit, permit.Address(), path, true))
        return {};
    int pictures = 0;
    const auto start = std::chrono::steady_clock::now(); // the page doesn't wait for all that are slow
    const std::string page = make_page_stand_alone(read_file(path), permit.Address(), [&](const std::string& picture) {
        if (std::chrono::steady_clock::now() - start > kLongestForPictures)
            return std::string();
        const std::string name = "picture" + std::to_string(++pictures);
        const bool came = client.http_get_if_modified_since(permit, picture, wide_to_utf8(folder) + "/" + name, true);
        return came ? name : std::string();
    });
    FileReplacement file(path);
    file.Write({reinterpret_cast<const uint8_t*>(page.data()), page.size()});
    return !page.empty() && file.Finish() ? to_wide(path) : std::wstring();
}

void tell_finished(HWND, UINT, uintptr_t, uint32_t)
{
    for (auto order = orders.begin(); order != orders.end(); ++order) {
        if (!order->finished)
            continue;
        // Whoever is told may ask for the next page, or forget all.
        const std::function<void(std::wstring)> done = std::move(order->done);
        const std::wstring file = order->file;
        orders.erase(order);
        done(file);
        break;
    }
    if (orders.empty() && timer)
        KillTimer(nullptr, std::exchange(timer, 0));
}

// Of this run alone; those of earlier ones go.
std::wstring make_folder()
{
    const std::wstring pages = path_below(GetPrivateFolder(), L"Pages");
    if (pages.empty())
        return {};
    std::error_code error;
    if (next_folder == 0)
        std::filesystem::remove_all(to_path(pages), error);
    const std::wstring folder = pages + L"/" + std::to_wstring(next_folder++);
    return CreateFolderPath(folder) ? folder : std::wstring();
}

} // namespace

void set_page_source(const PageSource& new_source)
{
    source = new_source;
}

void fetch_page(const std::string& address, Purpose why, std::function<void(std::wstring file)> done)
{
    const std::optional<Permit> permit = may_contact(why, read_choices(source.product_key), address);
    const std::wstring folder = permit ? make_folder() : std::wstring();
    Order& order = orders.emplace_back();
    order.permit = permit;
    order.done = std::move(done);
    if (!timer)
        timer = SetTimer(nullptr, 0, kLookEvery, tell_finished);
    if (folder.empty()) {
        order.finished = true;
        return;
    }
    order.worker = std::jthread([&order, permit = *permit, folder, authority = source.authority](std::stop_token stop) {
        using namespace std::chrono_literals;
        const HttpClient client(
            authority, {.connecting = 10s, .silence = 15s, .whole = 60s, .size = 16 << 20, .all = 64 << 20}, stop);
        order.file = fetch_whole_page(permit, client, folder);
        order.finished = true;
    });
}

void stop_unwanted_pages()
{
    const Choices choices = read_choices(source.product_key);
    for (Order& order : orders)
        if (order.permit && !may_contact(order.permit->Why(), choices, order.permit->Address()))
            order.worker.request_stop();
}

void forget_pages()
{
    for (Order& order : orders)
        order.worker.request_stop(); // all at once, and only then one after the other
    orders.clear();
}
