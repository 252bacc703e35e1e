#pragma once

#include <cstdint>
#include <utility>

class INxUnknown
{
public:
    virtual ~INxUnknown() = default;

    virtual int32_t QueryInterface(const void* interface_id, void** object) = 0;
    virtual int32_t AddRef() = 0;
    virtual int32_t Release() = 0;
};

// An object that is born with one reference and destroys itself when the last one is released.
// It offers no other interfaces. References are counted on one thread at a time.
class TNxCountedObject : public INxUnknown
{
public:
    TNxCountedObject() = default;
    TNxCountedObject(const TNxCountedObject&) = delete;
    TNxCountedObject& operator=(const TNxCountedObject&) = delete;

    int32_t QueryInterface(const void* interface_id, void** object) override;
    int32_t AddRef() override;
    int32_t Release() override;

private:
    int32_t m_references = 1;
};

// Holds one reference and releases it.
template <class T>
class NxRef
{
public:
    NxRef() = default;
    explicit NxRef(T* owned) : m_object(owned) {} // takes over the caller's reference
    NxRef(const NxRef& other) : m_object(other.m_object)
    {
        if (m_object)
            m_object->AddRef();
    }
    NxRef(NxRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    NxRef& operator=(NxRef other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~NxRef()
    {
        if (m_object)
            m_object->Release();
    }

    T* get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }

    // For functions that release what they find in a slot and store a new reference there.
    T** Slot() { return &m_object; }

private:
    T* m_object = nullptr;
};
