#include "base/HugePages.h"

#include <sys/mman.h>
#include <utility>

namespace Velmora {

namespace {

constexpr size_t HugePageSize = 2 << 20;

} // namespace

void AdviseHugePages(const void* start, size_t bytes) {
    const size_t firstWholePage = reinterpret_cast<size_t>(start) / HugePageSize * HugePageSize + HugePageSize;
    // Ignore the result. If the system refuses, it provides small pages as usual.
    if (bytes >= 2 * HugePageSize)
        madvise(reinterpret_cast<void*>(firstWholePage), (bytes / HugePageSize - 1) * HugePageSize, MADV_HUGEPAGE);
}

void HeapGrowth::TrackAllocation(const void* allocated) {
    const size_t page = reinterpret_cast<size_t>(allocated) / HugePageSize;
    // Do nothing until the objects fill more than one huge page. A few objects gain nothing.
    if (const size_t previousPage = std::exchange(lastPage_, page); previousPage != 0 && previousPage != page)
        AdviseHugePages(allocated, 3 * HugePageSize);
}

} // namespace Velmora
