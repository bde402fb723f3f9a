#include "base/HugePages.h"

#include <sys/mman.h>
#include <utility>

namespace Velmora {

namespace {

constexpr size_t HugePage = 2 << 20;

} // namespace

void ExpectFilling(const void* from, size_t bytes) {
    const size_t first = reinterpret_cast<size_t>(from) / HugePage * HugePage + HugePage;
    // It is only advice: where it is refused, all is as it was.
    if (bytes >= 2 * HugePage)
        madvise(reinterpret_cast<void*>(first), (bytes / HugePage - 1) * HugePage, MADV_HUGEPAGE);
}

void HeapFilling::Reached(const void* allocated) {
    const size_t stretch = reinterpret_cast<size_t>(allocated) / HugePage;
    // A filling that never gets beyond its first stretch has nothing to gain.
    if (const size_t before = std::exchange(stretch_, stretch); before != 0 && before != stretch)
        ExpectFilling(allocated, 3 * HugePage);
}

} // namespace Velmora
