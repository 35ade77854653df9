#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "Common/Exception.h"
#include "PDF/PDFDoc.h"

/// Who owns what on behalf of C#, whose finalisers come in any order, on a thread of their own.
namespace vnx::DotNet {

class Holder;
class OpenCalls;

/// Tells whether what a C# object shows is still there. A token is used again but never freed, and no stamp comes
/// twice: so one may ask at any time, even from a finaliser that runs after the document's.
struct Token {
    std::atomic<uint64_t> stamp = 0;
    std::atomic<bool> has_waiting = false;  ///< of a document: there are finalised objects to delete
    /// The tool that a result is from, or the document that a tool looks into.
    std::atomic<Token*> owner = nullptr;
    std::atomic<bool> has_lost_document = false;  ///< of a tool, until it looks into the next one
    std::unique_ptr<Holder> holder;
};

/// What a C# object keeps of its native one; the same as `Ref` there.
struct Ref {
    Token* token = nullptr;
    uint64_t stamp = 0;
    void* parts[3] = {};
};

/// Owns the native object that C# made.
class VNX_API Holder {
public:
    virtual ~Holder();
    virtual void* GetObject() = 0;
    /// The document that it looks into closes. False: without that it can't be.
    virtual bool LetGo() = 0;

private:
    friend class OpenCalls;
    friend struct Pool;

    Token* mp_results = nullptr;  // what its lines, elements and the like ask
    std::set<Token*> m_lenders;   // documents that it has a font of, say, besides the one that it looks into

    // of a document
    std::set<Token*> m_members;
    std::vector<std::unique_ptr<Holder>> m_waiting;
};

/// A tool of the host's, which serves one document after the other. It is made anew when one closes: whatever it has to
/// remember beyond that is in `arguments`.
template <class T, auto... arguments>
class Tool final : public Holder {
public:
    template <class... Arguments>
    explicit Tool(Arguments&&... more) : m_object(std::in_place, arguments..., std::forward<Arguments>(more)...) {}
    void* GetObject() override { return &*m_object; }
    bool LetGo() override {
        m_object.emplace(arguments...);
        return true;
    }

private:
    std::optional<T> m_object;
};

/// A value that points into a document.
template <class T>
class Copy final : public Holder {
public:
    explicit Copy(T object) : m_object(std::move(object)) {}
    void* GetObject() override { return &m_object; }
    bool LetGo() override { return false; }

private:
    T m_object;
};

/// Something that a tool has, for C# to change.
template <class T>
class Borrowed final : public Holder {
public:
    explicit Borrowed(T* object) : mp_object(object) {}
    void* GetObject() override { return mp_object; }
    bool LetGo() override { return false; }

private:
    T* const mp_object;
};

class Document final : public Holder {
public:
    /// Hosts may still hold what is removed from it, so it keeps that.
    explicit Document(PDF::PDFDoc doc);
    void* GetObject() override { return &m_doc; }
    bool LetGo() override { return false; }

private:
    PDF::PDFDoc m_doc;
};

/// From now on the reference's token owns the holder.
VNX_API Ref Keep(std::unique_ptr<Holder> holder);
Ref KeepDocument(PDF::PDFDoc doc);
/// For a document that somebody else owns: it goes when C# lets go of it, or else with its owner.
/// `owned` makes C# the owner: a viewer that goes on showing the document needs it where it is.
VNX_API Ref ShowDocument(PDF::PDFDoc& doc, std::unique_ptr<PDF::PDFDoc> owned = nullptr);
/// For one that can't outlive the document of `origin`. Empty for a holder without an object.
VNX_API Ref KeepIn(const Ref& origin, std::unique_ptr<Holder> holder);

/// The tool begins to look into another document; its old results are no longer good.
VNX_API void Join(const Ref& tool, const Ref& document);
/// The tool that the result is from remembers something of another document, too.
VNX_API void Borrow(const Ref& result, const Ref& object);
/// Its results are no longer good, though its document stays.
void RenewResults(const Ref& tool);
/// Throws for a tool that was at work on a document when that was closed.
VNX_API void CheckDocument(const Ref& tool);
/// For what belongs to a tool until its next `Join` or `RenewResults`.
VNX_API Ref GetResults(const Ref& tool);

/// Lives as long as a call from C#. What the host's callbacks dispose of meanwhile, such as the document that is being
/// saved, is deleted when the outermost call on the thread is done.
class VNX_API CallScope {
public:
    CallScope();
    CallScope(const CallScope&) = delete;
    ~CallScope();

    /// What the outermost call is using, until the next one.
    static void KeepObjects();

private:
    OpenCalls& m_calls;
    const size_t m_used_before;
};

/// Deletes what the reference owns, if it still does: of a document all that looks into it first. What a call is using
/// meanwhile, on any thread, goes at the end of that call. A finaliser's object waits for the next call on its
/// document, so that nothing is deleted there while another thread is at work.
void Release(const Ref& ref, bool is_finaliser);

/// Throws where the object is gone. Else it stays until the end of the call at hand.
VNX_API void Check(const Ref& ref);

/// A document for a callback in C#. One that C# hasn't opened is shown only during the call.
class ShownDocument {
public:
    explicit ShownDocument(SDF::SDFDoc& doc);
    ShownDocument(const ShownDocument&) = delete;
    ~ShownDocument();
    const Ref& GetRef() const { return m_ref; }

private:
    Ref m_ref;
    bool m_is_lent = false;
};

/// For an object of a document that C# opened: whoever asks, it lives as long as that document. Others live with
/// `origin`.
VNX_API Ref GetObjRef(SDF::Obj* obj, const Ref& origin);

}  // namespace vnx::DotNet
