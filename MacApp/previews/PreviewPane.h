#pragma once

#include "controls/ContainerVMs.h"
#include "controls/SegmentsVMs.h"
#include "controls/SliderVM.h"
#include "previews/PreviewPaneVM.h"
#include "previews/WebViewHost.h"

class QHBoxLayout;

namespace Velmora {

/// The preview of a section of the main window. At the top are segments that choose a mode and a slider for the size,
/// and below them a page or charts.
///
///     auto* pane = new PreviewPane(ViewSectionID::SyncHistory);
///     SyncPreviewVM preview(pane->Controls());
///     preview.Load();  // after the pane has been added to the window
///     preview.OnActivate();
class PreviewPane final : public QWidget {
public:
    explicit PreviewPane(ViewSectionID section, QWidget* parent = nullptr);

    /// Returns the adapters for the section's view-model. The view-model must not outlive the pane.
    PreviewPaneVM::Controls Controls() { return {modeVM_, sliderVM_, *page_, *charts_, tabsVM_}; }

    /// Adds a control to the right of the segments that choose the mode.
    void AddControl(QWidget* control);

    /// Sets the form that appears in edit mode.
    void SetFormForEditMode(QWidget* form);

private:
    void Localize();

    NSSegmentedControl* mode_ = new NSSegmentedControl;
    QSlider* slider_ = new QSlider(Qt::Horizontal);
    QStackedWidget* tabs_ = new QStackedWidget;
    WebViewHost* page_ = new WebViewHost(WebViews::Pages);
    WebViewHost* charts_ = new WebViewHost(WebViews::Charts);
    QHBoxLayout* toolbarLayout_ = nullptr;
    SegmentsSingleVM modeVM_{*mode_};
    SliderVM sliderVM_{*slider_};
    PagesVM tabsVM_{*tabs_};
    Connection onLanguage_;
};

} // namespace Velmora
