#include "StandIn/ServiceOptions.h"

#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/services/SimulatedAccounting.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedImageAPI.h"

namespace Velmora {

namespace {

SimulatedPortal::ServiceOptions& GetPortalOptions(SimulatedAgency& agency) {
    return agency.GetService<SimulatedPortal>()->options;
}

constexpr ServiceOption AllServiceOptions[] = {
    {"knows keywords with \"quay\" under IDs of its own",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).renumberedKeywordText = "quay"; }},
    {"doesn't take \"cheap\"", [](SimulatedAgency& agency) { GetPortalOptions(agency).refusedText = "cheap"; }},
    {"is late to confirm files", [](SimulatedAgency& agency) { GetPortalOptions(agency).confirmDelaySeconds = 8; }},
    {"takes its time to read files", [](SimulatedAgency& agency) { GetPortalOptions(agency).readDelaySeconds = 12; }},
    {"finds two files unreadable", [](SimulatedAgency& agency) { GetPortalOptions(agency).unreadableFileCount = 2; }},
    {"takes the texts that it reads in videos",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).overwritesVideoTexts = true; }},
    {"leaves unknown keywords out of its answers",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).omitsUnknownKeywords = true; }},
    {"doesn't find new contributions at first",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).partRequestsNotFound = 2; }},
    {"is busy now and then", [](SimulatedAgency& agency) { GetPortalOptions(agency).busyCreationCount = 4; }},
    {"has other IDs for the uploads of releases",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).usesReleaseUploadIDs = true; }},
    {"gives master IDs on publication",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).assignsMasterIDOnPublication = true; }},
    {"lists reviews that are under way",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).listsOpenReviews = true; }},
    {"goes on with former reviews", [](SimulatedAgency& agency) { GetPortalOptions(agency).reopensReviews = true; }},
    {"tells times two hours east", [](SimulatedAgency& agency) { GetPortalOptions(agency).utcOffsetMinutes = 120; }},
    {"tells half of the account at a time",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).splitsAccount = true; }},
    {"gives another key with each token",
     [](SimulatedAgency& agency) {
         const auto relay = agency.GetService<SimulatedSignInRelay>();
         relay->renewsApiKeys = true;
         relay->tokenLifetimeSeconds = 120;
     }},
    {"says \"submitted\" of what awaits its review",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "submitted"; }},
    {"says \"queued\" of what awaits its review",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "queued"; }},
    {"says \"open\" of what awaits its review",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "open"; }},
    {"says \"in quarantine\" of what awaits its review",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).stateNames["awaiting_review"] = "in_quarantine"; }},
    {"says \"accepted\" of what is on sale",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).stateNames["published"] = "accepted"; }},
    {"takes five photos in a batch",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).maxBatchSizes = {{"lumbre_photo", 5}, {"photo", 5}}; }},
    {"numbers photos and videos of the second brand apart",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).reusesPhotoIDsForVideos = true; }},
    {"shows a long page behind its form sign-in",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).sendsLongPages = true; }},
    {"sends an empty list of images with videos",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedImageAPI>()->options.addsEmptyListOfOtherKind = true; }},
    {"dates pictures in another time zone",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedImageAPI>()->options.sendsDatesWithOffset = true; }},
    {"lists boards by name",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedImageAPI>()->options.sortsBoardsByName = true; }},
    {"counts more on a board than it lists",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedImageAPI>()->options.countsWithdrawnWorks = true; }},
    {"names briefs only by their keys",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedBriefFeeds>()->options.omitsIDs = true; }},
    {"writes contract IDs with zeros in front",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedAccounting>()->options.padsContractIDs = true; }},
    {"writes statements without the types of assets",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedAccounting>()->options.omitsTypeColumns = true; }},
    {"tells times to the second", [](SimulatedAgency& agency) { GetPortalOptions(agency).omitsMilliseconds = true; }},
    {"shows submissions late", [](SimulatedAgency& agency) { GetPortalOptions(agency).submissionDelaySeconds = 20; }},
    {"is late to tell what is on sale",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).publicationDelaySeconds = 20; }},
    {"takes only the second write of a contribution",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).refusesFirstWrites = true; }},
    {"marks the tags of parts as weak",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedObjectStorage>()->hasWeakETags = true; }},
    {"ends each connection after 20 requests, without the last answer",
     [](SimulatedAgency& agency) { agency.maxAnswersPerConnection = 19; }},
    {"leaves empty lists out of searches",
     [](SimulatedAgency& agency) { agency.GetService<SimulatedImageAPI>()->options.omitsEmptyLists = true; }},
    {"links releases that have no document",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).linksReleasesWithoutFile = true; }},
    {"describes videos by itself",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).fillsEmptyVideoTexts = true; }},
    {"drops the keywords of first writes",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).dropsKeywordsOfFirstWrite = true; }},
    {"reads files between a write and its answer",
     [](SimulatedAgency& agency) { GetPortalOptions(agency).readsDuringWrites = true; }},
};

} // namespace

std::span<const ServiceOption> ServiceOption::All() {
    return AllServiceOptions;
}

std::vector<ServiceOption> ServiceOption::EnableFromEnvironment(SimulatedAgency& agency) {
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
