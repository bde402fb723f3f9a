#include "runtime/Util.h"

#include <cmath>

namespace Velmora {

int Util::Extract1000SeparatedNumber(const QString& text) {
    bool isNumber = false;
    const int number = QString(text).remove(u'.').remove(u',').toInt(&isNumber);
    return isNumber ? number : -1;
}

Util::Trend Util::LinearRegression(std::span<const double> x, std::span<const double> y) {
    const double n = double(x.size());
    double sumX = 0;
    double sumY = 0;
    double sumXX = 0;
    double sumYY = 0;
    double sumXY = 0;
    for (size_t i = 0; i < x.size(); ++i) {
        sumX += x[i];
        sumY += y[i];
        sumXX += x[i] * x[i];
        sumYY += y[i] * y[i];
        sumXY += x[i] * y[i];
    }
    const double covariance = n * sumXY - sumX * sumY;
    const double varianceX = n * sumXX - sumX * sumX;
    const double varianceY = n * sumYY - sumY * sumY;
    const double slope = covariance / varianceX;
    return {covariance * covariance / (varianceX * varianceY), (sumY - slope * sumX) / n, slope};
}

} // namespace Velmora
