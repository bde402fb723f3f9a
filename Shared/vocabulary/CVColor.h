#pragma once

#include <QRgb>

#include <optional>
#include <vector>

namespace Velmora {

/// A colour for which the vocabulary has a term.
struct CVColor {
    QRgb Color;
    qint32 TermID;

    static std::optional<QRgb> FindColorNamedByTerm(qint32 termID);

    /// Returns the terms of up to five colours that are most similar to the pixels as a whole, the most similar first.
    /// Any thread may call this.
    static std::vector<qint32> FindNearestTerms(const std::vector<QRgb>& pixels);
};

} // namespace Velmora
