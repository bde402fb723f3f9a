/*
 * Switches on unusual but possible behaviour of the simulated services, so that the program can be
 * tried against it. Each entry of one table pairs a text with a function that changes settings of
 * the portal, of another service or of the server itself. BeginAsAsked picks entries by the
 * variable HABITS and runs them in the table's order. Nothing here switches an entry off again,
 * and AgencyServer::Behave doesn't either, so they last as long as the server.
 */
#include "StandIn/Oddities.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/SignInRelay.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/services/Accounting.h"
#include "StandIn/services/BriefFeeds.h"
#include "StandIn/services/ImageAPI.h"

namespace Velmora {

namespace {

// The reference stays valid after the return because the server owns the portal for as long as it
// lives.
Portal::Habits& HabitsOf(AgencyServer& agency) {
    return agency.The<Portal>()->habits;
}

// An entry's place, counted from 0, is its number in HABITS, so new entries belong at the end,
// where they leave the other numbers as they are. The lambdas must not capture anything, or they
// wouldn't convert to the plain function pointer Begin. Entries that write the same setting
// replace one another, and the later one in the table wins: 16 to 19 all rename "awaiting_review",
// so "16,18" leaves "open", and "all" leaves "in_quarantine".
constexpr Oddity Oddities[] = {
    {"knows keywords with \"quay\" under IDs of its own",
     [](AgencyServer& agency) { HabitsOf(agency).renumberedText = "quay"; }},
    {"doesn't take \"cheap\"", [](AgencyServer& agency) { HabitsOf(agency).refusedText = "cheap"; }},
    {"is late to confirm files", [](AgencyServer& agency) { HabitsOf(agency).confirmsAfter = 8; }},
    {"takes its time to read files", [](AgencyServer& agency) { HabitsOf(agency).readsAfter = 12; }},
    {"finds two files unreadable", [](AgencyServer& agency) { HabitsOf(agency).unreadableFiles = 2; }},
    {"takes the texts that it reads in videos",
     [](AgencyServer& agency) { HabitsOf(agency).takesTextsOfVideos = true; }},
    {"leaves unknown keywords out of its answers",
     [](AgencyServer& agency) { HabitsOf(agency).omitsUnknownKeywords = true; }},
    {"doesn't find new contributions at first", [](AgencyServer& agency) { HabitsOf(agency).lateContributions = 2; }},
    {"is busy now and then", [](AgencyServer& agency) { HabitsOf(agency).busyCreations = 4; }},
    {"has other IDs for the uploads of releases",
     [](AgencyServer& agency) { HabitsOf(agency).releaseUploadIDs = true; }},
    {"gives master IDs on publication", [](AgencyServer& agency) { HabitsOf(agency).lateMasterIDs = true; }},
    {"lists reviews that are under way", [](AgencyServer& agency) { HabitsOf(agency).listsOpenReviews = true; }},
    {"goes on with former reviews", [](AgencyServer& agency) { HabitsOf(agency).continuesReviews = true; }},
    {"tells times two hours east", [](AgencyServer& agency) { HabitsOf(agency).utcOffset = 120; }},
    {"tells half of the account at a time", [](AgencyServer& agency) { HabitsOf(agency).splitsAccount = true; }},
    {"gives another key with each token",
     [](AgencyServer& agency) {
         // Keeping the result in a variable holds the server's lock over both changes, so that no
         // request is answered between them.
         const auto relay = agency.The<SignInRelay>();
         relay->renewsKeys = true;
         // Keys change along with tokens, so the lifetime decides how soon a program that stays
         // signed in meets a new key.
         relay->tokenLifetime = 120;
     }},
    {"says \"submitted\" of what awaits its review",
     [](AgencyServer& agency) { HabitsOf(agency).stateNames["awaiting_review"] = "submitted"; }},
    {"says \"queued\" of what awaits its review",
     [](AgencyServer& agency) { HabitsOf(agency).stateNames["awaiting_review"] = "queued"; }},
    {"says \"open\" of what awaits its review",
     [](AgencyServer& agency) { HabitsOf(agency).stateNames["awaiting_review"] = "open"; }},
    {"says \"in quarantine\" of what awaits its review",
     [](AgencyServer& agency) { HabitsOf(agency).stateNames["awaiting_review"] = "in_quarantine"; }},
    {"says \"accepted\" of what is on sale",
     [](AgencyServer& agency) { HabitsOf(agency).stateNames["published"] = "accepted"; }},
    {"takes five photos in a batch",
     [](AgencyServer& agency) { HabitsOf(agency).batchSizes = {{"lumbre_photo", 5}, {"photo", 5}}; }},
    {"numbers photos and videos of the second brand apart",
     [](AgencyServer& agency) { HabitsOf(agency).sharedLumbreIDs = true; }},
    {"shows a long page behind its form sign-in", [](AgencyServer& agency) { HabitsOf(agency).longPages = true; }},
    {"sends an empty list of images with videos",
     [](AgencyServer& agency) { agency.The<ImageAPI>()->habits.bothKinds = true; }},
    {"dates pictures in another time zone",
     [](AgencyServer& agency) { agency.The<ImageAPI>()->habits.datesWithOffset = true; }},
    {"lists boards by name", [](AgencyServer& agency) { agency.The<ImageAPI>()->habits.boardsByName = true; }},
    {"counts more on a board than it lists",
     [](AgencyServer& agency) { agency.The<ImageAPI>()->habits.countsWithdrawn = true; }},
    {"names briefs only by their keys",
     [](AgencyServer& agency) { agency.The<BriefFeeds>()->habits.namedByKey = true; }},
    {"writes contract IDs with zeros in front",
     [](AgencyServer& agency) { agency.The<Accounting>()->habits.paddedContractIDs = true; }},
    {"writes statements without the types of assets",
     [](AgencyServer& agency) { agency.The<Accounting>()->habits.withoutTypes = true; }},
    {"tells times to the second", [](AgencyServer& agency) { HabitsOf(agency).wholeSeconds = true; }},
    {"shows submissions late", [](AgencyServer& agency) { HabitsOf(agency).showsSubmissionsAfter = 20; }},
    {"is late to tell what is on sale", [](AgencyServer& agency) { HabitsOf(agency).showsSalesAfter = 20; }},
    {"takes only the second write of a contribution",
     [](AgencyServer& agency) { HabitsOf(agency).refusesFirstWrites = true; }},
    {"marks the tags of parts as weak", [](AgencyServer& agency) { agency.The<ObjectStorage>()->hasWeakETags = true; }},
    {"ends each connection after 20 requests, without the last answer",
     [](AgencyServer& agency) { agency.requestsPerConnection = 19; }},
    {"leaves empty lists out of searches",
     [](AgencyServer& agency) { agency.The<ImageAPI>()->habits.omitsEmptyLists = true; }},
    {"links releases that have no document", [](AgencyServer& agency) { HabitsOf(agency).linksEmptyReleases = true; }},
    {"describes videos by itself", [](AgencyServer& agency) { HabitsOf(agency).describesVideos = true; }},
    {"drops the keywords of first writes", [](AgencyServer& agency) { HabitsOf(agency).dropsFirstKeywords = true; }},
    {"reads files between a write and its answer",
     [](AgencyServer& agency) { HabitsOf(agency).readsDuringWrites = true; }},
};

} // namespace

// The table is static, so the span stays valid throughout, and an index into it is the number that
// HABITS takes.
std::span<const Oddity> Oddity::All() {
    return Oddities;
}

// Without HABITS, or with an empty one, nothing begins and the result is empty. Call it before
// creating data that the changed settings should affect, since an entry only changes settings and
// doesn't rework what a service already holds.
std::vector<Oddity> Oddity::BeginAsAsked(AgencyServer& agency) {
    std::vector<Oddity> begun;
    // Parts are compared as exact text and not trimmed: "0, 3" begins only entry 0, because " 3"
    // is not "3". Empty parts are dropped, so "0,,3" works.
    const QStringList asked = qEnvironmentVariable("HABITS").split(',', Qt::SkipEmptyParts);
    // Going through the table and not through the parts begins an entry once at most, even for
    // "3,3" or "all,3", and makes "3,0" the same as "0,3". Numbers beyond the end and unknown
    // words match nothing and are passed over silently.
    for (size_t place = 0; place < std::size(Oddities); ++place)
        if (asked.contains("all") || asked.contains(QString::number(place))) {
            Oddities[place].Begin(agency);
            // The copy is two pointers to static data, so the caller may keep it for as long as it
            // likes.
            begun.push_back(Oddities[place]);
        }
    return begun;
}

} // namespace Velmora
