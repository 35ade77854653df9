#pragma once

#include "SDF/SDFDoc.h"

namespace vnx::SDF {

/// A document that honours `e_linearized`: it is saved so that a viewer can show the first page while the rest still
/// arrives. Such a save renumbers the objects and drops those that nothing refers to.
class VNX_API SDFLinarDoc : public SDFDoc {
public:
    using SDFDoc::SDFDoc;

    void LinO(bool use_object_streams) override;

private:
    bool CanLinearize() const override { return true; }
};

}  // namespace vnx::SDF
