// What bookmarks and highlights add to the time until a page is ready, and whether another kind of page takes a new
// process of the engine.

#include "base/Resources.h"
#include "locations/InternalUrl.h"
#include "markup/PageFrames.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "web/HtmlView.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>

#include <algorithm>
#include <cstdio>
#include <unistd.h>

namespace
{

constexpr int verses = 176; // as many as the longest chapter has
constexpr int wordsOfVerse = 14;
constexpr int marks = 300;

/// One long chapter under every address.
class Chapter : public ILMProtocolHandler
{
public:
    Chapter()
    {
        m_page = LoadBookPageHeadBible()->bytes();
        for (int verse = 1; verse <= verses; ++verse) {
            const QByteArray number = QByteArray::number(verse);
            m_page += "<a name=\"" + number + "\"><sup>" + number + "</sup></a> ";
            for (int word = 0; word < wordsOfVerse; ++word)
                m_page += "word" + QByteArray::number(word) + ' ';
            m_page += "<br>";
        }
        m_page += LoadBookPageTail()->bytes();
    }

    CLMMemBufPtr GetPage(std::string_view url) override
    {
        const QString address = QString::fromUtf8(url.data(), url.size());
        return address.startsWith("lm://internal/") ? LoadResourceByName(address.section('_', 1))
                                                    : std::make_shared<CLMMemBuf>(m_page);
    }

private:
    QByteArray m_page;
};

class Reader : public CLMHtmlView
{
public:
    std::vector<lm::PageMark> GetBookmarks() override { return shown; }

    /// Until the page is loaded, its marks are drawn, and it has laid itself out.
    double open(const std::string& url)
    {
        QEventLoop loop;
        const auto connection = connect(this, &QWebEngineView::loadFinished, &loop, [&] {
            // Reading offsetHeight forces the engine to finish its layout before the answer comes
            // back, so the loop ends with a page laid out and not merely loaded.
            page()->runJavaScript("document.body.offsetHeight", [&](const QVariant&) { loop.quit(); });
        });
        QElapsedTimer timer;
        timer.start();
        Navigate(url);
        loop.exec();
        disconnect(connection);
        return timer.nsecsElapsed() / 1e6;
    }

    std::vector<lm::PageMark> shown;
};

std::vector<lm::PageMark> makeMarks()
{
    std::vector<lm::PageMark> list;
    for (int i = 0; i < marks; ++i) {
        // Multiplies before dividing, to spread the marks evenly over 2464 words: mark 1 is at 1 +
        // 2464 / 300 = 9, the last one at 2456.
        const int word = 1 + i * verses * wordsOfVerse / marks;
        lm::PageMark mark{.id = i, .colour = 0x0080FFFF, .name = "A mark"};
        if (i % 2)
            mark.position = word;
        else
            std::tie(mark.start, mark.end) = std::pair(word, word + 4);
        list.push_back(mark);
    }
    return list;
}

double median(std::vector<double> times)
{
    // Puts only the middle value in its place, index 10 of 21. The list must not be empty; it is a
    // copy, so the caller's order stays.
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
}

} // namespace

int main(int argc, char** argv)
{
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // Qt WebEngine wants custom schemes registered before the application object exists.
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    Chapter chapter;
    CLMMemBufMap store;
    lm::serveWebPages(chapter, store);

    Reader reader;
    reader.resize(900, 800);
    reader.show();
    const std::vector<lm::PageMark> list = makeMarks();
    std::vector<double> plain, marked;
    // Plain pages take the even sections and marked ones the odd, such as 6 and 7 in round 3. No
    // address comes twice, and both kinds meet the same changes in the machine's load.
    for (int section = 0; section < 21; ++section) {
        reader.shown.clear();
        plain.push_back(reader.open(MakeBookUrl(lm::BookId(1), 2 * section, "x")));
        reader.shown = list;
        marked.push_back(reader.open(MakeBookUrl(lm::BookId(1), 2 * section + 1, "x")));
    }
    std::printf("page without marks      %6.1f ms\n", median(plain));
    std::printf("with %d marks          %6.1f ms, %.1f ms more\n", marks, median(marked),
                median(marked) - median(plain));

    const qint64 process = reader.page()->renderProcessPid();
    for (const char* url :
         {"lm://search/default/1/2/3/4", "lm://bcv/default/1/1/1/1/1/1/1//", "lm://memory/default/1"}) {
        const double time = reader.open(url);
        std::printf("%-35s %6.1f ms, %s process\n", url, time,
                    reader.page()->renderProcessPid() == process ? "the same" : "ANOTHER");
    }
    return 0;
}
