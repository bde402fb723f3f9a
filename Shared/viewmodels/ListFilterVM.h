#pragma once

#include "settings/Switches.h"
#include "settings/UIEvent.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <optional>
#include <vector>

namespace Velmora {

enum class Phrase;

/// A row of segments above a list. Each segment shows or hides the records of some type or status. The settings store
/// the user's choice, and the PassesFilter functions of the records read it from the settings.
class ListFilterVM : public VM {
public:
    struct Segment {
        /// The flags that this segment switches in the filter's FlagBank, a group of flags in the settings.
        qint32 flags;
        /// The text on the segment. NoText if the window gives the segment an icon instead.
        Phrase label;
        /// The types or states that the segment stands for. Its tooltip lists them.
        std::vector<Phrase> names;
    };

    struct Filter {
        FlagBank bank;
        std::optional<UIEvent> usageEvent;
        /// The beginning of the tooltips of all segments. NoText if there is none.
        Phrase heading;
        /// Returns the segments. Some of them depend on the site of the open account, so call this function again each
        /// time.
        std::vector<Segment> (*segments)();
        /// Makes the list apply its filters again.
        void (*refilter)();
    };

    ListFilterVM(ISegmentsMultiVM& select, const Filter& filter) : select_(select), filter_(filter) {}

    /// Shows the choice that is stored in the settings.
    void ModelToView();
    void Localize();

protected:
    void OnLoad() override;
    void OnUnload() override;

    /// True if any of these flags is set.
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

/// Chooses which sales the statistics include. This choice isn't stored: it is lost when the statistics are closed.
class StatsSaleTypeVM final : public ListFilterVM {
public:
    explicit StatsSaleTypeVM(ISegmentsMultiVM& select);

    bool IncludeRegular() const { return IsAnyFlagSet(1); }

    void SetIncludeRegular(bool includeRegularSales) { SetFlags(includeRegularSales, 1); }

    bool IncludeConnect() const { return IsAnyFlagSet(2); }

    void SetIncludeConnect(bool includeConnectSales) { SetFlags(includeConnectSales, 2); }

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
