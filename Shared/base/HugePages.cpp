#include "base/HugePages.h"

#include <sys/mman.h>
#include <utility>

namespace Velmora {

namespace {

constexpr size_t HugePageSize = 2 << 20;

} // namespace

void AdviseHugePages(const void* from, size_t bytes) {
    const size_t first = reinterpret_cast<size_t>(from) / HugePageSize * HugePageSize + HugePageSize;
    // It is only advice: where it is refused, all is as it was.
    if (bytes >= 2 * HugePageSize)
        madvise(reinterpret_cast<void*>(first), (bytes / HugePageSize - 1) * HugePageSize, MADV_HUGEPAGE);
}

void HeapGrowth::TrackAllocation(const void* allocated) {
    const size_t stretch = reinterpret_cast<size_t>(allocated) / HugePageSize;
    // A filling that never gets beyond its first stretch has nothing to gain.
    if (const size_t before = std::exchange(lastPage_, stretch); before != 0 && before != stretch)
        AdviseHugePages(allocated, 3 * HugePageSize);
}

} // namespace Velmora
