#pragma once

#include <QMap>
#include <QSet>
#include <QStringList>

#include <optional>

namespace Velmora {

/// Something that must not happen in a simulation.
struct Violation {
    QString kind, detail;
};

/// The values of an asset or a batch, by the names of its parts: {"title", "Harbor"}. Each keyword is a part of its
/// own, such as {"keyword:boat", "yes"}.
using Content = QMap<QString, QString>;

/// Returns a violation for the first part that isn't as expected. Its kind begins with the given text.
std::optional<Violation> FindDifference(const QString& kind, const Content& expected, const Content& found);

/// Tracks an asset or a batch that is edited both in the program and on the portal's web site, and finds lost edits. An
/// edit on one side must reach the other. If both sides have edited the same part, either edit may last.
class EditTracker {
public:
    /// What the catalogue must show to the user.
    Content localContent = {};

    /// Notes what the user has edited in the program. Throws a Violation if an undo removes an edit of the web site.
    void TrackLocalEdit(const Content& content, bool isUndo);

    /// Notes what somebody has entered on the web site.
    void TrackWebSiteEdit(const QString& part, const QString& value);

    /// Notes a text that the portal has found in a file. It counts as entered on the web site, unless the user has
    /// emptied this part.
    void TrackTextOfFile(const QString& part, const QString& value);

    /// Notes what the program has written to the portal.
    void TrackWrite(const Content& written);

    /// Notes that another computer has submitted what the portal has. These values must last, except for parts that the
    /// user has edited here since the latest write.
    void TrackSubmissionElsewhere(const Content& portalContent);

    /// Accepts all changes of the catalogue that come from the web site, and returns true if there were any. The caller
    /// compares the other parts.
    bool MergePortalChanges(const Content& content);

    /// Throws a Violation if the program has overwritten a part that was edited only on the web site.
    void CheckPortalContent(const Content& portalContent) const;

    /// Call this when the program has nothing more to send. Parts that are equal on both sides count as confirmed:
    /// later edits are compared with them.
    void ConfirmEqualParts(const Content& portalContent);

    /// True if both sides are equal, apart from these exceptions and from parts that the portal doesn't have.
    bool IsEqualExcept(const Content& portalContent, const QStringList& exceptions) const;

    /// Returns what the portal must have once the user's edits have arrived. Where both sides have edited a part, a
    /// value of the web site is accepted, too.
    Content GetExpectedPortalContent(const Content& portalContent) const;

    /// Forgets all edits of the web site, since the asset has a new contribution.
    void ForgetPortalSide();

private:
    /// True if the user has emptied a part that had a value. The portal must not fill it again from a file.
    bool IsEmptied(const QString& part) const;

    struct WebSiteEdit {
        /// All values that were entered there and have not reached the catalogue yet. The latest one is the last.
        QStringList values = {};
        bool isAlsoEditedHere = false;
    };

    /// The latest values that both sides had, or those before the first edit.
    Content confirmed_;
    /// The latest values that the program has written, also if they were never confirmed. The portal may have replaced
    /// them since.
    Content sentToPortal_;
    QMap<QString, WebSiteEdit> webSiteEdits_;
    /// The parts whose value came from the web site and was not edited here since.
    QSet<QString> partsFromWebSite_;
    /// The parts that the user has emptied, and that are empty on the portal, too.
    QSet<QString> emptiedParts_;
    /// The parts that the user has filled and emptied again. Nobody knows whether the portal got the value in between.
    /// So the part may stay empty, or the portal may fill it with a text from the file: both are accepted.
    QSet<QString> refilledAndEmptiedParts_;
};

} // namespace Velmora
