#pragma once

#include <QAccessible>
#include <QObject>

class QWidget;

namespace Velmora {

/// What a screen reader says of one part of a control.
struct AccessiblePart {
    QAccessible::Role role = QAccessible::StaticText;
    QString name = {};
    QString description = {};
    /// Only check boxes and radio buttons have this state.
    Qt::CheckState checked = Qt::Unchecked;
    bool isEnabled = true;

    bool operator==(const AccessiblePart&) const = default;
};

/// The interface of a control whose parts can't have the keyboard focus themselves, such as rows that it only draws.
/// Screen readers get one accessible object for each part. The parts are numbered from 0.
///
/// The control derives from this class, names it in Q_INTERFACES, and calls ReportFocusedPart.
class AccessibleParts {
public:
    virtual ~AccessibleParts() = default;

    virtual int PartCount() = 0;
    virtual AccessiblePart PartAt(int number) = 0;
    /// In the coordinates of the control.
    virtual QRect FrameOfPart(int number) = 0;
    /// Returns the part that the next key press is for, or -1 if there is none.
    virtual int FocusedPart() = 0;
    virtual void PressPart(int number) = 0;

    /// Has Qt make accessible objects for the controls with this interface.
    static void InstallFactory();
};

/// Tells screen readers which row or part of a control has the focus. Call it when the focus moves to another part and
/// when parts change. It does nothing if the part is still as it was reported.
void ReportFocusedPart(QWidget& control);

/// Tells screen readers the current names of a drop-down, of a tab bar or of a list's current row. They remember names,
/// so call it before they read one that may have changed.
void ReportAccessibleNames(QWidget& control);

/// Does both when a control gets the focus. The application calls it for all controls.
void ReportNewFocus(QWidget& control);

} // namespace Velmora

Q_DECLARE_INTERFACE(Velmora::AccessibleParts, "Velmora.AccessibleParts")
