/*
 * Forms the entry point for other programs: an object with a few properties, and methods that
 * answer with further objects. Objects that keep nothing for their caller are named by a path,
 * which makeRemoteObject later turns into an object. Those with state, such as a popup window, are
 * made at once and handed to the server together with the call. The paths that the methods give
 * out have to agree with those that makeRemoteObject knows.
 */
#include "app/Lanternist12.h"

#include "app/AutomationBook.h"
#include "app/AutomationDialogs.h"
#include "app/AutomationPictures.h"
#include "app/AutomationPopup.h"
#include "app/Server.h"
#include "base/Version.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "locations/Versification.h"

using namespace lm;

namespace
{

// The slash at the end matters: makeRemoteObject cuts off this prefix to get the bare name, and
// remoteChildren adds a slash to its path before comparing.
const QString books = QStringLiteral("/Lanternist12/Books/");
const QString defaultBook = QStringLiteral("Default");

LMLibrary::CLibrary& library()
{
    return *LM::services().m_library;
}

// The search runs at each reading of the property, so a changed default shows at once. 0 stands
// for no book; negative values are ids.
RemoteObject::Property idOf(LMLibrary::BookPtr (*find)(LMLibrary::CLibrary&))
{
    return {.get = [find] {
        const LMLibrary::BookPtr book = find(library());
        return QVariant(book ? int(book->BOOKID) : 0);
    }};
}

// Each translation is followed by a semicolon, the last one too, as in "KJV;ASV;". Without
// translations the text is empty.
QVariant translationList()
{
    QString list;
    for (const std::string& translation : LM::services().m_bookMap->GetTranslations())
        list += QString::fromStdString(translation) + u';';
    return list;
}

// Wrapped as an object path, so that D-Bus sends it with that type and not as a plain string.
QVariantList pathAnswer(const QString& path)
{
    return {QVariant::fromValue(QDBusObjectPath(path))};
}

/// Ids may be negative, which a path can't be.
QVariantList bookAnswer(const LMLibrary::BookPtr& book)
{
    // An id of -5 is written as 4294967291, and makeBook turns that back into -5. A null book
    // gives the path of the default book, not an error.
    return pathAnswer(books + (book ? QString::number(std::uint32_t(book->BOOKID)) : defaultBook));
}

std::unique_ptr<RemoteObject> makeBook(const QString& name)
{
    if (name == defaultBook)
        return std::make_unique<CLM12Book>(BookId());
    // toUInt gives 0 for a name that isn't a number, and 0 is refused, as is an id that the
    // library doesn't have. The default book above is made without asking the library.
    const BookId id{std::int32_t(name.toUInt())};
    return id && library().FindBook(id) ? std::make_unique<CLM12Book>(id) : nullptr;
}

} // namespace

CLanternist12::CLanternist12(CLMServer& server)
    : RemoteObject(QStringLiteral("lanternist.ILanternist12"))
{
    properties = {
        {QStringLiteral("Name"), {.get = [] { return CLMVersion::GetProductName(); }}},
        {QStringLiteral("Version"), {.get = [] { return CLMVersion::GetVersionString(); }}},
        {QStringLiteral("DefaultBibleID"), idOf(FindDefaultBible)},
        {QStringLiteral("DefaultDictionaryID"), idOf(FindDefaultDictionary)},
        {QStringLiteral("DefaultTopicalID"), idOf(FindDefaultTopicalBook)},
        {QStringLiteral("TranslationList"), {.get = translationList}},
    };

    addMethod(QStringLiteral("DefaultBible"),
              [](const RemoteCall&) { return bookAnswer(FindDefaultBible(library())); });
    addMethod(QStringLiteral("DefaultDictionary"),
              [](const RemoteCall&) { return bookAnswer(FindDefaultDictionary(library())); });
    addMethod(QStringLiteral("DefaultCommentary"), [](const RemoteCall&) {
        const std::vector<LMLibrary::BookPtr> commentaries = library().FindBooksByCategory(ebcCommentaries);
        // An empty list is an error here, whereas the methods for the default Bible and dictionary
        // answer with the default path.
        if (commentaries.empty())
            throw RemoteError(QDBusError::Failed, "The library has no commentary.");
        return bookAnswer(commentaries.front());
    });
    addMethod(QStringLiteral("GetBibleByTrans"), [](const RemoteCall& call) {
        const LMLibrary::BookPtr book = library().FindBookByTrans(call.text(0));
        // A book that isn't a Bible is treated like none, and the caller gets the default path.
        return bookAnswer(book && book->CATEGORY == ebcBibles ? book : nullptr);
    });

    // The lambda keeps just the pointer, which is enough because string literals last as long as
    // the program.
    for (const char* const name : {"ReferenceRecognizer", "SearchDialog", "SettingsDialog", "Importer"})
        addMethod(QLatin1String(name), [name](const RemoteCall&) {
            return pathAnswer(QStringLiteral("%1/%2").arg(QLatin1String(applicationPath), QLatin1String(name)));
        });
    // This and the next two make a new object at each call, so callers don't share a verse, a
    // picture or a window.
    addMethod(QStringLiteral("VerseFinder"), [&server](const RemoteCall& call) {
        return QVariantList{server.give(call, std::make_unique<CLM12VerseFinder>(server))};
    });
    addMethod(QStringLiteral("PictureBook"), [&server](const RemoteCall& call) {
        return QVariantList{server.give(call, std::make_unique<CLM12PictureBook>())};
    });
    addMethod(QStringLiteral("PopupWindow"), [&server](const RemoteCall& call) {
        return QVariantList{server.give(call, std::make_unique<CLM12PopupWindow>(server))};
    });
}

std::unique_ptr<RemoteObject> lm::makeRemoteObject(const QString& path, CLMServer& server)
{
    if (path == QLatin1String(applicationPath))
        return std::make_unique<CLanternist12>(server);
    if (path == QLatin1String("/Lanternist12/ReferenceRecognizer"))
        return std::make_unique<CLM12RefRecognizer>();
    if (path == QLatin1String("/Lanternist12/SearchDialog"))
        return std::make_unique<CLM12Search>(server);
    if (path == QLatin1String("/Lanternist12/SettingsDialog"))
        return std::make_unique<CLM12Settings>(server);
    if (path == QLatin1String("/Lanternist12/Importer"))
        return std::make_unique<CLM12Importer>();
    // Whatever follows the prefix is taken as the name of a book; other paths give null.
    return path.startsWith(books) ? makeBook(path.mid(books.size())) : nullptr;
}

QStringList lm::remoteChildren(const QString& path)
{
    if (path == QLatin1String(applicationPath))
        return {QStringLiteral("SearchDialog"), QStringLiteral("Books"), QStringLiteral("ReferenceRecognizer"),
                QStringLiteral("SettingsDialog"), QStringLiteral("Importer")};
    // Books by id can be reached but aren't listed: a tool that shows the tree sees the default
    // book alone.
    return path + u'/' == books ? QStringList{defaultBook} : QStringList();
}
