#include "shell/OpenDocument.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ShellOpen.h"
#include "kit/TaskDialog.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"

using lm::MainWindow;

namespace
{

LMLibrary::CLibrary* library()
{
    const LM::CLMGlobalObjects* const services = LM::CLMGlobalObjects::Get();
    return services ? services->m_library.get() : nullptr;
}

LMLibrary::BookPtr findRecord(lm::BookId book)
{
    return library() ? library()->FindBook(book) : nullptr;
}

bool isWebAddress(const std::string& path)
{
    return QString::fromStdString(path).startsWith("http", Qt::CaseInsensitive) &&
           path.find("://") != std::string::npos;
}

LMLibrary::BookPtr findDefaultBook(_EBookCategory category)
{
    if (!library())
        return nullptr;
    return category == ebcBibles ? FindDefaultBible(*library()) : FindDefaultDictionary(*library());
}

} // namespace

CLMDocBase* GetActiveDocument()
{
    MainWindow* const window = MainWindow::get();
    return window ? window->documents().active() : nullptr;
}

CLMDocBase* FindOpenBookDocument(lm::BookId book)
{
    if (MainWindow* const window = MainWindow::get())
        for (CLMDocBase* const document : window->documents().all())
            if (document->GetBookId() == book)
                return document;
    return nullptr;
}

CLMDocBase* OpenDocumentFile(const QString& path)
{
    MainWindow* const window = MainWindow::get();
    if (!window)
        return nullptr;
    QString reason;
    CLMDocBase* const document = window->documents().open(path, &reason);
    if (!document)
        ShowMessageTaskDialog(window, reason, MainWindow::tr("This can't be opened"), OkButton, lm::TaskIcon::warning);
    return document;
}

CLMDocBase* OpenDocumentByType(_DocType type, const LMLibrary::BookPtr& record)
{
    const QString path = GetDocTypePath(type, record);
    CLMDocBase* const document = path.isEmpty() ? nullptr : OpenDocumentFile(path);
    if (document && record)
        document->SetBookRecord(record);
    return document;
}

CLMDocBase* OpenBookById(lm::BookId book, bool activate)
{
    if (CLMDocBase* const document = FindOpenBookDocument(book)) {
        if (activate)
            MainWindow::get()->documents().activate(document);
        return document;
    }
    const LMLibrary::BookPtr record = findRecord(book);
    return record ? OpenDocumentByType(GetDocumentTypeForCategory(record->CATEGORY), record) : nullptr;
}

bool GoesByVerses(const CLMDocBase* document)
{
    if (!document || document->GetDocumentKind() == dtParallel || document->GetDocumentKind() == dtGospels)
        return document != nullptr;
    const LMLibrary::BookPtr book = document->GetBookId() ? findRecord(*document->GetBookId()) : nullptr;
    return book && (book->CATEGORY == ebcBibles || book->CATEGORY == ebcCommentaries || book->CATEGORY == ebcUserBooks);
}

CLMDocBase* OpenDefaultBook(_EBookCategory category, bool activate)
{
    if (category != ebcBibles && category != ebcDictionaries)
        return nullptr;
    CLMDocBase* const active = GetActiveDocument();
    const LMLibrary::BookPtr shown = active && active->GetBookId() ? findRecord(*active->GetBookId()) : nullptr;
    if (shown && shown->CATEGORY == category)
        return active;
    const LMLibrary::BookPtr record = findDefaultBook(category);
    return record ? OpenBookById(lm::BookId(record->BOOKID), activate) : nullptr;
}

void GoToReference(const CLMBookReference& place)
{
    const auto reference = std::make_shared<CLMBookReference>(place);
    const LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
    services.m_syncObject->SyncLocation(std::make_shared<CLMBookLocation>(reference), nullptr, true);

    const CLMDocBase* const window = GetActiveDocument();
    const lm::BookId book = window ? window->GetBookId().value_or(lm::BookId()) : lm::BookId();
    const CLMBookReference::Kind kind = place.GetKind();
    services.m_history->AddEvent({.m_lType = kind == CLMBookReference::Kind::Verses ? htVerse
                                             : kind == CLMBookReference::Kind::Date ? htDate
                                                                                    : htWord,
                                  .m_location = std::make_shared<CLMBookLocation>(book, reference)});
}

bool IsOpenedOutside(const QString& address)
{
    return !isWebAddress(address.toStdString()) ||
           (CLMSettings::Instance()->m_useexternalbrowser.m_value && HasWebBrowser());
}

void OpenWebPage(const QString& address)
{
    if (IsOpenedOutside(address))
        ShellOpen(address);
    else if (CLMDocBase* const document = OpenDocumentFile(GetDocTypePseudoName(dtOnlinePage)))
        document->ShowLocation(std::make_shared<CLMInternetLocation>(address.toStdString()));
}

QString GetDocTypePseudoName(_DocType type)
{
    if (MainWindow* const window = MainWindow::get())
        for (const lm::DocumentKind& kind : window->documents().kinds())
            if (kind.type == type && !kind.hasFile())
                return kind.name;
    return {};
}

QString GetDocTypePath(_DocType type, const LMLibrary::BookPtr& record)
{
    const QString name = GetDocTypePseudoName(type);
    return name.isEmpty() && record ? QString::fromStdString(record->LOCATION) : name;
}

_DocType GetDocumentTypeForCategory(std::int32_t category)
{
    switch (category) {
    case ebcOtherBooks:
    case ebcBibles:
    case ebcCommentaries:
    case ebcDevotionals:
    case ebcDictionaries:
    case ebcUserBooks:
    case ebcParallelBooks:
        return dtBook;
    case ebcOnlineBooks:
        return dtOnlineBible;
    case ebcPdfBooks:
        return dtPdf;
    case ebcRssFeeds:
        return dtRss;
    case ebcWebPages:
        return dtOnlinePage;
    case ebcDailyReadingPlans:
        return dtReadingPlan;
    default:
        return dtNone;
    }
}

void RefreshActiveDocumentViews()
{
    if (CLMDocBase* const document = GetActiveDocument())
        document->Refresh();
}

void RefreshAllDocumentViews()
{
    if (MainWindow* const window = MainWindow::get())
        for (CLMDocBase* const document : window->documents().all())
            document->Refresh();
}
