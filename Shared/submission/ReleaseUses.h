#pragma once

#include "catalogue/AssetFields.h"
#include "store/RecordTable.h"

#include <QHash>
#include <QSet>

namespace Velmora {

/// Which assets have which release. It looks only at the assets that changed since it was last asked, so that lists may
/// ask it for each of their rows.
class ReleaseUses {
public:
    const QSet<QUuid>& Of(const QUuid& releaseID);

private:
    using Chunks = std::vector<std::shared_ptr<RecordTable<AssetFields>::Chunk>>;

    void Update(const Chunks& assets);

    /// The assets as they were when it was last asked.
    Chunks seen_;
    QHash<QUuid, QSet<QUuid>> users_;
};

} // namespace Velmora
