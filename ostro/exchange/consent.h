#pragma once

#include <optional>
#include <string>

// The one place that lets the service reach the net. Nothing connects without a permit, and only the painter's own
// answer makes one: to messages, to updates, or a click that asks for a single exchange or page. What a server's
// policies say is kept elsewhere and can only forbid.

enum class Purpose {
    messages,       // news in the background, with counts
    updates,        // looking for updates in the background
    clicked_update, // "Check for Updates"
    clicked_page    // "Connect", "Browse"
};

struct Choices {
    bool messages = false;
    bool updates = false;
};

// Kept below the product's own settings key. Nobody asked yet counts as no.
Choices read_choices(const std::wstring& product_key);
std::optional<Choices> previous_choices(const std::wstring& product_key);    // nothing: never answered
bool write_choices(const std::wstring& product_key, const Choices& choices); // only from what the painter ticked

// Downloads and redirects that an exchange brings along stay under its permit.
class Permit
{
public:
    Purpose Why() const { return m_why; }
    const std::string& Address() const { return m_address; }        // as it is asked
    bool MayIdentify() const { return m_why == Purpose::messages; } // numbers of hardware and customer, counts

private:
    Permit(Purpose why, std::string address) : m_why(why), m_address(std::move(address)) {}
    friend std::optional<Permit> may_contact(Purpose why, const Choices& choices, const std::string& address);

    Purpose m_why;
    std::string m_address;
};

// Nothing without an answer that covers it, and without an address that can be asked safely.
std::optional<Permit> may_contact(Purpose why, const Choices& choices, const std::string& address);

// "http:" becomes "https:", but for 127.0.0.1. Empty for every other kind of address.
std::string safe_address(const std::string& address);
bool is_same_server(const std::string& address, const std::string& other);
