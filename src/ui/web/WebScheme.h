#pragma once

#include "base/MemBuf.h"

#include <QUrl>

#include <string>

class CLMMemBufMap;
class ILMProtocolHandler;

namespace lm
{

/// How the browser engine reaches the pages of the program.
///
/// The engine starts a process for each host that it meets, so all pages are loaded from one: lm://book/default/1/2/x
/// as lm://page/book/default/1/2/x. Everybody else knows the first form only.

/// Before the application object is made.
void registerWebScheme();

/// Who answers from now on, for every view.
void serveWebPages(ILMProtocolHandler& handler, CLMMemBufMap& pages);
/// The engine asks by way of the event loop: while the program is busy with its first window, the page waits. These
/// return once the engine has asked for the page, or for all parts of it, or after a moment.
void letEngineAskForPage();
void letEngineAskForParts();
/// Nobody answers any longer. The engine may still ask when the last view has gone.
void stopServingWebPages();

/// The page at an address, as the engine would get it; null when there is none.
CLMMemBufPtr makeWebPage(const std::string& url);

/// The store in which views leave pages of their own.
CLMMemBufMap& pageStore();

QUrl toWebAddress(const std::string& url);
std::string fromWebAddress(const QUrl& address);

} // namespace lm
