#include "StandIn/ServiceOptions.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/services/SimulatedAccounting.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedImageAPI.h"

namespace Velmora {

namespace {

SimulatedPortal::ServiceOptions& GetPortalOptions(AgencyServer& agency) {
    return agency.GetService<SimulatedPortal>()->options;
}

constexpr ServiceOption AllServiceOptions[] = {
    {"knows keywords with \"quay\" under IDs of its own",
     [](AgencyServer& agency) { GetPortalOptions(agency).renumberedKeywordText = "quay"; }},
    {"doesn't take \"cheap\"", [](AgencyServer& agency) { GetPortalOptions(agency).refusedText = "cheap"; }},
    {"is late to confirm files", [](AgencyServer& agency) { GetPortalOptions(agency).confirmDelaySeconds = 8; }},
    {"takes its time to read files", [](AgencyServer& agency) { GetPortalOptions(agency).readDelaySeconds = 12; }},
    {"finds two files unreadable", [](AgencyServer& agency) { GetPortalOptions(agency).unreadableFileCount = 2; }},
    {"takes the texts that it reads in videos",
     [](AgencyServer& agency) { GetPortalOptions(agency).overwritesVideoTexts = true; }},
    {"leaves unknown keywords out of its answers",
     [](AgencyServer& agency) { GetPortalOptions(agency).omitsUnknownKeywords = true; }},
    {"doesn't find new contributions at first",
     [](AgencyServer& agency) { GetPortalOptions(agency).partRequestsNotFound = 2; }},
    {"is busy now and then", [](AgencyServer& agency) { GetPortalOptions(agency).busyCreationCount = 4; }},
    {"has other IDs for the uploads of releases",
     [](AgencyServer& agency) { GetPortalOptions(agency).usesReleaseUploadIDs = true; }},
    {"gives master IDs on publication",
     [](AgencyServer& agency) { GetPortalOptions(agency).assignsMasterIDOnPublication = true; }},
    {"lists reviews that are under way",
     [](AgencyServer& agency) { GetPortalOptions(agency).listsOpenReviews = true; }},
    {"goes on with former reviews", [](AgencyServer& agency) { GetPortalOptions(agency).reopensReviews = true; }},
    {"tells times two hours east", [](AgencyServer& agency) { GetPortalOptions(agency).utcOffsetMinutes = 120; }},
    {"tells half of the account at a time",
     [](AgencyServer& agency) { GetPortalOptions(agency).splitsAccount = true; }},
    {"gives another key with each token",
     [](AgencyServer& agency) {
         const auto relay = agency.GetService<SimulatedSignInRelay>();
         relay->renewsApiKeys = true;
         relay->tokenLifetimeSeconds = 120;
     }},
    {"says \"submitted\" of what awaits its review",
     [](AgencyServer& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "submitted"; }},
    {"says \"queued\" of what awaits its review",
     [](AgencyServer& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "queued"; }},
    {"says \"open\" of what awaits its review",
     [](AgencyServer& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "open"; }},
    {"says \"in quarantine\" of what awaits its review",
     [](AgencyServer& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "in_quarantine"; }},
    {"says \"accepted\" of what is on sale",
     [](AgencyServer& agency) { GetPortalOptions(agency).stateNames["published"] = "accepted"; }},
    {"takes five photos in a batch",
     [](AgencyServer& agency) { GetPortalOptions(agency).maxBatchSizes = {{"lumbre_photo", 5}, {"photo", 5}}; }},
    {"numbers photos and videos of the second brand apart",
     [](AgencyServer& agency) { GetPortalOptions(agency).reusesPhotoIDsForVideos = true; }},
    {"shows a long page behind its form sign-in",
     [](AgencyServer& agency) { GetPortalOptions(agency).sendsLongPages = true; }},
    {"sends an empty list of images with videos",
     [](AgencyServer& agency) { agency.GetService<SimulatedImageAPI>()->options.addsEmptyListOfOtherKind = true; }},
    {"dates pictures in another time zone",
     [](AgencyServer& agency) { agency.GetService<SimulatedImageAPI>()->options.sendsDatesWithOffset = true; }},
    {"lists boards by name",
     [](AgencyServer& agency) { agency.GetService<SimulatedImageAPI>()->options.sortsBoardsByName = true; }},
    {"counts more on a board than it lists",
     [](AgencyServer& agency) { agency.GetService<SimulatedImageAPI>()->options.countsWithdrawnWorks = true; }},
    {"names briefs only by their keys",
     [](AgencyServer& agency) { agency.GetService<SimulatedBriefFeeds>()->options.omitsIDs = true; }},
    {"writes contract IDs with zeros in front",
     [](AgencyServer& agency) { agency.GetService<SimulatedAccounting>()->options.padsContractIDs = true; }},
    {"writes statements without the types of assets",
     [](AgencyServer& agency) { agency.GetService<SimulatedAccounting>()->options.omitsTypeColumns = true; }},
    {"tells times to the second", [](AgencyServer& agency) { GetPortalOptions(agency).omitsMilliseconds = true; }},
    {"shows submissions late", [](AgencyServer& agency) { GetPortalOptions(agency).submissionDelaySeconds = 20; }},
    {"is late to tell what is on sale",
     [](AgencyServer& agency) { GetPortalOptions(agency).publicationDelaySeconds = 20; }},
    {"takes only the second write of a contribution",
     [](AgencyServer& agency) { GetPortalOptions(agency).refusesFirstWrites = true; }},
    {"marks the tags of parts as weak",
     [](AgencyServer& agency) { agency.GetService<SimulatedObjectStorage>()->hasWeakETags = true; }},
    {"ends each connection after 20 requests, without the last answer",
     [](AgencyServer& agency) { agency.maxAnswersPerConnection = 19; }},
    {"leaves empty lists out of searches",
     [](AgencyServer& agency) { agency.GetService<SimulatedImageAPI>()->options.omitsEmptyLists = true; }},
    {"links releases that have no document",
     [](AgencyServer& agency) { GetPortalOptions(agency).linksReleasesWithoutFile = true; }},
    {"describes videos by itself", [](AgencyServer& agency) { GetPortalOptions(agency).fillsEmptyVideoTexts = true; }},
    {"drops the keywords of first writes",
     [](AgencyServer& agency) { GetPortalOptions(agency).dropsKeywordsOfFirstWrite = true; }},
    {"reads files between a write and its answer",
     [](AgencyServer& agency) { GetPortalOptions(agency).readsDuringWrites = true; }},
};

} // namespace

std::span<const ServiceOption> ServiceOption::All() {
    return AllServiceOptions;
}

std::vector<ServiceOption> ServiceOption::EnableFromEnvironment(AgencyServer& agency) {
    std::vector<ServiceOption> enabled;
    const QStringList requested = qEnvironmentVariable("HABITS").split(',', Qt::SkipEmptyParts);
    for (size_t index = 0; index < std::size(AllServiceOptions); ++index)
        if (requested.contains("all") || requested.contains(QString::number(index))) {
            AllServiceOptions[index].Enable(agency);
            enabled.push_back(AllServiceOptions[index]);
        }
    return enabled;
}

} // namespace Velmora
