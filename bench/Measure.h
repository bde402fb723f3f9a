#pragma once

#include "base/Task.h"

#include <QElapsedTimer>

#include <algorithm>
#include <functional>

namespace Velmora {

/// The time that some work takes, in milliseconds.
template <typename Work>
double MeasureMs(Work work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

/// The middle one of several measurements, since a machine now and then does something else.
template <typename Measure>
double MeasureMedian(Measure measure, int times = 5) {
    std::vector<double> results;
    for (int i = 0; i < times; ++i)
        results.push_back(measure());
    std::ranges::sort(results);
    return results[results.size() / 2];
}

/// The longest time for which the main thread answered nobody while a task ran, in milliseconds.
double MeasureLongestFreeze(const std::function<Task<>()>& start);

/// The time for only reading and decompressing the files of the open account, in milliseconds.
double MeasurePlainDecompression();

/// In bytes, of all threads.
qint64 GetMemoryInUse();

/// "812 ms, plain decompression 301 ms, ratio 2.7"
QString FormatComparison(double milliseconds, const char* baseline, double baselineMs);
QString FormatMs(double milliseconds);

/// "12 ms, 3.9 times as long as a quarter of it": the longest hold of some work, which is done with a quarter of the
/// records first. It must not take much more than four times as long.
QString MeasureFreezeAndGrowth(const std::function<Task<>()>& quarter, const std::function<Task<>()>& whole);

} // namespace Velmora
