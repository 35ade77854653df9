#include "DotNet/Owners.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <mutex>

#include "SDF/DocImpl.h"
#include "SDF/Obj.h"

namespace vnx::DotNet {
namespace {

using Holders = std::vector<std::unique_ptr<Holder>>;

/// Leads from an object to what C# knows of its document.
struct TokenAttachment : SDF::DocAttachment {
    Token* token = nullptr;
};

/// In order: what looks into a document stands before it.
void Delete(Holders holders) {
    for (auto& holder : holders)
        holder.reset();
}

thread_local int open_calls = 0;
thread_local Holders disposed_by_callbacks;

}  // namespace

Holder::~Holder() = default;

CallScope::CallScope() { ++open_calls; }

CallScope::~CallScope() {
    if (--open_calls == 0 && !disposed_by_callbacks.empty())
        Delete(std::exchange(disposed_by_callbacks, {}));
}

/// All tokens, and who has joined whom. Nothing of a document is deleted under the lock.
struct Pool {
    std::mutex mutex;
    std::deque<Token> tokens;
    std::vector<Token*> unused;
    uint64_t last_stamp = 0;

    static Pool& Get() {
        static Pool& pool = *new Pool;  // never deleted, since finalisers come late
        return pool;
    }

    Token& Take() {
        if (unused.empty())
            unused.push_back(&tokens.emplace_back());
        Token& token = *unused.back();
        unused.pop_back();
        token.stamp = ++last_stamp;
        return token;
    }

    void PutBack(Token& token) {
        token.stamp = 0;
        token.has_waiting = false;
        unused.push_back(&token);
    }

    Token& Add(std::unique_ptr<Holder> holder) {
        Token& token = Take();
        token.holder = std::move(holder);
        return token;
    }

    std::unique_ptr<Holder> Remove(Token& token) {
        std::unique_ptr<Holder> holder = std::move(token.holder);
        if (holder->mp_results)
            PutBack(*std::exchange(holder->mp_results, nullptr));
        PutBack(token);
        return holder;
    }

    static bool IsAlive(const Ref& ref) { return ref.token && ref.token->stamp == ref.stamp; }

    static Token* FindDocument(const Ref& ref) {
        if (!IsAlive(ref) || !ref.token->holder)
            return nullptr;
        Token* document = ref.token->holder->mp_document;
        return document ? document : ref.token;
    }

    void Renew(Holder& tool) {
        if (tool.mp_results)
            tool.mp_results->stamp = ++last_stamp;
    }

    Ref GetResults(const Ref& tool) {
        if (!tool.token)
            return {};  // such as the word behind one that isn't there
        Holder* holder = tool.token->holder.get();
        if (!holder)
            return {tool.token, tool.stamp};  // is a result itself
        if (!holder->mp_results)
            holder->mp_results = &Take();
        return {holder->mp_results, holder->mp_results->stamp};
    }

    static Holders TakeWaiting(Token& document) {
        document.has_waiting = false;
        return document.holder ? std::exchange(document.holder->m_waiting, {}) : Holders();
    }

    void Leave(Token& member) {
        if (Token* document = std::exchange(member.holder->mp_document, nullptr))
            document->holder->m_members.erase(&member);
    }

    void Enter(Token& member, Token* document) {
        Leave(member);
        if (!document || document == &member)
            return;
        member.holder->mp_document = document;
        document->holder->m_members.insert(&member);
    }

    Holders Close(Token& token) {
        Holders closed;
        for (Token* member : std::exchange(token.holder->m_members, {})) {
            member->holder->mp_document = nullptr;
            Renew(*member->holder);
            if (!member->holder->LetGo())
                closed.push_back(Remove(*member));
        }
        for (auto& waiting : token.holder->m_waiting)
            closed.push_back(std::move(waiting));
        token.holder->m_waiting.clear();
        closed.push_back(Remove(token));
        return closed;
    }

    Holders Release(const Ref& ref, bool is_finaliser) {
        if (!IsAlive(ref) || !ref.token->holder)
            return {};
        Token* document = ref.token->holder->mp_document;
        Leave(*ref.token);
        if (!document || !is_finaliser)
            return Close(*ref.token);
        document->holder->m_waiting.push_back(Remove(*ref.token));
        document->has_waiting = true;
        return {};
    }
};

Document::Document(PDF::PDFDoc doc) : m_doc(std::move(doc)) { m_doc.GetSDFDoc().GetImpl().KeepAllRemoved(); }

Ref Keep(std::unique_ptr<Holder> holder) {
    void* object = holder->GetObject();
    Pool& pool = Pool::Get();
    const std::lock_guard lock(pool.mutex);
    Token& token = pool.Add(std::move(holder));
    return {&token, token.stamp, {object}};
}

Ref KeepDocument(PDF::PDFDoc doc) {
    const Ref ref = Keep(std::make_unique<Document>(std::move(doc)));
    auto& kept = *static_cast<PDF::PDFDoc*>(ref.parts[0]);
    kept.GetSDFDoc().GetImpl().GetAttachment<TokenAttachment>().token = ref.token;
    return ref;
}

Ref ShowDocument(PDF::PDFDoc& doc) {
    class Shown final : public Holder {
    public:
        explicit Shown(PDF::PDFDoc& doc) : m_doc(doc) {}
        void* GetObject() override { return &m_doc; }
        bool LetGo() override { return false; }

    private:
        PDF::PDFDoc& m_doc;
    };
    SDF::DocImpl& impl = doc.GetSDFDoc().GetImpl();
    impl.KeepAllRemoved();
    const Ref ref = Keep(std::make_unique<Shown>(doc));
    impl.GetAttachment<TokenAttachment>().token = ref.token;
    return ref;
}

Ref KeepIn(const Ref& origin, std::unique_ptr<Holder> holder) {
    if (!holder->GetObject())
        return {};
    const Ref ref = Keep(std::move(holder));
    Join(ref, origin);
    return ref;
}

void Join(const Ref& tool, const Ref& document) {
    Check(tool);
    Check(document);
    Pool& pool = Pool::Get();
    const std::lock_guard lock(pool.mutex);
    pool.Enter(*tool.token, Pool::FindDocument(document));
    pool.Renew(*tool.token->holder);
}

void RenewResults(const Ref& tool) {
    Pool& pool = Pool::Get();
    const std::lock_guard lock(pool.mutex);
    pool.Renew(*tool.token->holder);
}

Ref GetResults(const Ref& tool) {
    Pool& pool = Pool::Get();
    const std::lock_guard lock(pool.mutex);
    return pool.GetResults(tool);
}

void Release(const Ref& ref, bool is_finaliser) {
    Holders closed;
    {
        Pool& pool = Pool::Get();
        const std::lock_guard lock(pool.mutex);
        closed = pool.Release(ref, is_finaliser);
    }
    if (open_calls > 1)  // this call is the other
        std::ranges::move(closed, std::back_inserter(disposed_by_callbacks));
    else
        Delete(std::move(closed));
}

void DeleteWaiting(Token& document) {
    Holders waiting;
    {
        Pool& pool = Pool::Get();
        const std::lock_guard lock(pool.mutex);
        waiting = pool.TakeWaiting(document);
    }
    Delete(std::move(waiting));
}

ShownDocument::ShownDocument(SDF::SDFDoc& doc) {
    const TokenAttachment* attachment = doc.GetImpl().FindAttachment<TokenAttachment>();
    m_is_lent = !attachment;
    Pool& pool = Pool::Get();
    const std::lock_guard lock(pool.mutex);
    Token& token = attachment ? *attachment->token : pool.Take();
    m_ref = {&token, token.stamp, {&doc}};
}

ShownDocument::~ShownDocument() {
    if (!m_is_lent)
        return;
    Pool& pool = Pool::Get();
    const std::lock_guard lock(pool.mutex);
    pool.PutBack(*m_ref.token);
}

Ref GetObjRef(SDF::Obj* obj, const Ref& origin) {
    SDF::SDFDoc* doc = obj ? obj->GetDoc() : nullptr;
    const TokenAttachment* attachment = doc ? doc->GetImpl().FindAttachment<TokenAttachment>() : nullptr;
    if (!attachment) {
        Pool& pool = Pool::Get();
        const std::lock_guard lock(pool.mutex);
        Token* document = Pool::FindDocument(origin);  // rather than an iterator over it
        return document ? Ref{document, document->stamp, {obj}} : Ref{origin.token, origin.stamp, {obj}};
    }
    return {attachment->token, attachment->token->stamp, {obj}};
}

}  // namespace vnx::DotNet
