#pragma once

#include "operations/QueueMacro.h"

#include <QUuid>

namespace Velmora {

class Asset;

/// Makes new previews of a video after the user has chosen another frame for them.
class Macro_GenerateThumbs final : public QueueMacro<QUuid> {
public:
    Macro_GenerateThumbs();

    /// Makes new previews if the asset is a video.
    void Request(const Asset& asset);

protected:
    Task<> HandleAsync(QUuid assetID) override;

private:
    Connection onFrameChosen_;
};

} // namespace Velmora
