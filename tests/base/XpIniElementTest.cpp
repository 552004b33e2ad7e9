#include "XpIniDict.h"
#include "XpIniValues.h"
#include "XpSerialize.h"

#include <gtest/gtest.h>

TEST(XpIniElement, PathsNameDescendants)
{
    XpIniDict root;
    ASSERT_EQ(root.AddElement("a", XpIniNodeArray), XpOK);
    ASSERT_EQ(root.AddElement("a/0", XpIniNodeDict), XpOK);
    ASSERT_EQ(root.AddElement("a/-1", XpIniNodeInt, 7), XpOK);
    ASSERT_EQ(root.AddElement("a/0/text", XpIniNodeString, reinterpret_cast<uintptr_t>("x")), XpOK);

    EXPECT_EQ(root["a"]->GetSize(), 2);
    EXPECT_EQ(root["a/1"], (*root["a"])[1]);
    EXPECT_EQ(root["a/abc/text"], root["a/0/text"]); // what is no number reads as 0
    for (const char* missing : {"b", "a/2", "a/-1", "/a", "a/0/text/x", "A", ""})
        EXPECT_EQ(root[missing], nullptr) << missing;

    EXPECT_EQ(root.AddElement("b/c", XpIniNodeInt), XpErrIniNotFound);
    EXPECT_EQ(root.AddElement("a/3", XpIniNodeInt), XpErrIniNotFound);
    EXPECT_EQ(root.AddElement("a/-2", XpIniNodeInt), XpErrIniNotFound);
    EXPECT_EQ(root.AddElement("a/1/x", XpIniNodeInt), XpErrIniWrongType);
    EXPECT_EQ(root.AddElement("x", XpIniNodeType(8)), XpErrIniBadNodeType);
    EXPECT_EQ(root.AddElement("a", XpIniNodeInt), XpErrIniKeyExists);
    EXPECT_EQ(root["a"]->GetSize(), 2);

    EXPECT_EQ(root.RemoveElement(0), XpErrIniWrongType);
    EXPECT_EQ(root.RemoveElement("a/2"), XpErrIniNotFound);
    EXPECT_EQ(root.RemoveElement("a/0"), XpOK);
    EXPECT_EQ(root["a/0"]->GetIniNodeType(), XpIniNodeInt);

    for (const char* key : {"b", "B"})
        ASSERT_EQ(root.AddElement(key, XpIniNodeBool), XpOK);
    EXPECT_EQ(root.GetKeys(), (std::vector<XpString>{"B", "a", "b"}));
}

TEST(XpIniElement, ValuesKeepTheirKind)
{
    XpIniDict root;
    ASSERT_EQ(root.AddElement("int", XpIniNodeInt, 0x80000000), XpOK);
    ASSERT_EQ(root.AddElement("bool", XpIniNodeBool, 0x100000000), XpOK);
    ASSERT_EQ(root.AddElement("date", XpIniNodeDate), XpOK);

    xpint32 half = 0;
    EXPECT_EQ(root["int"]->GetValue(&half), XpErrIniOverflow);
    EXPECT_EQ(half, INT32_MIN);
    EXPECT_EQ(root["int"]->SetValue(0), XpOK);
    EXPECT_EQ(root["int"]->GetValue(&half), XpOK);
    EXPECT_EQ(root["int"]->SetValue(0.5), XpErrIniWrongType);

    bool truth = true;
    EXPECT_EQ(root["bool"]->GetValue(&truth), XpOK);
    EXPECT_FALSE(truth);

    const XpDateTime date(1152000000);
    XpDateTime read;
    EXPECT_EQ(root["date"]->SetValue(date), XpErrIniWrongType);
    EXPECT_EQ(static_cast<XpIniDate*>(root["date"])->SetValue(date), XpOK);
    EXPECT_EQ(root["date"]->GetValue(&read), XpOK);
    EXPECT_EQ(read.ToTime_t(), 1152000000);
}

TEST(XpSerialize, ReadsOnlyWhatItWrites)
{
    struct Record : XpSerialize
    {
        XpResult Load(XpIniElement*) override { return XpOK; }
        XpResult Save(XpIniElement*) override { return XpOK; }
        using XpSerialize::ReadInt, XpSerialize::ReadPoint, XpSerialize::ReadString;
        using XpSerialize::WriteInt, XpSerialize::WritePoint, XpSerialize::WriteString;
    };
    XpIniDict root;
    EXPECT_TRUE(Record::WriteInt(&root, "number", -1));
    EXPECT_TRUE(Record::WriteString(&root, "text", "old"));
    EXPECT_FALSE(Record::WriteString(&root, "text", "new"));
    EXPECT_TRUE(Record::WritePoint(&root, "point", {0.1, 2.5}));
    ASSERT_EQ(root.AddElement("bool", XpIniNodeBool, 1), XpOK);
    ASSERT_EQ(root.AddElement("large", XpIniNodeInt, 0x80000000), XpOK);

    xpint32 number = 5;
    EXPECT_FALSE(Record::ReadInt(&root, "bool", &number));
    EXPECT_FALSE(Record::ReadInt(&root, "large", &number));
    EXPECT_FALSE(Record::ReadInt(&root, "missing", &number));
    EXPECT_EQ(number, 5);
    EXPECT_TRUE(Record::ReadInt(&root, "number", &number));
    EXPECT_EQ(number, -1);
    XpString text;
    EXPECT_TRUE(Record::ReadString(&root, "text", &text));
    EXPECT_STREQ(text, "old");

    double point[2] = {};
    ASSERT_EQ(root.RemoveElement("point/Y"), XpOK);
    EXPECT_FALSE(Record::ReadPoint(&root, "point", point));
    EXPECT_EQ(point[0], 0.1);
}
