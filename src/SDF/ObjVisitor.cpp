#include "SDF/ObjVisitor.h"

#include <algorithm>

#include "Common/NestingGuard.h"
#include "Common/ScopeExit.h"
#include "SDF/Array.h"
#include "SDF/Bool.h"
#include "SDF/FileStream.h"
#include "SDF/Indirect.h"
#include "SDF/Null.h"
#include "SDF/Number.h"
#include "SDF/Str.h"

namespace vnx::SDF {

void ObjVisitor::Visit(Bool& obj) { VisitObj(obj); }
void ObjVisitor::Visit(Number& obj) { VisitObj(obj); }
void ObjVisitor::Visit(Null& obj) { VisitObj(obj); }
void ObjVisitor::Visit(Str& obj) { VisitObj(obj); }
void ObjVisitor::Visit(Name& obj) { VisitObj(obj); }
void ObjVisitor::Visit(Array& obj) { VisitObj(obj); }
void ObjVisitor::Visit(Dict& obj) { VisitObj(obj); }
void ObjVisitor::Visit(FileStream& obj) { VisitObj(obj); }

void ObjVisitor::Visit(Indirect& obj) {
    if ((obj.IsNull() && !obj.IsLoaded()) || std::ranges::find(m_entered, &obj) != m_entered.end())
        return;
    m_entered.push_back(&obj);
    const Common::ScopeExit leave([this] { m_entered.pop_back(); });
    obj.Resolve()->Accept(*this);
}

void ContainerVisitor::Visit(Array& obj) {
    const Common::NestingGuard guard(m_depth, Common::Limits::e_max_syntax_nesting);
    VisitContainer(obj);
    for (size_t i = 0; i < obj.Size(); ++i)
        obj.GetAt(i)->Accept(*this);
}

void ContainerVisitor::Visit(Dict& obj) { VisitEntries(obj); }

void ContainerVisitor::Visit(FileStream& obj) { VisitEntries(obj); }

void ContainerVisitor::VisitEntries(Obj& dict) {
    const Common::NestingGuard guard(m_depth, Common::Limits::e_max_syntax_nesting);
    VisitContainer(dict);
    for (const auto [key, value] : dict.Entries()) {
        key->Accept(*this);
        value->Accept(*this);
    }
}

}  // namespace vnx::SDF
