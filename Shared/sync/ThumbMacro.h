#pragma once

#include "operations/QueueMacro.h"

#include <QUuid>

namespace Velmora {

/// The base of the operations that download pictures of records from the agency, one after the other. This class does
/// not repeat failed downloads.
class ThumbMacro : public QueueMacro<QUuid> {
public:
    void Request(const QUuid& id) {
        Enqueue(id);
        Start();
    }

    void Cancel() override;

protected:
    using QueueMacro::QueueMacro;

    /// Downloads a file, and then calls `makePictures` with its path, to make the record's pictures. This call runs on
    /// a background thread. If the file is unusable, `makePictures` must throw and leave existing pictures as they are.
    /// The file is deleted afterwards.
    Task<> FetchAsync(QUuid recordID, QString address, std::function<void(const QString& file)> makePictures);

    /// For `makePictures`: makes the small picture and, with `makeLarge`, the large one too.
    static void MakePreviews(const QString& file, const QUuid& recordID, bool makeLarge);
};

} // namespace Velmora
