#include "nxcore/memory/counted_object.h"

#include "nxcore/memory/result.h"

int32_t TNxCountedObject::QueryInterface(const void* /*interface_id*/, void** /*object*/)
{
    return kNxNoInterface;
}

int32_t TNxCountedObject::AddRef()
{
    return ++m_references;
}

int32_t TNxCountedObject::Release()
{
    const int32_t left = --m_references;
    if (left == 0)
        delete this;
    return left;
}
