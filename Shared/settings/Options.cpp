/*
 * Answers questions about the shared settings and changes them. Reads go through Data(), and
 * changes go through Change(), which also saves them. Switches and flags are single bits in a few
 * integers, so their getters and setters must build the same masks. Service addresses and upload
 * regions come from two tables that are indexed by the enum's value: a new enum member needs a row
 * at the same position.
 */
#include "settings/Options.h"

#include "base/HttpClient.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/InterfaceLanguages.h"
#include "runtime/Phrase.h"

namespace Velmora {

QString Options::PathForFile() const {
    return Env::DataPath();
}

// Builds a new object with the defaults and moves into it what must survive, before it overwrites
// the old fields. Everything else starts again: the language is detected anew, InstallID gets a
// new value, and ActiveAccountDirName becomes the folder of the current account.
void Options::Reset() {
    Change([](OptionsFields& f) {
        OptionsFields fresh;
        fresh.SoftVersion = f.SoftVersion;
        fresh.ViewSections = std::move(f.ViewSections);
        fresh.UnreadTail = f.UnreadTail;
        f = std::move(fresh);
    });
    // Raised after the change, so that listeners already read the new values.
    WasReset();
}

// View and EditViewSettings both go through this function, so they read and change the same
// section. A section without a variant in QuarrinSectionIDs keeps its own ID.
ViewSectionID Options::GetSectionVariantForAccount(ViewSectionID sectionID) const {
    const auto entry = std::ranges::find(QuarrinSectionIDs, sectionID, &std::pair<ViewSectionID, ViewSectionID>::first);
    return usesQuarrinListColumns_ && entry != std::end(QuarrinSectionIDs) ? entry->second : sectionID;
}

// Switches 0 to 63 are in the field Switches, and the following ones in Switches2. For example,
// switch 70 is bit 6 of Switches2. The shift is unsigned, so that bit 63 can be used as well.
static qint64 GetSwitchMask(Switch which) {
    return qint64(quint64(1) << (int(which) % 64));
}

bool Options::Is(Switch which) const {
    return (int(which) < 64 ? Data().Switches : Data().Switches2) & GetSwitchMask(which);
}

void Options::Set(Switch which, bool on) {
    Change([=](OptionsFields& f) {
        qint64& word = int(which) < 64 ? f.Switches : f.Switches2;
        word = on ? word | GetSwitchMask(which) : word & ~GetSwitchMask(which);
    });
}

bool Options::IsFlagSet(FlagBank bank, qint32 flags) const {
    return (Data().Flags[size_t(bank)] & flags) > 0;
}

// `flags` can combine several bits. The other bits of the bank stay as they are.
void Options::SetFlag(FlagBank bank, bool on, qint32 flags) {
    Change([=](OptionsFields& f) {
        qint32& word = f.Flags[size_t(bank)];
        word = on ? word | flags : word & ~flags;
    });
}

// MakeNewBatchActive is stored inverted: it is on while its bit is 0. The comparison turns the
// result around for this flag alone.
bool Options::Is(MiscFlag which) const {
    return IsFlagSet(FlagBank::Misc, qint32(which)) != (which == MiscFlag::MakeNewBatchActive);
}

// Inverts MakeNewBatchActive in the same way as Is, so turning it on clears its bit. Calling
// SetFlag directly for this flag would have the opposite effect.
void Options::Set(MiscFlag which, bool on) {
    SetFlag(FlagBank::Misc, on != (which == MiscFlag::MakeNewBatchActive), qint32(which));
}

// Falls back to the folder of the account that is open now if the settings contain no name.
QString Options::SafeActiveAccountDirName() const {
    const QString& name = Data().ActiveAccountDirName;
    return name.isEmpty() ? Env::State().AccountDirName : name;
}

// Services

namespace {

// Pointers to members let one row name both the default address and the field that can replace it.
struct AddressRow {
    QString Deployment::Addresses::* defaultAddress;
    std::optional<QString> VL_Mappings::* replacement;
};

// In the order of the enum Service.
constexpr AddressRow Addresses[] = {
    {&Deployment::Addresses::MapKRTAPI, &VL_Mappings::KrtApi},
    {&Deployment::Addresses::MapKRTSITE, &VL_Mappings::KrtSite},
    {&Deployment::Addresses::MapKRTUI, &VL_Mappings::KrtUi},
    {&Deployment::Addresses::MapKRTUIAUTH, &VL_Mappings::KrtUiAuth},
    {&Deployment::Addresses::MapKRTAUTH, &VL_Mappings::KrtAuth},
    {&Deployment::Addresses::MapQRNAPI, &VL_Mappings::QrnApi},
    {&Deployment::Addresses::MapQRNAUTH, &VL_Mappings::QrnAuth},
    {&Deployment::Addresses::MapQRNW, &VL_Mappings::QrnW},
    {&Deployment::Addresses::MapLBR, &VL_Mappings::Lbr},
    {&Deployment::Addresses::MapTRU, &VL_Mappings::Tru},
    {&Deployment::Addresses::MapTRUAUTH, &VL_Mappings::TruAuth},
    {&Deployment::Addresses::MapCONT, &VL_Mappings::Cont},
    {&Deployment::Addresses::MapFIR, &VL_Mappings::Fir},
    {&Deployment::Addresses::MapFIRBRIEF, &VL_Mappings::FirBrief},
    {&Deployment::Addresses::MapKRTAUTHPTRN, &VL_Mappings::KrtAuthPtrn},
};

} // namespace

// A replacement that is present but empty also counts: the result is then empty, not the default.
// FIRBRIEF and KRTAUTHPTRN skip the check for a secure address because they contain a path and a
// pattern, which would not pass as a URL.
QString Options::GetServiceAddress(Service service) const {
    const AddressRow& row = Addresses[size_t(service)];
    const bool isAddress = service != Service::FIRBRIEF && service != Service::KRTAUTHPTRN;
    const auto replacement = Data().Mappings ? *Data().Mappings.*row.replacement : std::nullopt;
    // Ignore an address that isn't secure: the program sends passwords to some of these services, so nobody must be
    // able to read them on the way.
    if (replacement && (!isAddress || replacement->isEmpty() || IsSecureAddress(QUrl(*replacement))))
        return *replacement;
    return Deployment::Current().addresses.*row.defaultAddress;
}

QString Options::BlobDomain() const {
    const auto& addresses = Deployment::Current().addresses;
    return Is(Switch::UseBlobBackupDomain) ? addresses.BlobBackup : addresses.Blob;
}

// Upload regions

namespace {

struct RegionRow {
    Phrase areaPhrase;
    Phrase placePhrase;
    // The pairs aren't all mutual: Virginia falls back to Oregon, but Oregon falls back to
    // SaoPaulo.
    UploadRegion backup;
};

// In the order of the enum UploadRegion.
constexpr RegionRow Regions[] = {
    {Phrase::AsiaPacific, Phrase::Sydney, UploadRegion::Tokyo},
    {Phrase::AsiaPacific, Phrase::Tokyo, UploadRegion::Sydney},
    {Phrase::Europe, Phrase::Ireland, UploadRegion::Frankfurt},
    {Phrase::Europe, Phrase::Frankfurt, UploadRegion::Ireland},
    {Phrase::UnitedStates, Phrase::West, UploadRegion::SaoPaulo},
    {Phrase::UnitedStates, Phrase::East, UploadRegion::Oregon},
    {Phrase::SouthAmerica, Phrase::SaoPaulo, UploadRegion::Oregon},
};

} // namespace

QString Options::UploadRegionStr(UploadRegion region) {
    // The cast to size_t turns a negative number into a huge one, so this one comparison catches
    // values on both sides of the range.
    if (size_t(region) >= std::size(Regions))
        return Env::rsc(Phrase::UnknownRegion);
    const RegionRow& row = Regions[size_t(region)];
    return QStringLiteral("%1 (%2)").arg(Env::rsc(row.areaPhrase), Env::rsc(row.placePhrase));
}

QStringList Options::UploadRegions() {
    QStringList names;
    for (const auto& [region, name] : EnumMembers<UploadRegion>)
        names << UploadRegionStr(region);
    return names;
}

// Indexes the table without a check, so the stored region must be a member of the enum.
// UnpersistData replaces other numbers by Virginia when it loads the settings.
UploadRegion Options::BackupRegion() const {
    return Regions[size_t(Data().UploadRegion)].backup;
}

// The backup goes before the enforced region, and it belongs to the region in the settings. With
// Tokyo in the settings and EnforceIllustrationRegion on, an illustration goes to "virginia", but
// with useBackup to "sydney".
QString Options::UploadRegionBucket(AssetType type, bool useBackup) const {
    const bool mustUseVirginia = Is(Switch::EnforceIllustrationRegion) && type == AssetType::Illustration;
    const auto region = useBackup ? BackupRegion() : mustUseVirginia ? UploadRegion::Virginia : Data().UploadRegion;
    return Enum<UploadRegion>::GetName(region).toString().toLower();
}

// The program's language

QString OptionsFields::DetectOSLanguage() {
    // Only the first of the computer's languages counts. Its territory is dropped, so "de-CH" is
    // looked up as "de".
    const QLocale locale(QLocale::system().uiLanguages().value(0));
    return GetInterfaceLanguage(QLocale::languageToCode(locale.language())).code.toString();
}

} // namespace Velmora
