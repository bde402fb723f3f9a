#pragma once

#include <QtGlobal>

namespace Velmora {

/// What the account's sync and upload are to do, and what is known of its state.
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

/// The flags of an account as one word. Flags that it does not know are kept.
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
    /// Whether the flag is on for a new account, whose word is 0.
    static constexpr bool IsStoredInverted(AdminFlag flag) {
        return flag == AdminFlag::SyncStatistics || flag == AdminFlag::SyncPortfolio;
    }

    qint32 word_ = 0;
};

} // namespace Velmora
