/*
 * Lets other programs open dialogs and start imports here, and answers them once these are over.
 * Each late method keeps a copy of its call in a callback, which answers when the dialog closes or
 * the import ends. What is wrong from the start is thrown at once, before anything opens or runs.
 */
#include "app/AutomationDialogs.h"

#include "app/AutomationBook.h"
#include "app/Server.h"
#include "books/Book.h"
#include "core/GlobalObjects.h"
#include "libraryui/contents/BCVFinder.h"
#include "locations/BookLookup.h"
#include "migration/Migration.h"
#include "searchui/BookSearchDialog.h"
#include "studytools/SettingsDialog.h"

#include <QFileInfo>

using lm::RemoteCall;

namespace
{

/// What callers get to hear.
enum DialogResult { chosen = 1, cancelled = 2 };

} // namespace

// The properties and the dialog work on the same verse: Execute stores the choice there, and the
// caller reads it afterwards. A cancelled dialog leaves it as it was. SmartTag can only be set,
// and takes the start of the passage that its text names.
CLM12VerseFinder::CLM12VerseFinder(CLMServer& server)
    : RemoteObject(QStringLiteral("lanternist.ILM12VerseFinder"))
    , m_verse(std::make_shared<BCV>())
{
    properties = {
        {QStringLiteral("Book"), part(&BCV::b)},
        {QStringLiteral("Chapter"), part(&BCV::c)},
        {QStringLiteral("Verse"), part(&BCV::v)},
        {QStringLiteral("SmartTag"),
         {.set = [this](const QVariant& text) { *m_verse = lm::readPassage(text.toString()).start; }}},
    };
    addLateMethod(QStringLiteral("Execute"), [this, &server](const RemoteCall& call) {
        auto finder = std::make_unique<CLMBCVFinder>(nullptr, *LM::services().m_bookMap,
                                                     lm::BookLookup::current().defaultTranslation());
        finder->m_bNavigateOnFinish = false;
        // Taken before the pointer is moved to the server. The dialog itself stays where it is, so
        // the reference still holds in the callback.
        const CLMBCVFinder& dialog = *finder;
        // The callback shares the verse instead of capturing this, which may be gone by then.
        server.show(call, std::move(finder), [call, &dialog, verse = m_verse](int result) {
            if (result == QDialog::Accepted)
                *verse = dialog.GetSelection();
            // Comes after the verse is stored, so that a caller who hears "chosen" finds the new
            // numbers.
            call.answer({result == QDialog::Accepted ? chosen : cancelled});
        });
    });
}

lm::RemoteObject::Property CLM12VerseFinder::part(std::uint32_t BCV::*number)
{
    // Zero, negative numbers and values that are no number all become 1, as toInt gives 0 for the
    // latter.
    return {.get = [this, number] { return QVariant(int((*m_verse).*number)); },
            .set = [this, number](const QVariant& value) { (*m_verse).*number = std::max(value.toInt(), 1); }};
}

CLM12Search::CLM12Search(CLMServer& server)
    : RemoteObject(QStringLiteral("lanternist.ILM12Search"))
{
    addLateMethod(QStringLiteral("RunSearch"), [&server](const RemoteCall& call) {
        // The book is opened first, so a wrong id is refused without a dialog. An id of 0 searches
        // the default Bible.
        auto search = std::make_unique<CLMSTSearchDialog>(lm::requireBook(lm::BookId(call.number(1))));
        const CLMSTSearchDialog& dialog = *search;
        server.show(call, std::move(search), [call, &dialog](int result) {
            // Cancelling is no error: the caller gets an empty text.
            if (result != QDialog::Accepted)
                return call.answer({QString()});
            const CLMBook& book = dialog.GetBook();
            const std::int32_t section = dialog.GetSection();
            // The section is both first and last, so only its own notes come along.
            call.answer({lm::makeAnswer(dialog.GetResultHtml().toStdString(), book,
                                        book.GetStructure()->GetTitle(section), section, section)});
        });
    });
}

CLM12Importer::CLM12Importer()
    : RemoteObject(QStringLiteral("lanternist.ILMImporter"))
{
    // One flag for both methods, so notes and library can't be imported at the same time. The
    // callbacks share it, as an import may end after this object.
    const auto isBusy = std::make_shared<bool>(false);
    const auto add = [this, isBusy](const char* name, auto start) {
        addLateMethod(QLatin1String(name), [start, isBusy](const RemoteCall& call) {
            if (!QFileInfo(call.text(0)).isFile())
                throw lm::RemoteError(QDBusError::InvalidArgs, "There is no such file.");
            // Sets the flag and tells its old value in one step. It comes after the check of the
            // file, whose error would otherwise leave the flag set for good.
            if (std::exchange(*isBusy, true))
                throw lm::RemoteError(QDBusError::LimitsExceeded, "Another import is under way.");
            // The flag is cleared before the answer, so the caller may start the next import at
            // once.
            start(call.text(0), [call, isBusy](bool isWhole) {
                *isBusy = false;
                if (isWhole)
                    call.answer();
                else
                    call.refuse({QDBusError::Failed, "Not everything came over. The import summary tells why."});
            });
        });
    };
    add("ImportNotes", ImportNotesFile);
    add("ImportLibrary", ImportLibraryFile);
}

// Answers without a value, however the dialog was closed.
CLM12Settings::CLM12Settings(CLMServer& server)
    : RemoteObject(QStringLiteral("lanternist.ILM12Settings"))
{
    addLateMethod(QStringLiteral("ShowDialog"), [&server](const RemoteCall& call) {
        server.show(call, std::make_unique<CLMSettingsDialog>(nullptr, CLMSettingsDialog::otherProgramsPage),
                    [call](int) { call.answer(); });
    });
}
