#pragma once

#include "web/HtmlView.h"

namespace lm
{

/// A page that follows the other windows. Behind others it loads nothing until it can be seen.
class ParallelPage : public CLMHtmlView
{
public:
    using CLMHtmlView::CLMHtmlView;

    void Navigate(const std::string& url) override;
    /// The address of what is shown, or will be as soon as the page is seen.
    const std::string& GetAddress() const { return m_address; }
    /// Nobody has seen it yet.
    bool IsWaiting() const { return m_isWaiting; }
    /// After a change of what the address leads to.
    void Renew();

protected:
    /// Once the page can be seen.
    virtual void Load(const std::string& url) { CLMHtmlView::Navigate(url); }
    void showEvent(QShowEvent* event) override;

private:
    std::string m_address;
    bool m_isWaiting = false;
};

} // namespace lm
