#include "appkit/AccessibleParts.h"

#include "runtime/Enum.h"

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QComboBox>
#include <QPointer>
#include <QStackedWidget>
#include <QTabBar>
#include <QTableView>
#include <QTimer>

namespace Velmora {

namespace {

/// The part whose focus was last reported to screen readers, or 0 if another control has got the focus since.
QAccessible::Id reportedPartID = 0;

/// Returns nullptr if the control has no parts or is being destroyed.
AccessibleParts* AsAccessibleParts(QWidget* control) {
    return qobject_cast<AccessibleParts*>(control);
}

int CountParts(QWidget* control) {
    AccessibleParts* parts = AsAccessibleParts(control);
    return parts ? parts->PartCount() : 0;
}

/// The accessible object of one part. Its name and description never change, because screen readers remember them. If
/// the part changes, it gets a new object (see AccessibleControlObject::child).
class AccessiblePartObject final : public QAccessibleInterface, public QAccessibleActionInterface {
public:
    AccessiblePartObject(QWidget& control, int number, AccessiblePart part)
        : Number(number), Part(std::move(part)), control_(&control) {}

    const int Number;
    const AccessiblePart Part;

    bool isValid() const override { return Number < CountParts(control_); }

    QObject* object() const override { return nullptr; }

    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(control_); }

    QAccessibleInterface* child(int) const override { return nullptr; }

    QAccessibleInterface* childAt(int, int) const override { return nullptr; }

    int childCount() const override { return 0; }

    int indexOfChild(const QAccessibleInterface*) const override { return -1; }

    QAccessible::Role role() const override { return Part.role; }

    QString text(QAccessible::Text text) const override {
        return text == QAccessible::Name ? Part.name : text == QAccessible::Description ? Part.description : QString();
    }

    void setText(QAccessible::Text, const QString&) override {}

    QRect rect() const override {
        if (!isValid())
            return {};
        const QRect frame = AsAccessibleParts(control_)->FrameOfPart(Number);
        return {control_->mapToGlobal(frame.topLeft()), frame.size()};
    }

    QAccessible::State state() const override {
        QAccessible::State state;
        if (!isValid()) {
            state.invalid = true;
            return state;
        }
        state.checkable = Part.role == QAccessible::CheckBox || Part.role == QAccessible::RadioButton;
        state.checked = Part.checked == Qt::Checked;
        state.checkStateMixed = Part.checked == Qt::PartiallyChecked;
        state.disabled = !Part.isEnabled || !control_->isEnabled();
        state.focusable = Part.isEnabled;
        state.focused = control_->hasFocus() && AsAccessibleParts(control_)->FocusedPart() == Number;
        state.invisible = !control_->isVisible();
        state.offscreen = !control_->rect().intersects(AsAccessibleParts(control_)->FrameOfPart(Number));
        return state;
    }

    void* interface_cast(QAccessible::InterfaceType type) override {
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*>(this) : nullptr;
    }

    QStringList actionNames() const override {
        const bool canBePressed = Part.isEnabled
                                  && IsOneOf(Part.role, {QAccessible::Button, QAccessible::CheckBox,
                                                         QAccessible::RadioButton, QAccessible::ListItem});
        return canBePressed ? QStringList(pressAction()) : QStringList();
    }

    void doAction(const QString& action) override {
        if (action == pressAction() && isValid())
            AsAccessibleParts(control_)->PressPart(Number);
    }

    QStringList keyBindingsForAction(const QString&) const override { return {}; }

private:
    const QPointer<QWidget> control_;
};

/// Deletes the object of a part that has been replaced. Screen readers still ask for the old object when they get the
/// new one: if both have the same parent, they don't repeat the names of the window and of the control.
void DeletePartObjectLater(QAccessible::Id part) {
    constexpr auto TimeToCompare = std::chrono::seconds(10);
    QTimer::singleShot(TimeToCompare, [part] { QAccessible::deleteAccessibleInterface(part); });
}

/// The accessible object of a whole control. Its children are the objects of the control's parts.
class AccessibleControlObject final : public QAccessibleWidget {
public:
    explicit AccessibleControlObject(QWidget* control)
        : QAccessibleWidget(control, AsAccessibleParts(control)->ControlRole()) {}

    ~AccessibleControlObject() override {
        for (const QAccessible::Id part : std::as_const(partIDs_))
            QAccessible::deleteAccessibleInterface(part);
    }

    /// Returns no name for a drop-down. Screen readers already read the label beside it, and would repeat this text.
    QString text(QAccessible::Text text) const override {
        return role() == QAccessible::ComboBox && text == QAccessible::Name ? QString() : QAccessibleWidget::text(text);
    }

    int childCount() const override { return CountParts(widget()); }

    /// Returns the object of a part. If the part has changed since the last call, creates a new one: for the old
    /// object, screen readers would keep speaking the old name.
    QAccessibleInterface* child(int number) const override {
        if (number < 0 || number >= childCount())
            return nullptr;
        AccessiblePart part = AsAccessibleParts(widget())->PartAt(number);
        QAccessible::Id& id = partIDs_[number];
        auto* object = id ? static_cast<AccessiblePartObject*>(QAccessible::accessibleInterface(id)) : nullptr;
        if (object && object->Part == part)
            return object;
        if (object)
            DeletePartObjectLater(id);
        object = new AccessiblePartObject(*widget(), number, std::move(part));
        id = QAccessible::registerAccessibleInterface(object);
        return object;
    }

    int indexOfChild(const QAccessibleInterface* child) const override {
        // Qt also calls this function for child widgets of the control. These aren't parts, and have an `object()`.
        return child && !child->object() ? static_cast<const AccessiblePartObject*>(child)->Number : -1;
    }

    QAccessibleInterface* childAt(int x, int y) const override {
        const QPoint point = widget()->mapFromGlobal(QPoint(x, y));
        for (int number = 0; number < childCount(); ++number)
            if (AsAccessibleParts(widget())->FrameOfPart(number).contains(point))
                return child(number);
        return nullptr;
    }

    QAccessibleInterface* focusChild() const override {
        return widget()->hasFocus() && childCount() > 0 ? child(AsAccessibleParts(widget())->FocusedPart()) : nullptr;
    }

private:
    mutable QHash<int, QAccessible::Id> partIDs_;
};

/// True if both objects stand for the same check box or radio button. Such a part gets a new object whenever it
/// changes. `before` may be null.
bool IsSameCheckablePart(const QAccessibleInterface* before, const QAccessibleInterface& now) {
    const auto* control = now.parent();
    return before && now.state().checkable && control->indexOfChild(before) == control->indexOfChild(&now)
           && before->text(QAccessible::Name) == now.text(QAccessible::Name);
}

QAccessibleInterface* MakeAccessibleControlObject(const QString&, QObject* object) {
    // Qt gives a QStackedWidget the role LayeredPane. Orca then says "layered pane" whenever the focus enters it, and
    // doesn't read the texts of web pages in it.
    if (auto* pages = qobject_cast<QStackedWidget*>(object))
        return new QAccessibleWidget(pages, QAccessible::Pane);
    return qobject_cast<AccessibleParts*>(object) ? new AccessibleControlObject(static_cast<QWidget*>(object))
                                                  : nullptr;
}

} // namespace

void AccessibleParts::InstallFactory() {
    QAccessible::installFactory(MakeAccessibleControlObject);
}

void ReportFocusedPart(QWidget& control) {
    if (!QAccessible::isActive() || !(AsAccessibleParts(&control) || qobject_cast<QAbstractItemView*>(&control)))
        return;
    // Qt reports the focus of the whole control after its focusInEvent. Report the part later, because screen readers
    // follow the last report.
    QMetaObject::invokeMethod(
        &control,
        [&control] {
            QAccessibleInterface* part =
                control.hasFocus() ? QAccessible::queryAccessibleInterface(&control)->focusChild() : nullptr;
            // If `part` has an `object()`, it is a whole widget, such as the header of a list. Qt has already reported
            // its focus.
            if (!part || part->object() || QAccessible::uniqueId(part) == reportedPartID)
                return;
            const bool isSamePart = IsSameCheckablePart(QAccessible::accessibleInterface(reportedPartID), *part);
            reportedPartID = QAccessible::uniqueId(part);
            QAccessibleEvent event(part, QAccessible::Focus);
            QAccessible::updateAccessibility(&event);
            // Orca recognises a part by its name and position. If only its state has changed, Orca ignores the event
            // above. So also report the new state.
            if (isSamePart) {
                QAccessible::State changed;
                changed.checked = true;
                QAccessibleStateChangeEvent stateEvent(part, changed);
                QAccessible::updateAccessibility(&stateEvent);
            }
        },
        Qt::QueuedConnection);
}

void ReportNameChangesToScreenReader(QWidget& control) {
    if (!QAccessible::isActive())
        return;
    const auto reportNameChange = [](QAccessibleInterface* object) {
        QAccessibleEvent event(object, QAccessible::NameChanged);
        QAccessible::updateAccessibility(&event);
    };
    // Qt passes the value of an editable drop-down, or the current tab of a tab bar, to screen readers as the control's
    // name. So report a changed value as a changed name. Other drop-downs report their value as an accessible part.
    if ((qobject_cast<QComboBox*>(&control) && !AsAccessibleParts(&control)) || qobject_cast<QTabBar*>(&control))
        return reportNameChange(QAccessible::queryAccessibleInterface(&control));
    const auto* list = qobject_cast<QTableView*>(&control);
    if (!list || !list->currentIndex().isValid())
        return;
    const auto* cells = QAccessible::queryAccessibleInterface(&control)->tableInterface();
    for (int column = 0; column < cells->columnCount(); ++column)
        reportNameChange(cells->cellAt(list->currentIndex().row(), column));
}

void ReportNewFocus(QWidget& control) {
    ReportNameChangesToScreenReader(control);
    reportedPartID = 0;
    ReportFocusedPart(control);
}

} // namespace Velmora
