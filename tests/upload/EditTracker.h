#pragma once

#include <QMap>
#include <QSet>
#include <QStringList>

#include <optional>

namespace Velmora {

struct Violation {
    QString kind, detail;
};

/// What a record holds, by the name of each part. Each keyword is a part of its own, as "keyword:harbor".
using Content = QMap<QString, QString>;

/// The first part in which one is not as expected.
std::optional<Violation> FindDifference(const QString& kind, const Content& expected, const Content& found);

/// Keeps account of a record that is edited here and on the portal's web site. What one side has changed must come to
/// the other. Where both have changed the same part, either may win.
class EditTracker {
public:
    /// As the user sees it here.
    Content localContent = {};

    /// The user has edited it. Throws when the undo of an edit takes back what came from the web site.
    void TrackLocalEdit(const Content& content, bool isUndo);

    void TrackWebSiteEdit(const QString& part, const QString& value);

    /// The portal has found it in a file. That counts as entered there, unless the user has emptied it.
    void TrackTextOfFile(const QString& part, const QString& value);

    /// The program has written these parts to the portal.
    void TrackWrite(const Content& written);

    /// Somebody who knew nothing of this side has submitted the record as it is there. So that holds, but for what was
    /// edited here since the latest write.
    void TrackSubmissionElsewhere(const Content& portalContent);

    /// Takes in what has come from the web site. False when there was nothing. The caller looks for other changes.
    bool MergePortalChanges(const Content& content);

    /// Throws when the program has overwritten what was entered on the web site alone.
    void CheckPortalContent(const Content& portalContent) const;

    /// The program counts it as sent, so parts that are alike are agreed on.
    void ConfirmEqualParts(const Content& portalContent);

    /// Whether both sides are alike but for these parts, as far as the other one speaks of them.
    bool IsEqualExcept(const Content& portalContent, const QStringList& exceptions) const;

    /// What the portal must hold once the user's edits have arrived, given what it does hold.
    Content GetExpectedPortalContent(const Content& portalContent) const;

    /// The portal has another contribution for it now, which nobody has edited there.
    void ForgetPortalSide();

private:
    /// Whether the user has emptied a part that had been filled. The portal must not fill it again by itself.
    bool IsEmptied(const QString& part) const;

    struct WebSiteEdit {
        /// The latest is the last.
        QStringList values = {};
        bool isAlsoEditedHere = false;
    };

    /// As both sides had it last, or before the first edit.
    Content confirmed_;
    /// What the portal has had of this side, also if that was not agreed on. It may have replaced it since.
    Content sentToPortal_;
    QMap<QString, WebSiteEdit> webSiteEdits_;
    /// The parts that came from the web site, and were not edited here since.
    QSet<QString> partsFromWebSite_;
    QSet<QString> emptiedParts_;
    /// The parts that the user has filled and emptied again. Nobody can say whether a file may fill them.
    QSet<QString> refilledAndEmptiedParts_;
};

} // namespace Velmora
