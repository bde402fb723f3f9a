#pragma once

#include "controls/ContainerVMs.h"
#include "controls/SegmentsVMs.h"
#include "controls/SliderVM.h"
#include "previews/PreviewPaneVM.h"
#include "previews/WebViewHost.h"

class QHBoxLayout;

namespace Velmora {

/// A section's preview: the chooser of its mode and the slider of its size, and below them the page or the charts.
///
///     auto* pane = new PreviewPane(ViewSectionID::SyncHistory);
///     SyncPreviewVM preview(pane->Controls());
///     preview.Load();  // once the pane is in the window
///     preview.OnActivate();
class PreviewPane final : public QWidget {
public:
    explicit PreviewPane(ViewSectionID section, QWidget* parent = nullptr);

    /// For the section's view-model, which must not outlive the pane.
    PreviewPaneVM::Controls Controls() { return {modeVM_, sliderVM_, *page_, *charts_, tabsVM_}; }

    /// Puts a control behind the chooser.
    void AddControl(QWidget* control);

    /// What the edit mode shows.
    void SetForm(QWidget* form);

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
