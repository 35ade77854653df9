#pragma once

#include <set>

#include "SDF/Obj.h"

namespace vnx::SDF {

class CacheInvalidator;

/// Stands for a page as it was when something was cached for it, and tells whether that still holds.
/// What the page inherits is part of it; annotations and other pages are not.
class CacheIdentifier {
public:
    /// `page` must be an indirect object.
    explicit CacheIdentifier(Obj* page);
    virtual ~CacheIdentifier();

    CacheIdentifier(const CacheIdentifier&) = delete;
    CacheIdentifier& operator=(const CacheIdentifier&) = delete;

    /// Null once the page is freed or its document destroyed.
    Obj* GetPage() const;
    /// Whether anything that the page depends on has changed, or the page is gone. Once true, always true.
    bool IsInvalid();
    /// Found on first use, and never again.
    const std::set<const Obj*>& GetDependencies();

protected:
    /// Whether this entry of a page, or of a node above it, has no bearing on what is cached.
    virtual bool IsIgnoredEntry(std::string_view key) const {
        return key == "Annots" || key == "Kids" || key == "Count";
    }

private:
    friend class CacheInvalidator;

    Indirect* mp_page;
    std::set<const Obj*> m_dependencies;
};

/// The key of a page's thumbnail.
class ThumbCacheIdentifier : public CacheIdentifier {
public:
    using CacheIdentifier::CacheIdentifier;
};

/// The key of a page's display list, which is recorded unrotated.
class DispCacheIdentifier : public CacheIdentifier {
public:
    using CacheIdentifier::CacheIdentifier;

protected:
    bool IsIgnoredEntry(std::string_view key) const override {
        return key == "Rotate" || CacheIdentifier::IsIgnoredEntry(key);
    }
};

/// Whether it says that it is a page, or a node above pages.
bool IsPageTreeNode(const Obj& obj);

}  // namespace vnx::SDF
