#pragma once

#include "operations/QueueMacro.h"

#include <QUuid>

namespace Velmora {

class Asset;

/// Makes the pictures of videos anew when another frame was chosen to stand for them.
class Macro_GenerateThumbs final : public QueueMacro<QUuid> {
public:
    Macro_GenerateThumbs();

    /// Does nothing for what is no video.
    void Request(const Asset& asset);

protected:
    Task<> HandleAsync(QUuid assetID) override;

private:
    Connection onFrameChosen_;
};

} // namespace Velmora
