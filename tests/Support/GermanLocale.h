/*
 * Builds a German locale in a temporary folder and switches the whole process to it for the
 * lifetime of an object.
 */
#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>

#include "Support/Files.h"
#include "Support/Run.h"

namespace vnx::Test {

/// While this lives, the C library writes decimal commas.
class GermanLocale {
public:
    GermanLocale() {
        RunProgram({"localedef", "-i", "de_DE", "-f", "UTF-8", m_folder / "de_DE.UTF-8"});
        // Must come before `setlocale`, which searches this folder for the locale.
        setenv("LOCPATH", m_folder.GetPath().c_str(), 1);
        EXPECT_TRUE(std::setlocale(LC_ALL, "de_DE.UTF-8")) << "it takes the package locales";
    }
    ~GermanLocale() {
        // Goes back to "C", whatever was set before.
        std::setlocale(LC_ALL, "C");
        unsetenv("LOCPATH");
    }

    GermanLocale(const GermanLocale&) = delete;
    GermanLocale& operator=(const GermanLocale&) = delete;

private:
    TempFolder m_folder;
};

}  // namespace vnx::Test
