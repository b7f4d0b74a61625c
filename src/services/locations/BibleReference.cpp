#include "locations/BibleReference.h"

std::string BCV::ToString() const
{
    return std::to_string(b) + ',' + std::to_string(c) + ',' + std::to_string(v);
}

CLMBookReference::CLMBookReference(const BCV& verse)
    : CLMBookReference(BCVRange{verse, verse})
{
}

CLMBookReference::CLMBookReference(BCVRange range)
    : m_kind(Kind::Verses)
    , m_range(std::move(range))
{
}

CLMBookReference::CLMBookReference(QDate date)
    : m_kind(Kind::Date)
    , m_date(date)
{
}

CLMBookReference::CLMBookReference(QString word)
    : m_kind(Kind::Word)
    , m_first(std::move(word))
{
}

CLMBookReference::CLMBookReference(const std::string& word)
    : CLMBookReference(QString::fromStdString(word))
{
}

CLMBookReference::CLMBookReference(const std::string& first, const std::string& second)
    : m_kind(Kind::Path)
    , m_second(QString::fromStdString(first))
    , m_third(QString::fromStdString(second))
{
}

void CLMBookReference::SetStrongReference(const std::string& number, const std::string& display)
{
    m_kind = Kind::Strong;
    m_first = QString::fromStdString(number);
    m_second = QString::fromStdString(display);
    if (m_first.startsWith(u'h', Qt::CaseInsensitive))
        m_language = StrongLanguage::Hebrew;
    else if (m_first.startsWith(u'g', Qt::CaseInsensitive))
        m_language = StrongLanguage::Greek;
}
