#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"
#include "locations/Location.h"

#include <vector>

// The kinds of location that only carry a few values. Texts are UTF-8.

/// An entry of a book's glossary.
class CLMGlossaryLocation : public CLMLocation
{
public:
    CLMGlossaryLocation(lm::BookId book, std::int32_t entry, std::string word);

    lm::BookId GetBookId() const { return m_book; }
    std::int32_t GetEntry() const { return m_entry; }
    const std::string& GetWord() const { return m_word; }
    std::string GetURL() const override;

private:
    lm::BookId m_book;
    std::int32_t m_entry;
    std::string m_word;
};

/// The page that tells about another location, given by its address.
class CLMInfoLocation : public CLMLocation
{
public:
    CLMInfoLocation(std::string target, std::string anchor, std::string_view style);

    const std::string& GetTarget() const { return m_target; }
    const std::string& GetAnchor() const { return m_anchor; }
    std::string GetURL() const override;

private:
    std::string m_target;
    std::string m_anchor;
};

/// A PDF file; its address is the path.
class CLMPDFLocation : public CLMLocation
{
public:
    explicit CLMPDFLocation(std::string path)
        : CLMLocation(std::move(path))
    {
    }
};

/// A file on the disk.
class CLMFileLocation : public CLMLocation
{
public:
    explicit CLMFileLocation(std::string path)
        : m_path(std::move(path))
    {
    }

    const std::string& GetPath() const { return m_path; }

protected:
    CLMFileLocation(std::string path, std::string url)
        : CLMLocation(std::move(url))
        , m_path(std::move(path))
    {
    }

private:
    std::string m_path;
};

/// A resource of the program: its type, "_" and its name or number, such as "image_place.bmp".
class CLMInternalLocation : public CLMLocation
{
public:
    explicit CLMInternalLocation(std::string resource)
        : m_resource(std::move(resource))
    {
    }

    const std::string& GetResource() const { return m_resource; }

private:
    std::string m_resource;
};

/// A hit of a kept search run: in a section of a book, or in a note when there is no book.
class CLMSearchLocation : public CLMLocation
{
public:
    CLMSearchLocation(lm::RunKey run, lm::BookId book, std::int32_t sectionOrNote)
        : m_run(run)
        , m_book(book)
        , m_place(sectionOrNote)
    {
    }

    lm::RunKey GetRun() const { return m_run; }
    lm::BookId GetBookId() const { return m_book; }
    std::int32_t GetSection() const { return m_place; }
    std::int32_t GetNoteId() const { return m_place; }

private:
    lm::RunKey m_run;
    lm::BookId m_book;
    std::int32_t m_place;
};

/// An item of a feed; its address is the feed's text.
class CLMRssLocation : public CLMLocation
{
public:
    CLMRssLocation(std::string feed, std::int32_t item)
        : CLMLocation(std::move(feed))
        , m_item(item)
    {
    }

    const std::string& GetFeed() const { return m_strURL; }
    std::int32_t GetItem() const { return m_item; }

private:
    std::int32_t m_item;
};

/// The page about a book of the library.
class CLMBookPropertiesLocation : public CLMLocation
{
public:
    explicit CLMBookPropertiesLocation(lm::BookId book)
        : m_book(book)
    {
    }

    lm::BookId GetBookId() const { return m_book; }

private:
    lm::BookId m_book;
};

/// How a word is spoken.
class CLMPronounceLocation : public CLMLocation
{
public:
    explicit CLMPronounceLocation(std::uint32_t id)
        : m_id(id)
    {
    }

    std::uint32_t GetId() const { return m_id; }

private:
    std::uint32_t m_id;
};

/// A place on the web map, either marked with its name or on a map that follows the user's moves.
class CLMMapLocation : public CLMLocation
{
public:
    CLMMapLocation(double latitude, double longitude, std::int32_t zoom, bool interactive, std::string place)
        : m_latitude(latitude)
        , m_longitude(longitude)
        , m_zoom(zoom)
        , m_interactive(interactive)
        , m_place(std::move(place))
    {
    }

    double GetLatitude() const { return m_latitude; }
    double GetLongitude() const { return m_longitude; }
    std::int32_t GetZoom() const { return m_zoom; }
    bool IsInteractive() const { return m_interactive; }
    const std::string& GetPlace() const { return m_place; }
    std::string GetURL() const override;

private:
    double m_latitude;
    double m_longitude;
    std::int32_t m_zoom;
    bool m_interactive;
    std::string m_place;
};

/// A note; the hits of a search run are marked in it when one is given.
class CLMAnnotLibLocation : public CLMLocation
{
public:
    explicit CLMAnnotLibLocation(std::int32_t note, lm::RunKey run = {})
        : m_note(note)
        , m_run(run)
    {
    }

    std::int32_t GetNoteId() const { return m_note; }
    lm::RunKey GetRun() const { return m_run; }

private:
    std::int32_t m_note;
    lm::RunKey m_run;
};

/// The quick definition of a word.
class CLMQuickDefineLocation : public CLMLocation
{
public:
    explicit CLMQuickDefineLocation(std::string word, std::string strongsNumber = {})
        : m_word(std::move(word))
        , m_strongsNumber(std::move(strongsNumber))
    {
    }

    const std::string& GetWord() const { return m_word; }
    /// Empty unless the word came with one.
    const std::string& GetStrongsNumber() const { return m_strongsNumber; }
    std::string GetURL() const override;

private:
    std::string m_word;
    std::string m_strongsNumber;
};

/// An address of the web.
class CLMInternetLocation : public CLMLocation
{
public:
    explicit CLMInternetLocation(std::string url)
        : CLMLocation(std::move(url))
    {
    }
};

/// A page that a view has made and left in the page store.
class CLMMemLocation : public CLMLocation
{
public:
    explicit CLMMemLocation(std::uint32_t page)
        : m_page(page)
    {
    }

    std::uint32_t GetPage() const { return m_page; }

private:
    std::uint32_t m_page;
};

/// A verse or a word in a parallel book, or a verse in the program's own parallel view.
class CLMParallelLocation : public CLMLocation
{
public:
    explicit CLMParallelLocation(BCV verse);
    CLMParallelLocation(lm::BookId book, BCV verse, std::string word = {});
    CLMParallelLocation(lm::BookId book, std::string word);

    const BCV& GetBCV() const { return m_BCV; }
    const std::string& GetWord() const { return m_word; }
    /// -1 for the program's own parallel view.
    lm::BookId GetBookId() const { return m_lBookId; }

private:
    BCV m_BCV;
    std::string m_word;
    lm::BookId m_lBookId;
};

/// The morphology of a Greek word.
class CLMMorphoLocation : public CLMLocation
{
public:
    CLMMorphoLocation(QString inflected, QString code, QString lemma)
        : m_inflected(std::move(inflected))
        , m_code(std::move(code))
        , m_lemma(std::move(lemma))
    {
    }

    const QString& GetInflected() const { return m_inflected; }
    const QString& GetCode() const { return m_code; }
    const QString& GetThirdText() const { return m_lemma; }
    std::string GetURL() const override;

private:
    QString m_inflected;
    QString m_code;
    QString m_lemma;
};

/// What a reading plan has for a day or a part of it, in one book and in others beside it. The address names the first
/// book only.
class CLMDrpRangeLocation : public CLMLocation
{
public:
    CLMDrpRangeLocation(std::vector<BCVRange> passages, lm::BookId book, std::vector<std::int32_t> furtherBooks = {});

    const std::vector<BCVRange>& GetPassages() const { return m_passages; }
    lm::BookId GetBookId() const { return m_book; }
    const std::vector<std::int32_t>& GetFurtherBooks() const { return m_furtherBooks; }

private:
    std::vector<BCVRange> m_passages;
    lm::BookId m_book;
    std::vector<std::int32_t> m_furtherBooks;
};
