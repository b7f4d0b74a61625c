#pragma once

#include "books/BookCache.h"
#include "web/HtmlView.h"

class CLMBookLocation;

/// A window on a book: shows its pages, and knows the section that the reader is at.
class CLMView : public CLMHtmlView
{
    Q_OBJECT

public:
    explicit CLMView(CLMBookCache& books, QWidget* parent = nullptr);

    /// Shows any address. Where there is nothing to show, the page says why.
    void Open(const std::string& url);
    /// The address that a link of the book leads to; links may take any of the forms that older books know.
    std::string GetLinkTarget(const std::string& link) const;
    void GoToSection(std::int32_t key);

    /// Null before the first book, and when the last one couldn't be opened.
    const CLMBookPtr& GetBook() const { return m_book; }
    std::int32_t GetSection() const { return m_section; }
    /// Such as "Genesis 1"; empty without a book.
    QString GetSectionTitle() const;
    /// From which Open() comes back here; empty without a book.
    std::string GetAddress() const;
    bool HasNextPage() const;
    bool HasPreviousPage() const;

    void GoNextPage() override;
    void GoPrevPage() override;
    void AnchorChanged(const std::string& anchor) override;
    std::string GetDefaultAnchor() override;

signals:
    void bookChanged();
    void sectionChanged(std::int32_t key);

private:
    void OpenBook(const CLMBookLocation& location);
    void SetSection(std::int32_t key);

    CLMBookCache& m_books;
    CLMBookPtr m_book;
    std::shared_ptr<CLMBookStructure> m_structure;
    std::int32_t m_section = 0;
};
