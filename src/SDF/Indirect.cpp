#include "SDF/Indirect.h"

#include "SDF/Damage.h"
#include "SDF/DocImpl.h"

namespace vnx::SDF {

Indirect::Indirect(DocImpl& doc, uint32_t obj_num, Location location)
    : Obj(e_reference),
      m_state(location.state),
      mp_doc(&doc),
      m_offset(location.offset),
      m_obj_num(obj_num),
      m_generation(location.generation) {}

void Indirect::SetLocation(const Location& location) {
    m_state = location.state;
    m_offset = location.offset;
    m_generation = location.generation;
    m_is_damaged.store(false, std::memory_order_relaxed);
}

void Indirect::SetObj(ObjPtr obj) {
    if (obj) {
        VNX_CHECK(!obj->IsIndirect(), "Wrong object type");
        obj->SetOwner(this);
    }
    DocImpl::Drop(*this, ObjPtr(mp_obj.exchange(obj.release())));
}

ObjPtr Indirect::TakeObj() {
    ObjPtr obj(mp_obj.exchange(nullptr));
    if (obj)
        obj->SetOwner(nullptr);
    return obj;
}

Obj* Indirect::Install(ObjPtr obj) {
    obj->SetOwner(this);
    Obj* bound = nullptr;
    return mp_obj.compare_exchange_strong(bound, obj.get()) ? obj.release() : bound;
}

Obj* Indirect::TryLoad() {
    if (m_state == e_free || m_is_damaged.load(std::memory_order_relaxed))
        return nullptr;
    // To call it null would pass an unknown password off as an empty document.
    if (m_state == e_compressed && mp_doc->IsLocked())
        return mp_doc->LoadObj(*this);

    Obj* obj = nullptr;
    if (!SurviveDamage(*this, [&] { obj = mp_doc->LoadObj(*this); }))
        m_is_damaged.store(true, std::memory_order_relaxed);
    return obj;
}

}  // namespace vnx::SDF
