/*
 * Checks whether a file counts as changed after the user has chosen it. For each case, the test
 * writes a file, records its size and time, writes it again and compares. The clock is read only
 * once, so the two times differ by exactly the offset of the case.
 */
#include "operations/FileSizesAndTimes.h"

#include "support/TestWorld.h"

#include <QFile>

namespace Velmora {

namespace {

class ChosenFilesTest : public TestWorld {};

TEST_F(ChosenFilesTest, AFileHasChangedIfItsSizeOrTimeDiffersByMoreThanRounding) {
    const auto chosenAt = QDateTime::currentDateTime();
    const QString path = GetTempPath("DSC_0001.JPG");
    const auto write = [&](const QByteArray& bytes, qint64 laterMs) {
        QFile file(path);
        // The flush must come before setFileTime: bytes written later, when the file is closed,
        // could replace the time that was set.
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size() && file.flush()
                    && file.setFileTime(chosenAt.addMSecs(laterMs), QFile::FileModificationTime));
    };

    // "photo" and "other" both have 5 bytes, so only the time can reveal that change. "photo..."
    // has 8 bytes and the same time, so only the size can.
    const struct {
        const char* label;
        QByteArray bytes;
        qint64 laterMs;
        bool hasChanged;
    } cases[] = {
        {.label = "the same file", .bytes = "photo", .laterMs = 0, .hasChanged = false},
        {.label = "rounded up", .bytes = "photo", .laterMs = 1'900, .hasChanged = false},
        {.label = "rounded down", .bytes = "photo", .laterMs = -1'900, .hasChanged = false},
        {.label = "a later photo of the same size", .bytes = "other", .laterMs = 5'000, .hasChanged = true},
        {.label = "an earlier photo of the same size", .bytes = "other", .laterMs = -5'000, .hasChanged = true},
        {.label = "another program is still writing it", .bytes = "photo...", .laterMs = 0, .hasChanged = true},
    };

    for (const auto& [label, bytes, laterMs, hasChanged] : cases) {
        write("photo", 0);
        const FileSizesAndTimes chosen = WaitFor(FileSizesAndTimes::ReadAsync({path}));
        write(bytes, laterMs);
        EXPECT_EQ(WaitFor(chosen.HaveChangedAsync({BatchType::Photo, path, {}})), hasChanged) << label;
    }
}

} // namespace

} // namespace Velmora
