#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

enum class KeywordRefineType { Tags = 0, Suggestions = 1, CueCards = 2 };

/// The three segments that choose what the second panel of the keyword pane shows.
class KeywordRefineTypeVM final : public VM {
public:
    explicit KeywordRefineTypeVM(IChoiceVM& choice) : choice_(choice) {}

    /// Raised when the user has chosen a segment.
    Event<> Changed;

    KeywordRefineType Current() const;

    void SetSilentCurrent(KeywordRefineType type) { choice_.SetSilentSelectedIndex(int(type)); }

    void SetVisible(bool visible) { choice_.SetVisible(visible); }

    /// Shows a number on the segment for keywords: how many keywords wait until the user chooses a meaning.
    void SetCountOfUnknownOrAmbiguousKeywords(qsizetype count);

    void Activate();
    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { onChoice_.disconnect(); }

private:
    IChoiceVM& choice_;
    /// The number on the segment for keywords. Empty if no keyword waits for a choice.
    QString shownCount_;
    Connection onChoice_;
};

} // namespace Velmora
