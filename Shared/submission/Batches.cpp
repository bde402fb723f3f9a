#include "submission/Batches.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"

namespace Velmora {

Batches::Item Batches::GetForKRTID(const QString& id) const {
    return byKRTID_.Find(id);
}

bool Batches::HasName(const QString& name, const QUuid& except) const {
    return std::any_of(begin(), end(),
                       [&](const Item& batch) { return batch->Name() == name && batch->ID() != except; });
}

QString Batches::MakeUniqueName(QString name) const {
    while (HasName(name))
        name = Util::AppendStringSuffix(name);
    return name;
}

Batches::Item Batches::GetMostRecent() const {
    Item latest;
    for (const Item& batch : *this)
        if (!latest || batch->Data().AddedAt > latest->Data().AddedAt)
            latest = batch;
    return latest;
}

Batches::Item Batches::CreateOrUpdatePortfolioBatch(BatchType type) {
    // If the user moves published assets to a new batch, IsPortfolio is true for that batch too. The import must not
    // add assets to it, so take the oldest batch.
    Item oldest;
    for (const Item& batch : *this)
        if (batch->Type() == type && batch->IsPortfolio()
            && (!oldest || batch->Data().AddedAt < oldest->Data().AddedAt))
            oldest = batch;
    const auto batch = oldest ? std::make_shared<Batch>(*oldest) : std::make_shared<Batch>();
    batch->Change([&](BatchFields& f) {
        f.Type = type;
        f.Status = BatchStatus::Closed;
        f.Name = Env::rsc(Phrase::PortfolioCount, Batch::TypeAsStr(type));
        f.Note.clear();
    });
    return AddOrUpdate(batch);
}

Batches::Item Batches::AddOrUpdate(const Item& batch) {
    Item stored = batch;
    const Item before = (*this)[batch->ID()];
    const QString nameBefore = before ? before->Name() : batch->Name();
    const auto merged = AddOrUpdateWithoutEvent(stored);
    if (merged == AddOrUpdateResult::Added)
        NotifyItemAdded(stored, true);
    if (merged == AddOrUpdateResult::Changed) {
        namesChanged_ |= stored->Name() != nameBefore;
        stored->Change([](BatchFields& fields) { fields.UpdatedAt = DateTime::Now(); });
        NotifyItemChanged(stored, true);
    }
    return stored;
}

void Batches::Remove(const Item& batch) {
    Take(batch->ID());
    NotifyItemRemoved(batch, true);
    Dbs::Admin().SetActiveBatchID({});
}

Task<> Batches::OnLoaded() {
    byKRTID_.Invalidate();
    // Quarrin has no batches of illustrations. If the account has moved there from Lumbre, its old ones count as
    // photos.
    if (Dbs::Admin().DomainIsQUARRIN())
        for (const Item& batch : *this)
            if (batch->Type() == BatchType::Illustration)
                batch->Change([](BatchFields& f) { f.Type = BatchType::Photo; });
    co_return;
}

} // namespace Velmora
