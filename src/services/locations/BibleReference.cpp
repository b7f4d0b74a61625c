/*
 * Orders and prints verses, tests ranges for overlap and builds references of several kinds. Each
 * way of making a CLMBookReference sets m_kind together with the fields that this kind uses.
 */
#include "locations/BibleReference.h"

namespace
{

/// A whole chapter or book is before none of its verses.
bool isBefore(const BCV& verse, const BCV& other)
{
    if (verse.b != other.b)
        return verse.b < other.b;
    // A 0 on either side ends the comparison as "not before": 1,0,0 is neither before nor behind
    // 1,3,5.
    if (verse.c != other.c)
        return verse.c != 0 && other.c != 0 && verse.c < other.c;
    return verse.v != 0 && other.v != 0 && verse.v < other.v;
}

} // namespace

std::string BCV::ToString() const
{
    return std::to_string(b) + ',' + std::to_string(c) + ',' + std::to_string(v);
}

bool BCVRange::Overlaps(const BCVRange& other) const
{
    // A range without an end consists of its start alone.
    const BCV& last = end.IsEmpty() ? start : end;
    const BCV& otherLast = other.end.IsEmpty() ? other.start : other.end;
    // Sharing one verse is enough: 1,1,5 to 1,1,10 overlaps 1,1,10 to 1,2,3.
    return !isBefore(last, other.start) && !isBefore(otherLast, start);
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

// A path leaves m_first empty; its two parts go to m_second and m_third.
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
    // The leading letter tells the language in either case, so "H430" and "h430" are both Hebrew.
    // Without "h" or "g", m_language keeps its value.
    if (m_first.startsWith(u'h', Qt::CaseInsensitive))
        m_language = StrongLanguage::Hebrew;
    else if (m_first.startsWith(u'g', Qt::CaseInsensitive))
        m_language = StrongLanguage::Greek;
}
