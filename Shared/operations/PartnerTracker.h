#pragma once

#include "base/Task.h"
#include "operations/IllustrationPartner.h"

#include <QHash>
#include <QUuid>

namespace Velmora {

class Asset;

/// An illustration can have two files: a vector file and a JPEG file. When the user replaces one of them, this class
/// finds out what becomes of the other one, the partner. It remembers the latest replacements, because the user often
/// replaces both files, one after the other.
class PartnerTracker {
public:
    /// The user has chosen this file as the new JPEG file of the illustration or, if `isRaster` is false, as its new
    /// vector file. Reads the files that may be its partner, and decides which one the illustration gets.
    Task<PartnerDecision> DecideAsync(std::shared_ptr<const Asset> asset, QString chosenPath, bool isRaster,
                                      std::stop_token stop) const;

    /// Call this when the chosen file replaces the old one. `before` is the illustration with its old files, and
    /// `action` is what DecideAsync has returned.
    void RememberReplacement(const Asset& before, bool isRaster, PartnerAction action);

private:
    /// The last time that the user chose a new vector file or a new JPEG file for an illustration.
    struct Replacement {
        bool isRaster = false;
        /// The asset's UploadOrder when the file was replaced. This number changes when the user queues the asset
        /// again, and so confirms that its two files match. If the user replaces the other file after that, this begins
        /// a new version.
        qint32 uploadOrder = 0;
        /// The digests of the files that were replaced, and of the pictures in them. For example, the user has replaced
        /// the JPEG file, and now replaces the vector file. If the old JPEG file is beside the new vector file, the
        /// user needn't decide about it, because the asset already has a newer one.
        QList<QByteArray> oldDigests;
    };

    /// If the user has replaced the partner just before, returns the digests of the old partners. `isRaster` says which
    /// file the user replaces now.
    QList<QByteArray> GetDigestsOfOldPartners(const Asset& asset, bool isRaster) const;

    /// The last replacement of each illustration, by the ID of the asset.
    QHash<QUuid, Replacement> lastReplacements_;
};

} // namespace Velmora
