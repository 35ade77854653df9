#include "PDF/Annots/Sound.h"

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/IconAppearance.h"
#include "PDF/Utility/NameEntry.h"

namespace vnx::PDF::Annots {
namespace {

using namespace annotdetail;

constexpr std::string_view speaker_waves =
    "0 G 0 i 0.59 w 4 M 0 j 1 J []0 d  12.08 9.68 m 14.61 7.90 12.08 5.37 v S 13.77 11.99 m 19.05 8.29 13.77 3.01 v "
    "S 15.74 14.56 m 24.10 8.70 15.74 0.35 v S ";

constexpr std::string_view speaker_body =
    " 1 j 0 J  9.68 14.38 m 5.43 10.05 l 5.43 10.05 l 0.38 10.05 l 0.38 5.01 l 5.43 5.01 l 5.43 5.03 l 9.68 0.70 l "
    "9.68 14.38 l h B 0.2 w 0 j  5.19 10.07 m 5.19 5.09 l S ";

constexpr std::string_view microphone =
    "0 G 0 i 0.59 w 4 M 1 j 0 J []0 d  1.45 12.13 m 1.94 3.44 l 3.72 3.47 l 4.30 12.13 l B 0 g 5.26 14.78 m "
    "5.26 13.47 4.20 12.41 2.89 12.41 c 1.58 12.41 0.52 13.47 0.52 14.78 c 0.52 16.08 1.58 17.14 2.89 17.14 c "
    "4.20 17.14 5.26 16.08 5.26 14.78 c h B 1 1 0 RG 4.43 12.12 m 1.32 12.14 l 1.19 12.92 l 4.60 12.92 l "
    "4.43 12.12 l h B 12.42 0.59 m 11.37 2.03 9.28 1.94 7.71 1.94 c 6.87 1.94 5.39 1.76 5.06 2.77 c "
    "4.74 3.75 6.18 4.37 5.80 3.32 c 5.17 1.56 3.09 2.79 1.99 2.70 c 1.99 2.76 1.85 3.44 1.85 3.44 c "
    "2.08 3.42 3.79 3.44 y 3.65 2.72 l 2.18 2.72 1.87 2.72 v S ";

// clang-format off
/// By `Sound::Icon`.
constexpr NamedIcon sound_icons[] = {
    {"Speaker", speaker_body, speaker_waves},
    {"Mic",     microphone},
    {"Unknown", speaker_body, speaker_waves},
};
// clang-format on

}  // namespace

Sound Sound::Create(SDF::SDFDoc& doc, const Rect& pos, Icon icon) {
    Sound sound(Annot::Create(doc, e_Sound, pos).GetSDFObj());
    sound.SetIcon(icon);
    return sound;
}

SDF::Obj* Sound::GetSoundStream() const { return GetDict().FindObj("Sound"); }

void Sound::SetSoundStream(SDF::Obj* stream) { GetDict().Put("Sound", stream); }

Sound::Icon Sound::GetIcon() const {
    return FindRowByName<Icon>(sound_icons, GetDict().FindName("Name", sound_icons[e_Speaker].name));
}

const char* Sound::GetIconName() const { return GetNameEntryText(&GetDict(), "Name"); }

void Sound::SetIcon(Icon icon) { SetIcon(GetRow(sound_icons, icon).name); }

void Sound::SetIcon(std::string_view name) { GetDict().PutName("Name", name); }

void Sound::RefreshAppearanceImpl() { WriteIconAppearance(*this, sound_icons[GetIcon()]); }

}  // namespace vnx::PDF::Annots
