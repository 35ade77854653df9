#pragma once

#include <vector>

#include "SDF/Obj.h"

namespace vnx::SDF {

class Array;
class Bool;
class Dict;
class FileStream;
class Null;
class Number;
class Str;

/// One operation for each kind of object; those not overridden go to `VisitObj`.
class VNX_API ObjVisitor {
public:
    virtual ~ObjVisitor() = default;

    virtual void VisitObj(Obj&) {}
    virtual void Visit(Bool& obj);
    virtual void Visit(Number& obj);
    virtual void Visit(Null& obj);
    virtual void Visit(Str& obj);
    virtual void Visit(Name& obj);
    virtual void Visit(Array& obj);
    virtual void Visit(Dict& obj);
    virtual void Visit(FileStream& obj);
    /// Visits the object behind the reference, unless there is none or the visit is already inside it.
    virtual void Visit(Indirect& obj);

private:
    std::vector<const Indirect*> m_entered;
};

/// Also visits what containers hold: elements in order, and each key followed by its value.
class VNX_API ContainerVisitor : public ObjVisitor {
public:
    using ObjVisitor::Visit;

    /// Called before the container's content.
    virtual void VisitContainer(Obj&) {}
    void Visit(Array& obj) override;
    void Visit(Dict& obj) override;
    void Visit(FileStream& obj) override;

private:
    void VisitEntries(Obj& dict);

    int m_depth = 0;
};

}  // namespace vnx::SDF
