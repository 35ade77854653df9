#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <span>
#include <string>
#include <vector>

#include "Support/Bytes.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::Test {

/// A document that is there only for some objects, numbered from 2 on. Unlike in `MakeFile`, a lone name stays a name.
class Resources {
public:
    Resources(std::initializer_list<std::string> objects) {
        std::vector<std::string> all = {"/Type /Catalog"};
        for (const std::string& object : objects)
            all.push_back(object.find(' ') == std::string::npos ? " " + object : object);
        mp_doc = MakeSDFDoc(all);
    }

    SDF::Obj* operator[](uint32_t number) const { return mp_doc->GetObj(number); }
    SDF::Obj* First() const { return (*this)[2]; }
    SDF::SDFDoc& GetDoc() const { return *mp_doc; }

private:
    std::unique_ptr<SDF::SDFDoc> mp_doc;
};

/// Whether `actual` begins with the expected numbers.
inline testing::AssertionResult AreNear(std::span<const double> actual, const std::vector<double>& expected,
                                        double tolerance = 1e-9) {
    for (size_t i = 0; i < expected.size(); ++i)
        if (i >= actual.size() || !(std::abs(actual[i] - expected[i]) <= tolerance))
            return testing::AssertionFailure() << testing::PrintToString(std::vector(actual.begin(), actual.end()))
                                               << " instead of " << testing::PrintToString(expected);
    return testing::AssertionSuccess();
}

}  // namespace vnx::Test
