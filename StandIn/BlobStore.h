#pragma once

#include "StandIn/AgencyMessages.h"
#include "backend/AZU.h"
#include "catalogue/Terms.h"

namespace Velmora {

/// The product's blob store. It offers this machine's own video tools, as the first version, and what a test puts in.
class BlobStore : public AgencyService {
public:
    BlobStore();

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Offers a file under an item's full key: `blob.Put("txt01", 3, text)`.
    void PutRuntimeItem(const QString& key, int version, const QByteArray& file);

    /// Offers a vocabulary to those who have its language as their keyword language.
    void PutVocabulary(const Terms::Vocabulary& vocabulary, const Language& language);

    /// Offers the made vocabulary, in each language that it has.
    void PutSampleVocabulary();

    /// Offers a version of the program for Linux, such as "1.2.0". Backend::versions makes it known.
    void PutUpdate(const QString& version, const QByteArray& program);

    AZU::RuntimeItems& Index() { return index_; }

private:
    void PutSigned(const QString& path, const QByteArray& archive);

    AZU::RuntimeItems index_;
    /// By their paths.
    QMap<QString, QByteArray> files_;
};

/// A ZIP archive of some files: name, contents and, for what is no plain file, its Unix type and permissions.
struct ZipEntry {
    QByteArray name;
    QByteArray contents = {};
    quint32 mode = 0100644;
};

QByteArray MakeZip(const std::vector<ZipEntry>& entries);

} // namespace Velmora
