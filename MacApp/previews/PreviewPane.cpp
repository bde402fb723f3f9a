/*
 * Builds a toolbar above a stack of pages, and lets a view-model drive both through the adapters
 * from Controls(). The widgets and their adapters are created by the member initializers, so the
 * constructor only names, sizes and arranges them. The stack holds the page first, then the
 * charts, and then the form if one is set.
 */
#include "previews/PreviewPane.h"

#include "catalogue/Refs.h"
#include "runtime/Phrase.h"
#include "settings/ViewSections.h"

#include <QHBoxLayout>

namespace Velmora {

PreviewPane::PreviewPane(ViewSectionID section, QWidget* parent) : QWidget(parent) {
    setObjectName("preview");
    mode_->setObjectName("mode");
    slider_->setObjectName("previewSlider");
    tabs_->setObjectName("previewSelector");
    page_->setObjectName("previewPage");
    charts_->setObjectName("previewCharts");

    const int modes = int(PreviewModeSelectorVM::GetSegments(section).size());
    mode_->SetSegmentCount(modes);
    // Let an arrow key change the preview size by a tenth of the slider's range, which is the slider's page step.
    slider_->setSingleStep(slider_->pageStep());
    slider_->setMinimumWidth(40);
    slider_->setMaximumWidth(112);
    tabs_->addWidget(page_);
    tabs_->addWidget(charts_);

    auto* toolbar = new QWidget;
    // Ignore the width that the toolbar asks for, so that the user can make the pane narrower.
    toolbar->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    toolbarLayout_ = new QHBoxLayout(toolbar);
    toolbarLayout_->setContentsMargins(Theme::Margin, 6, Theme::Margin, 6);
    toolbarLayout_->setSpacing(12);
    // The strut keeps the toolbar at the height of a control, even when the segments are hidden.
    toolbarLayout_->addStrut(Theme::ControlHeight);
    toolbarLayout_->addWidget(mode_);
    toolbarLayout_->addStretch();
    toolbarLayout_->addWidget(slider_, 1);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(toolbar);
    column->addWidget(tabs_, 1);
    if (modes < 2)
        mode_->hide();
    if (section == ViewSectionID::History)
        toolbar->hide();

    // The connection reports only later changes of the language, so the first texts are set here.
    Localize();
    onLanguage_ = Refs::Phrases().LanguageChanged.connect([this] { Localize(); });
}

void PreviewPane::AddControl(QWidget* control) {
    // Each control goes directly after the segments, both here and in the tab order. After adding
    // A and then B, the order is segments, B, A.
    toolbarLayout_->insertWidget(toolbarLayout_->indexOf(mode_) + 1, control);
    setTabOrder(mode_, control);
}

void PreviewPane::SetFormForEditMode(QWidget* form) {
    tabs_->addWidget(form);
    // The pane's minimum width can only grow here, so a narrow form doesn't undo a larger minimum.
    setMinimumWidth(std::max(minimumWidth(), form->minimumSizeHint().width()));
}

void PreviewPane::Localize() {
    slider_->setAccessibleName(Env::rsc(Phrase::PreviewSize));
    slider_->setToolTip(EscapeToolTip(Env::rsc(Phrase::PreviewSize)));
}

} // namespace Velmora
