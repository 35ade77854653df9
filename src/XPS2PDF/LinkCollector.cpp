#include "XPS2PDF/LinkCollector.h"

#include <map>
#include <optional>

#include "Common/Limits.h"
#include "PDF/Action.h"
#include "PDF/Annots/Link.h"
#include "PDF/Bookmark.h"
#include "PDF/Date.h"
#include "PDF/Destination.h"
#include "PDF/PDFDocInfo.h"
#include "SDF/Damage.h"
#include "XPS/URI.h"

namespace vnx::xps2pdf {
namespace {

/// Points in a unit of XPS.
constexpr double e_points = 0.75;

/// An element begun and not yet ended that is a link, or that links may lead to.
struct Place {
    std::string uri;
    std::string target;  ///< what stands behind "#"
    std::string name;
    std::optional<CommonRect> area;
};

struct Link {
    PDF::Page page;
    int page_number;
    CommonRect area;
    std::string document;     ///< the fixed document that the link stands in
    std::string target_part;  ///< empty for an address
    std::string target;       ///< the whole address, or what stands behind "#"
};

struct Anchor {
    PDF::Page page;
    double top;
};

/// For a bookmark whose page the package doesn't tell.
Link AsLink(const xps::OutlineEntry& entry) {
    Link link{PDF::Page()};
    const bool is_address = xps::IsWebAddress(entry.target_part);
    link.target = is_address ? entry.target_part : entry.target_name;
    if (!is_address)
        link.target_part = link.document = entry.target_part;
    return link;
}

UString ToText(const std::string& utf8) { return UString::FromUtf8(utf8); }

}  // namespace

struct LinkCollector::Impl {
    Impl(PDF::PDFDoc& target, xps::Package& source) : doc(target), package(source) {}

    void AddLink(const Place& place);
    const Anchor* FindAnchor(const Link& link) const;
    PDF::Action MakeAction(const Link& link);
    PDF::Page FindPage(int page_number) const;

    PDF::PDFDoc& doc;
    xps::Package& package;

    PDF::Page page;
    const xps::PageContent* content = nullptr;
    int page_number = 0;
    std::map<int, PDF::Page> pages;  ///< by their numbers in the package

    std::vector<bool> begun;    ///< for each element whether it has a place
    std::vector<Place> places;  ///< innermost last
    size_t first_place = 0;     ///< the first that areas count for

    std::vector<Link> links;
    std::map<std::pair<std::string, std::string>, Anchor> anchors;  ///< by fixed document and name
};

LinkCollector::LinkCollector(PDF::PDFDoc& doc, xps::Package& package) : mp_impl(std::make_unique<Impl>(doc, package)) {}
LinkCollector::~LinkCollector() = default;

void LinkCollector::BeginPage(const PDF::Page& page, const xps::PageContent& content, int page_number) {
    mp_impl->page = page;
    mp_impl->content = &content;
    mp_impl->page_number = page_number;
    mp_impl->pages[page_number] = page;
    mp_impl->begun.clear();
    mp_impl->places.clear();
    mp_impl->first_place = 0;
}

void LinkCollector::Begin(const xps::Element& element) {
    const bool has_place = !element.navigate_uri.empty() || !element.name.empty();
    mp_impl->begun.push_back(has_place);
    if (has_place)
        mp_impl->places.push_back({element.navigate_uri, element.link_target, element.name, {}});
}

void LinkCollector::End() {
    const bool has_place = mp_impl->begun.back();
    mp_impl->begun.pop_back();
    if (!has_place)
        return;
    const Place place = std::move(mp_impl->places.back());
    mp_impl->places.pop_back();
    if (!place.area)
        return;
    if (!place.name.empty())
        mp_impl->anchors.try_emplace({mp_impl->content->document, place.name}, mp_impl->page, place.area->y2);
    if (!place.uri.empty())
        mp_impl->AddLink(place);
}

void LinkCollector::Impl::AddLink(const Place& place) {
    Link link{page, page_number, *place.area, content->document, "", place.target};
    if (place.uri.find(':') != std::string::npos)
        link.target = place.target.empty() ? place.uri : place.uri + "#" + place.target;
    else if (!Common::SurviveDamage([&] { link.target_part = xps::URI::Resolve(content->source, place.uri); }))
        return;
    links.push_back(std::move(link));
}

bool LinkCollector::IsMeasuring() const { return mp_impl->places.size() > mp_impl->first_place; }

void LinkCollector::Extend(const CommonRect& area) {
    for (size_t i = mp_impl->first_place; i < mp_impl->places.size(); ++i) {
        std::optional<CommonRect>& whole = mp_impl->places[i].area;
        if (whole)
            whole->UnionWith(area);
        else
            whole = area;
    }
}

LinkCollector::Apart::Apart(LinkCollector& links) : m_links(links), m_outer(links.mp_impl->first_place) {
    links.mp_impl->first_place = links.mp_impl->places.size();
}
LinkCollector::Apart::~Apart() { m_links.mp_impl->first_place = m_outer; }

/// Of several elements with that name, the one in the document that the link names, or in its own.
const Anchor* LinkCollector::Impl::FindAnchor(const Link& link) const {
    for (const std::string& document : {link.target_part, link.document})
        if (const auto found = anchors.find({document, link.target}); found != anchors.end())
            return &found->second;
    for (const auto& [document_and_name, anchor] : anchors)
        if (document_and_name.second == link.target)
            return &anchor;
    return nullptr;
}

PDF::Page LinkCollector::Impl::FindPage(int number) const {
    const auto found = pages.find(number);
    return found == pages.end() ? PDF::Page() : found->second;
}

/// Not valid for a link that leads nowhere, or to a page that isn't there yet.
PDF::Action LinkCollector::Impl::MakeAction(const Link& link) {
    if (link.target_part.empty())
        return PDF::Action::CreateURI(doc.GetSDFDoc(), link.target);
    if (const Anchor* const anchor = FindAnchor(link))
        return PDF::Action::CreateGoto(PDF::Destination::CreateFitBH(anchor->page, anchor->top));
    int number = package.FindTarget(link.target_part, link.target);
    if (number == 0)
        number = package.FindTarget(link.document, link.target);
    const PDF::Page target = FindPage(number);
    return target.IsValid() ? PDF::Action::CreateGoto(PDF::Destination::CreateFit(target)) : PDF::Action();
}

void LinkCollector::CreateAnnotations() {
    std::vector<Link> pending;
    for (Link& link : mp_impl->links) {
        const auto create = [&] {
            const PDF::Action action = mp_impl->MakeAction(link);
            if (!action.IsValid())
                return pending.push_back(std::move(link));
            auto annot = PDF::Annots::Link::Create(mp_impl->doc.GetSDFDoc(), link.area, action);
            annot.SetBorderStyle(PDF::Annot::BorderStyle(PDF::Annot::BorderStyle::e_underline, 0));
            link.page.AnnotPushBack(annot.GetSDFObj());
        };
        Common::SurviveDamage(create, [&](const Common::Exception& error) {
            SDF::NoteDamage(mp_impl->doc.GetSDFDoc(), {error.GetMessage(), link.page_number, "link"});
        });
    }
    mp_impl->links = std::move(pending);
}

void LinkCollector::CreateBookmarks() {
    struct Level {
        int level;
        PDF::Bookmark bookmark;
    };
    std::vector<Level> open;  // the last entry, and those that it stands in
    const auto add = [&](const xps::OutlineEntry& entry) {
        const auto bookmark = PDF::Bookmark::Create(mp_impl->doc, ToText(entry.description));
        while (!open.empty() &&
               (open.back().level >= entry.level || open.size() >= Common::Limits::e_max_outline_depth))
            open.pop_back();
        if (open.empty())
            mp_impl->doc.AddRootBookmark(bookmark);
        else
            open.back().bookmark.AddChild(bookmark);
        open.push_back({entry.level, bookmark});

        if (const PDF::Page page = mp_impl->FindPage(entry.page_number); page.IsValid()) {
            const CommonRect visible = page.GetBox(PDF::Page::e_crop);
            open.back().bookmark.SetAction(PDF::Action::CreateGoto(PDF::Destination::CreateXYZ(
                page, e_points * entry.position.x, visible.y2 - e_points * entry.position.y, 0)));
        } else if (const PDF::Action action = mp_impl->MakeAction(AsLink(entry)); action.IsValid()) {
            open.back().bookmark.SetAction(action);
        }
    };
    for (const xps::OutlineEntry& entry : mp_impl->package.GetDocumentStructure().outline) {
        Common::SurviveDamage([&] { add(entry); },
                              [&](const Common::Exception& error) {
                                  SDF::NoteDamage(mp_impl->doc.GetSDFDoc(), {error.GetMessage(), 0, "bookmark"});
                              });
    }
}

void SetDocumentInfo(PDF::PDFDoc& doc, const xps::CoreProperties& properties) {
    PDF::PDFDocInfo info = doc.GetDocInfo();
    const struct {
        const std::string& text;
        UString (PDF::PDFDocInfo::*get)() const;
        void (PDF::PDFDocInfo::*set)(const UString&);
    } texts[] = {
        {properties.creator,  &PDF::PDFDocInfo::GetAuthor,   &PDF::PDFDocInfo::SetAuthor  },
        {properties.keywords, &PDF::PDFDocInfo::GetKeywords, &PDF::PDFDocInfo::SetKeywords},
        {properties.subject,  &PDF::PDFDocInfo::GetSubject,  &PDF::PDFDocInfo::SetSubject },
        {properties.title,    &PDF::PDFDocInfo::GetTitle,    &PDF::PDFDocInfo::SetTitle   },
    };
    for (const auto& [text, get, set] : texts)
        if (!text.empty() && (info.*get)().Empty())
            (info.*set)(ToText(text));
    if (const auto created = PDF::Date::FromISO8601(properties.created))
        info.SetCreationDate(*created);
    if (const auto modified = PDF::Date::FromISO8601(properties.modified))
        info.SetModDate(*modified);
}

}  // namespace vnx::xps2pdf
