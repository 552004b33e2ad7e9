#include "XpXmp.h"

#include <gtest/gtest.h>

namespace {

std::vector<unsigned char> Bytes(const std::string& text)
{
    return {text.begin(), text.end()};
}

std::string Text(const std::vector<unsigned char>& bytes)
{
    return {bytes.begin(), bytes.end()};
}

// A packet with one description, as editors write it, and zeros behind it.
std::string Packet(const std::string& attributes, const std::string& elements)
{
    return "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?><x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
           "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">"
           "<rdf:Description rdf:about='' xmlns:dc=\"http://purl.org/dc/elements/1.1/\" "
           "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:g='http://ns.adobe.com/xap/1.0/g/img/'" +
           attributes + ">" + elements + "</rdf:Description></rdf:RDF></x:xmpmeta><?xpacket end='w'?>" +
           std::string(3, '\0');
}

const std::string picture(4000, 'A');
const std::string lines = [] {
    std::string text;
    for (int i = 0; i < 60; ++i)
        text += std::string(76, '/') + "&#xA;";
    return text;
}();
const std::string caption = "<dc:description><rdf:Alt><rdf:li xml:lang='x-default'>" +
                            std::string(5000, 'c') + "\xE9\x0B</rdf:li></rdf:Alt></dc:description>";

} // namespace

TEST(XpXmp, ForgetsPicturesAndKeepsTexts)
{
    std::string keywords = "<dc:subject><rdf:Bag>";
    for (int i = 0; i < 500; ++i)
        keywords += "<rdf:li>Elk</rdf:li>";
    keywords += "</rdf:Bag></dc:subject>";
    const std::string rating = " xmp:Rating='5'", named = "<xmp:Label>Red</xmp:Label>";
    struct Case
    {
        const char* name;
        std::string attribute;
        std::string element;
    };
    const Case cases[] = {
        {"nothing", "", ""},
        {"an element", "",
         "<xmp:Thumbnails><rdf:Alt><rdf:li rdf:parseType='Resource'><g:image>" + picture +
             "</g:image><g:width>9</g:width></rdf:li></rdf:Alt></xmp:Thumbnails>"},
        {"lines", "", "<g:image>\n" + lines + "</g:image>"},
        {"an attribute inside", "", "<xmp:Thumbnails><rdf:li g:image=\"" + picture + "\"/></xmp:Thumbnails>"},
        {"an attribute", "\n g:image = '" + picture + "'", ""},
        {"an empty element", "", "<g:x g:image='" + lines + "'/>"},
    };
    for (const Case& c : cases) {
        std::vector<unsigned char> xmp =
            Bytes(Packet(rating + c.attribute, caption + c.element + keywords + named));
        XpForgetXmpPictures(&xmp);
        EXPECT_TRUE(Text(xmp) == Packet(rating, caption + keywords + named)) << c.name;
    }
    const std::string entity =
        "<!DOCTYPE x [<!ENTITY e \"" + picture + "\">]>" + Packet("", "<g:x>&e;</g:x>");
    std::string wide; // UTF-16 with a name of the bytes of a tabulator and a quotation mark
    for (const char letter : Packet("", "<NN g='" + picture + "'/>"))
        wide += {letter, '\0'};
    const size_t name = wide.find(std::string("N\0N\0", 4));
    wide.replace(name, 4, "\x09\1\x27\1");
    for (const std::string& unclear : {Packet("", "<g:image>" + picture + "</image>"), entity, wide}) {
        std::vector<unsigned char> xmp = Bytes(unclear);
        XpForgetXmpPictures(&xmp);
        EXPECT_TRUE(xmp.empty()) << "nobody knows what is in there";
    }
}

TEST(XpXmp, LeavesOutHistoriesBeforeTitles)
{
    std::string history = "<xmp:History><rdf:Seq>";
    for (int i = 0; i < 1000; ++i)
        history += "<rdf:li>saved</rdf:li>";
    history += "</rdf:Seq></xmp:History>";
    const std::string settings = "<g:Settings>" + std::string(2000, 's') + "</g:Settings>";
    const std::string all = Packet(" xmp:Rating='5'", history + caption + settings);
    struct Case
    {
        size_t size;
        std::string rest;
    };
    const Case cases[] = {
        {all.size(), all},
        {all.size() - 1, Packet(" xmp:Rating='5'", caption + settings)},
        {7000, Packet(" xmp:Rating='5'", caption)},
        {1000, Packet(" xmp:Rating='5'", "")},
    };
    for (const Case& c : cases) {
        std::vector<unsigned char> xmp = Bytes(all);
        XpShortenXmp(&xmp, c.size);
        EXPECT_TRUE(Text(xmp) == c.rest) << c.size;
    }
}

TEST(XpXmp, JoinsWhatIsInTwoParts)
{
    const std::string note = " xmlns:n='http://ns.adobe.com/xmp/note/'";
    const std::string first = Packet(note + " n:HasExtendedXMP='0123'", "<xmp:Label>Red</xmp:Label>");
    const std::string second = Packet("", caption);
    std::vector<unsigned char> xmp = Bytes(first);
    XpJoinXmp(&xmp, Bytes(second.substr(0, second.size() / 2)));
    EXPECT_EQ(Text(xmp), first) << "a part is missing";
    XpJoinXmp(&xmp, Bytes("<rdf:RDF xmlns:g='elsewhere'><g:x/></rdf:RDF>"));
    EXPECT_EQ(Text(xmp), first) << "nobody could read it";

    XpJoinXmp(&xmp, Bytes(second));
    const size_t start = second.find("<rdf:Description"), end = second.find("</rdf:RDF>");
    std::string joined = Packet(note, "<xmp:Label>Red</xmp:Label>");
    joined.insert(joined.find("</rdf:RDF>"), second.substr(start, end - start));
    EXPECT_EQ(Text(xmp), joined);
}

TEST(XpXmp, KeepsTheFirstOfTwoPartsWhereBothTellAProperty)
{
    const std::string about = " xml:lang='en'";
    const std::string nested = "<g:Inside rdf:parseType='Resource'><xmp:Label>Blue</xmp:Label></g:Inside>";
    std::vector<unsigned char> xmp = Bytes(Packet(about + " xmp:Rating='5'", nested));
    XpJoinXmp(&xmp, Bytes(Packet(about + " xmlns:a='http://ns.adobe.com/xap/1.0/' a:Label='Red'",
                                 "<a:Rating>1</a:Rating><g:Inside/>" + caption)));
    const std::string second =
        Packet(about + " xmlns:a='http://ns.adobe.com/xap/1.0/' a:Label='Red'", caption);
    const size_t start = second.find("<rdf:Description"), end = second.find("</rdf:RDF>");
    std::string joined = Packet(about + " xmp:Rating='5'", nested);
    joined.insert(joined.find("</rdf:RDF>"), second.substr(start, end - start));
    EXPECT_EQ(Text(xmp), joined);
}

TEST(XpXmp, FindsTheOrientationBehindMillionsOfLines)
{
    const std::string start =
        "<t:Orientation xmlns:t='http://ns.adobe.com/tiff/1.0/'>" + std::string(4 << 20, '\n');
    std::vector<unsigned char> xmp = Bytes(Packet("", start + "6</t:Orientation>"));
    XpSetXmpOrientation(xmp, 1);
    EXPECT_TRUE(Text(xmp) == Packet("", start + "1</t:Orientation>"));
}
