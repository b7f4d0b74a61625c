#pragma once

#include "base/MemBuf.h"
#include "web/External.h"
#include "web/HitInfo.h"

#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>
#include <QWebEngineView>

#include <functional>

namespace lm
{
class HtmlPage;
}

/// Shows pages of the program. Whatever the reader does in one reaches the view: as a signal, or as a call of
/// CLMExternalImpl that derived views answer. Outside pages belong into a view that has an lm::OutsidePage.
class CLMHtmlView : public QWebEngineView, public CLMExternalImpl
{
    Q_OBJECT

public:
    using Answer = std::function<void(const QVariant&)>;

    using MakePage = lm::HtmlPage* (*)(CLMHtmlView&);

    explicit CLMHtmlView(QWidget* parent = nullptr);
    /// With another page than that for the program's own.
    CLMHtmlView(QWidget* parent, MakePage makePage);
    ~CLMHtmlView() override;

    /// An address as the program writes it, such as lm://book/default/1/2/x.
    virtual void Navigate(const std::string& url);
    /// Goes on to a page from which the engine knows no way back. Where only the text differs from the page shown, it
    /// is exchanged in its frame, which takes a fraction of the time; this too begins with loadStarted() and ends with
    /// loadFinished().
    void GoOn(const std::string& url);
    /// After a change of what the style sheet says. Pages stay as they are, with all that is being written in them.
    static void ShowNewStyles();
    /// The same for this page alone.
    void TakeNewStyles();
    /// What is written here has sizes of its own: all of them grow with the letters that the reader chooses, as does
    /// what has none. On paper they are as he wrote them.
    void GrowAsAWhole();
    /// Unless he turns the wheel with the Ctrl key.
    double GetUsualZoom() const;
    /// A page that has no address. It stays as long as the reader can go back to it.
    void ShowPage(CLMMemBufPtr page);
    /// Loads the page anew.
    void Reload();
    /// Whether the page shown is about to go: from the call that wants another until loadFinished().
    bool IsLoading() const { return m_isLoading; }
    /// Whether GoOn() can do that now: the page is there to stay, and has the colours that the reader wants.
    bool CanExchangeText() const;
    /// The address of the page shown.
    std::string GetURL() const;
    /// The address asked for last. Its page may not be there yet.
    const std::string& GetTarget() const { return m_target; }

    /// Runs a function of the page's script. The page answers later, unless its view has gone by then; with an invalid
    /// value when it has no such function. While a script call of the page is being answered it can't.
    void CallPageScript(const QString& function, const QVariantList& arguments = {}, Answer answer = {});
    /// The same for an answer that opens a window or waits for something. Until it ends, no page could go on.
    void AskPageScript(const QString& function, const QVariantList& arguments, Answer answer);
    void GetBodyInnerHtml(std::function<void(const QString&)> answer);

    /// To the clipboard, as formatted and as plain text.
    virtual void CopySelection();
    /// All of it, and what is selected stays.
    void CopyText();
    /// The title names the file, and stands above a text that doesn't begin with it. Where the text is from stands
    /// below each sheet.
    void Print(const QString& title = {}, const QString& source = {});
    void PrintPreview(const QString& title = {}, const QString& source = {});

    /// While the button is in sight above the page, Shift+Tab leads to it. A text may have hundreds of links.
    void SetOffer(QWidget* button) { m_offer = button; }
    QWidget* GetOffer() const { return m_offer && m_offer->isVisible() ? m_offer : nullptr; }

    /// Tells readers who don't see the page where they are.
    void DescribePage();
    /// He types where nothing is written.
    void AnswerTypist();
    /// Acts when the page has done what was pressed and clicked before, and has told of it. So do commands for what is
    /// selected, or for the reader's verse. What is typed by then waits, too.
    void AfterKeys(const std::function<void()>& act);
    /// Screen readers read the page that is loading, though the keys are elsewhere.
    void SayNextPage() { m_isAwaited = true; }
    /// In which most of the text is written, as "en"; empty when nobody knows.
    virtual QString GetLanguage() const { return QStringLiteral("en"); }

    /// What the page tells beyond the signals below.
    const CLMExternal& GetExternal() const;

    const CLMHtmlHitInfo& GetHitInfo() const { return m_hit; }
    bool HtmlHasTextSelection() const { return !m_hit.m_selectedText.isEmpty(); }
    void SelectAll();

signals:
    /// The address as it is written in the page, in any of the forms that books know.
    void linkClicked(const QString& address);
    /// Empty when the pointer leaves the link.
    void linkHovered(const QString& address);
    /// The pointer has rested on the link for as long as the reader's preferences say. Not when the page has moved
    /// under it, nor when a selection ended there.
    void linkRested(const QString& address);
    void contextMenuRequested(const QPoint& globalPosition);
    /// GetHitInfo() knows what is selected now.
    void selectionSettled();
    /// The reader types in the text, where nothing is written.
    void typedInVain();

protected:
    /// The engine's process has died, and with it the page.
    virtual void LoadAgain() { reload(); }
    void OnSelectionChange() override { emit selectionSettled(); }
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void childEvent(QChildEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    /// Pages don't open windows.
    QWebEngineView* createWindow(QWebEnginePage::WebWindowType) override { return nullptr; }

private:
    void beginLoading();
    void lookForText();
    void hoverLink(const QString& address);
    void letPointerRest();
    void offerSelection();
    void copyBy(const char* getForms);
    void forgetOldPages();
    void whenLoaded(const std::function<void()>& act);
    /// For lm::printView().
    std::function<void(const std::function<void()>&)> layOut(const QString& title);
    void askForHit(int times, const Answer& answer);
    void onProcessEnd(QWebEnginePage::RenderProcessTerminationStatus status);
    bool hasKeys() const;
    void sayPlace();
    void sayText();
    void saySelection();

    QPointer<QWidget> m_offer;
    QTimer m_hoverDelay;
    QTimer m_arrival; ///< he hears one place, however many he passes
    bool m_isAwaited = false;
    bool m_growsAsAWhole = false;
    QPoint m_restingPointer{-1, -1};
    std::string m_target;
    std::size_t m_colours = 0;
    bool m_isLoading = false;
    QTimer m_textLook; ///< while a page is being loaded
    QElapsedTimer m_sinceStart;
    int m_textSeen = 0;
    bool m_isTextEnough = false; ///< the page counts as loaded, though the engine still waits for a picture
    QElapsedTimer m_sinceDeath;
    CLMHtmlHitInfo m_hit;
    std::vector<std::uint32_t> m_storedPages;
    /// A page that goes answers all that it was asked, when its view has gone already.
    const std::shared_ptr<void> m_life = std::make_shared<char>();
    QObject m_keysHolds; ///< has those that wait for this page, and no more when it's gone
};
