#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace vnx::Filters {
class Filter;
}

namespace vnx::SDF {

/// One crypt filter: a cipher with the file key, from which it derives the key of each object.
class CryptHandler {
public:
    enum Method { e_None, e_V2, e_AESV2, e_AESV3 };

    /// By the /CFM name; `e_None` for an unknown one.
    static Method FindMethod(std::string_view name);

    explicit CryptHandler(Method method = e_None) : m_method(method) {}

    Method GetMethod() const { return m_method; }
    bool IsAES() const { return m_method == e_AESV2 || m_method == e_AESV3; }
    void SetFileKey(std::span<const uint8_t> key) { m_file_key.assign(key.begin(), key.end()); }

    std::unique_ptr<Filters::Filter> EncryptStream(std::unique_ptr<Filters::Filter> source, uint32_t obj_num,
                                                   uint16_t gen_num) const;
    std::unique_ptr<Filters::Filter> DecryptStream(std::unique_ptr<Filters::Filter> source, uint32_t obj_num,
                                                   uint16_t gen_num) const;
    void EncryptString(std::vector<uint8_t>& bytes, uint32_t obj_num, uint16_t gen_num) const;
    void DecryptString(std::vector<uint8_t>& bytes, uint32_t obj_num, uint16_t gen_num) const;

private:
    std::vector<uint8_t> GetObjectKey(uint32_t obj_num, uint16_t gen_num) const;

    Method m_method;
    std::vector<uint8_t> m_file_key;
};

}  // namespace vnx::SDF
