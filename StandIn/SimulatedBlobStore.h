#pragma once

#include "StandIn/AgencyMessages.h"
#include "backend/AZU.h"
#include "catalogue/Terms.h"

namespace Velmora {

/// Our file store (AZU). It offers the video tools that are installed on this machine. Tests can add other files.
class SimulatedBlobStore : public SimulatedService {
public:
    SimulatedBlobStore();

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Offers a file that the program downloads at run time. `key` says which one: "txt02" has the English texts, and
    /// "ffml" is ffmpeg for Linux.
    void PutDownloadableFile(const QString& key, int version, const QByteArray& file);

    /// Offers a vocabulary to users who have chosen this language for their keywords.
    void PutVocabulary(const Terms::Vocabulary& vocabulary, const Language& language);

    /// Offers the SampleVocabulary in English and German.
    void PutSampleVocabulary();

    /// Offers a version of the program, such as "1.2.0". The program only looks for it if SimulatedBackend::versions
    /// announces this version.
    void PutUpdate(const QString& version, const QByteArray& program);

    AZU::RuntimeItems& Index() { return index_; }

private:
    void SignAndPutFile(const QString& path, const QByteArray& archive);

    AZU::RuntimeItems index_;
    /// The offered files, by their paths.
    QMap<QString, QByteArray> files_;
};

/// An entry of a ZIP archive. If its name ends with a slash, it is a folder. `mode` has the Unix file type and
/// permissions.
struct ZipEntry {
    QByteArray name;
    QByteArray contents = {};
    quint32 mode = 0100644;
};

/// Returns a ZIP archive with these entries.
QByteArray MakeZip(const std::vector<ZipEntry>& entries);

} // namespace Velmora
