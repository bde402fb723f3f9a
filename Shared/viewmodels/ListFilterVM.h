#pragma once

#include "settings/Switches.h"
#include "settings/UIEvent.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <optional>
#include <vector>

namespace Velmora {

enum class Phrase;

/// A row of segments above a list. Each shows or hides records of some kind or state; the settings keep the choice, and
/// the records' own PassesFilter acts on it.
class ListFilterVM : public VM {
public:
    struct Segment {
        /// The flags of the bank that it stands for.
        qint32 flags;
        /// Its text; absent where the window gives it an icon.
        Phrase label;
        /// What its tooltip names.
        std::vector<Phrase> names;
    };

    struct Filter {
        FlagBank bank;
        std::optional<UIEvent> usageEvent;
        /// What all tooltips begin with, if anything.
        Phrase heading;
        /// Asked for afresh each time: some depend on the site of the open account.
        std::vector<Segment> (*segments)();
        /// Has the list filter itself again.
        void (*refilter)();
    };

    ListFilterVM(ISegmentsMultiVM& select, const Filter& filter) : select_(select), filter_(filter) {}

    /// Shows the stored choice.
    void ModelToView();
    void Localize();

protected:
    void OnLoad() override;
    void OnUnload() override;

    /// Whether any of a segment's flags is set.
    virtual bool IsAnyFlagSet(qint32 flags) const;
    virtual void SetFlags(bool on, qint32 flags);

private:
    void OnSelectionChanged();
    QString OnOff(int segment) const;

    ISegmentsMultiVM& select_;
    const Filter& filter_;
    Connection onSelection_;
    Connection onLanguage_;
    Connection onReset_;
};

class AssetListTypeVM final : public ListFilterVM {
public:
    explicit AssetListTypeVM(ISegmentsMultiVM& select);
};

class AssetListStatusVM final : public ListFilterVM {
public:
    explicit AssetListStatusVM(ISegmentsMultiVM& select);
};

class BatchListTypeVM final : public ListFilterVM {
public:
    explicit BatchListTypeVM(ISegmentsMultiVM& select);
};

class BatchListStatusVM final : public ListFilterVM {
public:
    explicit BatchListStatusVM(ISegmentsMultiVM& select);
};

class BoardListTypeVM final : public ListFilterVM {
public:
    explicit BoardListTypeVM(ISegmentsMultiVM& select);
};

class BriefListTypeVM final : public ListFilterVM {
public:
    explicit BriefListTypeVM(ISegmentsMultiVM& select);
};

class BriefListMediaTypeVM final : public ListFilterVM {
public:
    explicit BriefListMediaTypeVM(ISegmentsMultiVM& select);
};

class TermListTypeVM final : public ListFilterVM {
public:
    explicit TermListTypeVM(ISegmentsMultiVM& select);
};

class StatementListTypeVM final : public ListFilterVM {
public:
    explicit StatementListTypeVM(ISegmentsMultiVM& select);
};

/// Chooses which sales the statistics count. The choice lasts as long as the pane.
class StatsSaleTypeVM final : public ListFilterVM {
public:
    explicit StatsSaleTypeVM(ISegmentsMultiVM& select);

    bool IncludeRegular() const { return IsAnyFlagSet(1); }

    void SetIncludeRegular(bool include) { SetFlags(include, 1); }

    bool IncludeConnect() const { return IsAnyFlagSet(2); }

    void SetIncludeConnect(bool include) { SetFlags(include, 2); }

private:
    bool IsAnyFlagSet(qint32 flags) const override { return includedFlags_ & flags; }

    void SetFlags(bool on, qint32 flags) override {
        includedFlags_ = on ? includedFlags_ | flags : includedFlags_ & ~flags;
    }

    qint32 includedFlags_ = 0;
};

class SaleListTypeVM final : public ListFilterVM {
public:
    explicit SaleListTypeVM(ISegmentsMultiVM& select);
};

class SaleListAssetTypeVM final : public ListFilterVM {
public:
    explicit SaleListAssetTypeVM(ISegmentsMultiVM& select);
};

} // namespace Velmora
