/*
 * Appends a page for one finished job to the caller's page, with its number and start time as the
 * title, then the details, and finally the action with its result.
 */
#include "previews/HistoryPreview.h"

#include "previews/Preview.h"
#include "submission/HistoryItem.h"

namespace Velmora {

void HistoryPreview::AppendSingleInfo(Html& page, const std::shared_ptr<const HistoryItem>& job) {
    Html detailRows = Preview::DetailRow(Phrase::Duration, job->DurationStr());
    // Jobs without a batch name get no row for it, so the list may contain only the duration.
    if (!job->BatchName.isEmpty())
        detailRows << Preview::DetailRow(Phrase::BatchLabel, job->BatchName);
    // The result of a failed job is put into a warning panel, while other results are a plain
    // paragraph.
    page << Preview::Title(
        Html::Format(R"(<span class="id">#{}</span> {})", job->SequenceNr, Preview::ConstructDate(job->StartedAt)))
         << Preview::DetailList(detailRows)
         << Preview::Section({}, Html::Format(R"(<h3 class="text">{}</h3>)", job->Action)
                                     << (job->Failed
                                             ? Preview::Panel(u"bad", u"Warning", {}, Preview::Paragraph(job->Result))
                                             : Preview::Paragraph(job->Result)));
}

} // namespace Velmora
