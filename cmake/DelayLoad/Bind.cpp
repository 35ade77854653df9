// What happens at the first call of a stub that stubs.py wrote.

#include <dlfcn.h>

#include <atomic>
#include <string>

#include "Common/Exception.h"

struct Slot {
    std::atomic<void*> target;  // vnx_first_call, until the function is bound
    const char* library;
    const char* function;
};

// Threads that come at once find the same address, so no lock is needed. Libraries are never unloaded.
// A missing library says nothing about the document, so nobody may go on as if the document were damaged: IOException.
extern "C" [[gnu::used]] void* vnx_bind(Slot* slot) {
    void* library = dlopen(slot->library, RTLD_LAZY | RTLD_LOCAL);
    void* function = library ? dlsym(library, slot->function) : nullptr;
    if (!function) {
        const char* reason = dlerror();  // names the missing file, which may be one that the library itself needs
        VNX_THROW_AS(vnx::Common::IOException, std::string("Unable to load ") + slot->function + " from " +
                                                   slot->library + ": " + (reason ? reason : "no reason given"));
    }
    slot->target.store(function, std::memory_order_release);
    return function;
}

// Binds the slot in r11, then goes on into the function with the arguments as the caller left them.
asm(R"(
    .pushsection .text
    .globl vnx_first_call
    .hidden vnx_first_call
    .type vnx_first_call, @function
vnx_first_call:
    .cfi_startproc
    .irp reg, rdi, rsi, rdx, rcx, r8, r9, rax
    push %\reg
    .cfi_adjust_cfa_offset 8
    .endr
    sub $128, %rsp
    .cfi_adjust_cfa_offset 128
    .irp n, 0, 1, 2, 3, 4, 5, 6, 7
    movups %xmm\n, 16 * \n(%rsp)
    .endr

    mov %r11, %rdi
    call vnx_bind
    mov %rax, %r11

    .irp n, 0, 1, 2, 3, 4, 5, 6, 7
    movups 16 * \n(%rsp), %xmm\n
    .endr
    add $128, %rsp
    .cfi_adjust_cfa_offset -128
    .irp reg, rax, r9, r8, rcx, rdx, rsi, rdi
    pop %\reg
    .cfi_adjust_cfa_offset -8
    .endr
    jmp *%r11
    .cfi_endproc
    .popsection
)");
