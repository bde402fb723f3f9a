#pragma once

#include <QDateTime>
#include <QList>
#include <QString>

#include <vector>

namespace Velmora {

/// An illustration can have two files: a vector file and a picture of it. The user has chosen a new version of one of
/// them. These facts decide what becomes of the other one, the partner.
struct PartnerFacts {
    struct File {
        QString path;
        /// The MD5 digest of the content. Empty if the file can't be read.
        QByteArray digest;
        QDateTime changedAt;
    };

    /// The partner that the illustration has now.
    QString currentPath;
    QByteArray currentDigest;

    /// The digests of the older partners, if the user has replaced the partner just before. Otherwise empty.
    QList<QByteArray> replacedDigests;

    /// The files that may be the new partner: the file at currentPath, if it exists, and the files that are in the
    /// folder of the chosen file and have its name.
    std::vector<File> files;

    /// True if the chosen file was exported over the old one, or if currentPath is beside it and has its name. So the
    /// user exports these two files to the same places as before.
    bool isCurrentInPlace = false;
};

enum class PartnerAction {
    /// The illustration keeps its partner.
    Keep,
    /// The illustration keeps its partner, but this may not match the chosen file. So the user has to decide.
    Ask,
    /// The illustration gets a new partner.
    Take,
};

struct PartnerDecision {
    PartnerAction action = PartnerAction::Keep;
    /// The new partner, if the action is Take.
    QString newPath = {};
};

PartnerDecision DecideOnPartner(const PartnerFacts& facts);

} // namespace Velmora
