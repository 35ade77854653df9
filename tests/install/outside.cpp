/*
 * Prints the number of pages of the document whose path, in UTF-8, is the first argument, which
 * must be given.
 */
#include <cstdio>

#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

int main(int, char** argv) {
    vnx::Corvix::Initialize();
    std::printf("%d\n", vnx::PDF::PDFDoc(vnx::UString::FromUtf8(argv[1])).GetPageCount());
}
