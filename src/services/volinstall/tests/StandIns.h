#pragma once

#include "books/BookFactory.h"

#include <QByteArray>

/// Stands in for books of all kinds. The file holds what it says about itself, as "7 Some title", or "7.2 Some title"
/// in its second edition; anything else is a damaged book, and "kill" one that ends the program.
class StandInBook : public CLMBook
{
public:
    void Open(const CLMLibraryLocation& location) override;
    CLMMemBufPtr GetContent(const CLMLocation&, CLMPageRequest) const override { return nullptr; }
    bool CanDisplay(const CLMLocation&) const override { return false; }
    CLMMemBufPtr GetRangeContent(const BCVRange&) const override { return nullptr; }
    std::shared_ptr<const CLMBookInformation> GetInformation() const override { return m_information; }
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return nullptr; }

private:
    std::shared_ptr<const CLMBookInformation> m_information;
};

CLMBookFactory standInFactory();

struct PackedFile {
    QByteArray name;
    QByteArray bytes;
    const char* password = nullptr;
};
/// A book package as other systems write them.
void writePackage(const QString& path, const std::vector<PackedFile>& files);
