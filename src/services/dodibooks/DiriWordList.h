/*
 * Gives a book's words by language and index, and the number of sections each stands in, from the
 * cDodiBook that it holds.
 */
#pragma once

#include "books/WordList.h"
#include "voldata/DodiBook.h"

/// The words of a DODI book.
class CLMBookWordListDIRI : public CLMBookWordList
{
public:
    explicit CLMBookWordListDIRI(cDodiBook book)
        : m_book(std::move(book))
    {
    }

    std::vector<int> GetLanguages() const override;
    int GetWordCount(int language) const override;
    QString GetWord(int language, int index) const override;
    int CountSections(int language, int index) const override;

private:
    const cDodiBook m_book;
};
