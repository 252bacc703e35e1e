#pragma once

#include "tavolin/base/binding/value_conversion.h"

#include <map>
#include <memory>
#include <string>

class NativePicture;

// Makes pictures by key and shares each among the promises that ask for it. Lives as long as one of its promises.
class NativePicturePromiseKeeper
{
public:
    virtual ~NativePicturePromiseKeeper() = default;

    std::shared_ptr<NativePicture> Acquire(const std::wstring& key);
    void Forget(const std::wstring& key) { m_pictures.erase(key); } // promises made from now on get it anew
    virtual std::wstring GetDisplayName(const std::wstring& key) const = 0;

protected:
    virtual std::shared_ptr<NativePicture> Produce(const std::wstring& key) = 0; // may be null

private:
    std::map<std::wstring, std::weak_ptr<NativePicture>> m_pictures;
};

// A picture that is made when somebody looks at it. A default promise never has one.
class NativePicturePromise
{
public:
    NativePicturePromise() = default;
    NativePicturePromise(const std::wstring& key, std::shared_ptr<NativePicturePromiseKeeper> keeper)
        : m_key(key), m_keeper(std::move(keeper))
    {
    }

    NativePicture* Get();
    const std::wstring& GetKey() const { return m_key; }
    std::wstring GetDisplayName() const { return m_keeper ? m_keeper->GetDisplayName(m_key) : std::wstring(); }

    friend bool operator==(const NativePicturePromise& a, const NativePicturePromise& b)
    {
        return a.m_keeper == b.m_keeper && a.m_key == b.m_key;
    }

private:
    std::wstring m_key = L"N/A";
    std::shared_ptr<NativePicturePromiseKeeper> m_keeper; // outlives the picture
    std::shared_ptr<NativePicture> m_picture;
};

// Only how many there are can be stored.
template <>
struct DataBinding::ConversionPolicy<NativePicturePromise> {
    static std::wstring ToText(const NativePicturePromise&) { return {}; }
    static NativePicturePromise FromText(const std::wstring&) { return {}; }
};
