# The bytes of the built-in resource document, for SDF/BuiltInResourceDoc.cpp.

    .section .rodata.resource_doc, "a"
    .globl  vnx_resource_doc_begin, vnx_resource_doc_end
    .hidden vnx_resource_doc_begin, vnx_resource_doc_end
vnx_resource_doc_begin:
    .incbin "resources.pdf"
vnx_resource_doc_end:

    .section .note.GNU-stack, "", @progbits
