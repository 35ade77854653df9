#pragma once

#include <exception>
#include <memory>

#include "Filters/BufFilter.h"
#include "Filters/MemoryFilter.h"
#include "Silverlight/SilverConverter.h"

namespace vnx::silverlight {

/// A package for the web viewer that is made while it is read. It holds no more of it than one piece.
class VNX_API SilverlightStream : public Filters::BufFilter {
public:
    /// The document must outlive the stream.
    SilverlightStream(PDF::PDFDoc& doc, const SilverOptions& options);
    SilverlightStream(std::unique_ptr<PDF::PDFDoc> doc, const SilverOptions& options);

    const char* GetName() const override { return "SilverlightStream"; }

protected:
    /// Once it has failed, it always does: a reader must not take half a package for a whole one.
    size_t Process() override;

private:
    /// Where the package is written. Positions count from its start, although only the present piece is kept.
    class Sink : public Filters::MemoryFilter {
    public:
        void Seek(int64_t offset, ReferencePos origin) override;
        int64_t Tell() override { return m_dropped + MemoryFilter::Tell(); }

        /// What removed parts have left behind the position doesn't count.
        std::span<uint8_t> GetPiece() { return {GetBuffer(), static_cast<size_t>(MemoryFilter::Tell())}; }
        void DropPiece();

    private:
        int64_t m_dropped = 0;
    };

    std::unique_ptr<PDF::PDFDoc> mp_doc;
    Sink m_sink;
    pdf2xps::PackageWriter m_package{m_sink};
    std::optional<SilverConverter> m_converter;
    bool m_is_first = true, m_is_complete = false;
    std::exception_ptr mp_failure;
};

}  // namespace vnx::silverlight
