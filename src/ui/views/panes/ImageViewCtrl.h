#pragma once

#include "books/maps/MapContainer.h"

#include <QWidget>

class QLabel;
namespace lm
{
class PictureArea;
}

/// A picture with what it shows above it. It fits the window until the reader zooms it.
class CLMImageViewCtrl : public QWidget
{
    Q_OBJECT

public:
    CLMImageViewCtrl();

    void SetPicture(QImage picture, const QString& description);
    void SetDescription(const QString& description);
    /// In place of a picture.
    void SetProblem(const QString& description, const QString& problem);

private:
    void addCommand(const char* icon, const QString& text, const std::function<void()>& run);
    void show(const QString& description);
    void Copy() const;
    void Print();

    CLM9BitmapContainer m_picture;
    lm::PictureArea* m_area;
    QLabel* m_caption;
};
