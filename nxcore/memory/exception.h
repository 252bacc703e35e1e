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
        : code_(code), second_(second), message_(message), fourth_(fourth)
    {
    }
    virtual ~TNxException() = default;

    virtual const char* GetMessage() const { return message_; }
    int32_t GetCode() const { return code_; }
    int32_t GetSecondValue() const { return second_; }
    int32_t GetFourthValue() const { return fourth_; }

    const std::shared_ptr<TNxExceptionDetail>& GetDetail() const { return detail_; }
    void SetDetail(std::unique_ptr<TNxExceptionDetail> detail) { detail_ = std::move(detail); }

private:
    int32_t code_;
    int32_t second_;
    const char* message_;
    int32_t fourth_;
    std::shared_ptr<TNxExceptionDetail> detail_;
};
