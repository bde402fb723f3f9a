#include "settings/Session.h"

#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class SessionTest : public TestWorld {
protected:
    /// Reads a stored session into an existing one.
    static Session ReadBack(const QByteArray& block, Session into = {}) {
        BinaryReader from(block, PersistID::Make(2));
        into.UnpersistData(from);
        EXPECT_EQ(from.BytesLeft(), 0);
        return into;
    }
};

} // namespace

TEST_F(SessionTest, EachUseOfACommandIsCounted) {
    Session session;
    session.IncUIEvent(UIEvent::ReleaseHelp);
    session.IncUIEvent(UIEvent::ReleaseHelp);
    EXPECT_EQ(session.UIEvents[size_t(UIEvent::ReleaseHelp)], 2);
}

TEST_F(SessionTest, AFullCounterDoesNotBeginAgainAtZero) {
    constexpr quint32 Max = std::numeric_limits<quint32>::max();
    Session session;
    session.UIEvents[size_t(UIEvent::GoToBatches)] = Max;
    session.IncUIEvent(UIEvent::GoToBatches);
    EXPECT_EQ(session.UIEvents[size_t(UIEvent::GoToBatches)], Max);
}

TEST_F(SessionTest, ACommandWithoutACounterIsReported) {
    Session session;
    const int firstUnknownCommand = int(session.UIEvents.size());
    for (const int number : {firstUnknownCommand, -1})
        session.IncUIEvent(UIEvent(number));
    EXPECT_EQ(CountEvents(AppEvent::UnknownUIEvent), 2);
}

TEST_F(SessionTest, ASessionIsReadAsItWasWritten) {
    Session session;
    session.IncUIEvent(UIEvent::Upload);
    BinaryWriter to;
    session.PersistData(to);
    EXPECT_EQ(ReadBack(to.Bytes()), session);
    // Other versions of the program read this format, too: two dates, the index of the last counter, and the counters.
    // If you add a counter, change their number here. Other versions ignore counters that they don't know.
    constexpr int CounterCount = 156, BytesOfDate = 8, BytesOfIndex = 2, BytesOfCounter = 4;
    EXPECT_EQ(to.Bytes().size(), 2 * BytesOfDate + BytesOfIndex + CounterCount * BytesOfCounter);
}

TEST_F(SessionTest, SessionsWithFewerOrMoreCountersCanBeRead) {
    // The program counts the uses of each command. Another version has other commands, so its file may have fewer or
    // more counters. Reading it replaces only the counters that the file has, and ignores additional ones.
    constexpr int FewerCounters = 11, MoreCounters = 201, StoredUses = 5;
    Session current;
    current.IncUIEvent(UIEvent::Upload);
    for (const int storedCount : {FewerCounters, MoreCounters}) {
        // Write a session as the other version does: the times of its start and end, the index of the last counter, and
        // the counters.
        BinaryWriter stored;
        stored.WriteNullableDateTime({});
        stored.WriteNullableDateTime({});
        const int lastIndex = storedCount - 1;
        stored.WriteUInt16(quint16(lastIndex));
        for (int i = 0; i < storedCount; ++i)
            stored.WriteUInt32(StoredUses);
        const Session read = ReadBack(stored.Bytes(), current);
        for (int i = 0; i < int(read.UIEvents.size()); ++i)
            EXPECT_EQ(read.UIEvents[size_t(i)], i < storedCount ? StoredUses : current.UIEvents[size_t(i)])
                << "counter " << i << " of a file with " << storedCount;
    }
}

TEST_F(SessionTest, TheReportOfASessionHasAnEndTimeOnlyIfTheProgramHasQuit) {
    // If the program was killed or has crashed, the next start reports the session without this time.
    Session session;
    EXPECT_TRUE(session.AsJson().startsWith("{\"UIEvents\":[0,0,"));
    EXPECT_TRUE(session.AsJson().contains("\"StartedOn\""));
    EXPECT_FALSE(session.AsJson().contains("\"StoppedOn\""));
    session.StoppedOn = DateTime::Now();
    EXPECT_TRUE(session.AsJson().contains("\"StoppedOn\""));
}

} // namespace Velmora
