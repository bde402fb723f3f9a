#include "editing/KeywordRefineTypeVM.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QLocale>

namespace Velmora {

void KeywordRefineTypeVM::OnLoad() {
    onChoice_ = choice_.SelectionChanged.connect([this] { Changed(); });
}

KeywordRefineType KeywordRefineTypeVM::Current() const {
    return KeywordRefineType(std::max(0, choice_.SelectedIndex()));
}

void KeywordRefineTypeVM::Activate() {
    SetSilentCurrent(KeywordRefineType::Tags);
    Localize();
}

void KeywordRefineTypeVM::SetCountOfUnknownOrAmbiguousKeywords(qsizetype count) {
    choice_.SetText(int(KeywordRefineType::Tags), count > 0 ? QLocale().toString(count) : QString());
}

void KeywordRefineTypeVM::Localize() {
    int segment = 0;
    for (const Phrase name : {Phrase::Keywords, Phrase::Suggestions, Phrase::CueCards})
        choice_.SetTooltip(segment++, Env::rsc(name));
}

} // namespace Velmora
