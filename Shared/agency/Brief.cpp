/*
 * Stores briefs, derives their status and texts, and decides which of them a list shows and for
 * which media types the user can create a batch. The media type flags feed the list filter,
 * AllowedForMediaType and the texts, and a brief without any of them counts as open to all types.
 * PassesFilter combines the options of the list with a word search. BriefChanges compares a copy
 * of the old fields with the updated brief, so it must be created before the stored brief changes.
 */
#include "agency/Brief.h"

#include "agency/Briefs.h"
#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// Removes the tags from HTML text and decodes its entities. Otherwise, a search for "class" would find an attribute.
QString StripMarkup(QString markup) {
    static const QRegularExpression tag(QStringLiteral("<[^>]*>"));
    // A tag becomes a space, so that the last word of one paragraph and the first word of the next
    // don't merge. This must happen before the entities are decoded. Afterwards, an escaped angle
    // bracket in the text would look like the start of a tag, and the words behind it could
    // vanish.
    markup.replace(tag, QStringLiteral(" "));
    static constexpr std::pair<QLatin1StringView, QChar> Entities[] = {
        {QLatin1StringView("&lt;"), u'<'},
        {QLatin1StringView("&gt;"), u'>'},
        {QLatin1StringView("&quot;"), u'"'},
        {QLatin1StringView("&#39;"), u'\''},
        {QLatin1StringView("&nbsp;"), u' '},
        // This must be the last entry. If it were the first, "&amp;lt;" would become "<" instead of "&lt;".
        {QLatin1StringView("&amp;"), u'&'},
    };
    for (const auto& [entity, letter] : Entities)
        markup.replace(entity, QString(letter));
    return markup;
}

} // namespace

// UnpersistData reads in exactly this order, so new fields belong at the end, with a version check
// there. Reserved must still be written to keep its place in the record.
void BriefFields::PersistData(BinaryWriter& to) const {
    to.WriteInt32(Flags);
    to.WriteGuid(ID);
    to.WriteInt32(Reserved);
    to.WriteInt32(KRTParentID);
    to.WriteString(MEID);
    to.WriteEnum(Type);
    for (const QString* text : {&Title, &Headline, &Body, &Regions})
        to.WriteString(*text);
    to.WriteEnum(ModelType);
    to.WriteDateTime(AddedAt);
    for (const auto* date : {&UpdatedAt, &StartsAt, &ExpiresAt})
        to.WriteNullableDateTime(*date);
    Persist(to, Keywords);
    to.WriteInt32(RewardPoints);
    for (const QString* text : {&KRTID, &ExampleImages, &TitleInEnglish})
        to.WriteString(*text);
}

bool BriefFields::UnpersistData(BinaryReader& from) {
    Flags = from.ReadInt32();
    ID = from.ReadGuid();
    Reserved = from.ReadInt32();
    KRTParentID = from.ReadInt32();
    MEID = from.ReadString().trimmed();
    Type = Enum<BriefType>::CastOrDefault(from.ReadInt32(), BriefType::Creative);
    for (QString* text : {&Title, &Headline, &Body, &Regions})
        *text = from.ReadString();
    // Inside this struct, ModelType is the name of the field, so the enum needs its namespace.
    ModelType = Enum<Velmora::ModelType>::CastOrDefault(from.ReadInt32(), Velmora::ModelType::Unknown);
    AddedAt = from.ReadDateTime();
    for (auto* date : {&UpdatedAt, &StartsAt, &ExpiresAt})
        *date = from.ReadNullableDateTime();
    Unpersist(from, Keywords);
    // Older files lack the last fields, and reading them anyway would consume bytes that belong to
    // whatever follows. Version 31 has RewardPoints but not the three texts. With version 28, all
    // four fields keep the values they had before.
    if (from.MinorVersion() >= 30)
        RewardPoints = from.ReadInt32();
    if (from.MinorVersion() >= 34)
        for (QString* text : {&KRTID, &ExampleImages, &TitleInEnglish})
            *text = from.ReadString();
    return true;
}

BriefStatus Brief::Status() const {
    const DateTime now = DateTime::Now();
    // A brief without ExpiresAt never ends, and one without StartsAt counts as started. The end is
    // checked first, so it wins if both dates would apply. The result depends on the clock and can
    // change between two calls.
    if (Data().ExpiresAt && now > *Data().ExpiresAt)
        return BriefStatus::Ended;
    return Data().StartsAt && now < *Data().StartsAt ? BriefStatus::NotStarted : BriefStatus::Running;
}

void Brief::SetInterestedAndNotify(bool interested) {
    Change([=](BriefFields& f) { f.Set(BriefFlag::Interested, interested); });
    // The notification carries the collection's own item, found by ID. For a brief that isn't in
    // the collection, it is omitted.
    if (const auto stored = Dbs::Briefs()[ID()])
        Dbs::Briefs().NotifyItemChanged(stored, true);
}

QString Brief::MediaTypeStr() const {
    QStringList types;
    for (const auto& [flag, phrase] : {std::pair(BriefFlag::IsStills, Phrase::Photos),
                                       {BriefFlag::IsVideo, Phrase::Videos},
                                       {BriefFlag::IsIllustration, Phrase::Illustrations}})
        if (Is(flag))
            types << Env::rsc(phrase);
    return types.join(QStringLiteral(", "));
}

QString Brief::FlagStr(BriefFlag flag) const {
    switch (flag) {
    case BriefFlag::IsStills:
        return Is(flag) ? Env::rsc(Phrase::PhotosWanted) : QString();
    case BriefFlag::IsVideo:
        return Is(flag) ? Env::rsc(Phrase::VideosWanted) : QString();
    case BriefFlag::IsIllustration:
        return Is(flag) ? Env::rsc(Phrase::IllustrationsWanted) : QString();
    case BriefFlag::AlwaysNeeded:
        return Is(flag) ? Env::rsc(Phrase::AlwaysNeeded) : QString();
    case BriefFlag::ExclusivesOnly:
        return Is(flag) ? Env::rsc(Phrase::OnlyForExclusiveContributors) : QString();
    case BriefFlag::Interested:
        // Interested is the only flag with a text for both states. The others give an empty string
        // when they aren't set.
        return Env::rsc(Is(flag) ? Phrase::Interested : Phrase::NotInterested);
    case BriefFlag::NegativeDaysRemaining:
        break;
    }
    return {};
}

QString Brief::ModelsRequiredStr() const {
    return ModelsRequired() ? Env::rsc(Phrase::ModelsRequired) : QString();
}

// Lists

bool Brief::AllowShowStatusInList() const {
    const BriefStatus status = Status();
    const qint32 flag = status == BriefStatus::NotStarted ? 0x1 : status == BriefStatus::Running ? 0x2 : 0x4;
    return Dbs::Options().IsFlagSet(FlagBank::BriefListStatus, flag);
}

bool Brief::AllowShowTypeInList() const {
    return Dbs::Options().IsFlagSet(FlagBank::BriefListType, Data().Type == BriefType::Creative ? 0x1 : 0x2);
}

bool Brief::AllowShowMediaTypeInList() const {
    // The filter of the brief list uses the same bits as BriefFlag.
    constexpr qint32 AllMediaTypeFlags =
        qint32(BriefFlag::IsStills) | qint32(BriefFlag::IsVideo) | qint32(BriefFlag::IsIllustration);
    const qint32 mediaTypeFlags = Data().Flags & AllMediaTypeFlags;
    // Without media types, the mask gives 0 and there is no bit to look up, so such briefs are
    // shown whatever the option says.
    return IsUnknownMediaType() || Dbs::Options().IsFlagSet(FlagBank::BriefListMediaType, mediaTypeFlags);
}

bool Brief::AllowShowInList() const {
    return AllowShowStatusInList() && AllowShowTypeInList() && AllowShowMediaTypeInList();
}

bool Brief::PassesFilter(const FilterData& filter) const {
    // AllowShowInList comes first, so no markup is stripped for hidden briefs. For the others,
    // StripMarkup runs again for each word that is in neither MEID nor Title.
    return AllowShowInList() && filter.FindsAllWords([&](const QString& word) {
        return filter.StringContains(Data().MEID, word) || filter.StringContains(Data().Title, word)
               || filter.StringContains(StripMarkup(Data().Body), word);
    });
}

// Batches

bool Brief::IsUnknownMediaType() const {
    return !Is(BriefFlag::IsStills) && !Is(BriefFlag::IsVideo) && !Is(BriefFlag::IsIllustration);
}

bool Brief::AllowedForMediaType(MediaType type) const {
    if (IsUnknownMediaType())
        return true;
    // A brief that has only IsStills allows Photo, but not Video or Illustration. MediaType::None
    // passes for every brief.
    switch (type) {
    case MediaType::Photo:
        return Is(BriefFlag::IsStills);
    case MediaType::Illustration:
        return Is(BriefFlag::IsIllustration);
    case MediaType::Video:
        return Is(BriefFlag::IsVideo);
    case MediaType::None:
        break;
    }
    return true;
}

bool Brief::AllowCreateBatch(MediaType type) const {
    const Admin& admin = Dbs::Admin();
    const Roles& roles = admin.Data().Roles;
    // The right to upload is needed in any case. ExclusivesOnly adds a further condition, which is
    // met either by DomainIsQUARRIN or by being exclusive for this very media type.
    return AllowedForMediaType(type) && roles.UserCanUpload(type)
           && (!Is(BriefFlag::ExclusivesOnly) || admin.DomainIsQUARRIN() || roles.UserIsExclusiveToLumbre(type));
}

QString Brief::SuggestedBatchName() const {
    return Data().Type == BriefType::Custom ? Data().TitleInEnglish : Data().Title;
}

bool Brief::ThumbsExist() const {
    return Img::ImageExists(ImgSize::Large, ID(), ImgType::jpg) && Img::ImageExists(ImgSize::Small, ID(), ImgType::jpg);
}

void Brief::Delete() {
    // The images go by ID, even if the collection has no such brief.
    Img::DeleteAll(ID(), ImgType::jpg);
    if (const auto stored = Dbs::Briefs()[ID()])
        Dbs::Briefs().Remove(stored);
}

QString Brief::TypeAsStr(BriefType type) {
    return Env::rsc(type == BriefType::Creative ? Phrase::Creative : Phrase::Custom);
}

QString Brief::TypeAsLongStr(BriefType type) {
    return Env::rsc(type == BriefType::Creative ? Phrase::CreativeBrief : Phrase::CustomBrief);
}

QString Brief::StatusAsStr(BriefStatus status) {
    return Env::rsc(status == BriefStatus::NotStarted ? Phrase::NotStarted
                    : status == BriefStatus::Running  ? Phrase::Active
                                                      : Phrase::Closed);
}

BriefChanges::BriefChanges(const Brief* stored) : before_(stored ? std::optional(stored->Data()) : std::nullopt) {}

bool BriefChanges::SetNewAndHasChanged(const Brief& updated) const {
    // Interested is set by SetInterestedAndNotify and isn't in this mask, so marking a brief
    // doesn't make it look changed.
    constexpr qint32 ComparedFlags = qint32(BriefFlag::IsStills) | qint32(BriefFlag::IsVideo)
                                     | qint32(BriefFlag::IsIllustration) | qint32(BriefFlag::ExclusivesOnly);
    const auto getComparedFields = [](const BriefFields& f) {
        return std::tie(f.KRTID, f.Title, f.TitleInEnglish, f.Body, f.ExampleImages, f.StartsAt, f.ExpiresAt,
                        f.RewardPoints, f.MEID, f.Type, f.Regions, f.ModelType, f.Keywords);
    };
    const BriefFields& after = updated.Data();
    // Without a stored brief, the updated one is new and counts as changed. This test must come
    // first, because the others dereference before_.
    return !before_ || (before_->Flags & ComparedFlags) != (after.Flags & ComparedFlags)
           || getComparedFields(*before_) != getComparedFields(after);
}

QString BriefChanges::WhatHasChanged() {
    return Env::rsc(Phrase::Updated);
}

// The collection

Briefs::Item Briefs::GetForKRTID(const QString& id) const {
    const auto found = std::find_if(begin(), end(), [&](const Item& brief) { return brief->Data().KRTID == id; });
    return found == end() ? Item() : *found;
}

Briefs::Item Briefs::GetForMEID(const QString& id) const {
    // Without this check, an empty ID would match the first brief that has no MEID.
    if (id.isEmpty())
        return {};
    const auto found = std::find_if(begin(), end(), [&](const Item& brief) { return brief->Data().MEID == id; });
    return found == end() ? Item() : *found;
}

} // namespace Velmora
