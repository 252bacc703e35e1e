#pragma once

#include <cstdint>
#include <memory>

class TNxExceptionDetail
{
public:
    virtual ~TNxExceptionDetail() = default;
};

// Thrown by value; copies share the detail.
class TNxException
{
public:
    explicit TNxException(int32_t code, const char* message = "", int32_t second = 0, int32_t fourth = 0)
        : m_code(code), m_second(second), m_message(message), m_fourth(fourth)
    {
    }
    virtual ~TNxException() = default;

    virtual const char* GetMessage() const { return m_message; }
    int32_t GetCode() const { return m_code; }
    int32_t GetSecondValue() const { return m_second; }
    int32_t GetFourthValue() const { return m_fourth; }

    const std::shared_ptr<TNxExceptionDetail>& GetDetail() const { return m_detail; }
    void SetDetail(std::unique_ptr<TNxExceptionDetail> detail) { m_detail = std::move(detail); }

private:
    int32_t m_code;
    int32_t m_second;
    const char* m_message;
    int32_t m_fourth;
    std::shared_ptr<TNxExceptionDetail> m_detail;
};
