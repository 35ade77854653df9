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
    /// There is nothing to release: hosts may call this, and go on working. Threads may still be at work when the
    /// process exits.
    static void Terminate() {}
    static double GetVersion();

    /// Only recorded, since fonts and CMaps are built in. False for "none".
    static bool SetResourcesPath(const UString& val);
    static UString GetResourcesPath();

    /// Also removes what processes that have ended left behind there.
    static void SetTempPath(const UString& path);
    /// The path that was set, as it was set; else the system's folder with a "/" at its end.
    static UString GetSystemTempPath();
    /// Where small pictures of pages are kept from one run to the next. Empty: beside the temporary files.
    static void SetPersistentCachePath(const UString& path);
    static UString GetPersistentCachePath();

    /// Until this is called with e_lcms, colours are not managed. Every call forgets the default profiles set before.
    static void SetColorManagement(CMSType cms = e_lcms);
    /// Does nothing while colours are not managed.
    static void SetDefaultDeviceCMYKProfile(const UString& icc_filename);
    /// Does nothing while colours are not managed.
    static void SetDefaultDeviceRGBProfile(const UString& icc_filename);

    /// Whether large new streams go to temporary files, in documents that are opened or created afterwards.
    static void SetDefaultDiskCachingEnabled(bool use_disk);
    /// What viewers keep of the pages of each document that is opened or created afterwards: so many bytes, none for 0.
    static void SetViewerCache(uint64_t max_cache_size, bool on_disk);
    /// 0 to 9; -1 is the usual trade-off.
    static void SetDefaultFlateCompressionLevel(int level);

    /// Names the file that stands in for a font which documents don't embed. False when it can't be opened.
    static bool AddFontSubst(const char* fontname, const UString& fontpath);
    /// Names the file that stands in for all such fonts of a character collection.
    static bool AddFontSubst(CharacterOrdering ordering, const UString& fontpath);

    /// The path of the library's own file, beside which its helper programs lie.
    static UString GetInstance();
    static void SetInstance(const UString& library_path);
};

}  // namespace vnx
