#include "Convert/Pdf2Html/Epub/ManifestItem.h"

#include "Common/Ascii.h"
#include "Common/Exception.h"

namespace vnx::pdf2html {

const char* GetCoreMediaType(const std::string& href) {
    static constexpr struct {
        std::string_view ending;
        const char* type;
    } types[] = {
        {".gif",   "image/gif"                  },
        {".jpeg",  "image/jpeg"                 },
        {".jpg",   "image/jpeg"                 },
        {".png",   "image/png"                  },
        {".svg",   "image/svg+xml"              },
        {".xhtml", "application/xhtml+xml"      },
        {".ncx",   "application/x-dtbncx+xml"   },
        {".otf",   "application/vnd.ms-opentype"},
        {".woff",  "application/font-woff"      },
        {".smil",  "application/smil+xml"       },
        {".pls",   "application/pls+xml"        },
        {".mpg",   "audio/mpeg"                 },
        {".mpeg",  "audio/mpeg"                 },
        {".mp4",   "audio/mp4"                  },
        {".css",   "text/css"                   },
        {".js",    "text/javascript"            }
    };
    const std::string name = href.substr(href.rfind('/') + 1);
    const size_t dot = name.rfind('.');
    if (dot != name.npos)
        for (const auto& [ending, type] : types)
            if (Ascii::EqualsIgnoringCase(name.substr(dot), ending))
                return type;
    VNX_THROW(name + " is not an EPUB Core Media Type. Fallback is required.");
}

}  // namespace vnx::pdf2html
