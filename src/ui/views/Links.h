#pragma once

#include "core/Settings.h"

#include <string>

class CLMDocBase;

// What a link in a page leads to, as the user's preferences for its kind of link say. Addresses are internal ones, as
// CLMView::GetLinkTarget() makes them; panes pop up at the pointer.

/// Of a link as it is written in a page, in any of the forms that books know.
std::string GetLinkTarget(const QString& link);

/// For pages that belong to no book. True when the page itself is to go there.
bool OpenUrl(const std::string& url);

/// For pages that come from outside, such as articles of a feed. They lead to the web and to places in books: to no
/// file, and to nothing else of the reader's.
void FollowLinkFromOutside(const QString& address);
/// Whether the address is that of a passage or a section.
bool IsPlaceInBooks(const std::string& url);

/// For a click in a document's page. True when that window is to go there.
bool OpenLinkFromBookView(CLMDocBase* document, const std::string& url);

/// For a pointer that rests on a link.
void ShowLinkHoverInfo(const CLMDocBase* document, const std::string& url);

/// What the status bar says of a link: the passage or the word that it leads to, or its address on the web.
QString DescribeLink(const std::string& url);

/// The user's policy for the link, with m_bInCurrentBook worked out. The document may be null.
CLMLinkPolicy GetLinkPolicyForUrl(const CLMDocBase* document, const std::string& url);
