/*
 * Builds the keyword pane and connects it with its view-model. The constructor creates the
 * widgets, wraps them in adapters and passes these to the view-model, which lives in the same
 * struct. It then sets the names for screen readers, which follow the language of the program, and
 * the tab order. Later, the event filter passes on two things that the adapters don't get
 * otherwise: Enter in the keyword field, and a new width of the label above the tags. The
 * destructor unloads the view-model and empties both panels while everything they use still
 * exists.
 */
#include "editing/AssetKeywordPane.h"

#include "controls/ButtonVM.h"
#include "controls/FieldStatusVM.h"
#include "controls/LabelVM.h"
#include "controls/SegmentsVMs.h"
#include "controls/TextViewVM.h"
#include "interface/ui_AssetKeywordPane.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Phrases.h"

#include <QKeyEvent>

namespace Velmora {

namespace {

/// A caption that is hidden if the label is too narrow for the whole text.
class OptionalCaptionVM final : public ILabelVM {
public:
    explicit OptionalCaptionVM(NSLabel& label) : label_(label) {}

    void SetText(const QString& text) override {
        text_ = text;
        ShowIfItFits();
    }

    // Call this again whenever the width of the label changes. The text must fit as a whole: at a
    // width of 200 and an indent of 10, a text of 190 pixels is shown, but one of 191 leaves the
    // label empty.
    void ShowIfItFits() {
        const int availableWidth = label_.width() - label_.indent();
        label_.setText(label_.fontMetrics().horizontalAdvance(text_) <= availableWidth ? text_ : QString());
    }

private:
    NSLabel& label_;
    // The whole text, even while the label is empty. Without this copy, the caption couldn't come
    // back when the label gets wider.
    QString text_;
};

} // namespace

struct AssetKeywordPane::Adapters {
    explicit Adapters(Ui::AssetKeywordPane& ui)
        : keywordField(*ui.keywordField, /*checksSpelling=*/false),
          addKeywords(*ui.addKeywords),
          removeAllTerms(*ui.deleteAllTerms),
          suggestionPrefs(*ui.suggestionPrefs),
          removeAllTags(*ui.deleteAllTags),
          fetchStatus(*ui.fetchStatus),
          termInfo(*ui.termInfo),
          tagsLabel(*ui.tagsLabel),
          termsStatus(*ui.termsStatus, *ui.termPanel),
          refineType(*ui.keywordRefineType),
          termPanel(*ui.termPanel),
          tagPanel(*ui.tagPanel),
          tagsAdvice(*ui.tagsAdvice) {}

    TextViewVM keywordField;
    ButtonVM addKeywords, removeAllTerms, suggestionPrefs, removeAllTags;
    LabelVM fetchStatus, termInfo;
    OptionalCaptionVM tagsLabel;
    FieldStatusVM termsStatus;
    SegmentsSingleVM refineType;
    ScrollPanelVM<qint32> termPanel;
    ScrollPanelVM<QString> tagPanel;
    LabelVM tagsAdvice;
    // This member must stay below the adapters. Members are constructed in the order of their
    // declaration and destroyed in reverse, so the adapters exist before the view-model gets them
    // and until it is gone.
    AssetsKeywordPaneVM pane{{.keywordField = keywordField,
                              .addKeywords = addKeywords,
                              .fetchStatus = fetchStatus,
                              .termInfo = termInfo,
                              .termsStatus = termsStatus,
                              .removeAllTerms = removeAllTerms,
                              .termPanel = termPanel,
                              .tagsLabel = tagsLabel,
                              .refineType = refineType,
                              .suggestionPrefs = suggestionPrefs,
                              .removeAllTags = removeAllTags,
                              .tagPanel = tagPanel,
                              .tagsAdvice = tagsAdvice}};
};

AssetKeywordPane::AssetKeywordPane(const QString& host, QWidget* parent)
    : QWidget(parent), ui_(std::make_unique<Ui::AssetKeywordPane>()) {
    ui_->setupUi(this);
    ui_->keywordField->document()->setDocumentMargin(7);
    ui_->keywordInputSplitter->setStretchFactor(1, 1);
    ui_->keywordInputSplitter->setSizes({72, 600});
    ui_->editKeywordSplitter->SetAutosaveName(host + "Keywords", 0.43);
    // Keep the space of this panel while it is hidden. Otherwise the heading above it would move down.
    QSizePolicy sizePolicy = ui_->tagPanel->sizePolicy();
    sizePolicy.setRetainSizeWhenHidden(true);
    ui_->tagPanel->setSizePolicy(sizePolicy);
    ui_->keywordRefineType->SetSegmentCount(3);
    int segment = 0;
    // The order of the icons decides their segments: 0 tags, 1 suggestions, 2 cue cards. Their
    // number must match the segment count above.
    for (const char* icon : {"Tag", "Bulb", "CueCard"})
        ui_->keywordRefineType->SetImage(segment++, icon);
    adapters_ = std::make_unique<Adapters>(*ui_);
    adapters_->addKeywords.SetName(QStringLiteral("AddKeywords"));
    adapters_->suggestionPrefs.SetName(QStringLiteral("Adjust"));
    adapters_->removeAllTerms.SetName(QStringLiteral("RemoveAll"));
    adapters_->removeAllTags.SetName(QStringLiteral("RemoveAll"));
    const auto setAccessibleNames = [this] {
        for (QWidget* widget : {static_cast<QWidget*>(ui_->keywordField), static_cast<QWidget*>(ui_->termPanel)})
            widget->setAccessibleName(Env::rsc(Phrase::KeywordsLabel));
        ui_->tagPanel->setAccessibleName(Env::rsc(Phrase::TagsAndSuggestions));
    };
    // The event below only reports later changes, so the names for the current language must be
    // set here.
    setAccessibleNames();
    onLanguage_ = Phrases::Current().LanguageChanged.connect(setAccessibleNames);
    // Tab leads from the keyword field to the keywords of the assets. Then it leads to the choice between tags,
    // suggestions and cue cards, and to the panel that shows them. The buttons come last.
    const QList<QWidget*> tabStops{ui_->keywordField,    ui_->termPanel,     ui_->keywordRefineType, ui_->tagPanel,
                                   ui_->suggestionPrefs, ui_->deleteAllTags, ui_->deleteAllTerms,    ui_->addKeywords};
    // Each call links two neighbours, so the loop starts at 1: the eight widgets give seven pairs,
    // the first from the keyword field to the panel with the keywords.
    for (qsizetype i = 1; i < tabStops.size(); ++i)
        setTabOrder(tabStops[i - 1], tabStops[i]);
    ui_->keywordField->installEventFilter(this);
    ui_->tagsLabel->installEventFilter(this);
}

AssetKeywordPane::~AssetKeywordPane() {
    ViewModel().Unload();
    // Remove the boxes from the panels: they use the view-model, which is destroyed before the panels.
    for (auto* panel : {ui_->termPanel, ui_->tagPanel})
        panel->ShowBoxes({}, KeywordAction::RemoveAll, false);
}

AssetsKeywordPaneVM& AssetKeywordPane::ViewModel() {
    return adapters_->pane;
}

void AssetKeywordPane::SetFontSize(double size) {
    ui_->termPanel->SetFontSize(size);
    ui_->tagPanel->SetFontSize(size);
}

// Only Enter in the keyword field is swallowed. All other events return false and reach their
// widget as usual, also the change of size that makes the caption appear or disappear.
bool AssetKeywordPane::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize && watched == ui_->tagsLabel)
        adapters_->tagsLabel.ShowIfItFits();
    if (event->type() != QEvent::KeyPress || watched != ui_->keywordField)
        return false;
    // Qt reports the main key as Key_Return and the one on the number pad as Key_Enter. Modifiers
    // aren't checked, so Shift+Enter counts, too.
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter)
        return false;
    // In a locked field, Enter does nothing, but it is still swallowed.
    if (!ui_->keywordField->isReadOnly())
        adapters_->keywordField.Entered();
    return true;
}

} // namespace Velmora
