#pragma once

#include "locations/Ids.h"

#include <QRegularExpressionMatch>

#include <optional>
#include <string>
#include <string_view>

/// The forms of links in books and pages. "Sync" links come from the program's earlier book formats, "Zid" links from
/// ZID books.
enum class ELinkKind {
    Empty = 0,
    Web = 1,
    Mail = 2,
    Section = 3,
    Glossary = 4,
    Media = 5,
    Strong = 6,
    Verses = 7,
    SyncVerses = 8,
    SyncGlossary = 9,
    SyncWord = 10,
    File = 11,
    SyncBook = 12,
    ZidVerse = 13,
    ZidWord = 14,
    ZidStrong = 16,
    ZidMedia = 17,
    ZidGlossary = 18,
    Internal = 19,
    Unknown = 20,
};

/// Tells what form a link has, and takes it apart.
class CLMLinkInfo
{
public:
    /// False for a form that the program doesn't know.
    bool Parse(std::string_view text);

    ELinkKind GetKind() const { return m_kind; }
    /// A part by its name in the pattern of the kind; 0 or empty when the link lacks it.
    std::int32_t GetNumber(QStringView part) const { return m_parts.captured(part).toInt(); }
    std::string GetText(QStringView part) const { return m_parts.captured(part).toStdString(); }

private:
    ELinkKind m_kind = ELinkKind::Unknown;
    QRegularExpressionMatch m_parts;
};

/// The internal address of what a link in the given book leads to. Nothing when the link needs no change: it is one
/// already, leads outside, or has no known form.
std::optional<std::string> ConvertBookLinkToUrl(std::string_view link, lm::BookId book);

/// The text of a book for a page that has texts of several: its footnotes, pictures and sections stay those of the
/// book.
std::string NameBookInLinks(const std::string& html, lm::BookId book);
