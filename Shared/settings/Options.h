#pragma once

#include "catalogue/AssetEnums.h"
#include "catalogue/Refs.h"
#include "runtime/Env.h"
#include "settings/Switches.h"
#include "settings/ViewSections.h"
#include "store/PersistableRootObject.h"

namespace Velmora {

/// The regions that take uploads. Their names in lower case are the codes that the portal's storage knows.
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

/// The services whose addresses the settings may override.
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
    /// A path on the brief feed.
    FIRBRIEF,
    /// A pattern that finds the end of a sign-in.
    KRTAUTHPTRN,
};

/// Addresses that replace those of the installation.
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

/// Where a window stood.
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

/// What the settings hold. A new one holds the defaults.
struct OptionsFields : PersistableObject {
    /// The version that last ran with these settings.
    QVersionNumber SoftVersion = {0, 0, 0, 0};
    bool ShowAllReleasesInListForm = false;
    bool ShowAllReleasesInEditor = false;
    qint64 Switches = 0x18042000110;
    qint64 Switches2 = 0;
    std::array<qint32, size_t(FlagBank::Count)> Flags = DefaultFlags();
    /// Beta versions are offered as updates too.
    bool UpdateCheckBeta = false;
    bool SpareFlag = false;
    /// The language that keywords are in. Never none.
    const Language* KeywordLanguage = &Refs::Languages().DefaultLanguage();
    /// The code of the language that the program speaks.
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
    /// The folder of the account that the program starts with.
    QString ActiveAccountDirName = Env::State().AccountDirName;
    /// How often the settings were read.
    qint32 GlobalSequence = 0;
    QUuid InstallID = QUuid::createUuid();

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const OptionsFields&) const = default;

    /// The language of this machine, if the program speaks it.
    static QString DetectOSLanguage();

private:
    static std::array<qint32, size_t(FlagBank::Count)> DefaultFlags();
};

/// The settings that all accounts of this machine share. Read its fields through Data(), and change them through
/// Change(), which also sees to their saving.
class Options : public PersistableRootRecord<OptionsFields> {
public:
    QString PathForFile() const override;

    QString NameForFile() const override { return "Options"; }

    PersistID FileFormat() const override { return PersistID::Make(1); }

    /// The language that keywords are in.
    const Language& KeywordLanguage() const { return *Data().KeywordLanguage; }

    /// For whatever keeps settings to itself while the program runs, and stores them here at its end.
    Event<> StoringUponExit;

    void RequestStoringUponExit() { StoringUponExit(); }

    /// Back to the defaults. The views and the version stay.
    void Reset();

    Event<> WasReset;

    bool Is(Switch which) const;
    void Set(Switch which, bool on);

    /// Whether any of the flags is set in that bank.
    bool IsFlagSet(FlagBank bank, qint32 flags) const;
    void SetFlag(FlagBank bank, bool on, qint32 flags);

    bool Is(MiscFlag which) const;
    void Set(MiscFlag which, bool on);

    /// How a pane looks: `Dbs::Options().View(ViewSectionID::Assets).Settings.Active()`.
    const ViewSection& View(ViewSectionID pane) const { return Data().ViewSections[GetStoredSectionID(pane)]; }

    template <typename Edit>
    void ChangeView(ViewSectionID pane, Edit edit) {
        Change([&](OptionsFields& f) { edit(f.ViewSections[GetStoredSectionID(pane)]); });
    }

    /// Shows the panes as accounts of the agency's own site have them, or as all others do.
    void UseQuarrinViews(bool quarrin) { usesQuarrinViews_ = quarrin; }

    QString SafeActiveAccountDirName() const;

    /// Where a service is to be found. An override counts only if it is https or on this machine.
    QString GetServiceAddress(Service service) const;
    /// Where run-time items and updates are downloaded from.
    QString BlobDomain() const;

    static QStringList UploadRegions();
    static QString UploadRegionStr(UploadRegion region);
    UploadRegion BackupRegion() const;
    /// The storage's code of the region that takes such an asset.
    QString UploadRegionBucket(AssetType type, bool useBackup) const;

    /// Brings account and settings up to date when an older version ran with them last. Then call UpdateSoftVersion.
    void EvalSoftVersion();
    void UpdateSoftVersion();

    /// Set by EvalSoftVersion: the start-up shows the licence once.
    bool ShowLicenseOnStart() const { return showLicenseOnStart_; }

private:
    ViewSectionID GetStoredSectionID(ViewSectionID pane) const;

    bool showLicenseOnStart_ = false;
    bool usesQuarrinViews_ = false;
};

} // namespace Velmora
