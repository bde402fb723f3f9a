/*
 * Runs the whole program in the test's own process against a simulated agency, with a scripted
 * user who works by mouse and keyboard. Each call of RunProgram starts the program, lets a
 * coroutine carry out a list of named steps while Qt's event loop runs, and then clears the
 * program's state in memory. The temporary folder and the agency belong to the fixture and outlast
 * a run, so a second run meets the files and the portal of the first. The steps depend on their
 * order, because later ones look for titles, selections and sums that earlier ones have left
 * behind.
 */
#include "StandIn/SampleStatement.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBlobStore.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "base/Clock.h"
#include "base/HttpClient.h"
#include "catalogue/Assets.h"
#include "desktop/FileDrag.h"
#include "desktop/User.h"
#include "pages/PagesTest.h"
#include "portal/KRTAuth.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "settings/Admin.h"
#include "shell/AppDelegate.h"
#include "sync/Macro_Sync.h"
#include "viewmodels/DateBaseVM.h"

#include <QApplication>
#include <QClipboard>
#include <QDesktopServices>
#include <QJsonArray>
#include <QTextBrowser>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using namespace User;
using testing::UnorderedElementsAre;

/// Shortens the timers of the program to a fifth, so that the test is faster. Long timers, such as time limits for
/// servers, keep their time.
class FastClock final : public Clock {
public:
    // realClock_ is declared before previous_, so Current() is called before override_ points to
    // this object. The other way round, this clock could end up forwarding to itself.
    FastClock() : realClock_(Current()), previous_(std::exchange(override_, this)) {}

    // Puts back the earlier override, so nested clocks must be destroyed in the reverse order of
    // their construction.
    ~FastClock() override { override_ = previous_; }

    qint64 UtcTicks() const override { return realClock_.UtcTicks(); }

    // Only alarms are shortened, not the time itself. After an alarm of 5000 ms this clock has
    // advanced by about 1000 ms.
    qint64 MonotonicMs() const override { return realClock_.MonotonicMs(); }

protected:
    // The timer lives in the returned alarm, so deleting the alarm stops the timer. It fires only
    // while the calling thread runs an event loop.
    std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> onAlarm) override {
        struct TimerAlarm : Alarm {
            QTimer timer;
        };

        auto alarm = std::make_unique<TimerAlarm>();
        alarm->timer.setSingleShot(true);
        alarm->timer.callOnTimeout(std::move(onAlarm));
        // The limit is inclusive: 10,000 ms become 2,000 ms, but 10,001 ms stay as they are. The
        // division drops fractions, so an alarm below 5 ms becomes 0 and fires as soon as the
        // event loop is free.
        alarm->timer.start(std::chrono::milliseconds(milliseconds <= 10'000 ? milliseconds / 5 : milliseconds));
        return alarm;
    }

private:
    const Clock& realClock_;
    Clock* const previous_;
};

// Returns no bytes if the file can't be opened, which looks the same as an empty file.
QByteArray ReadBytes(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

/// Controls the whole program like a user, by mouse and keyboard.
class DayTest : public testing::Test {
protected:
    /// A part of the user's work. It fails if the program or the portal doesn't show the expected result.
    struct Step {
        // Completes the sentence "The user can't ..." in the failure message, so it must begin
        // with a plain verb.
        const char* what;
        Task<> (DayTest::*act)();
    };

    DayTest() {
        // Qt derives the data folder from this variable on Linux, so it must be set before the
        // program first asks for its files.
        qputenv("XDG_DATA_HOME", QFile::encodeName(home_.filePath("data")));
        // Links with the scheme http now only emit a signal of browser_, so no real browser opens
        // during the test. Other schemes aren't affected.
        QDesktopServices::setUrlHandler("http", &browser_, "anchorClicked");
    }

    // The body of a destructor runs before the members are destroyed, so Qt forgets the handler
    // while browser_ still exists.
    ~DayTest() override { QDesktopServices::unsetUrlHandler("http"); }

    /// Starts the program, lets the user do these steps, and quits the program.
    void RunProgram(std::vector<Step> steps) {
        {
            // The inner block destroys the program before the cleanup below takes away the
            // singletons and databases.
            AppDelegate program;
            // Only the first run creates the agency. The next one meets the same portal, with
            // everything uploaded and reviewed so far.
            if (!agency_)
                StartAgency();
            // Needed at each start, because the end of a run resets the deployment and
            // Env::Current().
            agency_->RedirectProgramHere();
            ASSERT_TRUE(program.WillFinishLaunching());
            program.DidFinishLaunching();
            auto user = RunUser(std::move(steps));
            // Returns when the user quits with Ctrl+Q, or when RunUser calls Terminate after a
            // failed step.
            QApplication::exec();
            WaitFor(std::move(user));
        }
        // Delete everything that the program has in memory. The next start must get by with its files.
        Macros::Close();
        Singletons::DestroyAll();
        Dbs::Close();
        Deployment::SetCurrent(std::nullopt);
        Env::Current() = {};
    }

public:
    // The steps are public because the test body belongs to a class derived from DayTest. C++
    // wouldn't let it write &DayTest::SignIn for a protected member.
    Task<> SignIn() {
        co_await ConfirmAlert("Welcome");
        // Without this, text left in the clipboard would end the wait below before the program has
        // copied the address.
        QApplication::clipboard()->clear();
        co_await Click("verifyCredentialsKRT");
        co_await WaitUntil("the page's address", [] { return !QApplication::clipboard()->text().isEmpty(); });
        const HttpClient browser({});
        // The test takes the place of the browser and requests the page itself. The copied address
        // must already have a query, since the addition begins with "&".
        co_await browser.Send({.address = QApplication::clipboard()->text() + "&as=lumbre"});
        co_await WaitForText("Signed in as " + UserName());
        co_await Click("ok");
        co_await WaitForText(UserName());
    }

    Task<> SyncEarlierWork() {
        co_await Sync();
        co_await OpenSection("Assets");
        // The portal starts with one accepted batch of three pictures, so picture 3 is the last of
        // them.
        co_await WaitForRow("grid", {"Shoot 1, picture 3", "Active"});
    }

    Task<> CreateBatch() {
        co_await Click("toolCreateBatch");
        co_await FillField("name", "Harbor");
        co_await Press(Qt::Key_Return);
    }

    Task<> DropPhotos() {
        co_await DropFiles({boats_, PaintPhoto(home_.filePath("quay.jpg"), {2400, 1600}, "Quay")});
        co_await WaitForRow("grid", {"Boats", "Harbor", "New"});
        co_await WaitForRow("grid", {"Quay", "Harbor", "New"});
    }

    Task<> DescribePhotos() {
        co_await ClickRow("grid", "Boats");
        // The click on a row puts the focus into the grid, so that Ctrl+A selects both photos and
        // the form edits them together.
        co_await Press(Qt::Key_A, Qt::ControlModifier);
        co_await Press(Qt::Key_Return);
        co_await WaitForText("2 selected");
        co_await FillField("description", "The old harbor in the first light");
        // The Tab key leads from the description to the date and on to the country, so these lines
        // rely on the order of the fields in the form.
        co_await Press(Qt::Key_Tab);
        co_await Type(DateBaseVM::GetValueAsDateStr(DateTime(2020, 6, 21)));
        co_await Press(Qt::Key_Tab);
        co_await Type("Norway");
        co_await FillField("keywordField", "family, mother, daughter, child, adult");
        co_await Press(Qt::Key_Return);
        co_await WaitForText("5 keywords");
    }

    Task<> AddModelRelease() {
        co_await Click("addModelReleases");
        co_await ChooseFile(release_);
        // Until it has a name, the new release is listed under the name of its file.
        co_await ClickRow("releaseGrid", "anna.jpg", Clicks::Double);
        co_await FillField("name", "Anna Berg");
        co_await FillField("birthDate", DateBaseVM::GetValueAsDateStr(DateTime(1990, 3, 14)));
        co_await ClickSegment("enhanced", 1);
        co_await Click("ok");
        co_await WaitForRow("releaseGrid", {"Anna Berg"});
        co_await Click("close");
    }

    Task<> UploadPhotos() {
        co_await WaitForRow("grid", {"Boats", "Ready"});
        co_await Upload("Boats", "2 assets in the queue");

        const PortalContribution boats = GetContribution("Boats");
        EXPECT_EQ(boats.state, PortalContribution::State::AwaitingReview);
        // EXPECT_TRUE with == keeps a failure from printing the bytes of both images, as EXPECT_EQ
        // would.
        EXPECT_TRUE(agency_->GetService<SimulatedPortal>()->GetUploadedFile(boats.id) == ReadBytes(boats_));
        EXPECT_EQ(boats.fields["caption"].toString(), "The old harbor in the first light");
        EXPECT_EQ(boats.fields["country_of_shoot"].toString(), "Norway");
        QStringList keywords;
        for (const auto& keyword : boats.fields["keywords"].toArray())
            keywords << keyword.toObject()["term"].toString();
        EXPECT_THAT(keywords, UnorderedElementsAre("family", "mother", "daughter", "child", "adult"));
        // The release was added while both photos were selected, so they must share it.
        EXPECT_EQ(boats.releaseIDs, GetContribution("Quay").releaseIDs) << "the photos don't have the same release";
        EXPECT_FALSE(
            QImage::fromData(agency_->GetService<SimulatedPortal>()->GetUploadedFile(boats.releaseIDs.value(0)))
                .isNull());
    }

    Task<> SyncReviews() {
        agency_->GetService<SimulatedPortal>()->Review(GetContribution("Boats").id, Verdict::Accept);
        agency_->GetService<SimulatedPortal>()->Review(GetContribution("Quay").id, Verdict::Revise);
        co_await Sync();
        co_await OpenSection("Assets");
        co_await WaitForRow("grid", {"Boats", "Active"});
        co_await WaitForRow("grid", {"Quay", "To revise"});
        co_await ClickRow("grid", "Quay");
        const QString reason = agency_->GetService<SimulatedPortal>()
                                   ->GetBatchOfContributionOrRelease(GetContribution("Quay").id)
                                   .reviews.back()
                                   .reasons.at(0)
                                   .title;
        co_await WaitForTextOnPage(WebViews::Pages, reason);
    }

    Task<> ReviseAndResubmit() {
        // Relies on the previous step, which has left Quay selected in the grid.
        co_await Press(Qt::Key_Return);
        co_await WaitForText("1 selected");
        co_await FillField("title", "Quay at dawn");
        co_await Click("close");
        co_await Upload("Quay at dawn", "1 asset in the queue");
        EXPECT_EQ(GetContribution("Quay at dawn").state, PortalContribution::State::Resubmitted);
        EXPECT_EQ(GetContribution("Quay at dawn").timesSubmitted, 2);
        // Shows that only the revised photo was sent again. From here on, the portal knows it by
        // its new title, so later lookups must use "Quay at dawn".
        EXPECT_EQ(GetContribution("Boats").timesSubmitted, 1);
    }

    Task<> DropStatement() {
        SampleStatement statement;
        const QString sold = GetContribution("Boats").masterID;
        // The two royalties add up to 12.25 + 30.50 = 42.75. The chart and the exported file must
        // both show this sum.
        statement.AddSale({{"AssetNumber", sold}, {"GrossRoyalty", "12.25"}});
        statement.AddSale({{"AssetNumber", sold}, {"GrossRoyalty", "30.50"}, {"InvoiceNumber", "20000002"}});
        co_await OpenSection("Statements");
        co_await DropFiles({statement.WriteTo(home_.filePath("royalties.txt"))});
        co_await ConfirmAlert(Env::rsc(Phrase::StatementFilesImported, 1));
    }

    // Expects that the section with the statements is already open. Both days use this step.
    Task<> CheckChartOfStatement() {
        co_await ClickRow("grid", "2021-07");
        co_await ClickSegment("mode", 1);
        co_await WaitForTextOnPage(WebViews::Charts, "$42.75");
    }

    Task<> ExportAssets() {
        co_await ChooseFromMenuBar("File", "Export…");
        co_await Click("ok");
        co_await ChooseFile(home_.filePath("Mine.csv"));
        co_await WaitForWidget("sourceList");
        const QStringList files = QDir(home_.path()).entryList({"Mine*"});
        EXPECT_EQ(files.size(), 1);
        // Without trimming, a line break at the end of the file would count as one more line.
        const QStringList lines = QString::fromUtf8(ReadBytes(home_.filePath(files.value(0)))).trimmed().split('\n');
        // One header, three earlier assets and two dropped photos make six lines.
        EXPECT_EQ(lines.size(), 1 + EarlierAssetCount + DroppedPhotoCount)
            << "the file doesn't have a header and a line for each asset";
        EXPECT_EQ(lines.filter("Boats").filter("42.75").size(), 1) << lines.join('\n').toStdString();
    }

    // Clicks nothing: the sign-in must come from what the first run has left in its files.
    Task<> WaitForAutomaticSignIn() {
        co_await WaitUntil("the sign-in of its own accord", [] { return KRTAuth::IsLoggedIn(); });
        co_await WaitForText(UserName());
    }

    Task<> FindRecordsOfFirstDay() {
        co_await OpenSection("Assets");
        co_await WaitForRow("grid", {"Boats", "Active"});
        co_await WaitForRow("grid", {"Quay at dawn", "Resubmitted"});
        co_await OpenSection("Releases");
        co_await WaitForRow("grid", {"Anna Berg"});
        co_await OpenSection("Statements");
        co_await CheckChartOfStatement();
    }

    Task<> SyncLastReview() {
        agency_->GetService<SimulatedPortal>()->ReviewAll(Verdict::Accept);
        co_await Sync();
        co_await OpenSection("Assets");
        co_await WaitForRow("grid", {"Quay at dawn", "Active"});
        // The count is still 3 + 2 = 5, so repeated syncs have updated the records and not added
        // them twice.
        EXPECT_EQ(Dbs::Assets().Count(), EarlierAssetCount + DroppedPhotoCount);
    }

private:
    /// The portal already has these assets from an earlier batch.
    static constexpr int EarlierAssetCount = 3;
    static constexpr int DroppedPhotoCount = 2;

    void StartAgency() {
        agency_.emplace();
        agency_->GetService<SimulatedBlobStore>()->PutSampleVocabulary();
        agency_->GetService<SimulatedPortal>()->AddSampleBatches(AgencySite::Lumbre, 1, EarlierAssetCount,
                                                                 Verdict::Accept);
    }

    // Takes the steps by value, because a coroutine keeps its parameters in its own frame. A
    // reference could dangle once the coroutine is suspended.
    Task<> RunUser(std::vector<Step> steps) {
        const char* currentStep = "";
        try {
            for (const Step& step : steps) {
                currentStep = step.what;
                co_await (this->*step.act)();
            }
            currentStep = "quit the program";
            co_await Press(Qt::Key_Q, Qt::ControlModifier);
        } catch (...) {
            ADD_FAILURE() << "The user can't " << currentStep << ": "
                          << GetMessage(std::current_exception()).toStdString();
            // Ends the event loop, or else RunProgram would wait forever in exec(). Ctrl+Q isn't
            // possible here, since C++ allows no co_await in a catch block.
            AppDelegate::Terminate();
        }
    }

    static Task<> OpenSection(QString section) { return ClickRow("sourceList", section); }

    // Leaves the Sync section open, so callers must open another section before they look for
    // rows.
    static Task<> Sync() {
        co_await OpenSection("Sync");
        co_await Click("sync");
        co_await WaitUntil("the sync's end", [] { return !Macros::Sync().Running(); });
    }

    /// Uploads all assets that are ready. `assetTitle` is the title of one of them.
    static Task<> Upload(QString assetTitle, QString queueText) {
        co_await OpenSection("Upload");
        co_await ClickRow("newGrid", assetTitle);
        // Selects all rows of the grid, so the title only serves to find a row to click. The text
        // of the queue then proves how many assets were moved.
        co_await Press(Qt::Key_A, Qt::ControlModifier);
        co_await Click("moveToQueue");
        co_await WaitForText(queueText);
        co_await Click("upload");
        co_await WaitForText(Env::rsc(Phrase::UploadEnded));
        co_await WaitForText("0 assets in the queue");
    }

    static Task<> WaitForTextOnPage(WebViews::Kind kind, QString text) {
        co_await WaitForWidget(kind == WebViews::Pages ? "previewPage" : "previewCharts");
        co_await WaitUntil("a page with " + text, [=] {
            // While the page has no body yet, the script gives undefined, which becomes an empty
            // string, and the wait goes on.
            return PagesTest::Evaluate("document.body?.innerText", kind).toString().contains(text);
        });
    }

    QString UserName() { return agency_->GetService<SimulatedPortal>()->Account(AgencySite::Lumbre).username; }

    // Finds the first contribution with this current title. If there is none, the exception ends
    // the user's run, and RunUser reports the step.
    PortalContribution GetContribution(const QString& title) {
        for (const auto all = agency_->GetService<SimulatedPortal>()->Contributions(); const auto& each : all)
            if (each.fields["headline"] == title)
                return each;
        throw Exception("The portal has no " + title);
    }

    FastClock clock_;
    // Must be declared before boats_ and release_, whose initializers paint files into this
    // folder.
    const QTemporaryDir home_;
    QTextBrowser browser_;
    const QString boats_ = PaintPhoto(home_.filePath("boats.jpg"), {2048, 1536}, "Boats");
    const QString release_ = PaintPhoto(home_.filePath("anna.jpg"), {850, 1100});
    std::optional<SimulatedAgency> agency_;
};

TEST_F(DayTest, ANewUserGetsFromTheSignInToTheFirstSalesAndContinuesTheNextDay) {
    // This test controls the whole program by mouse and keyboard. Each step also checks what the program shows, and
    // what the agency's portal has received. If a step fails, the message names it.
    const Connection onReport = VL::Reported.connect([](AppEvent event, const auto& failure, const auto&) {
        // A failure inside the program doesn't reach the user's coroutine as an exception, so this
        // listener turns it into a failure of the test, in both runs.
        if (event == AppEvent::MainThreadActionFailed || event == AppEvent::UnhandledException)
            ADD_FAILURE() << "The program has reported a failure: " << GetMessage(failure).toStdString();
    });
    RunProgram({
        {"sign in", &DayTest::SignIn},
        {"fetch earlier work from the portal", &DayTest::SyncEarlierWork},
        {"create a batch", &DayTest::CreateBatch},
        {"import two photos", &DayTest::DropPhotos},
        {"describe the photos", &DayTest::DescribePhotos},
        {"add a model release", &DayTest::AddModelRelease},
        {"upload and submit the photos", &DayTest::UploadPhotos},
        {"fetch the reviews, of which one asks for a better photo", &DayTest::SyncReviews},
        {"revise this photo and submit it again", &DayTest::ReviseAndResubmit},
        {"import a statement with the first sales", &DayTest::DropStatement},
        {"see the royalties in a chart", &DayTest::CheckChartOfStatement},
        {"export all assets to a file", &DayTest::ExportAssets},
    });
    // The second run looks for the records of the first, so after a failure it would only report
    // consequences of that failure.
    if (HasFailure())
        return;
    // The program starts again and reads its files.
    RunProgram({
        {"see that the program signs in by itself", &DayTest::WaitForAutomaticSignIn},
        {"find the photos, the release and the chart of the first day", &DayTest::FindRecordsOfFirstDay},
        {"see that the revised photo was accepted", &DayTest::SyncLastReview},
    });
}

} // namespace

} // namespace Velmora
