#include "DLA/Lines/Formulas.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <ranges>
#include <unordered_map>

#include "Common/Ascii.h"
#include "DLA/BoxGrid.h"
#include "DLA/Geometry.h"
#include "SDF/Obj.h"

namespace vnx::DLA {
namespace {

/// A word with the box of its ink: that of the region is as high as its font, and the brackets of TeX have one font for
/// all sizes.
struct Word {
    TextNode* node;
    CommonRect ink;
    double baseline;
    uint32_t run = 0;
};

/// Words that follow each other on one baseline.
struct Run {
    CommonRect box;  ///< Around the ink.
    double baseline;
    std::vector<const TextNode*> words;
    size_t length = 0, letter_count = 0;  ///< Neither letters in fonts of mathematics nor indices count as such.
    bool has_signs = false;               ///< Of mathematics.
    bool is_tall = false;                 ///< A bracket, root or sum that is higher than a line.
    bool is_prose = false;
    bool is_taken = false;
};

/// Remembers what it has seen of the names.
class MathFonts {
public:
    bool Has(const SDF::Obj* font) {
        const auto [place, is_new] = m_known.try_emplace(font);
        if (is_new && font)
            place->second = HasMathName(Ascii::ToLowerCase(font->FindName("BaseFont")));
        return place->second;
    }

private:
    static bool HasMathName(std::string_view name) {
        constexpr std::string_view starts[] = {"cmmi", "cmsy", "cmex", "cmbsy", "lmmi",  "lmsy",    "lmex",   "msam",
                                               "msbm", "eufm", "eusm", "euex",  "txmi",  "txsy",    "txex",   "rtxmi",
                                               "pxmi", "pxsy", "pxex", "rpxmi", "ntxmi", "ntxsy",   "ntxex",  "mtmi",
                                               "mtsy", "mtex", "rsfs", "esint", "pazo",  "fourier", "symbol", "stmary"};
        name.remove_prefix(name.find('+') + 1);  // of a subset
        return name.find("math") != name.npos ||
               std::ranges::any_of(starts, [&](std::string_view start) { return name.starts_with(start); });
    }

    std::unordered_map<const SDF::Obj*, bool> m_known;
};

bool IsMathSign(char16_t c) { return c == u'=' || c == u'+' || c == 0xD7 || (c >= 0x2200 && c < 0x2300); }
/// Of any script, but none of the signs, arrows and private characters.
bool IsLetter(char16_t c) {
    return c < 0x80 ? Ascii::IsLetter(c)
                    : c >= 0xC0 && c != 0xD7 && c != 0xF7 && (c < 0x2000 || c >= 0x2C00) && (c < 0xE000 || c >= 0xF900);
}

bool IsFormulaNumber(const Run& run) {
    std::u16string text;
    for (const TextNode* word : run.words)
        text += word->m_text.View();
    return text.size() >= 3 && text.size() <= 10 && text.front() == u'(' && text.back() == u')';
}

/// The size in which most of the page is written.
double FindUsualSize(const std::vector<Word>& words) {
    std::map<double, size_t> lengths;
    for (const Word& word : words)
        lengths[word.node->m_style.m_font_size] += word.node->m_text.GetLength();
    const auto usual = std::ranges::max_element(lengths, {}, [](const auto& entry) { return entry.second; });
    return usual == lengths.end() ? 0 : usual->first;
}

/// What stands above or below the bar of a fraction.
struct Part {
    void Add(const CommonRect& ink) {
        box = ink_width > 0 ? UniteBoxes(box, ink) : ink;
        ink_width += ink.Width();
    }

    CommonRect box;
    double ink_width = 0;
};

class FormulaFinder {
public:
    FormulaFinder(Grouping<TextNode>& nodes, double rotation);

    std::vector<Cutout> Find(Grouping<PathSegment>& rules);
    const std::vector<uint32_t>& GetTakenWords() const { return m_taken_words; }

private:
    struct Formula {
        CommonRect box;
        std::vector<uint32_t> runs;
    };

    void CollectRuns();
    void FindProse();
    uint32_t FindRun(const Word& word) const;
    bool IsWithinProse(const Run& run) const;
    std::optional<Formula> FindFraction(const PathSegment& rule) const;
    void Add(uint32_t run, Formula& formula);
    bool BelongsTo(const Run& run, const CommonRect& formula) const;
    void Grow(Formula& formula);
    void AddNumbers(Formula& formula);
    bool IsInTable(const CommonRect& formula, const Grouping<PathSegment>& rules) const;
    bool StandsAlone(const Formula& formula) const;
    Cutout MakeCutout(const Formula& formula);

    std::vector<Word> m_words;
    double m_size = 0;
    std::vector<Run> m_runs;
    std::vector<CommonRect> m_word_boxes, m_run_boxes;
    std::optional<BoxGrid> m_word_grid, m_run_grid;
    std::vector<uint32_t> m_taken_words;
};

FormulaFinder::FormulaFinder(Grouping<TextNode>& nodes, double rotation) {
    const auto frame = Common::Matrix2D::RotationMatrix(rotation);
    for (TextNode& node : nodes)
        if (std::abs(node.m_angle - rotation) < 1e-6) {
            const double baseline = frame.Mult(node.m_origin).y;
            const CommonRect& box = node.m_bbox;
            m_words.push_back({
                &node, {box.x1, baseline + node.m_ink_bottom, box.x2, baseline + node.m_ink_top},
                 baseline
            });
        }
    std::ranges::sort(m_words, {}, [](const Word& word) { return word.node->m_id; });
    m_size = FindUsualSize(m_words);
    CollectRuns();
    for (const Word& word : m_words)
        m_word_boxes.push_back(word.ink);
    for (const Run& run : m_runs)
        m_run_boxes.push_back(run.box);
    m_word_grid.emplace(m_word_boxes);
    m_run_grid.emplace(m_run_boxes);
    FindProse();
}

/// A line goes on behind a root or a fraction within it, so the last few runs are asked.
uint32_t FormulaFinder::FindRun(const Word& word) const {
    const auto is_near = [&](double gap) { return gap > -0.5 * m_size && gap < 1.2 * m_size; };
    std::optional<CommonRect> between;
    for (size_t place = m_runs.size(); place > 0 && place + 8 > m_runs.size(); --place) {
        const Run& run = m_runs[place - 1];
        const double next = between ? between->x1 : word.ink.x1, last = between ? between->x2 : run.box.x2;
        if (!run.is_tall && std::abs(run.baseline - word.baseline) < 0.45 * m_size && is_near(next - run.box.x2) &&
            is_near(word.ink.x1 - std::max(run.box.x2, last)))
            return static_cast<uint32_t>(place - 1);
        between = between ? UniteBoxes(*between, run.box) : run.box;
    }
    return static_cast<uint32_t>(m_runs.size());
}

void FormulaFinder::CollectRuns() {
    MathFonts math_fonts;
    for (Word& word : m_words) {
        const std::u16string_view text = word.node->m_text.View();
        const bool is_math = math_fonts.Has(word.node->m_style.m_font);
        // Signs have sizes of their own, letters that of a heading.
        const bool has_letters = std::ranges::any_of(text, [](char16_t c) { return IsLetter(c) || Ascii::IsDigit(c); });
        const double size = is_math && !has_letters ? m_size : std::max(m_size, word.node->m_style.m_font_size);
        const bool is_tall = word.ink.Height() > 1.15 * size && (is_math || !has_letters);
        word.run = is_tall ? static_cast<uint32_t>(m_runs.size()) : FindRun(word);
        if (word.run == m_runs.size())
            m_runs.push_back({word.ink, word.baseline});
        Run& run = m_runs[word.run];
        run.box = UniteBoxes(run.box, word.ink);
        run.words.push_back(word.node);
        run.length += text.size();
        if (!is_math && word.node->m_style.m_font_size > 0.85 * m_size)
            run.letter_count += static_cast<size_t>(std::ranges::count_if(text, IsLetter));
        run.has_signs |= is_math || std::ranges::any_of(text, IsMathSign);
        run.is_tall |= is_tall;
    }
}

/// The last line of a paragraph may be short: it begins where the one above does, or where that has the text behind a
/// bullet.
void FormulaFinder::FindProse() {
    for (Run& run : m_runs)
        run.is_prose = run.letter_count >= 12 && 5 * run.letter_count >= 3 * run.length;
    const auto continues = [&](const Run& run, const Run& above) {
        const auto has_its_edge = [&](const TextNode* word) {
            return std::abs(word->m_bbox.x1 - run.words.front()->m_bbox.x1) < 0.3 * m_size;
        };
        return above.is_prose && above.baseline > run.baseline + 0.5 * m_size &&
               std::ranges::any_of(above.words | std::views::take(2), has_its_edge);
    };
    std::vector<Run*> ends;
    for (Run& run : m_runs) {
        const double left = run.box.x1, top = run.box.y2;
        const std::vector<uint32_t> above = m_run_grid->FindTouching({left, top, left, top + 0.9 * m_size});
        if (!run.is_prose && !run.is_tall &&
            std::ranges::any_of(above, [&](uint32_t place) { return continues(run, m_runs[place]); }))
            ends.push_back(&run);
    }
    for (Run* end : ends)
        end->is_prose = true;
}

bool FormulaFinder::IsWithinProse(const Run& run) const {
    return std::ranges::any_of(m_run_grid->FindTouching(Grown(run.box, m_size)), [&](uint32_t place) {
        const Run& other = m_runs[place];
        return other.is_prose && GapY(run.box, other.box) < -0.3 * std::min(run.box.Height(), other.box.Height());
    });
}

/// The rule is as long as the longer of the two parts, which stand close to it.
std::optional<FormulaFinder::Formula> FormulaFinder::FindFraction(const PathSegment& rule) const {
    const CommonRect& bar = rule.m_bbox;
    if (rule.m_kind != Region::e_horizontal || bar.Width() < 0.3 * m_size || bar.Width() > 40 * m_size)
        return std::nullopt;
    Formula fraction{bar, {}};
    Part numerator, denominator;
    const double reach = 0.75 * m_size;  // an index may hang between the words and the bar
    for (const uint32_t place : m_word_grid->FindTouching({bar.x1, bar.y1 - reach, bar.x2, bar.y2 + reach})) {
        const Word& word = m_words[place];
        const CommonRect& ink = word.ink;
        if (ink.x1 < bar.x1 - 0.2 * m_size || ink.x2 > bar.x2 + 0.2 * m_size || m_runs[word.run].is_prose) {
            if (GapY(ink, bar) > 0.45 * m_size)
                continue;  // the next line
            return std::nullopt;
        }
        if (ink.y1 < bar.y1 - 0.1 * m_size && ink.y2 > bar.y2 + 0.1 * m_size)
            return std::nullopt;
        (ink.y1 + ink.y2 > 2 * bar.y1 ? numerator : denominator).Add(ink);
        if (std::ranges::find(fraction.runs, word.run) == fraction.runs.end())
            fraction.runs.push_back(word.run);
    }
    const bool is_filled = std::max(numerator.ink_width, denominator.ink_width) > 0.5 * bar.Width();
    const bool is_as_long = std::max(numerator.box.Width(), denominator.box.Width()) > bar.Width() - 0.5 * m_size;
    if (numerator.ink_width == 0 || denominator.ink_width == 0 || !is_filled || !is_as_long)
        return std::nullopt;
    return fraction;
}

void FormulaFinder::Add(uint32_t run, Formula& formula) {
    m_runs[run].is_taken = true;
    formula.runs.push_back(run);
    formula.box = UniteBoxes(formula.box, m_runs[run].box);
}

bool FormulaFinder::BelongsTo(const Run& run, const CommonRect& formula) const {
    const double gap_x = GapX(run.box, formula), gap_y = GapY(run.box, formula);
    const bool stands_beside = gap_y < -0.3 * std::min(run.box.Height(), formula.Height());
    return stands_beside ? gap_x < (run.has_signs ? 2.2 : 1.5) * m_size
                         : gap_x < 0 && gap_y < (run.has_signs ? 0.9 : 0.35) * m_size;
}

void FormulaFinder::Grow(Formula& formula) {
    for (size_t count = 0; count != formula.runs.size();) {
        count = formula.runs.size();
        const CommonRect& box = formula.box;
        const CommonRect reach(box.x1 - 2.2 * m_size, box.y1 - 0.9 * m_size, box.x2 + 2.2 * m_size,
                               box.y2 + 0.9 * m_size);
        for (const uint32_t place : m_run_grid->FindTouching(reach))
            if (const Run& run = m_runs[place]; !run.is_taken && !run.is_prose && BelongsTo(run, box))
                Add(place, formula);
    }
}

/// "(12)" at the end of each line.
void FormulaFinder::AddNumbers(Formula& formula) {
    const CommonRect& box = formula.box;
    std::vector<uint32_t> behind = m_run_grid->FindTouching({box.x2, box.y1, box.x2 + 40 * m_size, box.y2});
    std::erase_if(behind, [&](uint32_t place) { return m_runs[place].box.x1 < box.x2; });
    std::ranges::stable_sort(behind, {}, [&](uint32_t place) { return m_runs[place].box.x1; });
    for (const uint32_t place : behind) {
        if (m_runs[place].is_taken || !IsFormulaNumber(m_runs[place]))
            break;
        Add(place, formula);
    }
}

/// Tables have rules as wide as themselves, and columns beside each other.
bool FormulaFinder::IsInTable(const CommonRect& formula, const Grouping<PathSegment>& rules) const {
    const CommonRect around = Grown(formula, 0.7 * m_size);
    const auto is_table_rule = [&](const PathSegment& rule) {
        return rule.m_kind == Region::e_horizontal && BoxesTouch(rule.m_bbox, around) &&
               rule.GetWidth() > 0.8 * formula.Width();
    };
    const auto is_other_cell = [&](uint32_t place) { return !m_runs[place].is_taken && !m_runs[place].is_prose; };
    const CommonRect left(formula.x1 - 5 * m_size, formula.y1, formula.x1, formula.y2);
    return std::ranges::count_if(rules, is_table_rule) > 1 ||
           std::ranges::count_if(m_run_grid->FindTouching(left), is_other_cell) > 2;
}

bool FormulaFinder::StandsAlone(const Formula& formula) const {
    const auto overlaps_prose = [&](uint32_t place) {
        const Run& run = m_runs[place];
        return run.is_prose && GapY(run.box, formula.box) < -0.5 * run.box.Height();
    };
    return std::ranges::any_of(formula.runs, [&](uint32_t run) { return m_runs[run].has_signs; }) &&
           !std::ranges::all_of(formula.runs, [&](uint32_t run) { return m_runs[run].is_tall; }) &&
           std::ranges::none_of(m_run_grid->FindTouching(formula.box), overlaps_prose);
}

/// In the order of the content, which is how somebody wrote it.
Cutout FormulaFinder::MakeCutout(const Formula& formula) {
    std::vector<std::pair<const TextNode*, uint32_t>> words;  // with their runs
    for (const uint32_t run : formula.runs)
        for (const TextNode* word : m_runs[run].words)
            words.emplace_back(word, run);
    std::ranges::sort(words, {}, [](const auto& word) { return word.first->m_id; });

    Cutout cutout(Region::e_last_id, Region::e_text, Grown(formula.box, 1));
    for (size_t i = 0; i < words.size(); ++i) {
        const auto& [word, run] = words[i];
        if (i > 0 && (run != words[i - 1].second || !AreAdjacentRuns(*words[i - 1].first, *word)))
            cutout.m_text.PushBack(u' ');
        cutout.m_text += word->m_text;
        m_taken_words.push_back(word->m_id);
    }
    cutout.m_style.m_font_size = cutout.m_style.m_text_height = m_size;
    return cutout;
}

std::vector<Cutout> FormulaFinder::Find(Grouping<PathSegment>& rules) {
    std::vector<Formula> seeds;
    for (uint32_t place = 0; place < m_runs.size(); ++place)
        if (m_runs[place].is_tall)
            seeds.push_back({m_runs[place].box, {place}});
    for (const PathSegment& rule : rules)
        if (auto fraction = FindFraction(rule))
            seeds.push_back(std::move(*fraction));

    std::vector<Cutout> cutouts;
    for (const Formula& seed : seeds) {
        if (std::ranges::any_of(seed.runs,
                                [&](uint32_t run) { return m_runs[run].is_taken || IsWithinProse(m_runs[run]); }))
            continue;
        Formula formula{seed.box, {}};
        for (const uint32_t run : seed.runs)
            Add(run, formula);
        Grow(formula);
        if (!StandsAlone(formula) || IsInTable(formula.box, rules))
            continue;
        AddNumbers(formula);
        cutouts.push_back(MakeCutout(formula));
    }
    return cutouts;
}

}  // namespace

std::vector<Cutout> TakeFormulas(Grouping<TextNode>& words, Grouping<PathSegment>& rules, double rotation) {
    FormulaFinder finder(words, rotation);
    std::vector<Cutout> formulas = finder.Find(rules);
    for (const uint32_t id : finder.GetTakenWords())
        words.EraseById(id);
    for (const PathSegment& rule : rules)
        if (std::ranges::any_of(formulas,
                                [&](const Cutout& formula) { return formula.m_bbox.ContainsRect(rule.m_bbox); }))
            rules.EraseById(rule.m_id);
    return formulas;
}

}  // namespace vnx::DLA
