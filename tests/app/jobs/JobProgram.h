#pragma once

#include "BcLabelInfo.h"
#include "BfDocumentManager.h"
#include "BfStringsManager.h"
#include "EventLog.h"
#include "FileHandle.h"
#include "OpenImage.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"

#include <chrono>
#include <stdexcept>

// The parts of the program that jobs need. The log stands for the progress dialog and the user.
struct JobProgram
{
    JobProgram()
    {
        if (quor_velmic::InitializeEngine(4) != 0 ||
            strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml") != XpOK)
            throw std::runtime_error("the program does not start");
        notifications.AddObserver(&log);
    }
    ~JobProgram()
    {
        BcLabelInfo::GetInstance().Close(); // its threads would be missing in a forked process
        notifications.Stop();
        quor_velmic::TerminateEngine();
    }

    // Waits until a job ends with this event, and returns all that it has posted.
    std::vector<EventLog::Notification> WaitFor(bfNotificationCode last)
    {
        std::vector<EventLog::Notification> events;
        constexpr auto code = [](const EventLog::Notification& event) { return event->GetCode(); };
        while (std::ranges::find(events, last, code) == events.end()) {
            const auto next = log.Take();
            events.insert(events.end(), next.begin(), next.end());
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return events;
    }

    EventLog log;
    BfStringsManager strings;
    BfNotificationManager notifications;
    BfDocumentManager documents;
};

// Returns the codes without the dialog's own start, the lines for the user, and what the development and the
// labels tell.
inline std::vector<int> GetCodes(const std::vector<EventLog::Notification>& events)
{
    std::vector<int> codes;
    codes.reserve(events.size());
    for (const EventLog::Notification& event : events)
        codes.push_back(event->GetCode());
    std::erase_if(codes, [](int code) {
        return code == BF_NOTIFY_PROGRESS_START || code == BF_NOTIFY_PROGRESS_LOG ||
               code == BF_COMMAND_SAVE || code == BF_NOTIFY_BROWSER_RATING_CHANGED;
    });
    return codes;
}

// The texts that events of this kind have brought, each with a line's end.
inline std::string GetTexts(const std::vector<EventLog::Notification>& events, bfNotificationCode code)
{
    std::string texts;
    for (const EventLog::Notification& event : events)
        if (const auto* text = event->GetValueOf<XpString>(); text && event->GetCode() == code)
            texts += std::string(text->GetView()) + "\n";
    return texts;
}

// A raw file that can be saved again, quickly.
inline XpString WriteRawFile(const ScratchFolder& folder, const char* name, int width = 320, int height = 240)
{
    RawFileOptions options;
    options.width = width;
    options.height = height;
    RawFile raw(options);
    raw.MakeRewritable();
    raw.makerNote.Set(0xB02C, TagType::Long, {96, 128});
    XpString path = folder / name;
    if (!raw.Save(path.c_str()))
        throw std::runtime_error("no raw file");
    return path;
}

inline std::unique_ptr<quor_velmic::IVmImage> OpenRawFile(const XpString& path)
{
    const quor_velmic::FileHandle file(fopen(path, "rb"));
    std::unique_ptr<quor_velmic::IVmImage> image;
    if (quor_velmic::OpenImage(image, file.get(), quor_velmic::VmImageTypePNX))
        throw std::runtime_error("no raw file");
    return image;
}
