// Shows a PDF file in a window of Qt's, 5 or 6, below a line of the program's own that finds words in it.
#include <QtWidgets>

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/PDFViewCtrl.h"

using namespace vnx;

namespace {

/// The viewer among a program's widgets: take it as it is.
class ViewerArea : public QWidget {
public:
    explicit ViewerArea(QWidget* parent) : QWidget(parent) {
        setFocusPolicy(Qt::StrongFocus);
        m_viewer.LeaveKeyboard();  // until this widget has it
        PDF::PDFViewCtrl::SetHostEventProc([](void*) { QCoreApplication::processEvents(); }, nullptr);
        qApp->installEventFilter(this);
        startTimer(10);
    }

    PDF::PDFViewCtrl m_viewer{winId()};

protected:
    void resizeEvent(QResizeEvent*) override {
        const QSize pixels = size() * devicePixelRatioF();
        m_viewer.OnSize(0, 0, pixels.width(), pixels.height());
    }

    /// Qt doesn't hear that a press in the viewer takes the keyboard, nor that one on a tool takes it from there.
    void timerEvent(QTimerEvent*) override {
        QWidget* const chosen = window()->focusWidget();
        if (chosen != this && m_viewer.WantsKeys()) {
            if (!m_was_chosen)
                setFocus();
            else if (qobject_cast<QMenuBar*>(chosen))
                m_viewer.LendKeyboard();  // who has looked into a menu writes on
            else
                m_viewer.LeaveKeyboard();
        }
        m_was_chosen = chosen == this;
        if (!hasFocus() || QApplication::activePopupWidget())
            m_rounds = e_rounds_to_wait;
        else if (m_rounds >= 0 && !m_viewer.IsKeyboardElsewhere() && m_rounds-- == 0)
            m_viewer.SetFocus();
        PDF::PDFViewCtrl::PumpEvents();  // last: it may handle events of Qt's, too, by which this widget is deleted
    }

    bool eventFilter(QObject*, QEvent* event) override {
        const bool is_press = event->type() == QEvent::MouseButtonPress;
        if (is_press || event->type() == QEvent::KeyPress)
            TakeText(QClipboard::Clipboard);
        if (is_press && static_cast<QMouseEvent*>(event)->button() == Qt::MiddleButton)
            TakeText(QClipboard::Selection);
        if (event->type() == QEvent::MouseButtonRelease)
            m_rounds = e_rounds_to_wait;
        return false;
    }

private:
    /// Who pastes in Qt waits for the text, which the viewer can't hand over meanwhile.
    static void TakeText(QClipboard::Mode place) {
        const std::string text = PDF::PDFViewCtrl::GetCopiedText(place == QClipboard::Selection);
        if (!text.empty())
            QApplication::clipboard()->setText(QString::fromStdString(text), place);
    }

    /// A window that a tool or a menu opens gets the keyboard first.
    static constexpr int e_rounds_to_wait = 10;
    int m_rounds = 0;  ///< Until the viewer gets the keyboard back. -1: it has it.
    bool m_was_chosen = false;
};

class Window : public QMainWindow {
public:
    Window() {
        auto* const line = new QLineEdit;
        addToolBar("Find")->addWidget(line);
        connect(line, &QLineEdit::returnPressed, this,
                [=, this] { m_area->m_viewer.FindTextAsync(UString::FromUtf8(line->text().toStdString())); });
        setCentralWidget(m_area);
        resize(900, 1000);
    }

    ViewerArea* const m_area = new ViewerArea(this);

protected:
    /// While this event is handled, Qt would close the window at a second one.
    void closeEvent(QCloseEvent* event) override {
        event->ignore();
        QTimer::singleShot(0, this, [this] {
            if (m_area->m_viewer.AskToSave())
                QCoreApplication::exit();
        });
    }
};

}  // namespace

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 1, "qtviewer FILE.pdf");
    qputenv("QT_QPA_PLATFORM", "xcb");  // the viewer needs X11, which Wayland's desktops have, too
    const QApplication application(argc, argv);
    Corvix::Initialize();
    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile()));  // outlives the viewer
    Window window;
    window.setWindowTitle(QString::fromStdString(arguments.GetFile()));
    window.show();
    if (!window.m_area->m_viewer.SetDoc(doc))
        throw std::runtime_error("the file can't be shown");
    return QApplication::exec();
} catch (const std::exception& error) {
    return Fail(error);
}
