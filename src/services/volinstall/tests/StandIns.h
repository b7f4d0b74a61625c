#pragma once

#include "books/BookFactory.h"
#include "books/tests/BookStandIn.h"

#include <QByteArray>

/// Stands in for books of all kinds. The file holds what it says about itself, as "7 Some title", or "7.2 Some title"
/// in its second edition; anything else is a damaged book, and "kill" one that ends the program.
class SmallBook : public BookStandIn
{
public:
    void Open(const CLMLibraryLocation& location) override;
};

CLMBookFactory standInFactory();

struct PackedFile {
    QByteArray name;
    QByteArray bytes;
    const char* password = nullptr;
};
/// A book package as other systems write them.
void writePackage(const QString& path, const std::vector<PackedFile>& files);
