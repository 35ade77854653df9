#pragma once

#include <cstdint>

#include "Common/Exception.h"
#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx {

/// Starts the library and holds what is set for the whole process.
/// Set paths and defaults from one thread, before others open documents.
class VNX_API Corvix {
public:
    /// Callers store the values of these enumerations: never renumber them.
    enum CMSType { e_lcms, e_icm, e_no_cms };
    enum CharacterOrdering { e_Identity, e_Japan1, e_Japan2, e_GB1, e_CNS1, e_Korea1 };

    /// The first call of every host. Further calls do nothing.
    static void Initialize();
    /// There is nothing to release: hosts may call this, and go on working.
    static void Terminate() {}
    static double GetVersion();

    /// Only recorded, since fonts and CMaps are built in. False for "none".
    static bool SetResourcesPath(const UString& val);
    static UString GetResourcesPath();

    /// Also removes what processes that have ended left behind there.
    static void SetTempPath(const UString& path);
    /// The path that was set, as it was set; else the system's folder with a "/" at its end.
    static UString GetSystemTempPath();
    static void SetPersistentCachePath(const UString& path);
    static UString GetPersistentCachePath();

    /// Only e_lcms manages colours. Every call forgets the default profiles set before.
    static void SetColorManagement(CMSType cms = e_lcms);
    /// These do nothing while colours are not managed.
    static void SetDefaultDeviceCMYKProfile(const UString& icc_filename);
    static void SetDefaultDeviceRGBProfile(const UString& icc_filename);

    /// These two hold for documents that are opened or created afterwards.
    static void SetDefaultDiskCachingEnabled(bool use_disk);
    static void SetViewerCache(uint64_t max_cache_size, bool on_disk);
    /// 0 to 9; -1 is the usual trade-off.
    static void SetDefaultFlateCompressionLevel(int level);

    /// Names the file that stands in for a font which documents don't embed. False when it can't be opened.
    static bool AddFontSubst(const char* fontname, const UString& fontpath);
    /// The same for all fonts of a character collection.
    static bool AddFontSubst(CharacterOrdering ordering, const UString& fontpath);

    /// The path of the library's own file, beside which its helper programs lie.
    static UString GetInstance();
    static void SetInstance(const UString& library_path);
};

}  // namespace vnx
