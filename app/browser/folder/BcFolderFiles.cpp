#include "BcFolderFiles.h"

#include "BcHash.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <sstream>
#include <string>
#include <vector>

namespace {

constexpr int64_t second = 1'000'000'000;

// Returns a hash of these facts, short enough to remember one for each file of a large folder.
uint64_t GetKey(std::initializer_list<int64_t> facts, const XpString& name = {})
{
    BcHash hash;
    for (const int64_t fact : facts)
        hash.Add({reinterpret_cast<const char*>(&fact), sizeof fact});
    hash.Add(name.GetView());
    return hash.Get() >> 16;
}

// Returns the keys by which a file is known at the next look. Its number isn't enough, since a new file may
// get that of a deleted one. Where a volume has neither numbers nor births, a renamed file is a new one.
std::vector<uint64_t> GetIdentities(const XpString& name, const XpFileFacts& file)
{
    const auto number = int64_t(file.number);
    if (file.born)
        return {GetKey({number, file.born})};
    if (file.number)
        return {GetKey({number, file.written, file.size}), GetKey({number}, name)};
    return {GetKey({file.written, file.size}, name)};
}

uint64_t GetSizeAndDate(const XpFileFacts& file)
{
    return GetKey({file.written, file.size});
}

// What the frames of a burst share on a memory card.
uint64_t GetBurst(const XpFileFacts& file)
{
    return GetKey({file.written, file.size, file.born});
}

} // namespace

void BcFolderFiles::Compare(const std::map<XpString, XpFileFacts>& seen,
                            const std::map<XpString, XpFileFacts>& others, BcFolderFiles* before)
{
    const int64_t shift = before && isComplete && others.empty() ? before->FindTimeShift(seen) : 0;
    if (before)
        timeShift = before->timeShift += shift;
    for (const auto& [name, file] : seen)
        Add(name, TakeOff(shift, file), before);
    for (const auto& [name, file] : others)
        Add(name, file, before);
    if (before && isComplete)
        KeepGone(*before);
}

void BcFolderFiles::Add(const XpString& name, XpFileFacts file, const BcFolderFiles* before)
{
    const std::vector<uint64_t> identities = GetIdentities(name, file);
    lastArrival = std::max(lastArrival, file.arrived);
    alike.erase(name);
    if (before) {
        isCompared |= before != this;
        lastArrival = std::max(lastArrival, before->lastArrival);
        file.arrived = lastArrival + 1;
        for (const uint64_t identity : identities)
            if (const auto known = before->m_arrivals.find(identity); known != before->m_arrivals.end())
                file.arrived = std::min(file.arrived, known->second);
        const bool isNew = file.arrived > lastArrival;
        lastArrival = std::max(lastArrival, file.arrived);
        const auto looks = before->m_sizesAndDates.find(GetSizeAndDate(file));
        const auto burst = before->m_bursts.find(GetBurst(file));
        if (!file.number && looks != before->m_sizesAndDates.end() && !(file.born && isNew))
            alike[name] = std::max(looks->second, burst != before->m_bursts.end() ? burst->second : 0);
    }
    for (const uint64_t identity : identities)
        m_arrivals[identity] = file.arrived;
    if (const auto known = files.find(name); known != files.end())
        Count(known->second, -1); // it was looked at again
    Count(file, 1);
    files[name] = file;
}

void BcFolderFiles::Count(const XpFileFacts& file, int change)
{
    const auto count = [&](std::map<uint64_t, int>& counts, uint64_t key) {
        if ((counts[key] += change) == 0)
            counts.erase(key);
    };
    if (!file.number)
        count(m_sizesAndDates, GetSizeAndDate(file));
    if (!file.number && file.born)
        count(m_bursts, GetBurst(file));
}

bool BcFolderFiles::IsUntouched(const XpString& name, const std::optional<XpFileFacts>& now) const
{
    const auto known = files.find(name);
    if (!now || known == files.end())
        return !now && known == files.end();
    XpFileFacts then = known->second;
    then.arrived = now->arrived; // not compared: in `now`, it is only a time
    return then == *now && (now->number || m_sizesAndDates.at(GetSizeAndDate(*now)) == 1);
}

void BcFolderFiles::KeepGone(const BcFolderFiles& before)
{
    constexpr size_t enough = 10'000; // pictures go through some folders for years
    if (!files.empty() && files.begin()->second.born &&
        before.m_arrivals.size() < 2 * m_arrivals.size() + enough) {
        m_arrivals.insert(before.m_arrivals.begin(), before.m_arrivals.end());
        for (const auto& [burst, count] : before.m_bursts)
            if (count > 1)
                m_bursts[burst] = std::max(m_bursts[burst], count);
    }
}

bool BcFolderFiles::HasLostOneLike(const XpString& name) const
{
    const auto before = alike.find(name);
    return before == alike.end() || m_sizesAndDates.at(GetSizeAndDate(files.at(name))) < before->second;
}

XpFileFacts BcFolderFiles::TakeOff(int64_t timeShift, XpFileFacts file)
{
    for (int64_t* const time : {&file.written, &file.born, &file.arrived, &file.changed})
        *time -= *time ? timeShift : 0;
    return file;
}

int64_t BcFolderFiles::FindTimeShift(const std::map<XpString, XpFileFacts>& now) const
{
    constexpr int64_t step = 15 * 60 * second; // between time zones
    constexpr int64_t largest = 26 * 3600 * second;
    constexpr size_t enoughToTell = 100;
    if (m_arrivals.empty() || now.empty() || now.begin()->second.number || !now.begin()->second.born)
        return 0;
    const size_t count = std::min(now.size(), enoughToTell);
    const auto countKnown = [&](int64_t shift) {
        size_t known = 0;
        for (auto file = now.begin(); file != std::next(now.begin(), ptrdiff_t(count)); ++file) {
            const XpFileFacts then = TakeOff(shift, file->second);
            if (m_arrivals.contains(GetIdentities(file->first, then).front()))
                known += m_sizesAndDates.contains(GetSizeAndDate(then)) ? 2 : 1;
        }
        return known;
    };
    // More files must fit than without a shift, and more than may do so by chance: a single new file may fit
    // one that was there once.
    size_t most = std::max({countKnown(0), (count + 1) / 2 - 1, size_t(1)});
    int64_t best = 0;
    for (int64_t shift = -largest; shift <= largest && most < 2 * count; shift += step)
        if (const size_t known = countKnown(shift); known > most) {
            most = known;
            best = shift;
        }
    return best;
}

XpString BcFolderFiles::Describe(int64_t seen) const
{
    std::map<int64_t, std::vector<uint64_t>> byArrival;
    for (const auto& [key, arrival] : m_arrivals)
        byArrival[std::max(arrival, seen)].push_back(key);
    std::ostringstream text;
    text << std::hex << '+' << timeShift << ' ';
    for (const auto& [look, count] : m_sizesAndDates)
        for (int i = 0; i < count; ++i)
            text << '=' << look << ' ';
    for (const auto& [burst, count] : m_bursts)
        for (int i = 0; i < count && count > 1; ++i)
            text << '#' << burst << ' ';
    for (const auto& [arrival, keys] : byArrival) {
        text << '@' << arrival << ' ';
        for (const uint64_t key : keys)
            text << key << ' ';
    }
    return XpString(text.str().c_str());
}

void BcFolderFiles::Remember(const XpString& description)
{
    std::istringstream text(description.c_str());
    int64_t arrival = 0;
    for (std::string word; text >> word;) {
        const uint64_t value = std::strtoull(word.c_str() + !std::isxdigit(word.front()), nullptr, 16);
        if (word.front() == '+')
            timeShift = int64_t(value);
        else if (word.front() == '=')
            ++m_sizesAndDates[value];
        else if (word.front() == '#')
            ++m_bursts[value];
        else if (word.front() == '@')
            arrival = int64_t(value);
        else
            m_arrivals[value] = arrival;
        lastArrival = std::max(lastArrival, arrival);
    }
}
