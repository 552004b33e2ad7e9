#pragma once

#include "BfCommandHistory.h"
#include "BfDevelopmentParameters.h"
#include "BfImageSelection.h"
#include "BfVersionStack.h"
#include "BfViewSettings.h"
#include "XpChosenFile.h"
#include "XpColorSpace.h"
#include "XpFilePlace.h"
#include "XpString.h"

enum bfFileKind : int
{
    BF_FILE_KIND_NONE = 0, // no picture that the program opens
    BF_FILE_KIND_RAW = 1,
    BF_FILE_KIND_JPEG = 2,
    BF_FILE_KIND_TIFF = 3,
};

// By the extension, in any letter case.
bfFileKind BfGetFileKind(const XpString& path);

// One tab: what is kept of a file while its document is closed, and what all documents of the tab share. The
// main thread changes it; the members that other threads reach have their own locks.
class BfDocSummary
{
public:
    // Asks the disk where the file is, and may take long. On any thread.
    explicit BfDocSummary(const XpString& path);
    BfDocSummary(const BfDocSummary&) = delete;
    BfDocSummary& operator=(const BfDocSummary&) = delete;

    // Forgets what was done in this tab: the next document takes everything from the file again.
    void ForgetEdits();
    // Whether another program has written into the file since it was read or saved. `revision` is its present
    // one (XpGetFileRevision). A file that has gone isn't outdated.
    bool IsOutdated(const XpString& revision) const;

    int m_fileKind;
    XpString m_filePath;
    XpString m_sourcePath; // the file with the picture's data
    const XpFilePlace m_place;
    XpString m_name;       // for the user
    XpString m_revision;   // of the file when it was read or saved; empty before
    XpChosenFile m_origin; // the file that was read last, to tell it from one on another memory card

    BfVersionStack m_versionStack;
    BfCommandHistory m_commandHistory;
    BfImageSelection m_selection;
    BfViewSettings m_viewSettings;

    // Whether there are changes to save. While the document is open, this is only known a moment later.
    bool m_bModified = false;
    bool m_bSaved = false;      // the file was written anew since the document was opened
    bool m_bIncomplete = false; // a part of the picture was missing or damaged when it was read

    // Whether a document of this tab was closed. What follows is then its state, which the next document
    // takes over.
    bool m_bClosedBefore = false;
    uint64_t m_fingerprint = 0; // of the samples
    int m_orientation = 0;
    XpRect m_fullImageRect;
    XpRect m_smallImageRect;
    XpRect m_previewImageRect;
    BfDevelopmentParameters m_parameters;
    uint32_t m_aspectMode = 0;

    XpColorSpace m_embeddedProfileColorSpace =
        XpColorSpaceSrgb; // the user's answer for a profile that is not known
    XpColorSpace m_displayColorSpace = XpColorSpaceSrgb;
};
