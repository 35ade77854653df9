#include <gtest/gtest.h>

#include "PDF/Corvix.h"

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    vnx::Corvix::Initialize();
    return RUN_ALL_TESTS();
}
