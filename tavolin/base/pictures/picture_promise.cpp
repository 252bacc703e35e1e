#include "tavolin/base/pictures/picture_promise.h"

std::shared_ptr<NativePicture> NativePicturePromiseKeeper::Acquire(const std::wstring& key)
{
    std::erase_if(m_pictures, [](const auto& entry) { return entry.second.expired(); });
    if (const auto kept = m_pictures.find(key); kept != m_pictures.end())
        return kept->second.lock();
    const std::shared_ptr<NativePicture> picture = Produce(key);
    if (picture)
        m_pictures[key] = picture;
    return picture;
}

NativePicture* NativePicturePromise::Get()
{
    if (!m_picture && m_keeper)
        m_picture = m_keeper->Acquire(m_key);
    return m_picture.get();
}
