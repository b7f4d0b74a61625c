/*
 * Gives the sections of a book addresses by their subjects and finds them again where the keys
 * differ. Sections indexes a whole structure by what subjectOf returns; placeOf on one printing
 * writes a tab-separated string that find on another reads back, so the two must agree on the
 * order of its parts. An index is filled in its constructor and only read afterwards. The other
 * functions use the same structure to mark verses in a passage, find the ends of chapters and
 * judge by date whether a devotional is at today's page.
 */
#include "books/Subjects.h"

#include "books/Book.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"

#include <QRegularExpression>
#include <QUrl>

#include <ranges>

namespace lm
{

namespace
{

/// What is left of a title when a new edition has "Grace." where there was "GRACE"; empty for verses.
std::string lettersOf(const std::string& subject)
{
    static const QRegularExpression others("[^\\p{L}\\p{M}\\p{N}]+");
    // Split at its slashes, the address has the title as its sixth piece, behind "lm:", an empty
    // one, "word" and two more. It is decoded only afterwards, so that an escaped slash in the
    // title can't split it.
    const QByteArray title =
        subject.starts_with("lm://word/") ? QByteArray::fromStdString(subject).split('/').value(5) : QByteArray();
    return QUrl::fromPercentEncoding(title).toCaseFolded().replace(others, " ").trimmed().toStdString();
}

/// Of an attribute, between its quotation marks.
std::string_view valueIn(std::string_view tag, std::string_view attribute)
{
    const std::size_t at = tag.find(attribute);
    if (at == tag.npos || at + attribute.size() >= tag.size())
        return {};
    const std::string_view value = tag.substr(at + attribute.size() + 1);
    return value.substr(0, value.find(tag[at + attribute.size()]));
}

} // namespace

std::string subjectOf(const CLMBookStructure& structure, std::int32_t key)
{
    using Kind = CLMBookReference::Kind;
    // A section about several verses gets the address of the first; one without a reference gets
    // that of its title, and any other reference is kept as it is.
    auto subject = structure.GetReference(key);
    const BCV& verse = subject->GetRange().start;
    if (subject->GetKind() == Kind::None)
        subject = std::make_shared<CLMBookReference>(structure.GetTitle(key));
    else if (subject->GetKind() == Kind::Verses) // whatever the book is called in this printing
        subject = std::make_shared<CLMBookReference>(BCV(verse.b, verse.c, verse.v));
    return CLMBookLocation(subject).GetURL();
}

std::string looseSubject(const std::string& subject)
{
    const std::string letters = lettersOf(subject);
    return letters.empty() ? subject : letters;
}

QString titleOfSeries(const CLMBookInformation& book)
{
    // "Morning Light 2024" becomes "Morning Light", but a year such as 1850 stays.
    static const QRegularExpression year(QStringLiteral("\\b(?:19|20)\\d\\d\\b"));
    return QString::fromStdString(book.GetTitle()).remove(year).simplified();
}

std::optional<std::int32_t> findSubject(const CLMBookStructure& structure, const std::string& subject, std::int32_t key)
{
    // Where the key still fits, the index of the whole book needn't be built.
    return subjectOf(structure, key) == subject ? key : Sections(structure).find(subject, key);
}

std::string subjectIn(const std::string& place)
{
    return place.substr(0, place.find('\t'));
}

Sections::Sections(const CLMBookStructure& structure)
{
    for (std::int32_t page = 0; page >= 0; page = structure.FindNextPageKey(page)) {
        // Small books have all their sections on the page of their title, which is said to have none.
        const auto [first, last] = structure.GetPageRange(page == 0 && structure.GetPageRange(1).first == 0 ? 1 : page);
        for (std::int32_t key = first; key <= last; ++key) {
            m_subjects[key] = subjectOf(structure, key);
            m_keys[m_subjects[key]].push_back(key);
        }
    }
    // Titles and headings are kept only where a subject has several sections, since only there
    // must find choose.
    for (const Keys& same : std::views::values(m_keys))
        for (const std::int32_t key : same.size() > 1 ? same : Keys()) {
            m_titles[key] = structure.GetTitle(key).simplified().toStdString();
            if (structure.IsHeading(key) && !structure.HasKey(key))
                m_headings.insert(key);
        }
    // A second subject with the same letters empties the entry but leaves it there, so that a
    // third doesn't pass for the first. Subjects without letters, such as verses, all meet under
    // the empty key, which goes at the end.
    for (const std::string& subject : std::views::keys(m_keys))
        if (const auto [alike, isFirst] = m_alike.try_emplace(lettersOf(subject), subject); !isFirst)
            alike->second.clear();
    m_alike.erase(std::string());
}

const Sections::Keys& Sections::about(const std::string& subject) const
{
    static const Keys none;
    // The exact subject goes first; the letters count only when it is absent and one subject alone
    // has them.
    auto found = m_keys.find(subject);
    if (found == m_keys.end())
        if (const auto alike = m_alike.find(lettersOf(subject)); alike != m_alike.end())
            found = m_keys.find(alike->second);
    return found == m_keys.end() ? none : found->second;
}

bool Sections::isAlone(const std::string& place) const
{
    return about(subjectIn(place)).size() == 1;
}

std::string Sections::placeOf(std::int32_t key) const
{
    const auto own = m_subjects.find(key);
    if (own == m_subjects.end())
        return {};
    const Keys& same = about(own->second);
    auto before = own;
    while (before != m_subjects.begin() && !isAlone(before->second))
        --before;
    if (same.size() == 1)
        return own->second;
    // A new edition may have another title.
    const std::string start = before == m_subjects.begin() ? std::string() : before->second;
    const auto after = std::find_if(own, m_subjects.end(), [this](const auto& other) { return isAlone(other.second); });
    // With sermon A at key 10, an introduction at 11, sermon B at 12 and another introduction at
    // 13, the place of 13 has B before it, nothing behind it and the number 0, as none of its kind
    // stands between 12 and 13.
    const auto number =
        std::ranges::count_if(same, [&](std::int32_t other) { return other > before->first && other < key; });
    return own->second + '\t' + start + '\t' + (after == m_subjects.end() ? std::string() : after->second) + '\t' +
           std::to_string(number) + '\t' + m_titles.at(key);
}

std::optional<std::int32_t> Sections::find(const std::string& place, std::int32_t key) const
{
    const QStringList parts = QString::fromStdString(place).split(u'\t');
    const auto only = [&](int part) {
        const Keys& keys = about(parts.value(part).toStdString());
        return keys.size() == 1 ? std::optional(keys.front()) : std::nullopt;
    };
    Keys keys = about(parts[0].toStdString());
    // A book, its first chapter and verse follow each other: they need no preface before them. Each sermon's
    // introduction needs its sermon.
    const auto areTogether = [&] {
        if (keys.size() < 2)
            return false;
        const auto [first, last] = std::ranges::minmax(keys);
        return std::none_of(m_subjects.find(first), m_subjects.find(last),
                            [this](const auto& other) { return isAlone(other.second); });
    };
    // An empty second part means that the place had no landmark before it, so the search begins at
    // key 0.
    const bool needsNone =
        parts.size() > 1 && (parts[1].isEmpty() || (about(parts[1].toStdString()).empty() && areTogether()));
    if (const auto before = needsNone ? std::optional(0) : only(1)) {
        const auto after = only(2);
        std::erase_if(keys, [&](std::int32_t other) { return other < *before || (after && other > *after); });
        const std::string title = parts.value(4).toStdString();
        const auto hasTitle = [&](std::int32_t other) {
            const auto found = m_titles.find(other);
            return !title.empty() && found != m_titles.end() && found->second == title;
        };
        // Between the landmarks a title that fits only one section decides; else the stored number
        // picks one in the order of the index, held to the last if this printing has fewer.
        if (std::ranges::count_if(keys, hasTitle) == 1)
            return *std::ranges::find_if(keys, hasTitle);
        if (!keys.empty())
            return keys[std::min(std::size_t(parts.value(3).toInt()), keys.size() - 1)];
    } else if (parts.size() > 1 && about(parts[1].toStdString()).empty()) {
        return std::nullopt; // with its day or sermon: the evening of another day isn't this one
    }
    const auto isHeading = [this](std::int32_t other) { return m_headings.contains(other); };
    // Headings go only if something else is left; otherwise a subject that has nothing but
    // headings would find no section.
    if (parts.size() == 1 && !std::ranges::all_of(keys, isHeading))
        std::erase_if(keys, isHeading);
    // Key 0 leads to the start of the book, whatever its title is now.
    if (keys.empty())
        return key == 0 ? std::optional(0) : std::nullopt;
    // Of two equally near the one listed first is taken: with 10 and 20 about it, key 15 gives 10.
    return *std::ranges::min_element(keys, {}, [key](std::int32_t other) { return std::abs(other - key); });
}

std::string passageOf(const CLMBook& book, const BCVRange& passage)
{
    const CLMMemBufPtr content = book.GetRangeContent(passage);
    const auto structure = book.GetStructure();
    const BookId id = book.GetInformation()->GetBookId();
    const std::string text = content ? NameBookInLinks(content->ToString(), id) : std::string();
    std::int32_t section = structure->FindKey(CLMBookReference(passage.start), true).value_or(0);
    bool isFirst = true;
    const auto find = [&](std::string_view anchor) {
        const std::string name(valueIn(anchor, "name="));
        const std::string key = name == "SyncTree" ? std::string(valueIn(anchor, "id=")) : name;
        // The name is read relative to the section reached so far, so the anchors must be taken in
        // the order of the text.
        const std::optional<std::int32_t> found = structure->ParseAnchor(key, section);
        // The verse may begin in the chapter before, where other Bibles have it in this one.
        const auto before = std::exchange(isFirst, false)
                                ? structure->ParseAnchor(key, structure->GetPageRange(section).first - 1)
                                : std::nullopt;
        // From section 100, a verse found at 98 wins over one at 130.
        if (found && before && section - *before < std::abs(*found - section))
            return before;
        // Some books count anew in each chapter.
        return found && *found < section ? structure->ParseAnchor(key, structure->GetPageRange(section).last + 1)
                                         : found;
    };
    std::string named;
    std::size_t done = 0;
    for (std::size_t at = text.find("<a name="); at != text.npos; at = text.find("<a name=", at)) {
        const std::size_t end = std::min(text.find('>', at), text.size());
        if (const auto key = find(std::string_view(text).substr(at, end - at))) {
            section = *key;
            // The attribute goes in front of the closing bracket; an anchor that leads nowhere is
            // copied unchanged with the text that follows it.
            named.append(text, done, end - done) += " data-verse=\"" + MakeBookUrl(id, section, {}) + '"';
            done = end;
        }
        at = end;
    }
    return named.append(text, done);
}

BCV findFirst(const CLMBookStructure& structure, BCV verse)
{
    const std::optional<std::int32_t> key = structure.FindKey(CLMBookReference(verse), true);
    // Where the section found has verse 0, 3:16 becomes 3:1.
    const BCV found = key ? structure.GetReference(*key)->GetRange().start : BCV();
    if (found.b != 0 && found.v == 0)
        verse.v = 1;
    return verse;
}

std::vector<BCV> findLastVerses(const CLMBookStructure& structure)
{
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t> chapters;
    const auto parts = structure.GetChildKeys(0);
    // The walk ends when GetNextKey gives back the key it was asked about.
    for (std::int32_t key = parts.empty() ? 0 : parts.front().key, before = -1; key != before;
         before = std::exchange(key, structure.GetNextKey(key))) {
        const BCV verse = structure.GetReference(key)->GetRange().start;
        // Verse 0 has to be passed over, or a chapter's name would add an entry that ends at 0.
        if (std::uint32_t* const last = verse.v ? &chapters[{verse.b, verse.c}] : nullptr)
            *last = std::max(*last, verse.v);
    }
    std::vector<BCV> ends;
    for (const auto& [chapter, verse] : chapters)
        ends.emplace_back(chapter.first, chapter.second, verse);
    return ends;
}

bool isLeftForToday(const CLMBook& book, std::int32_t key, QDate day)
{
    if (book.GetInformation()->GetSyncType() != SyncType::Date)
        return false;
    if (book.GetInformation()->GetCategory() == ebcUserBooks)
        return true;
    constexpr int around = 7, year = 366;
    // Both dates are moved to 2000, a leap year, so that 29 February exists.
    const auto placeInYear = [](QDate date) { return QDate(2000, date.month(), date.day()).dayOfYear(); };
    const QDate shown = book.GetStructure()->GetReference(key)->GetDate();
    // 30 December and 2 January are days 365 and 2, thus 363 apart, or 3 around the turn of the
    // year. A section without a date counts as 183 days away and so never as today's.
    const int days = shown.isValid() ? std::abs(placeInYear(shown) - placeInYear(day)) : year / 2;
    return std::min(days, year - days) <= around;
}

std::string lastingAddress(const CLMBook& book, std::int32_t key)
{
    const auto information = book.GetInformation();
    // What the reader writes himself keeps its keys, whatever he calls it.
    const bool isOwn = information->GetCategory() == ebcUserBooks;
    return MakeBookUrl(information->GetBookId(), key, isOwn ? std::string() : subjectOf(*book.GetStructure(), key));
}

} // namespace lm
