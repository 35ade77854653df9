#pragma once

#include <cstddef>
#include <cstdint>

namespace vnx::Common {

/// The heap fills what a large block leaves behind with small ones, and grows for the next large one: after 200 pages
/// it was five times as large as what was in use. So large blocks are mappings of their own.
#if defined(__SANITIZE_ADDRESS__) || defined(__clang__)
inline constexpr size_t e_large_block = SIZE_MAX;  // the sanitizer and the fuzzer must see where each block ends
#else
inline constexpr size_t e_large_block = 128 << 10;
#endif

/// At least `e_large_block` bytes, not initialised. Null when there is no memory.
uint8_t* TakeLargeBlock(size_t size);
void ReturnLargeBlock(uint8_t* block, size_t size);

}  // namespace vnx::Common
