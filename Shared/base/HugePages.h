#pragma once

#include <cstddef>

namespace Velmora {

/// Tells the system that the program is about to fill this memory. The system then provides it in pages of 2 MB instead
/// of 4 KB. With small pages, the page faults would take longer than the loading of the catalogue itself. The address
/// needn't be aligned, and any thread may call this.
void AdviseHugePages(const void* start, size_t bytes);

/// Calls AdviseHugePages for a thread that allocates very many small objects. From time to time, the thread must pass
/// the address of a new object to TrackAllocation.
class HeapGrowth {
public:
    void TrackAllocation(const void* allocated);

private:
    /// The number of the huge page that contains the last tracked object.
    size_t lastPage_ = 0;
};

} // namespace Velmora
