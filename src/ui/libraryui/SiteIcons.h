#pragma once

#include <QIcon>

#include <functional>
#include <string>

// The small pictures of web sites, in menus, ribbon and library. They are kept in the user's archive. The program calls
// on no site by itself: it asks for the picture when the reader goes there.

/// Empty when the address has no host.
std::string GetUrlHostName(const std::string& url);
/// The name in the archive.
std::string GetFaviconEntryName(const std::string& host);

/// That of all sites until the host's own is there.
QIcon LoadFaviconIcon(const std::string& host);
/// Fetches it in the background, if it isn't there yet. Only then, and when it has come, `arrived` is called, in the
/// life of `receiver`.
void FetchFavicon(const std::string& url, QObject* receiver, std::function<void()> arrived);
