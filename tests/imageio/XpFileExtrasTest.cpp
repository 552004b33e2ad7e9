#include "XpFileExtras.h"

#include "Pictures.h"

#include <gtest/gtest.h>

#include <functional>

using namespace std::string_literals;

TEST(XpFileExtras, TellsWhatASaveLeavesOut)
{
    struct Case
    {
        const char* name;
        const char* found; // first letters
        std::function<void(XpTiffTagManager&)> change;
        int32_t order = 2;
    };
    const auto set = [](uint16_t tag, std::initializer_list<uint16_t> values) {
        return [=, values = std::vector(values)](XpTiffTagManager& tags) {
            auto data = std::make_unique<XpTiffTagData>(tag, XpTiffTagShort, uint32_t(values.size()));
            std::ranges::copy(values, reinterpret_cast<uint16_t*>(data->GetRawData()));
            tags.GetIFD(0)->AddTag(std::move(data));
        };
    };
    const auto addLayers = [](const std::string& sections) {
        const std::string block = "Adobe Photoshop Document Data Block\0"s + sections;
        return [=](XpTiffTagManager& tags) {
            tags.GetIFD(0)->SetUndefined(37724, block.data(), int32_t(block.size()));
        };
    };
    const auto addPage = [](uint32_t kind, uint16_t pixels, uint16_t kindTag = 254) {
        return [=](XpTiffTagManager& tags) {
            XpTiffTagIFD& page = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
            page.SetLong(kindTag, kind);
            page.SetLong(pixels, 8);
        };
    };
    const Case cases[] = {
        {"a plain picture", "", [](auto&) {}},
        {"transparency", "t", set(338, {2})},
        {"a selection", "s", set(338, {0})},
        {"both", "ts", set(338, {1, 0, 0})},
        {"layers", "l", addLayers("MIB8ttaP\5\0\0\0.....\0\0\0MIB8ryaL\4\0\0\0...."s)},
        {"layers, big-endian", "l", addLayers("8BIMPatt\0\0\0\5.....\0\0\0008BIMLr16\0\0\0\4...."s), 1},
        {"patterns alone", "", addLayers("MIB8ttaP\5\0\0\0.....\0\0\0MIB8ryaL\0\0\0\0"s)},
        {"layers of another editor", "l",
         [](auto& tags) { tags.GetIFD(0)->SetUndefined(37724, "something else", 14); }},
        {"a page", "p", addPage(0, 273)},
        {"a page with tiles", "p", addPage(2, 324)},
        {"a small copy", "", addPage(1, 273)},
        {"a page, by the old tag", "p", addPage(3, 273, 255)},
        {"a small copy, by the old tag", "", addPage(2, 273, 255)},
        {"a thumbnail", "", addPage(0, 513)},
        {"a mask", "t", addPage(4, 273)},
        {"a picture in inks", "i", set(262, {5})},
        {"a picture below the first", "p",
         [](auto& tags) { AddDirectory(*tags.GetIFD(0), 330).SetLong(273, 8); }},
    };
    for (const Case& c : cases) {
        XpTiffTagManager tags;
        DescribePicture(tags, 1);
        tags.GetIFD(0)->SetLong(273, 8);
        tags.SetByteOrder(c.order);
        c.change(tags);
        FileOf file(WriteTags(tags));
        const XpFileExtras extras = XpFileExtras::Find(&file);
        const std::string found = (extras.hasLayers ? "l"s : "") + (extras.hasTransparency ? "t" : "") +
                                  (extras.hasSelections ? "s" : "") + (extras.hasPages ? "p" : "") +
                                  (extras.hasInks ? "i" : "");
        EXPECT_EQ(found, c.found) << c.name;
    }
}
