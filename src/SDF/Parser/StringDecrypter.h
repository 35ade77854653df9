#pragma once

#include "SDF/Obj.h"

namespace vnx::SDF {

class SecurityHandler;

/// Decrypts those strings of one indirect object that are still as they stand in the file.
class StringDecrypter {
public:
    StringDecrypter(SecurityHandler& handler, uint32_t obj_num, uint16_t gen_num)
        : m_handler(handler), m_obj_num(obj_num), m_gen_num(gen_num) {}

    /// Follows no references, and marks nothing modified.
    void Decrypt(Obj& obj) const;

private:
    SecurityHandler& m_handler;
    uint32_t m_obj_num;
    uint16_t m_gen_num;
};

}  // namespace vnx::SDF
