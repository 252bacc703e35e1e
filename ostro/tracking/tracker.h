#pragma once

#include <string>

// Counts in the user's settings that the message server hears of when the painter agreed. What was reported is taken
// off when the server says "ok". The base key is one of the product's, without a final "\".
class WTracker
{
public:
    virtual ~WTracker() = default;
    virtual void SetBaseKey(const std::wstring& path) { m_base_key = path; }
    virtual std::wstring BuildRequest() = 0; // part of a request's XML; remembers what it reports
    bool OnResponse(const std::wstring& status);
    virtual void Commit() = 0;

protected:
    std::wstring m_base_key;
};

// A number that other threads and programs raise, too.
void raise_count(const std::wstring& key, const std::wstring& name);
