#pragma once

#include <QMainWindow>

#include <memory>

namespace Velmora {

class FileDropController;

/// The main window. The user can drop files anywhere on it, even on text fields.
class MainWindow final : public QMainWindow {
public:
    MainWindow();
    ~MainWindow() override;

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void ShowDropZone(const QStringList& paths);
    void HideDropZone();

    std::unique_ptr<FileDropController> dropZone_;
};

} // namespace Velmora
