#include "NoiseReduction.h"
#include "PNX10toKT2Converter.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpPathText.h"
#include "XpSystem.h"
#include "XpTempFile.h"

#include <cstdio>
#include <functional>
#include <memory>
#include <vector>

namespace {

// The status of a run whose picture could not be written in full. A shell sees its low 8 bits.
constexpr int pictureNotWritten = 403;

// The output is read while the program runs: a "+" for each hundredth of the work, then "C", or a code.
void Say(const char* text)
{
    fputs(text, stdout);
    fflush(stdout);
}

struct Step
{
    const char* marksBefore;
    std::function<quor_velmic::WriterResult()> run;
    const char* failure;
};

bool Run(const std::vector<Step>& steps)
{
    for (const Step& step : steps) {
        Say(step.marksBefore);
        if (step.run() != quor_velmic::WriterDone) {
            Say(step.failure);
            return false;
        }
    }
    return true;
}

// The folder may come from anybody, with a link that leads to one of the user's other files, or to a device.
bool LeadsToOtherKind(const XpString& destination)
{
    const XpString kind = XpGetExtension(destination); // "/dev/stdout" has none
    return !kind.IsEmpty() && kind.CompareNoCase(XpGetExtension(XpFollowLinks(destination))) != 0;
}

bool CanWrite(const XpString& destination)
{
    const XpString folder = XpGetDirectory(XpFollowLinks(destination));
    return !XpIsDirectory(destination) && (!XpIsFile(destination) || XpCanUpdateFile(destination)) &&
           XpIsDirectoryWritable(folder.IsEmpty() ? "." : folder);
}

} // namespace

int main(int argc, char* argv[])
{
    XpOpenStandardStreams();
    if (argc < 3) {
        Say("E101L");
        return 0;
    }
    const char* const sourcePath = argv[1];
    const char* const destinationPath = argv[2];
    quor_velmic::PNX10toKT2Converter converter;
    Say("+");

    const std::unique_ptr<FILE, int (*)(FILE*)> source(fopen(sourcePath, "rb"), fclose);
    if (!source) {
        Say("E102S");
        return 0;
    }
    const std::vector<Step> reading = {
        {"", [&] { return converter.Read0thIFDTag(source.get()); }, "E102S"},
        {"", [&] { return converter.ReadScreennail(); }, "E205S"},
        {"+", [&] { return converter.ReadExifIFDTag(); }, "E102S"},
        {"", [&] { return converter.ReadTOMakerNote(); }, "EF"},
        {"", [&] { return converter.Read1stTiffIFDTag(); }, "E102S"},
        {"+", [&] { return converter.ReadThumbnail(); }, "E204S"},
    };
    if (!Run(reading))
        return 0;

    // A file that is there already, perhaps with developments, gives way only to a complete one. A device or
    // pipe takes the bytes as they come.
    const bool isFile = !XpIsPipeOrDevice(destinationPath);
    XpTempFile converted;
    // The destination must not be the source, even under another name: that may be the only original.
    if (XpIsSamePath(sourcePath, destinationPath) || LeadsToOtherKind(destinationPath) ||
        (isFile && (!CanWrite(destinationPath) || converted.CreateInMemory() != XpOK)) ||
        converter.OpenDestination(isFile ? converted.GetPath().c_str() : destinationPath) !=
            quor_velmic::WriterDone) {
        Say("E401D+C");
        return 0;
    }

    const std::vector<Step> writing = {
        {"+++", [&] { return converter.WriteStandardIfds(); }, "E403D"},
        {"", [&] { return converter.WriteDevelopmentSettings(); }, "E403D"},
    };
    if (!Run(writing))
        return 0;

    const bool reducesNoise = converter.NoiseReduction().nrOn == 1;
    int columnPairs = 0;
    const auto decoding = [&, pairsForEachMark = reducesNoise ? 97 : 22] {
        if (++columnPairs % pairsForEachMark == 0)
            Say("+");
    };
    if (!Run({{"+", [&] { return converter.rawConvert(decoding); }, "E102S"}}))
        return 0;

    std::span<uint16_t> plane = converter.RawPlane();
    std::unique_ptr<uint16_t[]> smoothed;
    if (reducesNoise) {
        smoothed = std::make_unique_for_overwrite<uint16_t[]>(plane.size());
        const std::span<uint16_t> out(smoothed.get(), plane.size());
        // 200 calls give 70 marks.
        int calls = 0;
        DoNR(plane, out, converter.NoiseReduction(), [&](int) {
            if (++calls % 3 == 0)
                Say(calls == 198 ? "+++++" : "+");
        });
        plane = out;
    } else {
        Say("++");
    }
    if (converter.WriteRawPlane(plane) != quor_velmic::WriterDone ||
        converter.CloseDestination() != quor_velmic::WriterDone ||
        (isFile && converted.Replace(destinationPath) != XpOK))
        return pictureNotWritten;
    Say("++C");
    return 0;
}
