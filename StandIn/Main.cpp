#include "StandIn/SampleAccount.h"
#include "StandIn/SamplePast.h"
#include "StandIn/SampleVocabulary.h"
#include "StandIn/ServiceOptions.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBackend.h"
#include "StandIn/SimulatedBlobStore.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "catalogue/Refs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/Util.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>

#include <iostream>

namespace {

using namespace Velmora;

/// Prints the failures that the program reports to the backend. Developers see them in the terminal of `./run`.
void PrintFailure(const SimulatedBackend::Event& event) {
    static const QString names = Util::FileReadAllText(QStringLiteral(VELMORA_SOURCE "/Shared/runtime/AppEvent.h"));
    constexpr int FirstInformation = 4000;
    if (event.data.type >= FirstInformation)
        return;
    const auto name = QRegularExpression(QStringLiteral("(\\w+) = %1,").arg(event.data.type)).match(names).captured(1);
    std::cout << "The program reports " << event.data.type << ' ' << qPrintable(name) << ": "
              << qPrintable(event.content) << std::endl;
}

} // namespace

/// `agency FOLDER` runs a server that simulates the agency and all other outside services. The program sends its
/// requests to this server. The server stores its data in FOLDER.
/// `agency --account FOLDER` runs no server. It creates a sample account for the program, in a data folder inside
/// FOLDER.
int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const bool createsAccount = argc == 3 && std::string_view(argv[1]) == "--account";
    if ((argc != 2 && !createsAccount) || argv[argc - 1][0] == '-') {
        std::cerr << "Usage: agency FOLDER (where it keeps what it knows), or agency --account FOLDER\n";
        return 2;
    }
    try {
        const QString folder = QDir(QFile::decodeName(argv[argc - 1])).absolutePath();
        QDir().mkpath(folder);
        Env::Current().ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
        if (createsAccount) {
            Env::Current().RootPath = folder;
            MakeSampleAccount();
            return 0;
        }
        SimulatedAgency agency(quint16(QUrl(Deployment::Current().addresses.Backend).port()), folder);
        agency.RunWithLockedService<SimulatedBlobStore>([](SimulatedBlobStore& blob) { blob.PutSampleVocabulary(); });
        const QString statements = QDir::cleanPath(folder + "/../statements");
        // Switch on the options first, since some of them change the sample data.
        for (const ServiceOption& option : ServiceOption::EnableFromEnvironment(agency))
            std::cout << "The portal " << option.description << '\n';
        AddSamplePortfolio(agency, statements);
        std::cout << "Royalty statements to drop on the window are in " << qPrintable(statements) << '\n';
        agency.GetService<SimulatedPortal>()->options.autoReviewDelaySeconds = 20;
        agency.GetService<SimulatedBackend>()->onEventReceived = PrintFailure;
        std::cout << "The stand-in for the outside services is at " << qPrintable(agency.Address()) << std::endl;
        // Add the large vocabulary last. Creating it takes a while, and the server already answers the program
        // meanwhile.
        const QByteArray termData =
            SampleVocabulary::MakeTermDataFile(Lexicon::GetVocabulary(), Refs::Languages().DefaultLanguage());
        agency.GetService<SimulatedBlobStore>()->PutDownloadableFile("td3", 2, termData);
        return QCoreApplication::exec();
    } catch (const std::exception& e) {
        std::cerr << qPrintable(GetMessage(std::current_exception())) << '\n';
        return 1;
    }
}
