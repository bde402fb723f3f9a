#include "operations/Macro_GetColorSuggestions.h"

#include "media/ImageFiles.h"
#include "media/Img.h"
#include "vocabulary/CVColor.h"

namespace Velmora {

Task<TermRefs> Macro_GetColorSuggestions::GetSuggestionsAsync(QString phrase, std::stop_token) {
    const QString path = Img::GetFilePathForImage(ImgSize::Small, QUuid::fromString(phrase), ImgType::jpg);
    TermRefs terms;
    terms.IDs = co_await OnPool([path] { return CVColor::FindNearestTerms(ImageFiles::GetPixelsForImagePath(path)); });
    co_return terms;
}

} // namespace Velmora
