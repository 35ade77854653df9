/*
 * Parses the content of a view and packs each operation into bytes as `DispRecord` lays them out.
 * `Run` drives `Record`, which appends operations to `m_records` and publishes them in segments,
 * so that readers can follow while the rest is being parsed. A form met on the way gets a builder
 * of its own, linked to this one through `mp_outer`. A stop, an error or a refused reservation
 * ends the view as aborted, and what was published until then stays readable.
 */
#include "PDF/DispCache/DispListBuilder.h"

#include <algorithm>
#include <cfloat>

#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "PDF/Content/ContentParser.h"
#include "PDF/Content/InlineImage.h"
#include "PDF/FormXObj.h"

namespace vnx::PDF {
namespace {

using namespace DispRecord;

constexpr size_t e_segment_size = 16 << 10;
/// A guess at a tag with a small dictionary of properties.
constexpr uint64_t e_shared_operands_size = 256;

// Converting a double beyond the range of float is undefined, so 1e300 is stored as `FLT_MAX`.
float Narrow(double number) { return static_cast<float>(std::clamp<double>(number, -FLT_MAX, FLT_MAX)); }

}  // namespace

void DispListBuilder::Run(const Common::CancelFlag* cancel) noexcept {
    try {
        ContentResources resources = m_view.GetResources();
        // If the count rises during the recording, some name was looked up outside the content's
        // own resources. `DispView::Serves` then asks for the same resources at all levels, not
        // just the innermost.
        const uint64_t outer_searches = resources.GetOuterSearchCount();
        if (Record(resources, cancel))
            return m_view.SetComplete(resources.GetOuterSearchCount() != outer_searches);
        // Only a stop is noted. An exception skips this, and both go on to the abort below.
        m_entry.NoteInterruption();
    } catch (const std::exception&) {
    }
    m_view.SetAborted();
}

/// False when it was told to stop.
bool DispListBuilder::Record(ContentResources& resources, const Common::CancelFlag* cancel) {
    ContentParser parser(resources, &cancel);
    parser.Open(m_view.GetContent());
    while (const Operation* operation = parser.Next()) {
        if (Common::IsCancelled(cancel))
            return false;
        Append(*operation);
        // Checked between operations, so a segment holds whole records only; `DispListReader`
        // relies on that. Kept objects count too: an inline image with 20,000 bytes of samples is
        // published at once, though its record is tiny.
        if (m_records.size() + m_kept_bytes >= e_segment_size)
            Publish();
        if (m_records_forms && operation->op == Operator::e_xobject)
            RecordForm(operation->object, cancel);
    }
    // The parser has the flag as well, so the loop may have ended because of it. Without this
    // check, a list cut short could pass for complete.
    if (Common::IsCancelled(cancel))
        return false;
    Publish();
    return true;
}

template <class Value>
void DispListBuilder::Put(Value value) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
    m_records.insert(m_records.end(), bytes, bytes + sizeof value);
}

// The order of the parts must match `DispListReader::Next`. Six numbers take 1 + 1 + 24 = 26
// bytes. From 15 on, the low bits say 15 and a count follows, so 20 numbers take 2 + 4 + 80 = 86
// bytes.
void DispListBuilder::Append(const Operation& operation) {
    const unsigned fields = GetFields(operation.op);
    const std::span<const double> numbers = fields & e_numbers ? operation.numbers : std::span<const double>();
    Put(operation.op);
    Put<uint8_t>((fields & ~e_numbers) | std::min<size_t>(numbers.size(), e_many_numbers));
    if (numbers.size() >= e_many_numbers)
        Put<uint32_t>(numbers.size());
    for (const double number : numbers)
        Put(Narrow(number));

    if (fields & e_object)
        Put(operation.object);
    if (fields & e_shared)
        AppendShared(operation);
    if (fields & e_text)
        AppendText(operation.text);
}

void DispListBuilder::AppendShared(const Operation& operation) {
    // Shared pointers can't live in raw bytes. The view keeps them, and the record holds only the
    // address.
    SharedOperands operands;
    if (operation.op == Operator::e_inline_image)
        operands.image = operation.image;
    else
        operands.owner = operation.owner;
    if (operation.op == Operator::e_begin_marked_content || operation.op == Operator::e_marked_content_point)
        operands.tag = operation.tag;

    // One static object stands for "nothing shared", so the reader can follow the address without
    // a check for null.
    static const SharedOperands none;
    if (!operands.image && !operands.owner && !operands.tag)
        return Put(&none);
    m_kept_bytes += e_shared_operands_size + (operands.image ? operands.image->samples.size() : 0);
    Put(m_view.Keep(std::move(operands)));
}

// An array of a two-byte string, an adjustment and a one-byte string takes 4 + 6 + 8 + 5 = 23
// bytes.
void DispListBuilder::AppendText(std::span<const TextArrayItem> items) {
    Put<uint32_t>(items.size());
    for (const TextArrayItem& item : items) {
        Put<uint32_t>(item.is_text ? item.text.size() : e_adjustment);
        if (item.is_text)
            m_records.insert(m_records.end(), item.text.begin(), item.text.end());
        else
            Put(Narrow(item.adjustment));
    }
}

void DispListBuilder::Publish() {
    // Reserving may throw, and then these records are never published. The exchange makes sure
    // that the same bytes aren't counted twice.
    if (m_kept_bytes > 0)
        m_entry.Reserve(std::exchange(m_kept_bytes, 0));
    if (m_records.empty())
        return;
    const std::span<uint8_t> segment = m_entry.GetContentFile().Allocate(m_records.size());
    // The bytes must be in place before the view publishes them, as a waiting reader may read them
    // at once.
    std::ranges::copy(m_records, segment.begin());
    m_view.Publish(segment);
    m_records.clear();
}

void DispListBuilder::RecordForm(SDF::Obj* form, const Common::CancelFlag* cancel) {
    ContentResources resources = m_view.GetResources();
    if (GetXObjectKind(form) != XObjectKind::e_form || IsBeingRecorded(form) ||
        resources.Size() >= Common::Limits::e_max_content_levels)
        return;
    resources.Push(form->FindDict("Resources"));
    // A view that isn't new has been recorded or is being recorded already, so there is nothing to
    // do.
    const auto [view, is_new] = m_entry.GetObjectView(form, resources);
    if (!is_new)
        return;
    // Readers follow into the form while it is being recorded. Should this fail, none of them may wait for ever.
    Common::ScopeExit abort([view = view] { view->SetAborted(); });
    // Lets readers have everything up to this form before the builder turns to the form itself.
    Publish();
    // From here on `Run` ends the form's view itself, in every case. An error in the form doesn't
    // abort the outer view.
    abort.Dismiss();
    DispListBuilder(m_entry, *view, true, this).Run(cancel);
}

// Follows the chain of builders outwards. If form A draws B and B draws A again, the builder for B
// finds A through `mp_outer` and leaves it alone.
bool DispListBuilder::IsBeingRecorded(const SDF::Obj* content) const {
    return m_view.GetContent()->IsEqual(content) || (mp_outer && mp_outer->IsBeingRecorded(content));
}

}  // namespace vnx::PDF
