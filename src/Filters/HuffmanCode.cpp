#include "Filters/HuffmanCode.h"

#include <algorithm>
#include <vector>

namespace vnx::Filters {
namespace {

constexpr uint8_t e_max_length = 15;

struct Node {
    uint64_t weight;
    size_t symbol = 0;
    size_t parent = 0;
    uint8_t depth = 0;
};

/// Builds the tree over the leaves, which are sorted by weight, and sets their depths. Returns the greatest.
uint8_t SetDepths(std::vector<Node>& nodes) {
    const size_t leaves = nodes.size();
    // Inner nodes are made in order of weight too, so the lightest node is at the head of one of two queues.
    for (size_t leaf = 0, inner = leaves; nodes.size() < 2 * leaves - 1;) {
        uint64_t weight = 0;
        for (int child = 0; child < 2; ++child) {
            const bool takes_leaf =
                leaf < leaves && (inner == nodes.size() || nodes[leaf].weight <= nodes[inner].weight);
            Node& lightest = nodes[takes_leaf ? leaf++ : inner++];
            lightest.parent = nodes.size();
            weight += lightest.weight;
        }
        nodes.push_back({weight});
    }
    for (size_t i = nodes.size() - 1; i-- > 0;)
        nodes[i].depth = nodes[nodes[i].parent].depth + 1;
    nodes.resize(leaves);
    return std::ranges::max(nodes, {}, &Node::depth).depth;
}

uint16_t Reversed(unsigned bits, int length) {
    uint16_t reversed = 0;
    for (; length > 0; --length, bits >>= 1)
        reversed = reversed << 1 | (bits & 1);
    return reversed;
}

}  // namespace

HuffmanCode::HuffmanCode(std::span<const uint32_t> counts) {
    std::vector<Node> leaves;
    leaves.reserve(2 * counts.size());
    for (size_t symbol = 0; symbol < counts.size(); ++symbol)
        if (counts[symbol] > 0 || symbol < 2)  // a complete code has two words at least
            leaves.push_back({counts[symbol], symbol});
    std::ranges::stable_sort(leaves, {}, &Node::weight);

    // Making the rarest symbols less rare flattens the tree, and costs next to nothing.
    for (uint64_t least = 2; SetDepths(leaves) > e_max_length; least *= 2)
        for (Node& leaf : leaves)
            leaf.weight = std::max(leaf.weight, least);

    for (const Node& leaf : leaves)
        m_words[leaf.symbol].length = leaf.depth;
    AssignWords();
}

/// The canonical code: shorter words first, and words of one length in the order of their symbols.
void HuffmanCode::AssignWords() {
    std::array<unsigned, e_max_length + 1> counts{}, next{};
    for (const Word& word : m_words)
        ++counts[word.length];
    for (int length = 2; length <= e_max_length; ++length)
        next[length] = (next[length - 1] + counts[length - 1]) << 1;
    for (Word& word : m_words)
        word.bits = Reversed(next[word.length]++, word.length);
}

}  // namespace vnx::Filters
