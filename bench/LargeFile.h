#pragma once

#include "Support/MakeFile.h"

namespace vnx::Bench {

/// One page, and an array through which all the other objects are reached.
inline std::string MakeLargeFile(int count) {
    std::vector<std::string> objects = Test::OnePage("", "", {"["});
    objects.front() += " /StructTreeRoot <</K 5 0 R>>";
    for (int number = 6; number <= count; ++number) {
        objects[4] += std::to_string(number) + " 0 R ";
        objects.push_back("/Type /StructElem /S /P /P " + std::to_string(number - 1) + " 0 R /Pg 3 0 R /K [" +
                          std::to_string(number % 97) + " 12.5] /T (Title)");
    }
    objects[4] += "]";
    return Test::MakeFile(objects);
}

}  // namespace vnx::Bench
