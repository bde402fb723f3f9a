#pragma once

#include <QSplitter>

namespace Velmora {

/// Two views with a divider between them, whose place is kept from run to run.
class NSVLSplitView : public QSplitter {
public:
    explicit NSVLSplitView(QWidget* parent = nullptr);

    ~NSVLSplitView() override { SavePosition(); }

    /// How small the user can make the first view, and the second.
    void SetMinSizes(int minFirst, int minSecond);

    /// Puts the divider where it last stood under this name, or else so that the first view has this share. Call it
    /// when both views are there.
    void SetAutosaveName(const QString& name, double firstShare);

    /// How wide, or how high, the view before that divider is.
    int GetPositionOfDivider(int index) const { return sizes().at(index); }

protected:
    void hideEvent(QHideEvent* event) override;

private:
    void SavePosition();

    QString settingsPath_;
    QString autosaveName_;
    std::optional<double> unsavedFirstShare_;
};

} // namespace Velmora
