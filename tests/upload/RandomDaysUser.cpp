// What the contributor does, and can do just then.

#include "StandIn/portal/BatchKinds.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "grids/AssetGrid.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "support/MadeUploads.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoAssetTagTerms.h"
#include "undo/UndoHandler.h"
#include "upload/AssetMetadata.h"
#include "upload/Attempts.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/Macro_UploadAssets.h"
#include "upload/RandomDays.h"

#include <QBuffer>
#include <QImage>

namespace Velmora {

using namespace MadeUploads;

namespace {

using AssetList = std::vector<std::shared_ptr<Asset>>;

// Runs the action when allowed and gives back a text for the story, or a null string, which Take
// reads as "can't be done now". The text is an argument, so it is made before the action runs and
// tells of the state before it.
QString If(bool isAllowed, const QString& what, auto action) {
    if (isAllowed)
        action();
    return isAllowed ? what : QString();
}

// Asks the grid's own rule for a selection of this one work, so that a step is refused just where
// the command would be.
bool Allows(AssetGridCommand command, const std::shared_ptr<Asset>& asset) {
    return AssetGrid::CommandAllow(command, {asset}).IsAllowed;
}

// A real JPEG of 2000 by 1500 pixels, for the re-import of photos. Replace makes it once and puts
// the new name behind it, so that the bytes differ from one replacement to the next while the
// picture stays the same.
QByteArray PlainPicture() {
    QImage picture(2000, 1500, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    QBuffer buffer;
    picture.save(&buffer, "JPEG");
    return buffer.data();
}

} // namespace

/// False when it can't be done now.
bool RandomDays::Take(const Step& step) {
    const auto place = story.size();
    // Holds the place of this step while it runs. A step may take others, as Ready does through
    // MakeReady, and their lines come behind this one. So the line is later replaced or removed by
    // its index, not as the last one.
    story << "go on";
    // The order of the Act values matters: those up to Review are about one work and go to
    // DoToWork, and later ones go to Do. A new act must be put on the right side of Review, and
    // also of Upload, which is asked below.
    const QString done = step.act > Act::Review ? Do(step) : DoToWork(step);
    if (done.isEmpty()) {
        story.removeAt(place);
        return false;
    }
    story[place] = step.act > Act::Review ? done : Tag(step.work) + ": " + done;
    // After an act that comes before Upload, the ledgers are told what is shown now as an edit
    // made here. From Upload on this is left out, so that what those steps change is not taken for
    // the user's doing.
    if (step.act < Act::Upload) {
        Settle();
        for (auto& [number, work] : works_) {
            const Content now = Shown(work);
            // Copied before EditHere gets the new content, so that the comparison below still has
            // the old one. Any difference but that of the release data means that the work is not
            // told yet.
            Content before = work.ledger.entered;
            work.ledger.EditHere(now, step.act == Act::Undo);
            // That a release was corrected is no edit of the work.
            before["release data"] = now["release data"];
            if (Difference({}, before, now))
                work.isTold = false;
        }
        for (const QUuid& id : batches_)
            batchLedgers_[id].EditHere(Shown(*Dbs::Batches()[id]), false);
        Save();
    }
    Check();
    return true;
}

// Does a step to one work and returns what the story says of it. An empty text means that the step
// was refused, and Take then drops it.
QString RandomDays::DoToWork(const Step& step) {
    const int how = step.how;
    // A number without a work can only be added. For one that has a work, Add falls to the default
    // of the switch and is refused.
    if (!works_.contains(step.work))
        return step.act == Act::Add ? Add(step.work, how) : QString();
    Work& work = works_[step.work];
    const auto asset = Dbs::Assets()[work.id];
    const AssetList one{asset};
    // The undo entry is already built when this is called, but it is pushed, and so takes effect,
    // only if the work may be edited.
    const auto edit = [&](auto entry, const QString& what) {
        return If(asset->AllowEdit(), what, [&] { Dbs::UndoHandler().PushAndDo(std::move(entry)); });
    };
    // A how of 3 or 7 empties the text, 5 puts "cheap " in front of a fresh one, and 0 gives a
    // fresh one as it is. MakeReady passes 0 to mend a text, and looks for "cheap" at the start
    // when the portal refuses some texts.
    const QString text = how % 4 == 3 ? QString("") : (how % 8 == 5 ? "cheap " : "") + Fresh(step.work);
    switch (step.act) {
    case Act::Title:
        return edit(std::make_unique<UndoAssetField>(one, FieldDef::Title, text), "title \"" + text + '"');
    case Act::Description:
        return edit(std::make_unique<UndoAssetField>(one, FieldDef::Description, text), "text \"" + text + '"');
    case Act::Keyword: {
        UndoAssetTagTerms::Edit change;
        // An even how adds a term: 0 gives one that ends in " quay", 2 one without it. An odd how
        // takes off the first term, but a work without terms gets one added, so front() is not
        // called on an empty list.
        if (how % 2 == 0 || asset->TermCount() == 0)
            change.termsToAdd = {Dbs::Terms().FindOrAddTerm(Fresh(step.work) + (how % 4 == 0 ? " quay" : ""))->ID()};
        else
            change.termsToRemove = {asset->TermRefs().IDs.front()};
        return edit(std::make_unique<UndoAssetTagTerms>(one, change), how % 2 ? "drop keyword" : "add keyword");
    }
    case Act::Word:
        return TypeWord(asset, how);
    case Act::Detail:
        return EditDetail(work, how);
    case Act::Release: {
        const QUuid id = releases_[how % 2];
        // The release is switched: added if the work lacks it, otherwise taken off. The how picks
        // one of the first two releases.
        const UndoAssetReleases::Edit change{.releases = {id}, .add = !asset->ReleaseRefs().Contains(id)};
        return edit(std::make_unique<UndoAssetReleases>(one, change),
                    (change.add ? "add release " : "take off release ") + Dbs::Releases()[id]->Name());
    }
    case Act::Replace:
        return Replace(step.work, how);
    case Act::Overwrite:
        return Overwrite(work, how);
    case Act::Unplug:
        return Unplug(work, how);
    case Act::Ready:
        // With false, just what can be seen here is mended: no move to another batch, no change of
        // cheap texts and no new file for an overwritten one. The step counts as done even if
        // nothing could be mended or queued.
        MakeReady(step.work, false);
        return "mended where it has errors, and queued";
    case Act::Queue:
        if (!Allows(AssetGridCommand::QueueUpload, asset))
            return {};
        // The command may run and still leave the work out of the queue, so the work itself is
        // asked afterwards. If it is not in the queue, the step counts as refused.
        Await(AssetGrid::ExecQueueUpload(Select(one)));
        if (!asset->IsInQueue())
            return {};
        work.isWanted = work.seen == work.submissions;
        return "queue";
    case Act::Unqueue:
        if (!asset->AllowMoveToNew())
            return {};
        Await(AssetGrid::ExecUnqueueUpload(Select(one)));
        work.isWanted = false;
        return "unqueue";
    case Act::Move:
        return MoveToOtherBatch(work);
    case Act::Delete:
        return Delete(step.work);
    case Act::Restore:
        if (!Allows(AssetGridCommand::Undelete, asset))
            return {};
        AssetGrid::CommandExec(AssetGridCommand::Undelete, one);
        // A work may come back into the queue or out of it, so whether it is wanted is worked out
        // anew, by the same comparison as after Queue.
        work.isWanted = asset->IsInQueue() && work.seen == work.submissions;
        return "restore";
    case Act::Polish:
        return Polish(work, how);
    case Act::TakeOver:
        return TakeOver(work, how);
    case Act::Review:
        return Review(*asset, how);
    default:
        return {};
    }
}

// Does a step that is not bound to one work number, and answers as DoToWork does: an empty text
// refuses the step.
QString RandomDays::Do(const Step& step) {
    auto& upload = Macros::UploadAssets();
    auto& sync = Macros::Sync();
    switch (step.act) {
    case Act::Elsewhere:
        return UploadElsewhere(step.how);
    case Act::Correct:
        return Correct(step.how);
    case Act::ChangeBatch:
        return ChangeBatch(step.how);
    case Act::PolishBatch:
        return PolishBatch(step.how);
    case Act::Undo:
        return If(Dbs::UndoHandler().UndoIsPossible(), "undo", [] { Dbs::UndoHandler().Undo(); });
    case Act::Setting:
        return Set(step.how);
    case Act::QueueAll:
        return QueueAll();
    case Act::CloseBatch:
        return CloseBatch();
    case Act::Upload:
        return If(!upload.Running(), "start upload", [&] { FailureOf(upload.UploadAsync()); });
    case Act::Sync:
        return If(!sync.Running(), "start sync", [&] { Forget(sync.StartAsync()); });
    case Act::Cancel:
        // If an upload and a sync both run, the text and the action alike choose the upload, and
        // the sync goes on. The text is made while the upload still runs, so it names the right
        // one.
        return If(IsBusy(), upload.Running() ? "cancel upload" : "cancel sync", [&] {
            // The waiting requests are noted as lost before Cancel is called, while they still
            // stand in the line. All works are marked as cut off, whether or not they were being
            // sent.
            std::ranges::for_each(line_.waiting, [this](const auto& request) { NoteLoss(request); });
            NoteLostCreation();
            for (Work& work : std::views::values(works_))
                work.isCutOff = true;
            upload.Running() ? upload.Cancel() : sync.Cancel();
        });
    case Act::Restart:
    case Act::Crash:
        // This is all that sets a restart apart from a crash: the program gets to finish its
        // closing work. After a crash it opens with whatever was stored by then.
        if (step.act == Act::Restart)
            Await(Env::HandleApplicationClosing());
        Close();
        Open();
        return step.act == Act::Restart ? "quit and start again" : "crash and start again";
    case Act::Hold:
    case Act::Disturb: {
        const auto next = Next();
        if (next == line_.waiting.end())
            return {};
        // The name is taken first, since Pass deals with the request and the iterator may not be
        // good afterwards. Hold works out the answer now but leaves the request in the line.
        const QString name = next->Name();
        if (step.act == Act::Hold)
            next->answer = Ask(*next);
        else
            Pass(next, Mishap(1 + step.how % 7));
        return name + (step.act == Act::Hold ? " is done, but its answer is slow" : " is disturbed");
    }
    default:
        // The remaining acts drive what is under way, so they are refused when nothing is busy.
        return IsBusy() ? Run(step) : QString();
    }
}

/// Most are photos of a few bytes. One in ten takes two parts to send.
QString RandomDays::Add(int number, int how) {
    // The first two batches get two of six works each, the other two get one each. The how is then
    // divided further for the other choices: 84 gives the first batch (84 % 6 = 0), keeps the
    // original (84 / 6 = 14, even), is long (84 / 12 = 7), and has no texts of a camera (84 / 24 =
    // 3, odd).
    constexpr size_t Places[] = {0, 1, 0, 1, 2, 3};
    const auto batch = Dbs::Batches()[batches_[Places[how % 6]]];
    const bool keepsOriginal = how / 6 % 2 == 0;
    const bool isLong = how / 12 % 10 == 7;
    const QString name = Fresh(number);
    // Made once and shared by the long files. It fills one whole part, so the name behind it has
    // to go into a second one.
    static const QByteArray filling = Noise(ObjectStorage::PartSize).replace('p', 'q');
    Work work;
    // The name stands last, so that files differ even when the rest is the same. Overwrite also
    // counts on it: the file is not empty, so its last byte can be changed. TextsOfCamera notes in
    // the work what it writes.
    work.file = (isLong ? filling : QByteArray()) + (how / 24 % 2 == 0 ? TextsOfCamera(work, name) : QByteArray())
                + name.toUtf8();
    const auto asset = AddAsset(*batch, name, work.file);
    const QString path = Folder(name) + '.' + QFileInfo(asset->LocalCopyFilePath()).suffix();
    // The path is set even if no file is written there. With a wiped card the work then names an
    // original that doesn't exist.
    asset->SetFileOrigPath(path);
    asset->SetStockDirty(true);
    asset->SetWritesAll(true);
    for (const ImgSize size : {ImgSize::Small, ImgSize::Large})
        WriteFile(asset->GetImagePath(size), "picture");
    if (how / 48 % 2 == 0 && site_ == AgencySite::Quarrin)
        asset->SetCopyright("from a sheet");
    if (keepsOriginal)
        WriteFile(path, work.file);
    if (batch->Type() == BatchType::Illustration) {
        work.raster = "raster of " + name.toUtf8();
        // Hash and size are taken from the same bytes that are written below. They go to one place
        // only: beside the original if that is kept, otherwise to the local copy.
        const AssetRaster raster{path + ".jpg", DigestOf(work.raster), work.raster.size()};
        asset->Change([&](AssetFields& f) { f.Raster = raster; });
        WriteFile(keepsOriginal ? raster.RasterOrigPath : asset->LocalCopyRasterPath(), work.raster);
    }
    const QStringList words = BringWords(asset, how / 96);
    work.id = asset->ID();
    // The work is put into the map last, once its file, texts, raster and ID are all set, since
    // this stores a copy.
    works_[number] = work;
    return "add to " + asset->BatchName() + (isLong ? ", in two parts" : "")
           + (keepsOriginal ? "" : ", from a card that is wiped")
           + (words.isEmpty() ? QString() : ", with the words " + words.join(", "));
}

/// The keywords that a file brings along, as an import takes them. The portal may be away.
QStringList RandomDays::BringWords(const std::shared_ptr<Asset>& asset, int how) {
    const bool isEnglish = &KeywordText::Language() == &Refs::Languages().DefaultLanguage();
    Keywords keywords = asset->Keywords();
    // The how gives the number of words, none to two, and where to start: 7 brings one word from
    // index 2 (7 % 3 = 1, 7 / 3 = 2), 5 brings two from index 1. Past the end of the list it
    // starts over.
    for (int count = how % 3, next = how / 3; count > 0; --count, ++next) {
        const Word& word = Words()[size_t(next) % Words().size()];
        keywords.Add(isEnglish ? word.first : word.second, true);
    }
    // Kept apart, because the keywords are moved into the asset in the next line, while the lookup
    // and the story still need the texts.
    const QStringList words = keywords.Texts;
    asset->SetKeywords(std::move(keywords));
    Macros::LookupKeywords().Request(words, {asset});
    return words;
}

/// What a camera writes into a file.
QByteArray RandomDays::TextsOfCamera(Work& work, const QString& name) const {
    work.said.insert("description", "seen by " + name);
    if (site_ == AgencySite::Quarrin) {
        work.said.insert("copyright", "of " + name);
        work.said.insert("city", "city of " + name);
    }
    return Saying(QStringLiteral("dc:title='Clip of %1' dc:description='seen by %1' dc:subject='taken by %1' "
                                 "dc:rights='of %1' photoshop:City='city of %1'>")
                      .arg(name)
                      .toUtf8());
}

// Gives a work its file again or a new one. If a video or illustration has lost its files, the
// same bytes are written back, and nothing of the work is to change. Otherwise it gets a new file
// with a fresh name: a photo through the program's re-import, the others by hand.
QString RandomDays::Replace(int number, int how) {
    Work& work = works_[number];
    const auto asset = Dbs::Assets()[work.id];
    if (asset->AssetMediaType() != MediaType::Photo && !asset->PhysicalUploadFilesFound()) {
        if (!asset->FileOrigPath().isEmpty())
            WriteFile(asset->FileOrigPath(), work.file);
        if (!asset->RasterOrigPath().isEmpty())
            WriteFile(asset->RasterOrigPath(), work.raster);
        // A copy in the data folder stays as it is.
        work.isOverwritten &= asset->FilePath() != asset->FileOrigPath();
        return "bring back the file";
    }
    if (!Allows(AssetGridCommand::ReImport, asset))
        return {};
    work.isOverwritten = false;
    const QString name = Fresh(number);
    const QByteArray said = how % 2 ? TextsOfCamera(work, name) : QByteArray();
    // Noted before the re-import, while the asset still has the old file name.
    givenUp_ << asset->FileOrigName();
    if (asset->AssetMediaType() != MediaType::Photo)
        return ReplaceByHand(work, said + name.toUtf8());
    static const QByteArray jpeg = PlainPicture();
    work.file = jpeg + said + name.toUtf8();
    WriteFile(Folder(name + ".jpg"), work.file);
    Macros::ReImportAsset().Request(work.id, Folder(name + ".jpg"));
    Settle();
    // The request returns nothing that tells of its success, so the newest entry of the history is
    // asked. Settle has to come first, as it lets the re-import finish.
    if (Dbs::History().AsList().back()->Failed)
        throw Violation{"a file is not replaced", Dbs::History().AsList().back()->Result};
    return said.isEmpty() ? "replace file" : "replace file, with texts in it";
}

/// As the program does, which would need a real video or drawing. Of an illustration both files are replaced.
QString RandomDays::ReplaceByHand(Work& work, const QByteArray& file) {
    const auto asset = Dbs::Assets()[work.id];
    // The changes go into a copy, since NoteEdit compares it with the asset as it was. So the
    // asset must stay untouched until AddOrUpdate.
    const auto copy = std::make_shared<Asset>(*asset);
    const bool isDrawing = asset->AssetMediaType() == MediaType::Illustration;
    const QString path = Folder(Ending(file)) + '.' + QFileInfo(asset->LocalCopyFilePath()).suffix();
    work.file = file;
    WriteFile(path, work.file);
    // The old local copy has to go, or it would still be there beside a record with the hash and
    // size of the new file.
    QFile::remove(asset->LocalCopyFilePath());
    if (isDrawing) {
        work.raster = "raster of " + Ending(file).toUtf8();
        WriteFile(path + ".jpg", work.raster);
        QFile::remove(asset->LocalCopyRasterPath());
    }
    copy->Change([&](AssetFields& f) {
        f.FileOrigPath = path;
        f.FileHash = DigestOf(file);
        f.FileSize = work.file.size();
        if (isDrawing)
            f.Raster = AssetRaster{path + ".jpg", DigestOf(work.raster), work.raster.size()};
    });
    // A work that is still local has nothing to be replaced elsewhere, so it isn't marked as
    // imported again.
    if (!copy->IsLocal())
        copy->SetReImported(true);
    copy->NoteEdit(*asset);
    Dbs::Assets().AddOrUpdate(copy, false)->UpdateStatusAfterEdit(false);
    return isDrawing ? "replace both files" : "replace file";
}

/// Another card has a file of that name, a program has saved it anew, or its copy broke off.
QString RandomDays::Overwrite(Work& work, int how) {
    const auto asset = Dbs::Assets()[work.id];
    const QString path = asset->FilePath();
    if (!QFile::exists(path))
        return {};
    // Changes a copy: work.file goes on holding the bytes that belong to the work. For a file
    // "abcd", a how of 0 writes "abcx", 1 writes "abcdx" and 2 writes "ab". The first keeps the
    // length, so a check of the size alone can't tell it.
    QByteArray other = work.file;
    if (how % 3 == 0)
        other.back() = 'x';
    else if (how % 3 == 1)
        other += 'x';
    else
        other.truncate(other.size() / 2);
    WriteFile(path, other);
    work.isOverwritten = true;
    return QStringList{"another file of its length", "a longer file", "half of it"}[how % 3] + " lies in its place";
}

/// The drive with a file of it is gone, until the user brings that back.
QString RandomDays::Unplug(Work& work, int how) {
    const auto asset = Dbs::Assets()[work.id];
    // Two of three tries are for the raster. A work without one has an empty path there, and the
    // step is refused, as it is when the file is already gone.
    const QString path = how % 3 ? asset->RasterOrigPath() : asset->FileOrigPath();
    if (path.isEmpty() || !QFile::remove(path))
        return {};
    // A file that goes while it is being uploaded cuts the work off. The mark is only ever added
    // here, not taken back.
    work.isCutOff |= asset->IsUploading();
    return "the drive with " + QFileInfo(path).fileName() + " is gone";
}

/// A word that the vocabulary has, in the language of today. As the keyword field does, when it is there already it
/// goes.
QString RandomDays::TypeWord(const std::shared_ptr<Asset>& asset, int how) {
    if (!asset->AllowEdit())
        return {};
    const Word& word = Words()[size_t(how) % Words().size()];
    UndoAssetTagTerms::Edit change;
    // Words are compared by their address in the list. So a term or tag in either language counts
    // as the same word, and one typed in English also goes when the keywords are German by now.
    for (const qint32 id : asset->TermRefs().IDs)
        if (KnownWord(Dbs::Terms()[id]->Text()) == &word)
            change.termsToRemove.push_back(id);
    for (const QString& text : asset->Keywords().Texts)
        if (KnownWord(text) == &word)
            change.tagsToRemove << text;
    // Asked of what is shown, and under the English word whatever the language is. If the word is
    // there, the edit only takes away. If not, it adds the text, and the matching term too when
    // the vocabulary already gives one for the tag.
    const bool isThere = Shown({.id = asset->ID(), .file = {}}).contains(PartOf(word.first));
    const bool isEnglish = &KeywordText::Language() == &Refs::Languages().DefaultLanguage();
    const QString text = isEnglish ? word.first : word.second;
    if (!isThere) {
        const auto tag = Dbs::Tags()[text];
        if (const auto term = tag ? tag->AutoMatchTerm() : nullptr)
            change.termsToAdd = {term->ID()};
        change.tagsToAdd = {text};
    }
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetTagTerms>(AssetList{asset}, change));
    // Comes after the edit, so that the asset already has the keyword when the lookup is asked
    // for. Nothing needs to be looked up for a word that was dropped.
    if (!isThere)
        Macros::LookupKeywords().Request({text}, {asset}, true);
    return (isThere ? "drop the word " : "type the word ") + text;
}

/// Each can be taken away again.
QString RandomDays::EditDetail(Work& work, int how) {
    const auto asset = Dbs::Assets()[work.id];
    // The how picks the field by its rest of 6 and removal by the next digit: 1 sets the date, 7
    // takes it away (7 % 6 = 1, 7 / 6 = 1).
    const bool isRemoval = how / 6 % 2 == 1;
    if (!asset->AllowEdit())
        return {};
    const auto edit = [&](FieldDef field, const FieldValue& value, const QString& what) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(AssetList{asset}, field, value));
        return isRemoval ? "no " + what : what;
    };
    const int number = ++names_;
    const auto editText = [&](FieldDef field, const QString& what) {
        return edit(field, isRemoval ? QString("") : what + ' ' + QString::number(number), what);
    };
    switch (how % 6) {
    case 0:
    case 3: {
        const Country* country = Refs::Countries().GetForName(number % 2 ? "Norway" : "Sweden");
        return edit(FieldDef::ShootCountry, isRemoval ? nullptr : country, "country");
    }
    case 1: {
        // Days stop at 28, so that the date exists in any month. The number 40 gives month 1 + 4
        // and day 1 + 12, that is 13 May 2019.
        const std::optional<DateTime> date(DateTime(2019, 1 + number % 12, 1 + number % 28));
        return edit(FieldDef::CameraShotDate, isRemoval ? std::nullopt : date, "date");
    }
    case 4:
        return site_ == AgencySite::Quarrin ? editText(FieldDef::City, "city") : QString();
    case 5:
        return site_ == AgencySite::Quarrin ? editText(FieldDef::Copyright, "copyright") : QString();
    default: {
        // A work follows the ID of its batch where there is one. Otherwise it gets a number from
        // 100,000 up, apart from those from 200,000 up that ChangeBatch gives to batches.
        const QString ofBatch = asset->Batch()->BriefOrEventID();
        const QString id = ofBatch.isEmpty() ? QString::number(100'000 + number) : ofBatch;
        return edit(FieldDef::EventID, isRemoval ? QString("") : id, "event ID");
    }
    }
}

/// As the dialog of a batch does.
QString RandomDays::ChangeBatch(int how) {
    // An even how switches the type, an odd one edits a field. So 5 is for the first batch (5 / 2
    // % 2 = 0) and sets a note (5 / 4 % 3 = 1), and 9 is for the first batch too and sets its
    // brief (9 / 4 % 3 = 2).
    const auto stored = Dbs::Batches()[batches_[how / 2 % 2]];
    const auto edited = std::make_shared<Batch>(*stored);
    if (how % 2 == 0) {
        const bool isEditorial = stored->Type() == BatchType::EditorialPhoto;
        const BatchType type = isEditorial ? BatchType::Photo : BatchType::EditorialPhoto;
        if (!stored->CanMoveToBatchTypeStr(type).isEmpty())
            return {};
        // As the form does.
        const QString briefOrEvent = edited->BriefOrEventID();
        edited->Change([type](BatchFields& f) { f.Type = type; });
        edited->SetBriefOrEventID(briefOrEvent);
        Dbs::Batches().AddOrUpdate(edited);
        // Once the batch has its new type, its works are moved into the batch in which they
        // already are, one after the other.
        for (const auto& asset : stored->Assets())
            Await(MoveAsset(asset->ID(), stored->ID()));
        return stored->Name() + " is for " + stored->TypeStr();
    }
    if (!stored->AllowEdit())
        return {};
    if (how / 4 % 3 == 0)
        edited->Change([&](BatchFields& f) { f.Name = "Renamed " + QString::number(++names_); });
    else if (how / 4 % 3 == 1)
        edited->Change([&](BatchFields& f) { f.Note = how % 3 ? "Note " + QString::number(++names_) : QString(); });
    else
        edited->SetBriefOrEventID(how % 5 ? QString::number(200'000 + ++names_) : QString());
    // Must come before AddOrUpdate, while the stored batch still has the old values to compare
    // with.
    if (stored->IsOnKRT())
        edited->NoteEdit(*stored);
    Dbs::Batches().AddOrUpdate(edited);
    if (stored->StockDirty())
        Macros::UpdateBatches().Request(stored->ID());
    // The new brief or event is handed on to the works that may be edited. The others keep what
    // they have.
    for (const auto& asset : stored->Assets())
        if (asset->AllowEdit()) {
            const auto copy = std::make_shared<Asset>(*asset);
            copy->UpdateEventIDFromBatchIfAllowed();
            copy->NoteEdit(*asset);
            Dbs::Assets().AddOrUpdate(copy, false);
        }
    return "the batch is \"" + stored->Name() + "\" for brief \"" + stored->BriefOrEventID() + "\", with the note \""
           + stored->Note() + '"';
}

/// Somebody edits a work on the portal's web site, once the upload has ended there. Nobody can help what is edited in
/// the second in which the program names everything.
QString RandomDays::Polish(Work& work, int how) {
    const auto asset = Dbs::Assets()[work.id];
    const auto held = OnPortal(asset->KRTID());
    const auto portal = agency_.The<Portal>();
    if (!held || !held->IsEditable() || portal->BatchOf(held->id).closed || asset->IsUploading()
        || asset->PartlyUploaded() || portal->File(held->id) != work.settled)
        return {};
    // What is on its way from here comes second, and so it holds. That may be another file.
    if (IsBeingWritten(*asset) || (asset->ReImported() && asset->WritesAll()))
        return {};
    // The portal may tell no more than seconds.
    clock_.Advance(1'000);
    const bool isQuarrin = site_ == AgencySite::Quarrin;
    const QString text = "site " + QString::number(++names_);
    // A part has two names: the one the ledger uses, such as "title", and that of the portal's
    // field, such as "headline". Both sides must be given the same value, or the final comparison
    // would find a difference that nobody made.
    const auto set = [&](const QString& part, const QString& value, const char* name, const QJsonValue& written) {
        work.ledger.EditThere(part, value);
        portal->Edit(held->id, {{name, written}});
        return "the web site sets the " + part + " \"" + value + '"';
    };
    switch (how % 8) {
    case 0:
        return set("title", text, "headline", text);
    case 1: {
        // What is emptied before the portal has read the file may be filled from there.
        const QString written = how % 3 || !held->isRead ? text : QString();
        return set("description", written, "caption", written);
    }
    case 2:
        return set("country", "Denmark", "country_of_shoot", "Denmark");
    case 3:
        // The same day in two forms: the ledger has year, month, day, and the portal's field has
        // the month first. It is skipped if the portal has no such field for this work.
        return held->fields.contains("camera_shot_date") ? set("date", "2018-02-03", "camera_shot_date", "2/3/2018")
                                                         : QString();
    case 4:
        return set("warning:drugs", "yes", "content_warnings", QJsonArray{"drugs"});
    case 5:
        return isQuarrin ? set("city", text, "city", text) : set("title", text, "headline", text);
    case 6:
        work.ledger.EditThere("keyword:" + text, "yes");
        portal->Edit(held->id, {}, {.added = {text}});
        return "the web site adds the keyword " + text;
    default: {
        // Qt gives an undefined value for an index that isn't there, and that becomes an empty
        // text. So a work without keywords is refused here and does not fail.
        const QString first = held->fields["keywords"][0]["term"].toString();
        if (first.isEmpty())
            return {};
        work.ledger.EditThere("keyword:" + first, {});
        portal->Edit(held->id, {}, {.removed = {first}});
        return "the web site removes the keyword " + first;
    }
    }
}

/// Somebody goes on with a work on another computer, which has got it from the portal: gives it other texts, submits
/// it, and revises it when it comes back.
QString RandomDays::TakeOver(Work& work, int how) {
    const auto asset = Dbs::Assets()[work.id];
    const auto portal = agency_.The<Portal>();
    const auto before = OnPortal(asset->KRTID());
    if (!before || !before->IsEditable() || before->state == PortalContribution::State::Invalid
        || !before->HasAllFiles() || before->isUnreadable || portal->BatchOf(before->id).closed || asset->IsUploading()
        || IsBeingWritten(*asset))
        return {};
    PortalBatch& batch = portal->BatchOf(before->id);
    // What the kind of batch still needs, less the three fields that the edit below fills in. If
    // anything is left, the other computer couldn't submit the work, so the step is refused before
    // the clock or the portal is touched.
    QJsonObject needed = BatchKind::Of(batch.Type()).Missing(before->fields);
    for (const char* given : {"headline", "caption", "keywords"})
        needed.remove(given);
    if (!needed.isEmpty())
        return {};
    // By then it has read the files.
    clock_.Advance(30'000);
    portal->CatchUp();
    const auto edit = [&] {
        clock_.Advance(1'000);
        const QString text = "other " + QString::number(++names_);
        portal->Edit(before->id, {{"headline", text}, {"caption", "text of " + text}}, {.added = {text}});
    };
    edit();
    PortalContribution& held = portal->Contribution(before->id);
    held.wasWritten = true;
    portal->TakeSubmission(held);
    portal->Changed(batch);
    // With a how of 0 or 4 the work stays submitted. In three of four cases it is sent back and
    // gets a second set of texts, so it can be edited again.
    const bool isSentBack = how % 4 > 0;
    if (isSentBack) {
        clock_.Advance(20'000);
        portal->Review(held.id, Verdict::Revise);
        edit();
    }
    // Comes after the last edit, so that the ledger holds the texts which the other computer
    // leaves behind, not those of its first submission.
    work.ledger.DecideThere(Written(held));
    work.isTakenOver = true;
    work.isShownAsSubmitted = false;
    return QString("the other computer submits it with other texts") + (isSentBack ? ", and revises them" : "");
}

QString RandomDays::PolishBatch(int how) {
    // Any of the four batches may be meant: a how of 5 sets the note of the third (5 / 2 % 4 = 2).
    // The ledger calls the other part "name", the portal "submission_name".
    const auto batch = Dbs::Batches()[batches_[how / 2 % 4]];
    const auto portal = agency_.The<Portal>();
    if (!batch->IsOnKRT() || portal->Batch(batch->KRTID()).closed)
        return {};
    clock_.Advance(1'000);
    const QString part = how % 2 ? "note" : "name", text = "Site " + QString::number(++names_);
    batchLedgers_[batch->ID()].EditThere(part, text);
    portal->Edit(batch->KRTID(), {{how % 2 ? "note" : "submission_name", text}});
    return "the web site gives batch " + batch->Name() + " the " + part + " \"" + text + '"';
}

/// The same photo or release, as it may happen, but nobody here may touch it.
QString RandomDays::UploadElsewhere(int how) {
    const auto batch = Dbs::Batches()[batches_[how % 2]];
    if (how / 2 % 3 == 0)
        return UploadReleaseElsewhere(*batch);
    // They come in the order of their IDs, which no seed gives.
    QStringList names;
    for (const auto& asset : batch->Assets())
        names << asset->FileOrigName();
    names.sort();
    // After a creation whose answer was lost, nothing of the same name is added for 130 seconds.
    // At 129 the step is still refused, at 130 it may go on. An empty batch is refused too, since
    // value(0) then gives an empty name.
    const bool isInDoubt = creationLostAt_.isValid() && creationLostAt_.secsTo(AgencyNow()) < 130;
    if (isInDoubt || !batch->IsOnKRT() || names.value(0).isEmpty())
        return {};
    const auto portal = agency_.The<Portal>();
    PortalBatch& held = portal->Batch(batch->KRTID());
    if (held.closed)
        return {};
    const QString& name = names[0];
    // The ID is kept, so that this contribution can later be told from those of the program
    // itself.
    elsewhere_
        << portal->Add(held, PortalContribution{.fields = {{"file_name", name}, {"mime_type", "image/jpeg"}}}).id;
    return "the other computer begins to upload " + name + " to " + batch->Name();
}

/// Its document never comes.
QString RandomDays::UploadReleaseElsewhere(const Batch& batch) {
    const auto portal = agency_.The<Portal>();
    if (isReleaseInDoubt_ || !batch.IsOnKRT() || portal->Batch(batch.KRTID()).closed)
        return {};
    const QString name = Dbs::Releases()[releases_[0]]->GetFilenameForKRT();
    releasesElsewhere_ << portal
                              ->Add(portal->Batch(batch.KRTID()),
                                    PortalRelease{.fields = {{"release_type", "property"}, {"file_name", name}}})
                              .id;
    return "the other computer begins to upload the release " + name + " to " + batch.Name();
}

QString RandomDays::MoveToOtherBatch(Work& work) {
    const auto asset = Dbs::Assets()[work.id];
    // The comparison serves as the index: a work in the first batch goes to the second, and one in
    // any other batch goes to the first.
    const auto target = Dbs::Batches()[batches_[asset->BatchID() == batches_[0]]];
    if (!asset->AllowMoveToBatch(target))
        return {};
    // Who was in the target before the move. The new copy is found below as the one that is not in
    // this list.
    const auto before = target->Assets();
    const QString name = asset->FileOrigName();
    const auto held = OnPortal(asset->KRTID());
    // One whose rejection is known may move.
    const bool isSubmittedThere = work.isTakenOver && asset->AllowEdit() && held && !held->IsEditable();
    // The portal may be late to show it.
    if (isSubmittedThere)
        clock_.Advance(20'000);
    MoveAndWait(asset, target);
    // The work may stay where it was, for instance because the portal has it as submitted. That
    // still counts as a step, since the move was asked for.
    if (asset->Batch() != target && !asset->IsDeleted())
        return "ask to move to " + target->Name() + ", but it stays";
    if (isSubmittedThere)
        throw Violation{"what was submitted elsewhere is moved", name};
    // If the move made a copy, the work goes on under its ID. File, texts and ledger are carried
    // over, and all that belongs to the old upload starts afresh. If the asset itself has moved,
    // no copy is found and the work stays as it is.
    for (const auto& copy : target->Assets())
        if (copy != asset && std::ranges::count(before, copy) == 0)
            work = {.id = copy->ID(),
                    .file = work.file,
                    .said = work.said,
                    .ledger = work.ledger,
                    .isOverwritten = work.isOverwritten};
    givenUp_ << asset->KRTID() << name;
    return "move to " + target->Name();
}

/// It asks the portal what was submitted elsewhere.
void RandomDays::MoveAndWait(const std::shared_ptr<Asset>& asset, const std::shared_ptr<Batch>& batch) {
    // The requests that wait already, known by their sockets. The loop answers only those that
    // came later, so a move doesn't push on an upload or sync that is under way.
    QSet<const void*> others;
    for (const auto& request : line_.waiting)
        others << request.socket;
    Forget(Macros::MoveAssets().MoveAsync({asset}, batch));
    for (Settle(); Macros::MoveAssets().Running(); Settle()) {
        const auto own =
            std::ranges::find_if(line_.waiting, [&](const auto& request) { return !others.contains(request.socket); });
        if (own != line_.waiting.end())
            Pass(own, Mishap::None);
        else if (!clock_.EndPause())
            throw Violation{"a move never ends", batch->Name()};
    }
}

QString RandomDays::Delete(int number) {
    Work& work = works_[number];
    const auto asset = Dbs::Assets()[work.id];
    if (asset->IsDeleted() || !Allows(AssetGridCommand::Delete, asset))
        return {};
    // A submission that is on its way can't be called back.
    work.isWanted &= asset->IsUploading() && asset->Status() != AssetStatus::Queued;
    // Laid ready before the command, which asks the user while it runs.
    Platform().answers = {true};
    AssetGrid::CommandExec(AssetGridCommand::Delete, {asset});
    // An asset that is no longer stored is gone for good, and its number becomes free for Add. One
    // that is deleted but still stored keeps its work, so that Restore can bring it back. The
    // reference to the work must not be used after the erase.
    if (!asset->IsStored()) {
        givenUp_ << asset->KRTID() << asset->FileOrigName();
        works_.erase(number);
    }
    return "delete";
}

QString RandomDays::Review(const Asset& asset, int how) {
    // A review takes longer than the attempts of one step do.
    if (const auto held = OnPortal(asset.KRTID()); !held || !held->AwaitsReview() || asset.IsUploading())
        return {};
    clock_.Advance(20'000);
    // Of eight values, 0 to 2 stand for the verdict of that number and 3 to 7 all mean Revise,
    // because a work that is sent back has more days ahead of it. The list of texts below must
    // keep the order of the verdicts.
    const Verdict verdict = how % 8 < 3 ? Verdict(how % 8) : Verdict::Revise;
    agency_.The<Portal>()->Review(asset.KRTID(), verdict);
    return "the portal " + QStringList{"accepts it", "sends it back", "rejects it"}[int(verdict)];
}

// Changes one setting. Three of the four cases switch back and forth; the last turns sequential
// upload off, and doing so again changes nothing, though it still counts as a step.
QString RandomDays::Set(int how) {
    const auto& english = Refs::Languages().DefaultLanguage();
    const bool isEnglish = &KeywordText::Language() == &english;
    switch (how % 4) {
    case 0:
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, !Dbs::Options().Is(MiscFlag::SubmitAfterUpload));
        return "switch \"submit after upload\"";
    case 1:
        Dbs::Admin().Change([](auto& f) { f.Flags.Set(AdminFlag::SyncToKRT, !f.Flags.Is(AdminFlag::SyncToKRT)); });
        return "switch \"send changes\"";
    case 3:
        SpeakKeywords(isEnglish ? Refs::Languages().GetForLocale("de") : english);
        return isEnglish ? "keywords in German" : "keywords in English";
    default:
        Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
        return "upload side by side";
    }
}

QString RandomDays::QueueAll() {
    QStringList queued;
    // Calls DoToWork and not Take, so that the story gets one line for all of them and the checks
    // run once, after the last. If none could be queued, the step is refused.
    for (auto& [number, work] : works_)
        if (!DoToWork({Act::Queue, number}).isEmpty())
            queued << Tag(number);
    return queued.isEmpty() ? QString() : "queue " + queued.join(", ");
}

QString RandomDays::CloseBatch() {
    // Only the second batch is ever closed by this step, and only once, as it is refused when the
    // batch is closed already.
    const auto batch = Dbs::Batches()[batches_[1]];
    const auto portal = agency_.The<Portal>();
    if (!batch->IsOnKRT() || portal->Batch(batch->KRTID()).closed)
        return {};
    portal->Batch(batch->KRTID()).closed = true;
    portal->Changed(portal->Batch(batch->KRTID()));
    return "the portal closes batch " + batch->Name();
}

/// As the dialog of a release does. Now and then it is left without a date of birth, as a new one is.
QString RandomDays::Correct(int how) {
    const auto copy = std::make_shared<Release>(*Dbs::Releases()[releases_[1]]);
    // A how of 2 or 6 changes "enhanced", 3 clears the date of birth, and the rest, 7 among them,
    // set a new date.
    const bool isEnhancement = how % 4 == 2, isNew = how % 8 == 3;
    copy->Change([&](ReleaseFields& f) {
        f.Type = ReleaseType::Model;
        // The year runs from 1900 to 1999: when the counter comes to 258, it is 1958. An
        // unanswered "enhanced" is set to No along with it, so one step with a how of 0 fills both
        // fields, which WindUp counts on.
        if (!isEnhancement)
            f.BirthDate = isNew ? std::nullopt : std::optional(DateTime(1900 + ++names_ % 100, 3, 14));
        if (isEnhancement || f.Enhanced == ReleaseEnhanced::NotAnswered)
            f.Enhanced = f.Enhanced == ReleaseEnhanced::No ? ReleaseEnhanced::Yes : ReleaseEnhanced::No;
    });
    Dbs::Releases().AddOrUpdate(copy);
    return isEnhancement ? "Anna: correct \"enhanced\""
           : isNew       ? "Anna: no date of birth"
                         : "Anna: correct date of birth";
}

/// The user mends what has errors and sends all that can be sent, until nothing changes any more.
void RandomDays::WindUp() {
    downFor_ = 0;
    saves_ = false;
    Take({Act::RunOut});
    if (Dbs::Releases()[releases_[1]]->ErrorCount() > 0)
        Take({Act::Correct});
    // Eight rounds are the limit, in case works keep coming back to the queue. The first round
    // goes on even with nothing queued, since earlier changes may still have to be sent or
    // fetched.
    for (int round = 0; round < 8; ++round) {
        bool isAnyQueued = false;
        // Walks over a copy of the map, so that the steps taken inside may change works_ without
        // harm to the loop.
        for (const int number : std::views::keys(std::map(works_))) {
            // From the second round on, an upload and a sync have been run, so what the portal has
            // refused or lost can be acted on too.
            MakeReady(number, round > 0);
            isAnyQueued |= Dbs::Assets()[works_[number].id]->IsInQueue();
        }
        if (!isAnyQueued && round > 0)
            break;
        for (const Act act : {Act::Upload, Act::RunOut, Act::Sync, Act::RunOut}) {
            Take({act});
            // By then the portal shows what has become of it.
            clock_.Advance(10'000);
        }
    }
    CheckTheEnd();
}

// Takes the steps a user would take to get one work into the queue: move it if need be, mend its
// errors, replace its file, then queue it. They go through Take, so they stand in the story and
// are checked like any others.
void RandomDays::MakeReady(int number, bool isSynced) {
    const auto before = Dbs::Assets()[works_[number].id];
    // As the history advises when the portal no longer has it, or closed its batch.
    if (isSynced
        && ((before->IsOnKRT() && !OnPortal(before->KRTID())) || before->Batch()->Status() == BatchStatus::Closed
            || (before->IsLocal() && IsFull(*before->Batch()))))
        Take({Act::Move, number});
    // Fetched again, because a move may have given the work another asset.
    const auto asset = Dbs::Assets()[works_[number].id];
    // The how of a row makes the act fill its field: 0 gives a text that is neither empty nor
    // cheap, or adds a keyword, and for Detail 0, 1 and 2 set country, date and event ID. A step
    // is repeated while the field has errors, and the loop ends when Take refuses it, as for a
    // work that can't be edited.
    for (const auto& [act, how, field] : {std::tuple{Act::Title, 0, FieldDef::Title},
                                          {Act::Description, 0, FieldDef::Description},
                                          {Act::Keyword, 0, FieldDef::Keywords},
                                          {Act::Detail, 0, FieldDef::ShootCountry},
                                          {Act::Detail, 1, FieldDef::CameraShotDate},
                                          {Act::Detail, 2, FieldDef::EventID}})
        while (!asset->ErrorStrings(field).isEmpty() && Take({act, number, how})) {
        }
    // As the history has told.
    if (isSynced && !agency_.The<Portal>()->habits.refusedText.isEmpty())
        for (const auto& [act, text] :
             {std::pair{Act::Title, asset->Title()}, {Act::Description, asset->Description()}})
            if (text.startsWith("cheap"))
                Take({act, number});
    // The file is needed again if it is to replace the portal's or if its upload broke off midway.
    // Otherwise a missing file doesn't matter for a work that the portal has.
    const bool isFileNeeded = asset->ReImported() || asset->PartlyUploaded();
    if (isSynced
        && ((isFileNeeded && !asset->PhysicalUploadFilesFound())
            || (works_[number].isOverwritten && (isFileNeeded || asset->IsLocal()))))
        Take({Act::Replace, number});
    // If queueing fails although the work's own rule allows it, the file is replaced and queueing
    // is tried once more.
    if (!Take({Act::Queue, number}) && asset->AllowMoveToQueue() && Take({Act::Replace, number}))
        Take({Act::Queue, number});
}

} // namespace Velmora
