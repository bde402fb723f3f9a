#pragma once

namespace Velmora {

/// The numbered events that the program reports to its maker: from 1000 failures of an operation, from 2000 failures
/// of the program itself, from 4000 information. The numbers are the backend's; keep them in order.
enum class AppEvent {
    TickFailed = 1004,
    FileNotDeleted = 1006,
    ImageNotDeleted = 1007,
    FileNotHashed = 1013,
    SaveFailed = 1016,
    DeleteAllFailed = 1017,
    DeleteOldLayoutFailed = 1079,
    PhraseMissing = 1090,
    UserDataRefreshFailed = 1094,
    DbsFolderContents = 1099,
    RecordDamaged = 1100,
    FileUnreadable = 1102,
    FileNotWritten = 1106,
    EncryptionFailed = 1115,
    DecryptionFailed = 1116,
    ImagesNotDeleted = 1119,
    ImagesNotCopied = 1120,
    TermIDUnreadable = 1128,
    FileOfOtherFormat = 1130,
    StrangeBackupFolder = 1131,
    BackupFailed = 1171,
    UnknownUIEvent = 1175,
    TextNotFormatted = 1192,
    TooManyArtistNames = 1194,
    RecordsRefused = 1197,
    PhrasesNotLoaded = 1215,
    ProgramNotStarted = 1257,
    AnswerUnreadable = 1319,
    ListLacksValue = 1202,
    ValueIndexOutsideList = 1212,
    KeyIndexOutsideList = 1213,
    ListLacksKey = 1228,
    KeywordDiffersOnPortal = 1287,
};

} // namespace Velmora
