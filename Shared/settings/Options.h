#pragma once

#include "catalogue/AssetEnums.h"
#include "catalogue/Refs.h"
#include "runtime/Env.h"
#include "settings/Switches.h"
#include "settings/ViewSections.h"
#include "store/PersistableRootObject.h"

namespace Velmora {

/// The regions where the portal's file storage accepts uploads. In requests to the portal, these names are in lower
/// case.
enum class UploadRegion { Sydney = 0, Tokyo = 1, Ireland = 2, Frankfurt = 3, Oregon = 4, Virginia = 5, SaoPaulo = 6 };

template <>
inline constexpr auto EnumMembers<UploadRegion> = EnumTable<UploadRegion>({
    {UploadRegion::Sydney, u"Sydney"},
    {UploadRegion::Tokyo, u"Tokyo"},
    {UploadRegion::Ireland, u"Ireland"},
    {UploadRegion::Frankfurt, u"Frankfurt"},
    {UploadRegion::Oregon, u"Oregon"},
    {UploadRegion::Virginia, u"Virginia"},
    {UploadRegion::SaoPaulo, u"SaoPaulo"},
});

/// The services whose addresses the settings can replace.
enum class Service {
    KRTAPI,
    KRTSITE,
    KRTUI,
    KRTUIAUTH,
    KRTAUTH,
    QRNAPI,
    QRNAUTH,
    QRNW,
    LBR,
    TRU,
    TRUAUTH,
    CONT,
    FIR,
    /// Not an address, but the path of a list of briefs on the server FIR.
    FIRBRIEF,
    /// Not an address, but a regular expression. It finds a hidden value in the portal's sign-in page.
    KRTAUTHPTRN,
};

/// Addresses that replace those of `deployment.json`.
struct VL_Mappings {
    std::optional<QString> KrtApi, KrtSite, KrtUi, KrtUiAuth, KrtAuth, QrnApi, QrnAuth, QrnW, Lbr, Tru, TruAuth, Cont,
        Fir, FirBrief, KrtAuthPtrn;

    bool operator==(const VL_Mappings&) const = default;

    template <class V>
    void Fields(V& v) {
        v("KrtApi", KrtApi)("KrtSite", KrtSite)("KrtUi", KrtUi)("KrtUiAuth", KrtUiAuth)("KrtAuth", KrtAuth)(
            "QrnApi", QrnApi)("QrnAuth", QrnAuth)("QrnW", QrnW)("Lbr", Lbr)("Tru", Tru)("TruAuth", TruAuth)(
            "Cont", Cont)("Fir", Fir)("FirBrief", FirBrief)("KrtAuthPtrn", KrtAuthPtrn);
    }
};

/// The position, size and state of a window.
struct WindowMetrics : PersistableObject {
    qint32 Left = 0;
    qint32 Top = 0;
    qint32 Width = 0;
    qint32 Height = 0;
    qint32 State = 0;

    WindowMetrics(qint32 left, qint32 top, qint32 width, qint32 height)
        : Left(left), Top(top), Width(width), Height(height) {}

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const WindowMetrics&) const = default;
};

/// The settings that all accounts in the data folder share. A new object has the defaults.
struct OptionsFields : PersistableObject {
    /// The version of the program that has last used these settings.
    QVersionNumber SoftVersion = {0, 0, 0, 0};
    bool ShowAllReleasesInListForm = false;
    bool ShowAllReleasesInEditor = false;
    qint64 Switches = 0x18042000110;
    qint64 Switches2 = 0;
    std::array<qint32, size_t(FlagBank::Count)> Flags = DefaultFlags();
    /// True if the user wants updates to beta versions, too.
    bool UpdateCheckBeta = false;
    bool SpareFlag = false;
    /// The language of the user's keywords. Never null.
    const Language* KeywordLanguage = &Refs::Languages().DefaultLanguage();
    /// The code of the program's language, such as "en".
    QString UILanguage = DetectOSLanguage();
    Velmora::ViewSections ViewSections = {};
    std::array<WindowMetrics, 8> Windows = {{{30, 30, 1075, 750},
                                             {250, 150, 600, 640},
                                             {300, 200, 600, 375},
                                             {30, 30, 1075, 700},
                                             {100, 50, 950, 700},
                                             {175, 175, 700, 350},
                                             {175, 175, 700, 350},
                                             {100, 100, 800, 500}}};
    std::array<qint32, 25> LayoutValues = {400, 350, 200, 500, 500, 260, 300, 265, 150, 60,  200, 450, 450,
                                           140, 400, 400, 400, 400, 450, 200, 60,  150, 200, 200, 400};
    Velmora::UploadRegion UploadRegion = Velmora::UploadRegion::Virginia;
    std::optional<VL_Mappings> Mappings = {};
    /// The name of the account folder that the next start of the program opens.
    QString ActiveAccountDirName = Env::State().AccountDirName;
    /// How often the settings were loaded.
    qint32 GlobalSequence = 0;
    QUuid InstallID = QUuid::createUuid();

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const OptionsFields&) const = default;

    /// Returns the code of the computer's language if the program is translated into it, and otherwise "en".
    static QString DetectOSLanguage();

private:
    static std::array<qint32, size_t(FlagBank::Count)> DefaultFlags();
};

/// The settings that all accounts on this computer share. Read the fields with Data(), and change them with Change(),
/// which also saves them.
class Options : public PersistableRootRecord<OptionsFields> {
public:
    QString PathForFile() const override;

    QString NameForFile() const override { return "Options"; }

    PersistID FileFormat() const override { return PersistID::Make(1); }

    /// Returns the language of the user's keywords.
    const Language& KeywordLanguage() const { return *Data().KeywordLanguage; }

    /// Raised before the program ends, so that listeners can store settings that they have only kept in memory. So far,
    /// nothing raises this event.
    Event<> StoringUponExit;

    void RequestStoringUponExit() { StoringUponExit(); }

    /// Resets all settings except the views of the lists and the version.
    void Reset();

    Event<> WasReset;

    bool Is(Switch which) const;
    void Set(Switch which, bool on);

    /// True if at least one of these flags is on. `bank` is the group that contains them.
    bool IsFlagSet(FlagBank bank, qint32 flags) const;
    void SetFlag(FlagBank bank, bool on, qint32 flags);

    bool Is(MiscFlag which) const;
    void Set(MiscFlag which, bool on);

    /// Returns the user's settings for a pane, such as the columns of its list:
    /// `Dbs::Options().View(ViewSectionID::Assets).Settings.Active().Columns`.
    const ViewSection& View(ViewSectionID pane) const { return Data().ViewSections[GetSectionVariantForAccount(pane)]; }

    template <typename Edit>
    void EditViewSettings(ViewSectionID pane, Edit edit) {
        Change([&](OptionsFields& f) { edit(f.ViewSections[GetSectionVariantForAccount(pane)]); });
    }

    /// Decides whether lists of assets have the columns for accounts of Quarrin, or those for all other accounts.
    void SetAssetColumnsForSite(bool isQuarrin) { usesQuarrinListColumns_ = isQuarrin; }

    QString SafeActiveAccountDirName() const;

    /// Returns the address of a service. The settings can replace the address in `deployment.json`, but only by an
    /// HTTPS address or one on this computer.
    QString GetServiceAddress(Service service) const;
    /// Returns the address of our file store, from which the program downloads updates and other files.
    QString BlobDomain() const;

    static QStringList UploadRegions();
    static QString UploadRegionStr(UploadRegion region);
    UploadRegion BackupRegion() const;
    /// Returns the region to which assets of this type are uploaded, by the name that the file storage uses.
    QString UploadRegionBucket(AssetType type, bool useBackup) const;

    /// Updates the account and the settings if an older version of the program has last used them. Call
    /// UpdateSoftVersion afterwards.
    void EvalSoftVersion();
    void UpdateSoftVersion();

    /// True if the program must show the license after its start. EvalSoftVersion decides this.
    bool ShowLicenseOnStart() const { return showLicenseOnStart_; }

private:
    ViewSectionID GetSectionVariantForAccount(ViewSectionID sectionID) const;

    bool showLicenseOnStart_ = false;
    bool usesQuarrinListColumns_ = false;
};

} // namespace Velmora
