/*
 * Maps the segments of a choice control to KeywordRefineType by index, and keeps the count of
 * waiting keywords in `shownCount_`, so that Localize can build the tooltips again at any time.
 */
#include "editing/KeywordRefineTypeVM.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QLocale>

namespace Velmora {

void KeywordRefineTypeVM::OnLoad() {
    onChoice_ = choice_.SelectionChanged.connect([this] { Changed(); });
}

KeywordRefineType KeywordRefineTypeVM::Current() const {
    // A negative index counts as Tags.
    return KeywordRefineType(std::max(0, choice_.SelectedIndex()));
}

void KeywordRefineTypeVM::Activate() {
    SetSilentCurrent(KeywordRefineType::Tags);
    Localize();
}

void KeywordRefineTypeVM::SetCountOfUnknownOrAmbiguousKeywords(qsizetype count) {
    shownCount_ = count > 0 ? QLocale().toString(count) : QString();
    choice_.SetText(int(KeywordRefineType::Tags), shownCount_);
    Localize();
}

void KeywordRefineTypeVM::Localize() {
    int segment = 0;
    // This order must match the values of KeywordRefineType, as `segment` counts up from 0.
    for (const Phrase name : {Phrase::Keywords, Phrase::Suggestions, Phrase::CueCards})
        choice_.SetTooltip(segment++, Env::rsc(name));
    // Say what the number on this segment means. Screen readers read this text, too.
    if (!shownCount_.isEmpty())
        choice_.SetTooltip(int(KeywordRefineType::Tags), Env::rsc(Phrase::ManyKeywordsAwaitChoice, shownCount_));
}

} // namespace Velmora
