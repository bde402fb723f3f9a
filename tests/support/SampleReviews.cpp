/*
 * Creates the releases and reviews of the sample catalogue and paints the releases' pictures, so
 * these need no image files. One table describes the people and places, and its row order is also
 * the order of the stored release IDs. Assets find their release by that position, and so does the
 * painting. Releases must therefore exist before the assets, while reviews come after them because
 * each is derived from an asset's status and dates.
 */
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "support/SampleCatalogue.h"

#include <QDir>
#include <QPainter>
#include <QPainterPath>

namespace Velmora {

namespace {

/// A person or place with a release. The colours are those of the person's portrait, which PaintPortrait paints.
struct Signatory {
    // The defaults describe a property, so a place needs only its name. People fill in all fields.
    const char* name;
    ReleaseType type = ReleaseType::Property;
    ReleaseGender gender = ReleaseGender::NotGiven;
    int birthYear = 0;
    QRgb skin = 0;
    QRgb hair = 0;
    QRgb clothes = 0;
    QRgb wall = 0;
};

constexpr auto Model = ReleaseType::Model;
using enum ReleaseGender;

// MakeReleases stores one release per row, and MakeReleasePictures looks up the row again by
// position. A new or moved row also changes which series get which release, and the rules in
// MakeReleases that depend on a row's position.
constexpr Signatory Signatories[] = {
    {"Ingrid Solheim", Model, Female, 1988, 0xF1CDB5, 0xD9B26F, 0x35506B, 0xC9D3D6},
    {"Boathouse, Keswick"},
    {"Kenji Morita", Model, Male, 1975, 0xE2B48F, 0x23201F, 0x7C3B33, 0xD8CFC0},
    {"Lucía Ortega", Model, Female, 1994, 0xD9A27C, 0x3A241A, 0xC9A227, 0x8FA39A},
    {"Samuel Adeyemi", Model, Male, 1990, 0x7A4B32, 0x1A1514, 0xE6E1D8, 0x5E7C8A},
    {"Guesthouse with Vineyard, Orvieto"},
    {"Joost van Dam", Model, Male, 1961, 0xEBC1A4, 0xB9B4AE, 0x4B5B3C, 0xE3DCCF},
    {"Amara Okafor", Model, Female, 1999, 0x8B5A3C, 0x201715, 0xB5483A, 0xD9C7A8},
    {"Elif Yılmaz", Model, Female, 1985, 0xE0B08C, 0x4A2C1D, 0x2E2F38, 0xB7C4B1},
    {"Fishing Cabin 7, Reine"},
    {"Tomasz Wolski", Model, Male, 1982, 0xEDC6AA, 0x6B4A2F, 0x6E7F8D, 0x3F4A52},
    {"Freya Lindqvist", Model, Female, 2003, 0xF4D4BF, 0xA8562B, 0x7B9E87, 0xECE5DA},
    {"Lighthouse Café, Sagres"},
    {"Marguerite Blanc", Model, Female, 1949, 0xEFCBB2, 0xDAD7D2, 0x6A4C7D, 0xA9B8C4},
    {"Noor Haddad", Model, PreferNotToSay, 1997, 0xC98F68, 0x2A1C17, 0xD8D3C4, 0x7E5B4E},
    {"Temple Garden, Nikko"},
};

/// How many of the releases are linked to photos. The last ones stay unused.
constexpr int UsedReleaseCount = int(std::size(Signatories)) - 3;

constexpr const char* NotesOfRejected[] = {
    "We already have many pictures of this subject in the same light.",
    "The horizon is tilted and the focus lies behind the subject.",
    "Heavy noise in the shadows. Please check at 100% before you submit.",
};

constexpr const char* NotesToRevise[] = {
    "Please remove the logo on the jacket and submit again.",
    "There is dust on the sensor, most visible in the sky at the upper left.",
    "The title names another place than the description. Which one is right?",
    "A recognisable building needs a property release.",
};

constexpr const char* NotesOfAccepted[] = {
    "Lovely light. More like this, and some upright ones for covers, would sell well.",
    "",
    "Chosen for the front page of our spring collection.",
    "",
};

// Paints from back to front: wall, long hair, clothes, neck, face and fringe. Each shape hides
// part of the earlier ones, so the order matters. The table's colours have no alpha value, which
// is fine because QColor ignores it when it is made from a QRgb.
QImage PaintPortrait(const Signatory& person) {
    QImage picture(300, 300, QImage::Format_RGB32);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    QRadialGradient wall({90, 60}, 320);
    wall.setColorAt(0, QColor(person.wall).lighter(112));
    wall.setColorAt(1, QColor(person.wall).darker(125));
    painter.fillRect(picture.rect(), wall);

    // Applies to everyone who isn't listed as male, including those who prefer not to say. This
    // hair lies behind the face and shoulders, so it must be painted before them.
    const bool hasLongHair = person.gender != Male;
    painter.setBrush(QColor(person.hair));
    if (hasLongHair)
        painter.drawRoundedRect(QRectF(82, 62, 136, 172), 64, 60);
    painter.setBrush(QColor(person.clothes));
    // Reaches down to 382 in a picture that is 300 high. The lower edge cuts it off, which leaves
    // only the rounded shoulders.
    painter.drawRoundedRect(QRectF(36, 222, 228, 160), 88, 72);
    // The neck is a little darker than the face, so that the chin stands out against it.
    painter.setBrush(QColor(person.skin).darker(112));
    painter.drawRoundedRect(QRectF(126, 176, 48, 70), 22, 24);
    painter.setBrush(QColor(person.skin));
    painter.drawEllipse(QRectF(98, 74, 104, 132));
    // A closed shape: one curve runs over the top of the head from left to right, and two lower
    // ones lead back across the forehead to the start.
    QPainterPath fringe;
    fringe.moveTo(92, 138);
    fringe.cubicTo(82, 40, 218, 40, 208, 138);
    fringe.cubicTo(198, 104, 172, 98, 138, 102);
    fringe.cubicTo(116, 104, 104, 112, 92, 138);
    painter.setBrush(QColor(person.hair));
    painter.drawPath(fringe);
    return picture;
}

/// Paints a completed and signed form.
QImage PaintReleaseForm(const QString& name) {
    QImage paper(620, 877, QImage::Format_RGB32);
    paper.fill(0xFDFDFB);
    QPainter painter(&paper);
    painter.setRenderHint(QPainter::Antialiasing);
    QFont font = painter.font();
    font.setPixelSize(34);
    font.setBold(true);
    painter.setFont(font);
    painter.drawText(50, 90, QStringLiteral("Property Release"));
    font.setPixelSize(22);
    font.setBold(false);
    // The painter keeps its own copy of the font, so a change takes effect only when it is set
    // again.
    painter.setFont(font);
    painter.drawText(50, 150, name);
    // Nine grey bars stand for lines of text. The fourth and the eighth are shorter, like the ends
    // of paragraphs.
    for (int line = 0; line < 9; ++line)
        painter.fillRect(50, 200 + 52 * line, line % 4 == 3 ? 300 : 520, 20, QColor(0x8B9096));
    painter.setPen(QPen(QColor(0x27408B), 5, Qt::SolidLine, Qt::RoundCap));
    QPainterPath signature;
    signature.moveTo(80, 770);
    signature.cubicTo(120, 640, 140, 820, 180, 730);
    signature.cubicTo(200, 690, 210, 800, 250, 740);
    signature.cubicTo(280, 710, 300, 790, 380, 735);
    painter.drawPath(signature);
    painter.fillRect(50, 800, 380, 2, Qt::black);
    return paper;
}

} // namespace

// Needs no other records. It must run before MakeAsset, which asks GetReleaseForSeries for IDs.
void SampleCatalogue::MakeReleases() {
    for (int number = 0; number < int(std::size(Signatories)); ++number) {
        const Signatory& signatory = Signatories[number];
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) {
            f.ID = NewID();
            f.Type = signatory.type;
            f.Name = signatory.name;
            f.Gender = signatory.gender;
            f.AddedAt = DateTime(2012, 3, 1, 19, 5 + number).AddDays(3 * number);
            f.FilePath = QStringLiteral("/home/ada/Pictures/Releases/%1.pdf").arg(signatory.name);
            // The second row from the end is a person whose release lacks a birth date and leaves
            // `Enhanced` at its default, so the catalogue has such a case too.
            if (signatory.type == Model && number != int(std::size(Signatories)) - 2) {
                // Spreads the birthdays over the year. Row 2 gets month 1 + 10 % 12 = 11 and day 1
                // + 14 % 28 = 15. Days stop at 28, so they exist in every month.
                f.BirthDate = DateTime(signatory.birthYear, 1 + number * 5 % 12, 1 + number * 7 % 28);
                f.Enhanced = number == 6 ? ReleaseEnhanced::Yes : ReleaseEnhanced::No;
            }
        });
        releases_.push_back(Dbs::Releases().AddOrUpdate(release)->ID());
    }
}

// Every third series has a release, and these take the first 13 in turn: series 0 gets release 0,
// series 3 release 1, series 36 release 12, and series 39 release 0 again. It draws no random
// number, so all photos of a series get the same answer.
std::optional<QUuid> SampleCatalogue::GetReleaseForSeries(int series) const {
    return series % 3 == 0 ? std::optional(releases_[size_t(series / 3 % UsedReleaseCount)]) : std::nullopt;
}

// Adds at most one review per asset. Queued and ready assets fall through to the default case, as
// they haven't been submitted.
void SampleCatalogue::MakeReviews() {
    int number = 0;
    const auto addReview = [&](const Asset& asset, ReviewStatus status, std::span<const char* const> notes) {
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) {
            f.ID = NewID();
            f.KRTID = QString::number(700'000 + number);
            f.BatchID = asset.BatchID();
            f.Status = status;
            // Without notes, nothing is drawn. Random would otherwise take a remainder by zero.
            f.Note = notes.empty() ? "" : notes[size_t(Random(int(notes.size())))];
            f.AssetIDs = {asset.ID()};
            // Needs a date in the asset. MakeAsset sets one for each of the four statuses handled
            // below.
            f.UpdatedAt = asset.KRTUpdatedAt()->AddHours(number % 9);
        });
        Dbs::Reviews().AddOrUpdate(review);
        ++number;
    };
    for (size_t i = 0; i < assets_.size(); ++i) {
        const auto asset = Dbs::Assets()[assets_[i]];
        switch (asset->Status()) {
        case AssetStatus::Rejected:
            addReview(*asset, ReviewStatus::Rejected, NotesOfRejected);
            break;
        case AssetStatus::Revise:
            addReview(*asset, ReviewStatus::ToRevise, NotesToRevise);
            break;
        case AssetStatus::Submitted:
            addReview(*asset, ReviewStatus::InReview, {});
            break;
        case AssetStatus::Active:
            // Only active assets whose position is a multiple of 15 get a review, so most of the
            // accepted photos have none.
            if (i % 15 == 0)
                addReview(*asset, ReviewStatus::Accepted, NotesOfAccepted);
            break;
        default:
            break;
        }
    }
}

// Needs the IDs from MakeReleases. Portraits are square and fill each size, whereas a form is
// limited by its height: at 1600 pixels, it is 1131 wide.
void SampleCatalogue::MakeReleasePictures() const {
    for (size_t i = 0; i < releases_.size(); ++i) {
        const Signatory& signatory = Signatories[i];
        const QImage picture = signatory.type == Model ? PaintPortrait(signatory) : PaintReleaseForm(signatory.name);
        for (const auto& [size, pixels] :
             {std::pair(ImgSize::Large, 800), {ImgSize::Small, 300}, {ImgSize::Release, 1600}})
            picture.scaled(pixels, pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation)
                .save(Img::GetFilePathForImage(size, releases_[i], ImgType::jpg), "JPG", 90);
    }
}

} // namespace Velmora
