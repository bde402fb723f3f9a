#pragma once

#include "operations/QueueMacro.h"

#include <QUuid>

namespace Velmora {

/// Fetches the pictures of records from the agency, one after the other. What is cancelled or fails is not tried again
/// until somebody asks for it.
class ThumbMacro : public QueueMacro<QUuid> {
public:
    void Request(const QUuid& id) {
        Enqueue(id);
        Start();
    }

    void Cancel() override;

protected:
    using QueueMacro::QueueMacro;

    /// Downloads into a temporary file, and has the pool make the record's pictures of it. `makePictures` throws when
    /// the file is of no use, and leaves the pictures that there are alone then.
    Task<> FetchAsync(QUuid recordID, QString address, std::function<void(const QString& file)> makePictures);

    /// For `makePictures`: the small one, and the large one too if asked for.
    static void MakePreviews(const QString& file, const QUuid& recordID, bool makeLarge);
};

} // namespace Velmora
