#include "appkit/Announcement.h"

#include <QAccessible>
#include <QApplication>

namespace Velmora {

namespace {

/// Screen readers read whatever appears in this role. Qt has announcements of its own only from version 6.8 on.
class Announcement final : public QAccessibleInterface {
public:
    explicit Announcement(const QString& text) : text_(text) {}

    bool isValid() const override { return true; }

    QObject* object() const override { return nullptr; }

    QAccessibleInterface* parent() const override {
        return QAccessible::queryAccessibleInterface(QApplication::activeWindow());
    }

    QAccessibleInterface* child(int) const override { return nullptr; }

    QAccessibleInterface* childAt(int, int) const override { return nullptr; }

    int childCount() const override { return 0; }

    int indexOfChild(const QAccessibleInterface*) const override { return -1; }

    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? text_ : QString(); }

    void setText(QAccessible::Text, const QString&) override {}

    QRect rect() const override { return {}; }

    QAccessible::Role role() const override { return QAccessible::Notification; }

    QAccessible::State state() const override { return {}; }

private:
    const QString text_;
};

} // namespace

void Announce(const QString& text) {
    // Qt owns it. Screen readers remember the text of an object, so each announcement is a new one.
    static QAccessible::Id latest = 0;
    if (!QAccessible::isActive() || text.isEmpty())
        return;
    if (latest)
        QAccessible::deleteAccessibleInterface(latest);
    auto* announcement = new Announcement(text);
    latest = QAccessible::registerAccessibleInterface(announcement);
    QAccessibleEvent shown(announcement, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&shown);
}

} // namespace Velmora
