#pragma once

#include <cmath>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Common/Matrix2D.h"
#include "Common/ScopeExit.h"

namespace vnx::pdf2svg {

/// The markup of a page while it is composed: the text, the groups that are open in it, and the names it defines.
class PageBody {
public:
    /// At the end.
    std::string TakeText() { return std::move(m_text); }

    /// Makes what is written next lie in the space that `ctm` leads from, by a group if need be. Call it outside of
    /// `Write`. False, and nothing happens, when all of that space is flat and can't be seen.
    bool PlaceAt(const Common::Matrix2D& ctm);
    /// Where the groups that are open lead.
    const Common::Matrix2D& GetMatrix() const { return m_matrix; }
    /// How large a unit of that space is on the page, in points.
    double GetPageScale(const Common::Matrix2D& ctm) const {
        return m_page_scale * std::sqrt(std::abs(ctm.Determinant()));
    }

    /// For a saved graphics state ("q") or a form ("frm"). Its end closes all groups that were opened since. Of a group
    /// that stayed empty nothing is left.
    void BeginLevel(std::string_view kind);
    /// Does nothing when no level is open.
    void EndLevel();
    /// Cuts off all that is written until the level's end. `shapes` lie in the space of `GetMatrix`.
    void Clip(std::string_view shapes, bool is_winding = true, std::string_view clip_attributes = "");

    /// `work(std::string& text)` appends to the page. When it throws, all that it wrote is taken back.
    template <class Work>
    void Write(Work&& work) {
        if (m_text.size() > e_large_text)
            m_text.reserve(e_room_for_large_text);
        Common::ScopeExit undo([this, size = m_text.size()] { TakeBack(size); });
        work(m_text);
        undo.Dismiss();
    }
    /// Lets `work` write with groups of its own, which begin with `matrix`: for what is shown elsewhere, too.
    template <class Work>
    void WriteApart(const Common::Matrix2D& matrix, double page_scale, Work&& work) {
        m_levels.push_back(m_groups.size());
        const auto restore = [this, outside = m_matrix, first = m_first_level, scale = m_page_scale] {
            m_levels.resize(m_first_level);
            m_first_level = first;
            EndLevel();
            m_matrix = outside;
            m_page_scale = scale;
        };
        m_first_level = m_levels.size();
        m_matrix = matrix;
        m_page_scale = page_scale;
        Common::TryFinally(work, restore);
    }

    /// "clp1", "clp2"... The groups "q", "xfrm" and "frm" are numbered together.
    std::string MakeId(std::string_view kind);
    /// What the page defines already, by any key that tells it apart. Null when there is none.
    const std::string* FindId(const std::string& key) const;
    /// For what is being written.
    void RememberId(const std::string& key, const std::string& id) { m_ids[key] = {id, m_text.size()}; }

private:
    /// Room that isn't used is never touched, and growing step by step takes up to three times what is written.
    static constexpr size_t e_large_text = 1 << 20, e_room_for_large_text = 64 << 20;

    struct Group {
        size_t start, content_start;  ///< in the text
        Common::Matrix2D outside;
        bool only_transforms;
    };
    struct Id {
        std::string text;
        size_t position;
    };

    /// `start`: of what goes with the group, should it stay empty.
    void BeginGroup(size_t start, std::string_view attributes, const Common::Matrix2D& matrix, bool only_transforms);
    void EndGroup();
    void TakeBack(size_t size);

    std::string m_text;
    std::vector<Group> m_groups;
    std::vector<size_t> m_levels = {0};  ///< the number of groups around each
    size_t m_first_level = 1;            ///< those before it are closed by others
    Common::Matrix2D m_matrix;
    double m_page_scale = 1;
    std::map<std::string, int, std::less<>> m_counters;
    std::unordered_map<std::string, Id> m_ids;
};

}  // namespace vnx::pdf2svg
