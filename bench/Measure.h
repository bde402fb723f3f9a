#pragma once

#include "base/Task.h"

#include <QElapsedTimer>

#include <algorithm>
#include <functional>

namespace Velmora {

/// Returns how long `work` takes, in milliseconds.
template <typename Work>
double MeasureMs(Work work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

/// Measures several times and returns the median, so that other programs on the machine hardly affect the result.
template <typename Measure>
double MeasureMedian(Measure measure, int times = 5) {
    std::vector<double> results;
    for (int i = 0; i < times; ++i)
        results.push_back(measure());
    std::ranges::sort(results);
    return results[results.size() / 2];
}

/// Runs a task and returns the longest time for which it blocked the main thread, in milliseconds.
double MeasureLongestFreeze(const std::function<Task<>()>& start);

/// Returns how long it takes to read and decompress the files of the open account without creating any records, in
/// milliseconds.
double MeasurePlainDecompression();

/// Returns how many bytes of memory the program has allocated and not freed yet.
qint64 GetMemoryInUse();

/// Returns a time and its ratio to a baseline, such as "812 ms, plain decompression 301 ms, ratio 2.7".
QString FormatComparison(double milliseconds, const char* baseline, double baselineMs);
QString FormatMs(double milliseconds);

/// Does some work with a quarter of the records, and then with all. Returns the longest freeze with all records, and
/// how the total times compare: "12 ms, 3.9 times as long as a quarter of it". A ratio well above 4 means that the work
/// takes disproportionately long for large catalogues.
QString MeasureFreezeAndGrowth(const std::function<Task<>()>& quarter, const std::function<Task<>()>& whole);

} // namespace Velmora
