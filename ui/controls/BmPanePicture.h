#pragma once

#include "XpGeometry.h"
#include "XpSharedPtr.h"

#include <QImage>
#include <QPoint>
#include <QRect>

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class BfDocument;
class BfPixmap;
class XpDisplayImage;

// What a pane paints: the part of the picture that it shows, one pixel for each of the screen and in the
// screen's colours.
struct BmPanePicture
{
    QImage image;
    QPoint place; // in the pane, in device pixels
};

// Makes what a pane paints, on a thread of its own: the pixels are shared with the engine's threads, and the
// main thread must not wait for those. While it works, only the last request that comes is kept.
//
// Any thread may call the methods.
class BmPanePictureMaker
{
public:
    struct Job
    {
        XpSharedPtr<BfDocument> document; // its lock guards the pixels
        XpSharedPtr<BfPixmap> pixmap;
        XpRect picture; // the part of the pixmap that is shown as the picture
        // How many pixels of the screen one of the picture takes, in each direction. Below 1, each pixel of
        // the screen is the average of what it covers; from 1 on, the pixels are seen as they are.
        double scale = 1;
        QRect area;   // the part to paint, in the scaled picture
        QPoint place; // of the area in the pane
        // The rough picture to paint instead of the pixmap, always smoothed; null for none. Nobody changes
        // its pixels.
        XpSharedPtr<XpDisplayImage> rough = {};
        // What the user wants to be warned of (bfDisplayWarningFlags), and where in the pixmap.
        int warnings = 0;
        XpRect warned = {};
    };

    // `finished` is called on the maker's thread.
    explicit BmPanePictureMaker(std::function<void()> finished);
    ~BmPanePictureMaker();
    BmPanePictureMaker(const BmPanePictureMaker&) = delete;
    BmPanePictureMaker& operator=(const BmPanePictureMaker&) = delete;

    void Make(Job job);
    // Has `paint` make the picture, on the maker's thread. If it returns no image, the former picture stays.
    void Make(std::function<BmPanePicture()> paint);
    void Clear(); // there is no picture any more
    // Returns the picture that was finished last; without an image when there is none.
    BmPanePicture Get() const;

private:
    void Run();

    const std::function<void()> m_finished;
    mutable std::mutex m_mutex; // guards what follows
    std::condition_variable m_changed;
    std::function<BmPanePicture()> m_job; // empty when there is none
    BmPanePicture m_picture;
    int m_clearCount = 0; // a picture that was begun before the last Clear is dropped
    bool m_isEnding = false;
    QImage m_formerImage; // only for the thread, which paints into it again: new memory costs more time
    std::thread m_thread; // last: it uses the others
};
