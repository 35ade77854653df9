#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "SDF/Obj.h"

// The words that XFDF has for the entries of annotations, and how their values are written and read.
// Texts are UTF-8. What has the wrong kind gives no text.
namespace vnx::FDF::xfdf {

/// An attribute of an annotation's element, and the entry that it stands for.
struct Attribute {
    enum Scope { e_annots, e_annots_and_widgets, e_widgets };

    const char* name;
    const char* key;
    /// Null for what is only read.
    std::optional<std::string> (*write)(const SDF::Obj& value);
    /// Puts the entry into the annotation. Null for what is only written.
    void (*read)(SDF::Obj& annot, const char* key, std::string_view text);
    Scope scope;
};

std::span<const Attribute> GetAttributes();
/// Of the reader. Null when there is none of that name.
const Attribute* FindAttribute(std::string_view name);

/// The attributes that tell what the samples of a sound's recording are like, and their entries in its stream.
struct RecordingAttribute {
    const char *name, *key;
};
inline constexpr RecordingAttribute recording_attributes[] = {
    {"rate",     "R"},
    {"bits",     "B"},
    {"channels", "C"},
    {"encoding", "E"}
};

/// Each empty when there is none.
std::string_view FindElementName(std::string_view subtype);
std::string_view FindSubtype(std::string_view element_name);

/// A string, a name, a number, a truth value, or a stream of text. A dictionary is named by its /NM.
std::optional<std::string> WriteScalar(const SDF::Obj& value);
/// The text of a string, or of a stream.
UString ReadTextOf(const SDF::Obj* value);
/// "1.000000,2.000000"
std::string WriteNumbers(std::span<SDF::Obj* const> numbers);
/// "1.000000,2.000000;3.000000,4.000000"
std::string WritePoints(std::span<SDF::Obj* const> numbers);
/// "#FF0000" for red. None unless there are 1, 3 or 4 components.
std::optional<std::string> WriteColor(const SDF::Obj& components);

/// The word for a border style such as /D, and the other way round. Empty when there is none.
std::string_view FindStyleWord(std::string_view style);

/// Appends numbers, which commas or (between points) semicolons separate, up to the first thing that is none.
void ReadNumbers(SDF::Obj& array, std::string_view text, std::string_view separators = ",");
void ReadPoints(SDF::Obj& array, std::string_view text);

/// Gives the border that its attributes described the form in which other programs look for it.
void FinishBorder(SDF::Obj& annot);

}  // namespace vnx::FDF::xfdf
