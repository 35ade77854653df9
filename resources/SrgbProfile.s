# The bytes of the built-in profile of sRGB, for PDF/Color/CMS/BuiltInProfiles.cpp.

    .section .rodata.srgb_profile, "a"
    .globl  vnx_srgb_profile_begin, vnx_srgb_profile_end
    .hidden vnx_srgb_profile_begin, vnx_srgb_profile_end
vnx_srgb_profile_begin:
    .incbin "srgb.icc"
vnx_srgb_profile_end:

    .section .note.GNU-stack, "", @progbits
