#pragma once

#include <QString>
#include <QStringList>

#include <vector>

namespace Velmora {

enum class Phrase;

/// An ethnicity that the user can choose in a model release.
struct Ethnicity {
    /// The number that stands for the ethnicity in stored releases.
    qint32 DbsIdx = 0;
    Velmora::Phrase Phrase = {};
    /// The portal's name of the ethnicity.
    QString KRTName = {};

    /// Returns all ethnicities, in the order in which the release form lists them.
    static const std::vector<Ethnicity>& All();

    /// Returns the names in the user's language, in the order of All().
    static QStringList UINames();

    // These two functions return null if there is no such ethnicity.

    static const Ethnicity* GetForKRTName(const QString& name);
    static const Ethnicity* GetForDbsIdx(qint32 dbsIdx);

    /// Returns the position of the ethnicity in All(), or -1.
    static int GetChoiceIndex(qint32 dbsIdx);
};

} // namespace Velmora
