#pragma once

#include <cstddef>

namespace Velmora {

/// Advises the system that this memory is about to be filled. It then hands it out by megabytes in place of pages of
/// four kilobytes, whose faults cost more than loading a catalogue into them. Any address will do, and any thread.
void AdviseHugePages(const void* start, size_t bytes);

/// AdviseHugePages for a thread that allocates a great many small things: tell it one of them now and then.
class HeapGrowth {
public:
    void TrackAllocation(const void* allocated);

private:
    size_t lastPage_ = 0;
};

} // namespace Velmora
