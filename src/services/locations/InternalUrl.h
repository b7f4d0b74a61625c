#pragma once

#include "locations/BibleReference.h"
#include "locations/GospelLocation.h"
#include "locations/Ids.h"
#include "locations/Location.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>

/// Locations travel as text: "lm://", the kind, "/", the content style, and each argument after a "/". Texts are UTF-8,
/// numbers the same under every locale.

/// The address under which pages of the web map are loaded: this, then kind, style and arguments.
inline constexpr std::string_view webAlias = "http://lanternist/";

/// Makes the location that any address names: internal, of the web, or of a file. Null when it can't be understood.
CLMLocationPtr CreateLocationFromUrl(std::string_view url);

/// A blank becomes "+", everything but ASCII letters, digits and "." a "%" with two digits.
std::string UrlEncode(std::string_view text);
/// The reverse. Ends at a zero byte and at a "%" that lacks its digits.
std::string UrlDecode(std::string_view text);

/// The text, or HTML, whose internal addresses name books by the numbers that these have now.
std::string RenumberBooks(const std::string& text, const std::function<std::int32_t(std::int32_t)>& numberNow);
std::string RenumberBooks(const std::string& text, const std::map<std::int32_t, std::int32_t>& numbersNow);

std::string MakeBookUrl(lm::BookId book, std::int32_t section, std::string_view page,
                        const CLMContentStyle& style = CLMDefaultContent());
std::string MakeGlossaryUrl(lm::BookId book, std::int32_t entry, std::string_view word,
                            const CLMContentStyle& style = CLMDefaultContent());
std::string MakeBcvUrl(lm::BookId book, const BCVRange& range, std::string_view text,
                       const CLMContentStyle& style = CLMDefaultContent());
std::string MakeWordUrl(lm::BookId book, std::string_view word, std::string_view text,
                        const CLMContentStyle& style = CLMDefaultContent());
std::string MakeStrongUrl(lm::BookId book, std::string_view number, std::string_view display,
                          const CLMContentStyle& style = CLMDefaultContent());
std::string MakeMediaUrl(lm::BookId book, std::string_view path, std::string_view caption, std::string_view text,
                         const CLMContentStyle& style = CLMDefaultContent());
std::string MakePathUrl(lm::BookId book, std::string_view first, std::string_view second,
                        const CLMContentStyle& style = CLMDefaultContent());
std::string MakeDateUrl(lm::BookId book, QDate date, std::string_view text,
                        const CLMContentStyle& style = CLMDefaultContent());
std::string MakeInfoUrl(std::string_view target, std::string_view anchor,
                        const CLMContentStyle& style = CLMDefaultContent());
std::string MakeFileUrl(std::string_view path, const CLMContentStyle& style = CLMDefaultContent());
std::string MakePronounceUrl(std::uint32_t id, const CLMContentStyle& style = CLMDefaultContent());
std::string MakeParallelUrl(const BCV& verse, const CLMContentStyle& style = CLMDefaultContent());
std::string MakeParallelPlusUrl(lm::BookId book, const BCV& verse, std::string_view word,
                                const CLMContentStyle& style = CLMDefaultContent());
std::string MakeGospelUrl(CLMGospelPair pair, const CLMContentStyle& style = CLMDefaultContent());
std::string MakeGospelPlusUrl(lm::BookId book, CLMGospelPair pair, const CLMContentStyle& style = CLMDefaultContent());
std::string MakeSearchUrl(lm::RunKey run, lm::BookId book, std::int32_t sectionOrNote,
                          const CLMContentStyle& style = CLMDefaultContent());
std::string MakePropertiesUrl(lm::BookId book, const CLMContentStyle& style = CLMDefaultContent());
std::string MakeRssUrl(std::string_view feed, std::int32_t item, const CLMContentStyle& style = CLMDefaultContent());
/// At least one passage.
std::string MakeDrpRangeUrl(const std::vector<BCVRange>& passages, lm::BookId book,
                            const CLMContentStyle& style = CLMDefaultContent());
std::string MakeMorphoUrl(const QString& inflected, const QString& code, const QString& lemma,
                          const CLMContentStyle& style = CLMDefaultContent());
std::string MakeMapUrl(double latitude, double longitude, std::int32_t zoom, bool interactive, std::string_view place,
                       const CLMContentStyle& style = CLMDefaultContent());
std::string MakeAnnotLibUrl(std::int32_t note, const CLMContentStyle& style = CLMDefaultContent());
std::string MakeMemoryUrl(std::uint32_t page, const CLMContentStyle& style = CLMDefaultContent());
std::string MakeQuickDefineUrl(std::string_view word, std::string_view strongsNumber = {},
                               const CLMContentStyle& style = CLMDefaultContent());
