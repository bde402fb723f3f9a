#include "previews/HistoryPreview.h"

#include "previews/Preview.h"
#include "submission/HistoryItem.h"

namespace Velmora {

void HistoryPreview::AppendSingleInfo(Html& page, const std::shared_ptr<const HistoryItem>& job) {
    Html facts = Preview::Fact(Phrase::Duration, job->DurationStr());
    if (!job->BatchName.isEmpty())
        facts << Preview::Fact(Phrase::BatchLabel, job->BatchName);
    page << Preview::Title(
        Html::Of(R"(<span class="id">#{}</span> {})", job->SequenceNr, Preview::ConstructDate(job->StartedAt)))
         << Preview::Facts(facts)
         << Preview::Section({}, Html::Of(R"(<h3 class="text">{}</h3>)", job->Action)
                                     << (job->Failed
                                             ? Preview::Panel(u"bad", u"Warning", {}, Preview::Paragraph(job->Result))
                                             : Preview::Paragraph(job->Result)));
}

} // namespace Velmora
