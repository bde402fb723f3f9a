#include "settings/Admin.h"

#include <unordered_map>

namespace Velmora {

void AdminFields::PersistData(BinaryWriter& to) const {
    const auto writeDates = [&](std::initializer_list<std::optional<DateTime>> dates) {
        for (const auto& date : dates)
            to.WriteNullableDateTime(date);
    };
    const auto writeTexts = [&](std::initializer_list<QStringView> texts) {
        for (const QStringView text : texts)
            to.WriteString(text);
    };
    const auto writeNumbers = [&](std::initializer_list<qint32> numbers) {
        for (const qint32 number : numbers)
            to.WriteInt32(number);
    };

    ReservedCredentials.PersistData(to);
    to.WriteBool(false);
    writeNumbers({ImportFlags[0], ImportFlags[1], ImportFlags[2], ImportFlags[3]});
    writeTexts({LastPathAssets[0], LastPathReleases});
    Countries::WriteRefToCountry(to, ShootCountry);
    to.WriteGuid(ActiveBatchID);
    to.WriteInt32(Flags.Word());
    writeTexts({LastPathAssets[3], LastPathAssets[2], LastPathAssets[1]});
    writeDates({V2DataImportedOn, LastSyncOn});
    TRU.PersistData(to);
    writeDates({UserDataReadOn});
    writeTexts({Domain, Tier, UserID, IntegrationID, VendorID, SignatoryID, UserName, LumbreUserName, LumbreUserID,
                Email, FirstName, LastName});
    to.WriteInt64(Roles.RoleFlags);
    writeDates({ActivityFetchedOn});
    to.WriteBytes(ActivityHash);
    writeNumbers({ActivityCount1, ActivityCount2, qint32(ShootCountryMode), ReservedCounts[0], ReservedCounts[1],
                  ReservedCounts[2], ReservedCounts[3], ReservedCounts[4]});
    writeDates({ReservedDate1});
    to.WriteInt32(ImportFlags[4]);
    to.WriteString(LastPathAssets[4]);
    Session.PersistData(to);
    LUMBRE.PersistData(to);
    QUARRIN.PersistData(to);
    to.WriteInt32(qint32(QuarrinArtistNames.size()));
    for (const auto& [name, count] : QuarrinArtistNames) {
        to.WriteString(name);
        to.WriteInt32(count);
    }
    writeDates({PortfolioImportedOn, StatementsImportedOn, BoardsSyncedOn});
    writeNumbers({RoyaltyRate1, RoyaltyRate2, RoyaltyRate3, PortfolioCountLumbre0, PortfolioCountLumbre1,
                  PortfolioCountQuarrin0, PortfolioCountQuarrin1});
    writeTexts({ProfileName, ProfileNumber, ProfileSince, ProfilePayment});
    writeDates({FieldRestrictionsFetchedOn});
    FieldRestrictions.PersistData(to);
    writeNumbers({KeywordSuggestions.TypeBank, KeywordSuggestions.OptionBank});
    to.WriteString(LastPathExport);
    to.WriteEnum(Export.FileFormat);
    to.WriteInt64(Export.WantedGroups);
    writeDates({BriefsSyncedOn, ReservedDate2, LastUploadOn, RewardsSyncedOn});
    writeNumbers({LoadCount, StatementCount, RelayCount1, RelayCount2});
    to.WriteGuid(AccountID);
    LoginData.PersistData(to);
    to.WriteString(LastPathStatements);
    to.WriteInt32(RelayCount3);
}

static void ReadArtistNames(BinaryReader& from, std::vector<std::pair<QString, qint32>>& names) {
    std::unordered_map<QString, size_t> indexes;
    names.clear();
    for (qint32 left = from.ReadCount(5); left > 0; --left) {
        const QString name = from.ReadString();
        const size_t index = indexes.try_emplace(name, names.size()).first->second;
        if (index == names.size())
            names.emplace_back(name, 0);
        names[index].second = from.ReadInt32();
    }
}

bool AdminFields::UnpersistData(BinaryReader& from) {
    const auto has = [minor = from.MinorVersion()](qint32 since) { return minor >= since; };
    const auto readDates = [&](std::initializer_list<std::optional<DateTime>*> dates) {
        for (auto* date : dates)
            *date = from.ReadNullableDateTime();
    };
    const auto readTexts = [&](std::initializer_list<QString*> texts) {
        for (QString* text : texts)
            *text = from.ReadString();
    };
    const auto readNumbers = [&](std::initializer_list<qint32*> numbers) {
        for (qint32* number : numbers)
            *number = from.ReadInt32();
    };
    const auto readImportFlags = [&](size_t type) {
        const qint32 flags = from.ReadInt32();
        if (flags == 0 || flags == 1)
            ImportFlags[type] = flags;
    };

    ReservedCredentials.UnpersistData(from);
    from.ReadBool();
    if (!has(2))
        from.ReadInt32();
    for (const size_t type : {0, 1, 2, 3})
        readImportFlags(type);
    readTexts({&LastPathAssets[0], &LastPathReleases});
    ShootCountry = Refs::Countries().ReadRefToCountry(from);
    ActiveBatchID = from.ReadGuid();
    if (has(1)) {
        Flags = AdminFlags(from.ReadInt32());
        readTexts({&LastPathAssets[3], &LastPathAssets[2], &LastPathAssets[1]});
        readDates({&V2DataImportedOn, &LastSyncOn});
        TRU.UnpersistData(from);
    }
    if (has(2)) {
        readDates({&UserDataReadOn});
        readTexts({&Domain, &Tier, &UserID, &IntegrationID, &VendorID, &SignatoryID, &UserName, &LumbreUserName,
                   &LumbreUserID, &Email, &FirstName, &LastName});
        Roles.RoleFlags = from.ReadInt64();
    }
    if (has(3)) {
        readDates({&ActivityFetchedOn});
        ActivityHash = from.ReadBytes();
        readNumbers({&ActivityCount1, &ActivityCount2});
    }
    if (has(4)) {
        ShootCountryMode = Enum<Velmora::ShootCountryMode>::CastOrDefault(from.ReadInt32(), ShootCountryMode);
        readNumbers({&ReservedCounts[0], &ReservedCounts[1], &ReservedCounts[2]});
    }
    if (has(11)) {
        readNumbers({&ReservedCounts[3], &ReservedCounts[4]});
        readDates({&ReservedDate1});
    }
    if (has(12)) {
        readImportFlags(4);
        readTexts({&LastPathAssets[4]});
    }
    if (has(13))
        Session.UnpersistData(from);
    if (has(15)) {
        LUMBRE.UnpersistData(from);
        QUARRIN.UnpersistData(from);
    }
    if (has(16)) {
        ReadArtistNames(from, QuarrinArtistNames);
        readDates({&PortfolioImportedOn, &StatementsImportedOn, &BoardsSyncedOn});
    }
    if (has(17))
        readNumbers({&RoyaltyRate1, &RoyaltyRate2, &RoyaltyRate3});
    if (has(19)) {
        readNumbers({&PortfolioCountLumbre0, &PortfolioCountLumbre1, &PortfolioCountQuarrin0, &PortfolioCountQuarrin1});
        readTexts({&ProfileName, &ProfileNumber, &ProfileSince, &ProfilePayment});
    }
    if (has(21)) {
        readDates({&FieldRestrictionsFetchedOn});
        FieldRestrictions.UnpersistData(from);
    }
    if (has(24))
        readNumbers({&KeywordSuggestions.TypeBank, &KeywordSuggestions.OptionBank});
    if (has(25)) {
        readTexts({&LastPathExport});
        Export.FileFormat = Enum<ExportFormat>::CastOrDefault(from.ReadInt32(), ExportFormat::Comma);
        Export.WantedGroups = from.ReadInt64();
    }
    // Older versions stored statements without their totals, so request that they are calculated.
    if (!has(27))
        Flags.Set(AdminFlag::RecalcStatements, true);
    if (has(29))
        readDates({&BriefsSyncedOn, &ReservedDate2});
    if (has(34))
        readDates({&LastUploadOn});
    if (has(35))
        readDates({&RewardsSyncedOn});
    if (has(36)) {
        readNumbers({&LoadCount, &StatementCount, &RelayCount1, &RelayCount2});
        AccountID = from.ReadGuid();
    }
    if (has(38)) {
        LoginData.UnpersistData(from);
        readTexts({&LastPathStatements});
        readNumbers({&RelayCount3});
    }
    LoadCount = qint32(quint32(LoadCount) + 1);
    return true;
}

} // namespace Velmora
