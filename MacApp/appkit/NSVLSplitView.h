#pragma once

#include <QSplitter>

namespace Velmora {

/// Two views with a divider between them. The divider's position is saved for the next start of the program.
class NSVLSplitView : public QSplitter {
public:
    explicit NSVLSplitView(QWidget* parent = nullptr);

    ~NSVLSplitView() override { SavePosition(); }

    /// Sets the minimum width of both views, or their minimum height if one is above the other.
    void SetMinSizes(int minFirst, int minSecond);

    /// Moves the divider to the position that was saved under this name. If there is none, the first view gets
    /// `firstShare` of the space, from 0 to 1. Call this function after adding both views.
    void SetAutosaveName(const QString& name, double firstShare);

    /// Returns the width (or height) of the view before this divider.
    int GetPositionOfDivider(int index) const { return sizes().at(index); }

protected:
    void hideEvent(QHideEvent* event) override;

private:
    void SavePosition();

    QString settingsPath_;
    QString autosaveName_;
    /// The first view's share of the space, if the user has moved the divider since it was last saved.
    std::optional<double> unsavedFirstShare_;
};

} // namespace Velmora
