#pragma once

#include <QtGlobal>

namespace Velmora {

/// Flags of the account: its state, and what the next syncs and uploads must do.
enum class AdminFlag {
    AllowV2Import = 0x1,
    FullSyncRequested = 0x2,
    ImportFullPortfolio = 0x4,
    V2DatesImported = 0x8,
    SyncStatistics = 0x10,
    SyncBoards = 0x20,
    SyncPortfolio = 0x40,
    ResetNominations = 0x80,
    SyncToKRT = 0x100,
    ShutdownAfterUpload = 0x200,
    AutoSync = 0x400,
    RecalcStatements = 0x800,
    SyncBriefs = 0x1000,
    NeedsEnrollment = 0x2000,
    Terminated = 0x4000,
};

/// The flags of an account in one number. Keeps flags of newer versions that this version doesn't know.
class AdminFlags {
public:
    constexpr AdminFlags() = default;

    constexpr explicit AdminFlags(qint32 word) : word_(word) {}

    constexpr qint32 Word() const { return word_; }

    constexpr bool Is(AdminFlag flag) const { return ((word_ & qint32(flag)) != 0) != IsStoredInverted(flag); }

    constexpr void Set(AdminFlag flag, bool on) {
        word_ = on != IsStoredInverted(flag) ? word_ | qint32(flag) : word_ & ~qint32(flag);
    }

    bool operator==(const AdminFlags&) const = default;

private:
    /// True for flags that are on if their bit is 0. So they are on by default.
    static constexpr bool IsStoredInverted(AdminFlag flag) {
        return flag == AdminFlag::SyncStatistics || flag == AdminFlag::SyncPortfolio;
    }

    qint32 word_ = 0;
};

} // namespace Velmora
