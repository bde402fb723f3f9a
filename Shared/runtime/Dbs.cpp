#include "runtime/Dbs.h"

#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "runtime/Admin.h"
#include "runtime/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"

#include <vector>

namespace Velmora {

namespace {

/// Where a member stands in the orders of saving, loading and deleting. 0: it takes no part.
struct Places {
    int saved = 0;
    int loaded = 0;
    int deleted = 0;
};

struct Member {
    Places places;
    std::shared_ptr<void> object;
    PersistableRootObject* root = nullptr;
    std::function<void()> empty;
    std::function<void()> forget;
};

} // namespace

struct Dbs::Members {
    std::vector<Member> all;

    /// A member's constructor may use those above its line. To add one, include its header and give it its line:
    ///
    ///     10 Briefs       {.saved = 15, .loaded = 13, .deleted = 15}
    ///     12 Statements   {.saved = 10, .loaded = 8, .deleted = 4}
    ///     13 Sales        {.saved = 11, .loaded = 9, .deleted = 3}
    ///     15 Backup       {}
    ///     16 Boards       {.saved = 12, .loaded = 10, .deleted = 12}
    ///     17 Activities   {.saved = 13, .loaded = 11, .deleted = 13}
    ///     18 Rewards      {.saved = 14, .loaded = 12, .deleted = 14}
    ///     19 UndoHandler  {.deleted = 16}
    void Make() {
        Add<Velmora::Refs>({});
        Add<Velmora::Options>({.saved = 1});
        Add<Velmora::Admin>({.saved = 2, .deleted = 1});
        Add<Velmora::Terms>({.saved = 3, .loaded = 1, .deleted = 11});
        Add<Velmora::Tags>({.saved = 4, .loaded = 2, .deleted = 10});
        Add<Velmora::Batches>({.saved = 5, .loaded = 3, .deleted = 9});
        Add<Velmora::Releases>({.saved = 6, .loaded = 4, .deleted = 8});
        Add<Velmora::Assets>({.saved = 7, .loaded = 5, .deleted = 7});
        Add<Velmora::Reviews>({.saved = 8, .loaded = 6, .deleted = 6});
        Add<Velmora::Reasons>({.saved = 9, .loaded = 7, .deleted = 5});
        Add<Velmora::History>({.deleted = 2});
    }

    template <typename T>
    void Add(Places places) {
        const auto object = std::make_shared<T>();
        Member member = {places, object, nullptr, {}, [] { member_<T> = nullptr; }};
        if constexpr (std::derived_from<T, PersistableRootObject>)
            member.root = object.get();
        if constexpr (requires { object->Clear(); })
            member.empty = [object = object.get()] { object->Clear(); };
        else if constexpr (requires { object->Reset(); })
            member.empty = [object = object.get()] { object->Reset(); };
        all.push_back(std::move(member));
        member_<T> = object.get();
    }

    ~Members() {
        while (!all.empty()) {
            all.back().forget();
            all.pop_back();
        }
    }

    /// Never destroyed by the end of the process, when half of Qt is gone already.
    static Members*& Instance() {
        static Members* instance = nullptr;
        return instance;
    }
};

void Dbs::MakeAll() {
    if (Members::Instance())
        qFatal("A database was used before it is made; see the order in Dbs.cpp");
    Members::Instance() = new Members;
    Members::Instance()->Make();
}

void Dbs::Close() {
    delete std::exchange(Members::Instance(), nullptr);
}

} // namespace Velmora
