#include "DLA/Tables/Expansion/TableExpansion.h"

#include <algorithm>

#include "DLA/Tables/Expansion/JoinRows.h"
#include "DLA/Tables/Expansion/TitleRows.h"
#include "DLA/Tables/Expansion/VerticalExpansion.h"

namespace vnx::DLA {
namespace {

using Position = WorkingList::Position;

void AbsorbLeftOverhangs(WorkingList& list) {
    list.VisitTables([&](Position table) {
        const PathGroup* grid = list.FindGrid(**table);
        for (const Position group : list.FindLeftOverhangs(**table))
            if (IdsInterleave(**group, **table)) {
                list.SplitAroundTable(**group, **table, grid);
                list.Absorb(table, group);
            }
        list.Sort();
    });
}

void AbsorbRightSingles(WorkingList& list) {
    list.VisitTables([&](Position table) {
        for (const Position group : list.FindRightNeighbours(**table))
            if ((*group)->GetChildren().size() == 1 && IdsAdjoinOrInterleave(**table, **group))
                list.Absorb(table, group);
        list.Sort();
    });
}

void MergeStackedTables(WorkingList& list) {
    list.VisitTables([&](Position table) {
        const PathGroup* grid = list.FindGrid(**table);
        for (Position next = std::next(table); next != list.end();) {
            const CommonRect &box = (*table)->m_bbox, &next_box = (*next)->m_bbox;
            if (!WorkingList::IsTable(next) || HorizontalOverlap(box, next_box) <= 0) {
                ++next;
                continue;
            }
            const double height = FirstWideRow(**next).front()->GetHeight(), gap = box.y1 - next_box.y2;
            const PathGroup* next_grid = list.FindGrid(**next);
            if (gap >= 0.6 * height || gap <= -2 || (grid && next_grid && grid != next_grid))
                return;
            list.Absorb(table, next);
            grid = list.FindGrid(**table);
            next = std::next(table);
        }
    });
    list.Sort();
}

void DemoteSingleRowTables(WorkingList& list) {
    list.VisitTables([](Position table) {
        const TextLines& lines = (*table)->GetChildren();
        if (AreOnSameRow(*lines.front(), *lines.back()))
            (*table)->m_label = Region::e_paragraph;
    });
}

void MergeOverlapping(WorkingList& list) {
    for (bool has_merged = true; std::exchange(has_merged, false); list.Sort())
        for (Position place = list.begin(); place != list.end(); ++place)
            for (Position next = std::next(place); next != list.end();) {
                if (OverlapClearly(**place, **next)) {
                    list.Absorb(place, next);
                    next = std::next(place);
                    has_merged = true;
                } else if ((*place)->m_bbox.y1 > (*next)->m_bbox.y2) {
                    break;
                } else {
                    ++next;
                }
            }
}

Grouping<TextLineGroup> ExpandOnce(const Grouping<TextLineGroup>& groups, const Grouping<PathGroup>& table_grids,
                                   std::span<const CommonRect> row_borders) {
    Grouping<TextLineGroup> result;
    for (const TextLineGroup& group : groups)
        if (!group.GetChildren().empty())
            result.Add(group);
    WorkingList list(result, table_grids, row_borders);
    AbsorbLeftOverhangs(list);
    AbsorbRightSingles(list);
    JoinRows(list);
    ExpandUpward(list);
    ExpandDownward(list);
    SplitAtFullWidthRows(list);
    PeelTitleRows(list);
    MergeStackedTables(list);
    DemoteSingleRowTables(list);
    MergeOverlapping(list);
    for (TextLineGroup& group : result)
        group.UpdateProperties();
    return result;
}

}  // namespace

Grouping<TextLineGroup> ExpandTables(const Grouping<TextLineGroup>& paragraphs_and_tables,
                                     const Grouping<PathGroup>& table_grids, std::span<const CommonRect> row_borders) {
    // What the first round joins, the second can join with others.
    return ExpandOnce(ExpandOnce(paragraphs_and_tables, table_grids, row_borders), table_grids, row_borders);
}

}  // namespace vnx::DLA
