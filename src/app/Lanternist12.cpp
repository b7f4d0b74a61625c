#include "app/Lanternist12.h"

#include "base/Version.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "locations/Versification.h"

static int idOf(LMLibrary::BookPtr (*find)(LMLibrary::CLibrary&))
{
    const LMLibrary::BookPtr book = find(*LM::CLMGlobalObjects::Get()->m_library);
    return book ? book->BOOKID : 0;
}

QString CLanternist12::name() const
{
    return CLMVersion::GetProductName();
}

QString CLanternist12::version() const
{
    return CLMVersion::GetVersionString();
}

int CLanternist12::defaultBible() const
{
    return idOf(FindDefaultBible);
}

int CLanternist12::defaultDictionary() const
{
    return idOf(FindDefaultDictionary);
}

int CLanternist12::defaultTopicalBook() const
{
    return idOf(FindDefaultTopicalBook);
}

QString CLanternist12::translationList() const
{
    QString list;
    for (const std::string& translation : LM::CLMGlobalObjects::Get()->m_bookMap->GetTranslations())
        list += QString::fromStdString(translation) + u';';
    return list;
}
