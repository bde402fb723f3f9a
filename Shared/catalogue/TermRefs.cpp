#include "catalogue/TermRefs.h"

namespace Velmora {

void TermRefs::PersistData(BinaryWriter& to) const {
    to.WriteInt32(qint32(IDs.size()));
    for (const qint32 id : IDs)
        to.WriteInt32(id);
}

bool TermRefs::UnpersistData(BinaryReader& from) {
    IDs.resize(from.ReadCount(4));
    for (qint32& id : IDs)
        id = from.ReadInt32();
    return true;
}

bool TermRefs::operator==(const TermRefs& other) const {
    return IDs == other.IDs || (IDs.size() == other.IDs.size() && std::ranges::all_of(other.IDs, [this](qint32 id) {
                                    return Exists(id);
                                }));
}

} // namespace Velmora
