#pragma once

#include <exception>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "Common/ByteSpan.h"
#include "Common/CancelFlag.h"
#include "PDF/Content/ContentResources.h"
#include "PDF/Content/OperandStack.h"
#include "PDF/Content/Operation.h"
#include "PDF/Content/OperatorTable.h"
#include "SDF/PDFA/PDFAErrorCode.h"
#include "SDF/Parser/Lexer.h"

namespace vnx::PDF {

class ContentWindow;

/// Turns the bytes of one piece of content into operations. Unknown operators, and those whose operands or resources
/// are missing, are left out. But for lost fonts, pictures and forms, which are noted as damage, their only trace is in
/// the PDF/A record of a document that is being checked.
class ContentParser : public OperationSource {
public:
    /// The resources are borrowed, and looked at as they are when an operator is read. So is the place where a reader
    /// keeps its flag, which may be null: while that is set, `Next` returns null.
    explicit ContentParser(const ContentResources& resources, const Common::CancelFlag* const* cancel = nullptr)
        : m_resources(resources), mpp_cancel(cancel) {}

    /// A stream, or an array of streams that are read as one. A single stream whose filters can't be set up throws
    /// here. Other damage is thrown by `Next`, after what could be decoded was read. What the array gains or loses
    /// meanwhile changes nothing; `SDF::OpenReadings` keeps the streams.
    void Open(SDF::Obj* content);
    /// Borrows content that is decoded already. `stream` is where it came from, if anywhere.
    void Open(Common::ByteSpan content, SDF::Obj* stream);
    /// Frees the decoded data.
    void Close() { Open({}, nullptr); }

    /// The bytes that it has taken in since `Open`, with the samples of inline images.
    uint64_t GetDecodedSize() const;

    /// Goes on behind the fault when called again after it threw.
    const Operation* Next() override;
    const SDF::Obj* GetStream() const override { return mp_stream; }

protected:
    /// Null to ignore the token.
    virtual const OperatorSyntax* Recognize(std::string_view token);

    OperandStack m_operands;

private:
    using Operand = OperandStack::Operand;

    const Common::CancelFlag* GetCancelFlag() const { return mpp_cancel ? *mpp_cancel : nullptr; }
    void Decode(const SDF::Obj& stream);
    void LeaveWindow();
    bool OpenNextStream();
    bool JoinCutString(uint64_t start);

    SDF::Lexer::Token ReadToken();
    const OperatorSyntax* ReadOperands();
    const OperatorSyntax* ReadKeyword(std::string_view token);
    void CloseContainer();

    // These fill `m_operation`, and tell whether it is to be run.
    bool ReadOperation(const OperatorSyntax& syntax);
    bool ReadObjectOperands(const OperatorSyntax& syntax);
    bool ReadFont();
    bool NoteMissing(const char* what, const Operand& name) const;
    bool ReadDash();
    bool ReadIntent();
    bool ReadColorSpace();
    bool ReadColor();
    bool ReadTextArray();
    bool ReadMarkedContent(size_t operand_count);
    bool ReadResource(SDF::DictKey category);
    void ReadString();
    /// The `count` operands below the top `skipped` ones.
    void ReadNumbers(size_t count, size_t skipped = 0);

    /// Returns false, for the operator that is ignored over it.
    bool Report(SDF::PDFA::ErrorCode code) const;

    const ContentResources& m_resources;
    const Common::CancelFlag* const* const mpp_cancel;
    SDF::Obj* mp_content = nullptr;
    std::vector<const SDF::Obj*> m_streams;  // of an array, as it was when it was opened
    size_t m_next_stream = 0;
    const SDF::Obj* mp_stream = nullptr;       // the one being read
    std::shared_ptr<ContentWindow> mp_window;  // over a large stream, in place of `m_data`
    std::vector<uint8_t> m_data;
    uint64_t m_decoded_size = 0;          // without that of an open window
    std::exception_ptr m_decoding_error;  // what cut `m_data` short
    SDF::Lexer m_lexer;
    bool m_keeps_operands = false;  // the last operator stood inside a container, which goes on, or it was cancelled

    Operation m_operation;
    std::vector<double> m_numbers;
    std::vector<TextArrayItem> m_text;
};

/// A stream or an array of streams; null for a page that has none.
SDF::Obj* FindPageContents(const SDF::Obj& page);

}  // namespace vnx::PDF
