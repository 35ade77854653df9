#include "Convert/Pdf2Html/Epub/EpubPackage.h"

#include <filesystem>

#include "Common/Ascii.h"
#include "Common/PathKey.h"
#include "Convert/Pdf2Html/OutputFolder.h"
#include "Filters/StdFile.h"
#include "Platform/FileReplacement.h"
#include "ZIP/ZIPEncode.h"

namespace vnx::pdf2html {
namespace {

class Folder final : public EpubPackage {
public:
    explicit Folder(const UString& path) : m_path(path) {
        std::error_code ignored;  // the next line tells
        std::filesystem::create_directories(Common::ToPath(path), ignored);
        pdf2html::CreateFolder(path);
    }

    void Write(const std::string& name, std::span<const uint8_t> content, bool) override {
        WriteIntoFolder(m_path, name, content);
    }

private:
    const UString m_path;
};

class Packed final : public EpubPackage {
public:
    explicit Packed(const std::string& path) : m_replacement(path), m_file(m_replacement.GetFile()) {}

    void Write(const std::string& name, std::span<const uint8_t> content, bool compress) override {
        Filters::zip::FileEntry entry{.name = name};
        entry.SetCurrentTime();
        m_archive.SetMethod(compress ? Filters::zip::e_deflated : Filters::zip::e_stored);
        m_archive.AddEntry(entry);
        Filters::FilterWriter writer(m_archive);
        writer.WriteBuffer(content);
        writer.Flush();
    }

    void Finish() override {
        m_archive.Finish();
        m_file.Flush();
        m_replacement.Commit(Platform::FileReplacement::e_cached);
    }

private:
    Platform::FileReplacement m_replacement;
    Filters::StdFile m_file;
    Filters::zipencode::ZIPEncode m_archive{&m_file};
};

}  // namespace

std::unique_ptr<EpubPackage> EpubPackage::CreateFolder(const UString& path) { return std::make_unique<Folder>(path); }

std::unique_ptr<EpubPackage> EpubPackage::CreatePacked(const UString& path) {
    std::filesystem::path file = Common::ToPath(path);
    if (!Ascii::EqualsIgnoringCase(file.extension().string(), ".epub"))
        file.replace_extension(".epub");
    return std::make_unique<Packed>(file.string());
}

}  // namespace vnx::pdf2html
