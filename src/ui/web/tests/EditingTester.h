#pragma once

#include "PageTester.h"
#include "web/HtmlEditing.h"

/// Of tests that write in a page.
class EditingTester : public QObject
{
protected:
    /// Its text is "Peace", which is selected.
    void open();
    void type(const QString& text);
    /// What was to be shown is there, and the program knows what was written.
    bool settle();
    QString html();

    TestPages m_pages;
    std::unique_ptr<CLMHtmlView> m_view;
    HtmlEditing* m_editing = nullptr;
};
