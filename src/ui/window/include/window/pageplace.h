#pragma once

class QMainWindow;

// Writes "3 de 20" on the button that goes to a page. It is wide enough for 999 pages, so that the buttons beside it
// stay under the mouse.
void showPagePlace(QMainWindow &window, int number, int count);
