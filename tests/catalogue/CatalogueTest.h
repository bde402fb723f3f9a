#pragma once

#include "catalogue/Assets.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "support/TestWorld.h"

namespace Velmora {

/// A test with a catalogue of its own, which it can save and load again.
class CatalogueTest : public TestWorld {
protected:
    CatalogueTest() {
        Env::CreateDataFoldersIfNotExists();
        Load();
    }

    static void Load() {
        WaitFor(Dbs::Options().UnpersistFromFile());
        WaitFor(Dbs::Admin().UnpersistFromFile());
        WaitFor(Dbs::Terms().UnpersistFromFile());
        WaitFor(Dbs::Tags().UnpersistFromFile());
        WaitFor(Dbs::Batches().UnpersistFromFile());
        WaitFor(Dbs::Releases().UnpersistFromFile());
        WaitFor(Dbs::Assets().UnpersistFromFile());
    }

    /// Saves the catalogue, closes it and loads it again, like a new start of the program.
    static void Restart() {
        WaitFor(Dbs::Options().PersistToFile());
        WaitFor(Dbs::Admin().PersistToFile());
        WaitFor(Dbs::Terms().PersistToFile());
        WaitFor(Dbs::Tags().PersistToFile());
        WaitFor(Dbs::Batches().PersistToFile());
        WaitFor(Dbs::Releases().PersistToFile());
        WaitFor(Dbs::Assets().PersistToFile());
        Dbs::Close();
        Load();
    }

    static void SetDomain(const QString& domain) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Domain = domain; });
    }

    static std::shared_ptr<Batch> AddBatch(BatchType type, BatchStatus status = BatchStatus::Ready) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Type = type;
            f.Status = status;
            f.Name = Enum<BatchType>::GetName(type).toString();
        });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    /// Adds an asset to the batch, with the values that `edit` sets.
    template <typename Edit>
    static std::shared_ptr<Asset> AddAsset(const std::shared_ptr<Batch>& batch, Edit edit) {
        const auto asset = std::make_shared<Asset>(*batch);
        asset->Change(edit);
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    static std::shared_ptr<Asset> AddAsset(const std::shared_ptr<Batch>& batch) {
        return AddAsset(batch, [](AssetFields&) {});
    }
};

} // namespace Velmora
