#pragma once

#include <atomic>
#include <cstdint>

#include "Common/Export.h"

/// How far a file may take us. Each limit lies well above what sound documents need.
namespace vnx::Common::Limits {

// Depths: each level costs stack, and a host's threads may have little of it.

/// Arrays and dictionaries inside each other.
inline constexpr int e_max_syntax_nesting = 999;
/// Every recursion without a limit of its own.
inline constexpr int e_max_nesting = 500;
/// Colour spaces and functions that are built from others.
inline constexpr int e_max_resource_nesting = 32;
/// CMaps that use each other.
inline constexpr int e_max_cmap_nesting = 8;
/// Filters on one stream: reading and deleting a chain recurse.
inline constexpr int e_max_filters = 64;
/// Forms, patterns, soft masks and Type 3 glyphs inside each other.
inline constexpr int e_max_content_levels = 128;
/// Forms, groups, masks, patterns and glyphs being drawn inside each other. The readers of content stop a little
/// earlier.
inline constexpr int e_max_render_nesting = 160;
/// Levels of a page tree. Some writers add one for every page, and each step down looks at all levels above.
inline constexpr int e_max_page_tree_depth = 10'000;
/// Levels of an outline: bookmarks below are not shown, so that whoever walks it may recurse.
inline constexpr int e_max_outline_depth = 500;

// Counts and sizes: each costs memory before the data that it promises has been seen.

/// The largest object number, as ISO 32000 has it.
inline constexpr int64_t e_max_obj_num = 8'388'607;
/// Every page is an object.
inline constexpr int e_max_pages = e_max_obj_num;
/// Page labels above this are decimal whatever their style: roman numerals and letters grow with the value.
inline constexpr int e_max_spelled_page_label = 100'000;
/// A decoded font program; the largest real ones, for Chinese, have a tenth of it.
inline constexpr uint64_t e_max_font_bytes = 256 << 20;
/// A decoded CMap; the largest predefined one has under 1 MB.
inline constexpr uint64_t e_max_cmap_bytes = 64 << 20;
/// One row of samples: 16 bytes for each of four million pixels.
inline constexpr uint64_t e_max_row_bytes = 64 << 20;
/// Graphics states that one content stream has saved and not yet restored.
inline constexpr uint64_t e_max_saved_states = 32'768;
/// Operands of one content operator, with all that their arrays and dictionaries hold.
inline constexpr uint64_t e_max_operands = 1 << 20;
/// The decoded samples of an inline image, which the standard wants to be of 4 KB at most.
inline constexpr uint64_t e_max_inline_image_bytes = 128 << 20;
/// Spot colours simulated on one page, a byte per pixel each; further ones are converted like other colours.
inline constexpr uint64_t e_max_spot_plates = 64;
/// The visible dashes of one stroke; with more it is drawn solid.
inline constexpr int e_max_dashes = 500'000;
/// Cells of a tiling pattern that are drawn one by one for a single fill.
inline constexpr int e_max_pattern_cells = 65'536;
/// Vertices or patch cells of one shading; a page has fewer pixels at 200 dpi.
inline constexpr uint64_t e_max_mesh_elements = 1 << 22;
/// Columns of a fax image: far more than any scanner has, and each costs 8 bytes.
inline constexpr int e_max_fax_columns = 1 << 20;
/// Each scan of a progressive JPEG goes over the whole image, and takes as little as a dozen bytes of the file.
inline constexpr int e_max_jpeg_scans = 500;
/// What an inline image's filter may deliver beyond the samples, to be thrown away.
inline constexpr uint64_t e_max_inline_image_surplus = 64 << 20;
/// Patches of one shading.
inline constexpr uint64_t e_max_patches = 1 << 20;
/// Real calculator functions have some thousand at most, and every one may run for every pixel.
inline constexpr uint64_t e_max_calculator_instructions = 1 << 20;
/// Elements that text extraction reads of one page. Ten forms that each draw the next ten times make 10^10.
inline constexpr uint64_t e_max_page_elements = 100'000'000;
/// Characters that it keeps of one page; a dense map has a hundredth of it.
inline constexpr uint64_t e_max_page_characters = 4'000'000;

/// A page drawn as one bitmap: 32,000 pixels square. Larger ones are drawn in tiles.
inline constexpr uint64_t e_max_page_bitmap_bytes = UINT32_MAX;

// Settings: a host may change these at any time.

/// A stream that is decoded into memory as a whole. Each layer of Flate can expand a thousandfold.
VNX_API inline std::atomic<uint64_t> max_stream_bytes = uint64_t{1} << 30;
/// Width times height of an image. An A0 sheet scanned at 1200 dpi has 2.2 billion pixels.
VNX_API inline std::atomic<uint64_t> max_image_pixels = uint64_t{1} << 32;

}  // namespace vnx::Common::Limits
