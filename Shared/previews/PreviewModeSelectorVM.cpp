/*
 * Offers each section its own row of segments and keeps the stored mode and the highlighted
 * segment in step. The choice control knows only positions, so GetSegments translates between
 * positions and modes in both directions. A click goes from SelectionChanged through the table to
 * SetMode, and a mode set by the program enters at SetMode too.
 */
#include "previews/PreviewModeSelectorVM.h"

#include "catalogue/Refs.h"
#include "runtime/Phrase.h"
#include "settings/ViewSections.h"

#include <QKeySequence>

namespace Velmora {

using enum PreviewMode;

std::span<const PreviewModeSelectorVM::Segment> PreviewModeSelectorVM::GetSegments(ViewSectionID section) {
    static constexpr Segment listSegments[] = {{Info, Phrase::InformationMode},
                                               {Stats, Phrase::Statistics},
                                               {Charts, Phrase::Charts},
                                               {Edit, Phrase::EditMode}};
    static constexpr Segment saleSegments[] = {{Info, Phrase::InformationMode}, {Charts, Phrase::Statistics}};
    static constexpr Segment syncSegments[] = {
        {SyncReviewQueue, Phrase::ReviewQueue}, {SyncReviews, Phrase::ReviewsPage}, {SyncPortfolio, Phrase::Portfolio}};
    static constexpr Segment statisticsSegments[] = {{StatsUploads, Phrase::Uploads}, {StatsCharts, Phrase::Sales}};
    switch (section) {
    case ViewSectionID::Assets:
        return listSegments;
    case ViewSectionID::Batches:
    case ViewSectionID::Terms:
    case ViewSectionID::Boards:
        // Leaves out the last segment, Edit. If the order of listSegments changes, these sections
        // lose a different mode.
        return std::span(listSegments).first(3);
    case ViewSectionID::Sales:
    case ViewSectionID::Statements:
        return saleSegments;
    case ViewSectionID::SyncHistory:
        return syncSegments;
    case ViewSectionID::Stats:
        return statisticsSegments;
    default:
        return std::span(listSegments).first(1);
    }
}

// The sync and statistics sections have no Info segment. They start with their second segment, at
// index 1.
PreviewModeSelectorVM::PreviewModeSelectorVM(ViewSectionID section, IChoiceVM& choice)
    : section_(section),
      choice_(choice),
      mode_(section == ViewSectionID::SyncHistory ? SyncReviews
            : section == ViewSectionID::Stats     ? StatsCharts
                                                  : Info) {
    // Set the texts before the pane is laid out. Without them, the segments have no width when the pane first appears.
    Localize();
}

Phrase PreviewModeSelectorVM::Label() const {
    const auto segments = GetSegments(section_);
    const auto found = std::ranges::find(segments, mode_, &Segment::mode);
    return found == segments.end() ? Phrase::InformationMode : found->label;
}

void PreviewModeSelectorVM::OnLoad() {
    ShowMode(mode_);
    Localize();
    onSelection_ = choice_.SelectionChanged.connect([this] {
        // The index is -1 when no segment is selected. Then the mode stays as it is.
        if (const int chosen = choice_.SelectedIndex(); chosen >= 0)
            SetMode(GetSegments(section_)[size_t(chosen)].mode);
    });
    onLanguage_ = Refs::Phrases().LanguageChanged.connect([this] { Localize(); });
}

void PreviewModeSelectorVM::OnUnload() {
    onSelection_.disconnect();
    onLanguage_.disconnect();
}

void PreviewModeSelectorVM::SetMode(PreviewMode mode) {
    // Handlers of WillChange still read the old mode from Mode(), and handlers of Changed read the
    // new one. The highlighted segment has already moved when WillChange is raised.
    ShowMode(mode);
    WillChange();
    mode_ = mode;
    Changed();
}

void PreviewModeSelectorVM::SetEditMode() {
    if (section_ == ViewSectionID::Assets)
        SetMode(Edit);
}

void PreviewModeSelectorVM::ToggleEditMode() {
    if (section_ == ViewSectionID::Assets)
        SetMode(mode_ == Info ? Edit : Info);
}

void PreviewModeSelectorVM::ShowMode(PreviewMode mode) {
    const auto segments = GetSegments(section_);
    const auto found = std::ranges::find(segments, mode, &Segment::mode);
    // In the sales section, Charts gives index 1, but Stats has no segment and gives -1. The
    // silent setter is used because SelectionChanged leads back to SetMode.
    choice_.SetSilentSelectedIndex(found == segments.end() ? -1 : int(found - segments.begin()));
}

void PreviewModeSelectorVM::Localize() {
    // The shortcut is only displayed here, for example as "(Ctrl+E)" after the label of the Edit
    // segment.
    const QString key =
        Env::IsMacOS() ? QStringLiteral("⌘E") : QKeySequence(Qt::CTRL | Qt::Key_E).toString(QKeySequence::NativeText);
    for (int index = 0; const auto& [mode, label] : GetSegments(section_))
        choice_.SetText(index++, mode == Edit ? Env::rsc(label) + " (" + key + ')' : Env::rsc(label));
}

} // namespace Velmora
