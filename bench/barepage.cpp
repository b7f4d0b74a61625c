// The least that a start can take: a bare window of the browser engine with the page that the program shows first.
//
//   barepage --write FILE BOOK    writes the page that starts at the book's first chapter, style sheet included
//   barepage FILE…                shows such pages side by side
//
// Then compare  painted --runs 10 barepage FILE  with  painted --runs 10 ../lm

#include "base/Resources.h"
#include "core/Settings.h"
#include "markup/DocumentStyleSheet.h"
#include "volcore/CoreDeco.h"

#include <QApplication>
#include <QSplitter>
#include <QWebEngineView>

#include <cstdio>
#include <unistd.h>

namespace
{

bool writePage(const char* file, const char* book)
{
    CCoreDeco reader;
    if (reader.BookOpen(book) != CCoreDeco::Result::Ok || reader.FileOpen() != CCoreDeco::Result::Ok)
        return false;
    const CLMSettings usual;
    const QByteArray style = LoadResourceByName("lmstyle.css")->bytes() + BuildDocumentStyleSheet(usual)->bytes();
    QByteArray head = LoadResourceById(516)->bytes();
    head = "<html><head><meta charset=utf-8><style>" + style + "</style></head>" + head.mid(head.indexOf("<body"));
    return CLMMemBuf(head + reader.TreeHtml(1) + LoadResourceById(199)->bytes()).WriteToFile(file);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc == 4 && qstrcmp(argv[1], "--write") == 0)
        return writePage(argv[2], argv[3]) ? 0 : 1;
    if (argc < 2) {
        std::fputs("barepage --write FILE BOOK | barepage FILE...\n", stderr);
        return 2;
    }
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    const QApplication application(argc, argv);
    QSplitter window;
    window.resize(1100, 800);
    for (int file = 1; file < argc; ++file) {
        auto* const view = new QWebEngineView;
        view->load(QUrl::fromLocalFile(argv[file]));
        window.addWidget(view);
    }
    window.show();
    return application.exec();
}
