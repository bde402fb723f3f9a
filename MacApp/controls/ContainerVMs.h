#pragma once

#include "appkit/ControlText.h"
#include "controls/ControlAdapter.h"

#include <QGroupBox>
#include <QKeySequence>
#include <QProgressBar>
#include <QScrollArea>
#include <QStackedWidget>
#include <QTabWidget>

namespace Velmora {

class BoxVM final : public ControlAdapter<QGroupBox>, public ILabelVM, public IViewVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetEnabled(bool) override { throw NotImplemented("Enabled"); }

    void SetText(const QString& text) override { Control().setTitle(EscapeAmpersands(text)); }
};

/// The adapter of a window. View-models only set the window's title.
class WindowVM final : public ControlAdapter<QWidget>, public ILabelVM, public IViewVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetEnabled(bool) override { throw NotImplemented("Enabled"); }

    void SetVisible(bool) override { throw NotImplemented("Visible"); }

    void SetText(const QString& text) override { Control().setWindowTitle(text); }
};

/// The title of one tab. Its tooltip shows the keys that open the tab.
class TabViewItemVM final : public ILabelVM {
public:
    TabViewItemVM(QTabWidget& tabs, QWidget& page, QKeySequence keys = {})
        : tabs_(tabs), page_(page), keys_(std::move(keys)) {}

    void SetText(const QString& text) override {
        const int tab = tabs_.indexOf(&page_);
        tabs_.setTabText(tab, EscapeAmpersands(text));
        tabs_.setTabToolTip(tab, keys_.toString(QKeySequence::NativeText));
    }

private:
    QTabWidget& tabs_;
    QWidget& page_;
    const QKeySequence keys_;
};

/// The adapter of a tab widget. It raises SelectionChanged even if the program selects the tab.
class TabContainerVM final : public ControlAdapter<QTabWidget>, public ITabContainerVM, public IViewVM {
public:
    explicit TabContainerVM(QTabWidget& tabs);

    void SetEnabled(bool) override {}

    void SetVisible(bool) override {}

    int SelectedIndex() const override { return std::max(0, Control().currentIndex()); }

    void SetSelectedIndex(int index) override { Control().setCurrentIndex(index); }
};

/// The adapter of a stack of pages without tabs. Only the program can switch to another page.
class PagesVM final : public ControlAdapter<QStackedWidget>, public ITabContainerVM {
public:
    using ControlAdapter::ControlAdapter;

    int SelectedIndex() const override { return Control().currentIndex(); }

    void SetSelectedIndex(int index) override { Control().setCurrentIndex(index); }
};

class ProgressBarVM final : public ControlAdapter<QProgressBar>, public IProgressBarVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetEnabled(bool) override { throw NotImplemented("Enabled"); }

    void SetValue(int value) override { Control().setValue(value); }

    void SetIndeterminate(bool indeterminate) override { Control().setRange(0, indeterminate ? 0 : 100); }
};

/// The adapter of a scroll area. View-models read its size.
class ScrollViewVM final : public ControlAdapter<QAbstractScrollArea>, public IViewVM {
public:
    using ControlAdapter::ControlAdapter;

    void SetEnabled(bool) override { throw NotImplemented("Enabled"); }

    double Width() const override { return Control().width(); }

    double Height() const override { return Control().height(); }
};

} // namespace Velmora
