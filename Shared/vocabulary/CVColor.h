#pragma once

#include <QRgb>

#include <optional>
#include <vector>

namespace Velmora {

/// A colour that the vocabulary has a term for.
struct CVColor {
    QRgb Color;
    qint32 TermID;

    static std::optional<QRgb> FindColor(qint32 termID);

    /// The few colours that are nearest to all of the pixels together, the nearest first. Any thread.
    static std::vector<qint32> FindNearestTerms(const std::vector<QRgb>& pixels);
};

} // namespace Velmora
