/*
 * Stores the settings as a plain sequence of values without names or lengths, and reads them back.
 * Reading therefore depends on the exact order of writing, and PersistData and UnpersistData must
 * change together. The writer stores every group, whereas the reader asks the file's minor version
 * whether a group is there and otherwise keeps the value that the object already has. That is why
 * related values, such as the layout numbers or the two halves of Switches, are spread over the
 * sequence.
 */
#include "base/Json.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"
#include "settings/Options.h"

namespace Velmora {

void WindowMetrics::PersistData(BinaryWriter& to) const {
    for (const qint32 value : {Left, Top, Width, Height, State})
        to.WriteInt32(value);
}

bool WindowMetrics::UnpersistData(BinaryReader& from) {
    for (qint32* value : {&Left, &Top, &Width, &Height, &State})
        *value = from.ReadInt32();
    // Only the states 0 to 2 are accepted. Another number, such as 3, becomes 0, while the
    // position and size are kept as they were read.
    if (State < 0 || State > 2)
        State = 0;
    return true;
}

std::array<qint32, size_t(FlagBank::Count)> OptionsFields::DefaultFlags() {
    std::array<qint32, size_t(FlagBank::Count)> flags;
    // Turns on 31 flags in each bank and leaves out the sign bit, because IsFlagSet compares with
    // > 0. The lines below replace this for the banks that start differently.
    flags.fill(0x7FFFFFFF);
    flags[size_t(FlagBank::Misc)] = 1;
    flags[size_t(FlagBank::Paste)] = 0xF;
    flags[size_t(FlagBank::Import)] = 1;
    // All flags are on except 0x10.
    flags[size_t(FlagBank::AssetListStatus)] = 0x7FFFFFEF;
    return flags;
}

void OptionsFields::PersistData(BinaryWriter& to) const {
    using enum FlagBank;
    // The numbers count from 1 and include both ends: writeLayout(17, 17) writes the single value
    // LayoutValues[16].
    const auto writeLayout = [&](size_t first, size_t last) {
        for (size_t i = first; i <= last; ++i)
            to.WriteInt32(LayoutValues[i - 1]);
    };
    const auto writeFlags = [&](std::initializer_list<FlagBank> banks) {
        for (const FlagBank bank : banks)
            to.WriteInt32(Flags[size_t(bank)]);
    };

    to.WriteVersion(SoftVersion);
    to.WriteBool(ShowAllReleasesInListForm);
    to.WriteBool(ShowAllReleasesInEditor);
    // These four texts hold places in the sequence. The reader skips four texts here, so without
    // them all later values would shift.
    for (int unused = 0; unused < 4; ++unused)
        to.WriteString({});
    writeFlags({Paste});
    // Writes only the lower 32 bits. The upper ones follow much further below, where files before
    // minor version 18 have already ended. The default 0x18042000110 is split into 0x42000110 here
    // and 0x180 there.
    to.WriteInt32(qint32(Switches));
    to.WriteBool(UpdateCheckBeta);
    to.WriteBool(SpareFlag);
    // Writes the locale, since a pointer means nothing in the next run. The reader looks the
    // language up again.
    to.WriteString(KeywordLanguage->Locale);
    Persist(to, ViewSections);
    writeLayout(1, 8);
    for (size_t i = 0; i < 6; ++i)
        Persist(to, Windows[i]);
    to.WriteEnum(UploadRegion);
    writeLayout(9, 12);
    writeFlags({Misc});
    writeLayout(13, 14);
    Persist(to, Windows[6]);
    writeLayout(15, 16);
    to.WriteString(UILanguage);
    writeFlags({BatchListStatus, BatchListType, AssetListStatus, AssetListType, ReleaseListType, ReviewListType,
                StatementListType, SaleListType, SaleListFileType, HistoryListType});
    writeLayout(17, 17);
    writeFlags({TermListType});
    writeLayout(18, 18);
    writeFlags({BoardListType});
    writeLayout(19, 19);
    to.WriteInt32(qint32(Switches >> 32));
    writeLayout(20, 24);
    Persist(to, Windows[7]);
    // An empty text stands for "no replacements", and ReadMappings turns it back into an empty
    // optional.
    to.WriteString(Mappings ? QString::fromUtf8(Json::Write(*Mappings)) : QString());
    writeFlags({BriefListStatus, BriefListType, BriefListMediaType});
    writeLayout(25, 25);
    to.WriteString(ActiveAccountDirName);
    writeFlags({SaleListAssetType});
    to.WriteInt32(GlobalSequence);
    to.WriteInt64(Switches2);
    to.WriteGuid(InstallID);
}

// If the JSON can't be read, all replacements are dropped and the problem is reported, but the
// other settings still load: the whole text has already been taken from the reader, so the next
// value starts at the right place.
static std::optional<VL_Mappings> ReadMappings(BinaryReader& from) {
    const QByteArray text = from.ReadString().toUtf8();
    if (text.isEmpty())
        return {};
    try {
        return Json::Read<VL_Mappings>(text);
    } catch (const JsonException&) {
        VL::ReportAppEvent(AppEvent::AnswerUnreadable, std::current_exception(), QStringLiteral("Address overrides"));
        return {};
    }
}

bool OptionsFields::UnpersistData(BinaryReader& from) {
    using enum FlagBank;
    const auto readLayout = [&](size_t first, size_t last) {
        for (size_t i = first; i <= last; ++i)
            LayoutValues[i - 1] = from.ReadInt32();
    };
    const auto readFlags = [&](std::initializer_list<FlagBank> banks) {
        for (const FlagBank bank : banks)
            Flags[size_t(bank)] = from.ReadInt32();
    };
    // Groups without this check are expected in every file. With minor version 9, for example,
    // reading ends after the groups of 8, and the later fields keep their defaults.
    const auto has = [minor = from.MinorVersion()](qint32 since) { return minor >= since; };

    SoftVersion = from.ReadVersion();
    ShowAllReleasesInListForm = from.ReadBool();
    ShowAllReleasesInEditor = from.ReadBool();
    for (int unused = 0; unused < 4; ++unused)
        from.ReadString();
    readFlags({Paste});
    // This number contains the switches 0 to 31. Newer files contain the others further below. With an older file, the
    // others get the value of switch 31, which is the sign of this number. So they are off, because switch 31 is off by
    // default and no dialog changes it.
    Switches = from.ReadInt32();
    UpdateCheckBeta = from.ReadBool();
    SpareFlag = from.ReadBool();
    KeywordLanguage = &Refs::Languages().GetForLocale(from.ReadString());
    Unpersist(from, ViewSections);
    // Needs SoftVersion, which must therefore be read before the views.
    ViewSections.LoadDefaultsWhereNeeded(SoftVersion);
    readLayout(1, 8);
    for (size_t i = 0; i < 6; ++i)
        Unpersist(from, Windows[i]);
    if (has(1)) {
        // Replaces an unknown number by Virginia, because BackupRegion uses the region as an
        // index.
        UploadRegion = Enum<Velmora::UploadRegion>::CastOrDefault(from.ReadInt32(), Velmora::UploadRegion::Virginia);
        readLayout(9, 12);
    }
    if (has(2))
        readFlags({Misc});
    if (has(3)) {
        readLayout(13, 14);
        Unpersist(from, Windows[6]);
    }
    if (has(4))
        readLayout(15, 16);
    if (has(5))
        UILanguage = from.ReadString();
    if (has(6))
        readFlags({BatchListStatus});
    if (has(8))
        readFlags({BatchListType, AssetListStatus, AssetListType, ReleaseListType, ReviewListType, StatementListType,
                   SaleListType, SaleListFileType, HistoryListType});
    if (has(10)) {
        readLayout(17, 17);
        readFlags({TermListType});
    }
    if (has(15)) {
        readLayout(18, 18);
        readFlags({BoardListType});
    }
    if (has(16))
        readLayout(19, 19);
    // The cast to quint32 removes the copies of the sign from the upper half, which would
    // otherwise cover the bits just read. 0x180 and 0x42000110 become 0x18042000110 again.
    if (has(18))
        Switches = qint64(from.ReadInt32()) << 32 | quint32(Switches);
    if (has(20))
        readLayout(20, 22);
    if (has(21))
        readLayout(23, 24);
    if (has(25))
        Unpersist(from, Windows[7]);
    if (has(26))
        Mappings = ReadMappings(from);
    if (has(28)) {
        readFlags({BriefListStatus, BriefListType, BriefListMediaType});
        readLayout(25, 25);
    }
    if (has(31))
        ActiveAccountDirName = from.ReadString();
    if (has(33))
        readFlags({SaleListAssetType});
    // An older file has no InstallID, so the one created with this object stays.
    if (has(36)) {
        GlobalSequence = from.ReadInt32();
        Switches2 = from.ReadInt64();
        InstallID = from.ReadGuid();
    }
    // Counts this load. The sum is unsigned because a signed overflow would be undefined; after
    // 2147483647, the count continues with -2147483648.
    GlobalSequence = qint32(quint32(GlobalSequence) + 1);
    return true;
}

} // namespace Velmora
