#include "BfBatchNames.h"

#include "XpFile.h"
#include "XpImageProperty.h"
#include "XpPathText.h"

namespace {

XpDateTime GetTimeTaken(const XpString& source)
{
    XpImageProperty picture;
    if (picture.Open(source))
        for (const XpDateTime& date : {picture.GetDateTimeOriginal(), picture.GetDateTime()})
            if (date.GetYear() > 0)
                return date;
    return XpFile(source).GetModificationTime();
}

} // namespace

BfBatchNames::BfBatchNames(const std::vector<XpChosenFile>& sources)
{
    m_sources.reserve(sources.size());
    for (const XpChosenFile& source : sources)
        m_sources.push_back({source, {}});
}

XpString BfBatchNames::MakeDate(Source& source, bool withTime)
{
    if (!source.taken)
        source.taken = GetTimeTaken(source.path);
    // A file that is gone has no date. The job will tell of it.
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, weekday = 0;
    (void)source.taken->Split(&year, &month, &day, &hour, &minute, &second, &weekday);
    XpString date;
    date.Format("%d%02d%02d", year, month, day);
    if (withTime)
        date.AppendFormat("-%02d%02d%02d", hour, minute, second);
    return date;
}

XpString BfBatchNames::MakeName(Source& source, int number, bfBatchNaming naming, const XpString& text)
{
    const XpString start = text.IsEmpty() ? text : text + "-";
    XpString count;
    count.Format("%05d", number);
    switch (naming) {
    case BF_BATCH_NAME_OF_ORIGINAL:
        return XpGetFileTitle(source.path);
    case BF_BATCH_DATE_NUMBER:
        return MakeDate(source, false) + "-" + count;
    case BF_BATCH_DATE_TIME:
        return MakeDate(source, true);
    case BF_BATCH_TEXT_NUMBER:
        return text + count;
    case BF_BATCH_TEXT_DATE_NUMBER:
        return start + MakeDate(source, false) + "-" + count;
    case BF_BATCH_TEXT_DATE_TIME:
        return start + MakeDate(source, true);
    }
    return {};
}

std::vector<bfBatchFileName> BfBatchNames::Make(bfBatchNaming naming, const XpString& text)
{
    std::vector<bfBatchFileName> files;
    files.reserve(m_sources.size());
    for (int number = 1; Source & source : m_sources)
        files.push_back({source.path, MakeName(source, number++, naming, text)});
    return files;
}

bfBatchFileName BfBatchNames::MakeFirst(bfBatchNaming naming, const XpString& text)
{
    if (m_sources.empty())
        return {};
    return {m_sources.front().path, MakeName(m_sources.front(), 1, naming, text)};
}
