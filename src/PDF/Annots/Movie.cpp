#include "PDF/Annots/Movie.h"

#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {

Movie Movie::Create(SDF::SDFDoc& doc, const Rect& pos) { return Movie(Annot::Create(doc, e_Movie, pos).GetSDFObj()); }

UString Movie::GetTitle() const { return FindText(&GetDict(), "T"); }

void Movie::SetTitle(const UString& title) { GetDict().PutText("T", title); }

bool Movie::IsToBePlayed() const { return GetDict().FindBool("A") || GetDict().FindDict("A"); }

void Movie::SetToBePlayed(bool is_played) { GetDict().PutBool("A", is_played); }

}  // namespace vnx::PDF::Annots
