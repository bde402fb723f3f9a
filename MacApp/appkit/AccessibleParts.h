#pragma once

#include <QAccessible>
#include <QObject>

class QWidget;

namespace Velmora {

/// What a screen reader says about one part of a control.
struct AccessiblePart {
    QAccessible::Role role = QAccessible::StaticText;
    QString name = {};
    QString description = {};
    /// Only check boxes and radio buttons have this state.
    Qt::CheckState checked = Qt::Unchecked;
    bool isEnabled = true;

    bool operator==(const AccessiblePart&) const = default;
};

/// The interface of a control whose parts can't have the keyboard focus themselves, such as rows that the control only
/// draws. Screen readers get one accessible object for each part. The parts are numbered from 0.
///
/// The control derives from this class, names it in Q_INTERFACES, and calls ReportFocusedPart when another part gets
/// the focus.
class AccessibleParts {
public:
    virtual ~AccessibleParts() = default;

    virtual int PartCount() = 0;
    virtual AccessiblePart PartAt(int number) = 0;
    /// Returns the part's rectangle in the coordinates of the control.
    virtual QRect FrameOfPart(int number) = 0;
    /// Returns the part that the next key press is for, or -1 if there is none.
    virtual int FocusedPart() = 0;
    virtual void PressPart(int number) = 0;

    /// Returns the role of the whole control, which tells screen readers what kind of control it is.
    virtual QAccessible::Role ControlRole() const { return QAccessible::Grouping; }

    /// Registers a factory that creates the accessible objects of all controls with this interface.
    static void InstallFactory();
};

/// Tells screen readers which row or part of a control has the focus. Call this function when the focus moves to
/// another part, and when parts change. It does nothing if the focused part hasn't changed since the last report.
void ReportFocusedPart(QWidget& control);

/// Tells screen readers that the name of a drop-down, of a tab bar or of the cells in a list's current row may have
/// changed. Screen readers remember names and would otherwise read the old one.
void ReportNameChangesToScreenReader(QWidget& control);

/// Calls ReportNameChangesToScreenReader and ReportFocusedPart for a control that has just got the focus. NSApplication
/// does this for every control.
void ReportNewFocus(QWidget& control);

} // namespace Velmora

Q_DECLARE_INTERFACE(Velmora::AccessibleParts, "Velmora.AccessibleParts")
