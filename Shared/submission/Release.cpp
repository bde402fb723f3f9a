/*
 * Creates releases, turns their values into texts for lists and forms, and manages the files that
 * belong to them. The cached pictures and the PDF copy are located by the release's ID, so the
 * release stores no path to them. MimeType judges the file that GetPathOfFileToUpload picks, while
 * GetFilenameForKRT works from stored values alone and so doesn't depend on which cached files
 * exist.
 */
#include "submission/Release.h"

#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "store/GuidTools.h"
#include "submission/Releases.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QStringBuilder>
#include <QtEndian>

namespace Velmora {

namespace {

std::shared_ptr<const ReleaseFields> NewReleaseFields() {
    auto fields = std::make_shared<ReleaseFields>();
    fields->ID = QUuid::createUuid();
    fields->AddedAt = DateTime::Now();
    return fields;
}

/// Returns the first four bytes of a digest as a number.
qint32 GetNumberFromDigest(const QByteArray& digest) {
    // The byte order is fixed, so each machine gets the same number: the bytes 1, 2, 0, 0 give
    // 513. The result can be negative.
    return digest.size() < 4 ? 0 : qFromLittleEndian<qint32>(digest.constData());
}

/// Returns the data that distinguishes two releases of the same document: the date of birth, gender and ethnicities of
/// the photographed person.
QByteArray ModelData(const ReleaseFields& release) {
    QStringList ethnicities;
    for (const qint32 ethnicity : release.Ethnicities)
        ethnicities << QString::number(ethnicity);
    // This text is hashed for the file name on the portal, so its separators, the order of its
    // parts and the order of the ethnicities all matter. No date of birth, Female and the
    // ethnicities 2 and 5 give "0;1;2.5". Without ethnicities, the last part is "_".
    return QStringLiteral("%1;%2;%3")
        .arg(release.BirthDate ? release.BirthDate->Ticks() : 0)
        .arg(int(release.Gender))
        .arg(ethnicities.isEmpty() ? QStringLiteral("_") : ethnicities.join('.'))
        .toUtf8();
}

} // namespace

Release::Release() : Record(NewReleaseFields()) {}

int Release::LiveUseCount() const {
    return Dbs::Releases().UseCount(ID());
}

QString Release::ErrorCountStr() const {
    return Env::rsc(Phrase::Errors) % Literals::LabelSeparator % QString::number(ErrorCount());
}

QString Release::TypeAsStr(ReleaseType type) {
    return Env::rsc(type == ReleaseType::Model ? Phrase::ModelRelease : Phrase::PropertyRelease);
}

QString Release::GenderAsStr(ReleaseGender gender) {
    // The enum value is the index, so the phrases must stay in the order of ReleaseGender, from 0
    // to 7. NotGiven is -1 and must be sorted out before the access.
    constexpr Phrase phrases[] = {Phrase::Male,           Phrase::Female,           Phrase::NonBinary,
                                  Phrase::TransgenderMan, Phrase::TransgenderWoman, Phrase::GenderFluid,
                                  Phrase::GenderOther,    Phrase::GenderNotStated};
    return gender == ReleaseGender::NotGiven ? QString() : Env::rsc(phrases[int(gender)]);
}

QString Release::EnhancedAsStr(ReleaseEnhanced enhanced) {
    if (enhanced == ReleaseEnhanced::NotAnswered)
        return {};
    return Env::rsc(enhanced == ReleaseEnhanced::Yes ? Phrase::Yes : Phrase::No);
}

QString Release::SelectedAsStr(std::optional<bool> selected) {
    return Env::rsc(!selected ? Phrase::PartlySelected : *selected ? Phrase::Selected : Phrase::NotSelected);
}

bool Release::PassesFilter(const FilterData& filter) const {
    return filter.FindsAllWords([&](const QString& word) { return filter.StringContains(Name(), word); });
}

QString Release::FileName() const {
    return QFileInfo(FilePath()).fileName();
}

QString Release::GetImagePath(ImgSize size) const {
    return Img::GetFilePathForImage(size, ID(), ImgType::jpg);
}

bool Release::ThumbsExist() const {
    return Img::ImageExists(ImgSize::Large, ID(), ImgType::jpg) && Img::ImageExists(ImgSize::Small, ID(), ImgType::jpg);
}

QString Release::DocumentPath() const {
    return Img::GetFilePathForImage(ImgSize::Release, ID(), ImgType::pdf);
}

QString Release::GetPathOfFileToUpload() const {
    // This looks at the disk on each call, so the result can change when a cached file is made or
    // deleted.
    for (const QString& copy : {DocumentPath(), GetImagePath(ImgSize::Release)})
        if (QFileInfo::exists(copy))
            return copy;
    return FilePath();
}

QString Release::MimeType() const {
    return Util::FilePathIsPDF(GetPathOfFileToUpload()) ? QStringLiteral("application/pdf")
                                                        : QStringLiteral("image/jpeg");
}

QString Release::GetFilenameForKRT() const {
    const QFileInfo file(FilePath());
    QString name = GuidTools::ToBase64(ID());
    QString extension = QStringLiteral(".jpg");
    if (!FilePath().isEmpty()) {
        // "my release.v2.pdf" gives the name "my_release.v2" and the extension ".pdf". A file name
        // without a dot gets no extension. Without a path, the encoded ID and ".jpg" remain.
        name = file.completeBaseName().replace(' ', '_');
        extension = file.fileName().contains('.') ? '.' + file.suffix() : QString();
    }
    // Without a digest of the document, the first 32 bits of the ID take its place.
    qint32 number = Data().FileHash.isEmpty() ? qint32(ID().data1) : GetNumberFromDigest(Data().FileHash);
    if (Type() == ReleaseType::Model)
        number = qint32(
            quint32(number)
            + quint32(GetNumberFromDigest(QCryptographicHash::hash(ModelData(Data()), QCryptographicHash::Md5))));
    // Widen the number before taking its absolute value, because that of -2147483648 doesn't fit
    // into 32 bits. Passing all three texts to one call of arg keeps a "%2" within the document's
    // name from being replaced.
    return QStringLiteral("%1-%2%3").arg(name, QString::number(std::abs(qint64(number))), extension);
}

void Release::DeleteCachedFiles() const {
    Img::DeleteAll(ID(), ImgType::jpg);
    Img::Delete(ImgSize::Release, ID(), ImgType::pdf);
}

Task<> Release::Delete() {
    // The lambda owns a copy of the release, so it doesn't matter if this object is gone when the
    // pool runs it. The returned task is only that of the removal from the collection.
    Forget(OnPool([deleted = *this] { deleted.DeleteCachedFiles(); }));
    return Dbs::Releases().Remove(ID());
}

} // namespace Velmora
