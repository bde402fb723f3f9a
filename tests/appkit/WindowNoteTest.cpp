/*
 * Checks that a note paints its background behind short text and behind text too long for its
 * 200-pixel window.
 */
#include "appkit/WindowNote.h"

#include "support/TestWorld.h"

namespace Velmora {

namespace {

class WindowNoteTest : public TestWorld {};

TEST_F(WindowNoteTest, ANoteThatIsWiderThanItsWindowKeepsItsBackground) {
    QWidget window;
    window.resize(200, 100);
    WindowNote note(window);
    window.show();
    for (const char* text : {"Saved", "12 photos were added to the batch “Harbour at dawn”"}) {
        note.ShowText(text);
        const QImage picture = note.grab().toImage();
        // Near the left edge, halfway down, the pixel should show background and no letter.
        const QPoint besideText(3, picture.height() / 2);
        EXPECT_EQ(picture.pixelColor(besideText), WindowNote::DoneColor) << text;
    }
}

} // namespace

} // namespace Velmora
