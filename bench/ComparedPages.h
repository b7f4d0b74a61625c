#pragma once

#include "pages/ProtocolHandler.h"

#include <QUrl>

#include <algorithm>
#include <string>
#include <vector>

// For measurements that show the program's pages in the bare engine, too.

/// The page as a file, with its style sheet in it and without the program's scripts.
inline QUrl writePage(CLMProtocolHandler& handler, const std::string& url, const QString& path)
{
    QByteArray page = handler.GetPage(url)->bytes();
    page = "<html><head><meta charset=utf-8><style>" + handler.GetPage("lm://internal/html_lmstyle.css")->bytes() +
           "</style></head>" + page.mid(page.indexOf("<body"));
    CLMMemBuf(page).WriteToFile(path);
    return QUrl::fromLocalFile(path);
}

inline double median(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}
