#pragma once

#include "media/FileFingerprint.h"

#include <QDateTime>
#include <QList>
#include <QString>

#include <vector>

namespace Velmora {

/// An illustration can have two files: a vector file and a JPEG file. The user has chosen a new version of one of them.
/// These facts decide what becomes of the other one, the partner.
struct PartnerFacts {
    struct File {
        QString path;
        /// Empty if the file can't be read.
        FileFingerprint fingerprint;
        /// When the file was last changed. Unlike the time in the fingerprint, this is never empty.
        QDateTime modifiedAt;
    };

    /// The partner that the illustration has now.
    QString currentPath;
    /// The file at currentPath, as it was when the user added it.
    FileFingerprint addedPartner;

    /// If the user has replaced the partner shortly before choosing this file: the digests of all partners that the
    /// illustration had before, and of the pictures in them. Otherwise empty.
    QList<QByteArray> replacedDigests;

    /// The files that may be the new partner: the file at currentPath, if it exists, and the files that an import of
    /// the whole folder would pair with the chosen file.
    std::vector<File> files = {};

    /// True if the chosen file has the same path as the file that it replaces, or the folder and the name of the
    /// current partner. If the user has exported both files, the new partner has then overwritten the one at
    /// currentPath.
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
    /// The partner's file, if the program has to read it again. This may be so even if the action is Keep: its metadata
    /// may have changed, or there is a copy beside the chosen file.
    QString fileToRead = {};
};

PartnerDecision DecideWhatBecomesOfPartner(const PartnerFacts& facts);

} // namespace Velmora
