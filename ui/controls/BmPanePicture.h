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

// Makes them on a thread of its own: the pixels of the picture are shared with the engine's threads, and the
// main thread never waits for these. While one is made, only the last of those that are asked for is kept.
//
// Any thread may call the methods.
class BmPanePictureMaker
{
public:
    struct Job
    {
        XpSharedPtr<BfDocument> document; // guards the pixels
        XpSharedPtr<BfPixmap> pixmap;
        XpRect picture; // the part of the pixmap that is shown as the picture
        // One pixel of the picture on so many of the screen. Below 1 each pixel of the screen is the average
        // of what it covers, from 1 on the pixels are seen as they are.
        double scale = 1;
        QRect area;   // in the scaled picture
        QPoint place; // of the area in the pane
        // Painted instead of the pixmap, always by averages. Nobody changes its pixels.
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
    // One that is made otherwise, on the maker's thread. Without an image the former one stays.
    void Make(std::function<BmPanePicture()> paint);
    void Clear(); // there is no picture any more
    // The last one that was finished; without an image when there is none.
    BmPanePicture Get() const;

private:
    void Run();

    const std::function<void()> m_finished;
    mutable std::mutex m_mutex; // guards what follows
    std::condition_variable m_changed;
    std::function<BmPanePicture()> m_job; // empty when there is none
    BmPanePicture m_picture;
    int m_clearCount = 0; // what was begun before is dropped
    bool m_isEnding = false;
    QImage m_formerImage; // the thread's: new memory would cost more than what is painted into it
    std::thread m_thread; // last: it uses the others
};
