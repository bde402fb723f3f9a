#pragma once

#include <QString>
#include <QStringList>

#include <vector>

namespace Velmora {

enum class Phrase;

/// One of the ethnicities that a model release can name.
struct Ethnicity {
    /// What a release stores.
    qint32 DbsIdx = 0;
    Velmora::Phrase Phrase = {};
    /// The portal's name for it.
    QString KRTName = {};

    /// All of them, in the order in which the user chooses among them.
    static const std::vector<Ethnicity>& All();

    /// The names in the user's language, in that order.
    static QStringList UINames();

    // None where there is no such entry.

    static const Ethnicity* GetForKRTName(const QString& name);
    static const Ethnicity* GetForDbsIdx(qint32 dbsIdx);

    /// The place among the choices, or -1.
    static int GetChoiceIndex(qint32 dbsIdx);
};

} // namespace Velmora
