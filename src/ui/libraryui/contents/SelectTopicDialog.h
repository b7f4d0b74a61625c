#pragma once

#include "books/Book.h"
#include "kit/VistaDialog.h"

class CLMTOCTree;

/// Chooses a section of a book from its contents.
class CLMSelectTopicDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMSelectTopicDialog(const CLMBook& book, QWidget* parent = nullptr);

    /// The address of the section, and what it is called.
    const std::string& GetSelectedTopic() const { return m_url; }
    const QString& GetTitle() const { return m_title; }

    void accept() override;

private:
    const CLMBook& m_book;
    CLMTOCTree* m_topics;
    std::string m_url;
    QString m_title;
};
