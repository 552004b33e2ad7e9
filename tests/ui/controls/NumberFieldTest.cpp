#include "NumberField.h"

#include "IBmApplication.h"
#include "XpLocale.h"

#include <QFocusEvent>
#include <QTest>
#include <gtest/gtest.h>

namespace {

// Counts how often commands are asked whether they are enabled.
class Application : public IBmApplication
{
public:
    void _checkCommandUI() override { ++m_checks; }
    BfViewDevelopment* getBfViewDevelopment() override { return nullptr; }
    QByteArray getcolorspace() override { return {}; }
    QAction* GetCommandAction(BmCommand) override { return nullptr; }
    void changeViewMode(int, bool) override {}
    void OpenFiles(const QStringList&, const QString&) override {}

    int m_checks = 0;
};

} // namespace

TEST(NumberField, ReadsTheNumberBeforeTheUnit)
{
    struct Case
    {
        const char* text;
        const char* separator;
        std::optional<double> number;
    };
    const XpLocale before = XpGetLocale();
    for (const Case& c : {Case{"5500K", ".", 5500}, Case{"+0.33EV", ".", 0.33}, Case{" -8", ".", -8},
                          Case{"\u22128 %", ".", -8}, Case{"+0,33EV", ",", 0.33}, Case{"0.33", ",", 0.33},
                          Case{".5", ".", 0.5}, Case{"12.", ".", 12}, Case{"K", ".", {}}, Case{"", ".", {}},
                          Case{"-", ".", {}}, Case{"+0.0.5EV", ".", {}}, Case{"5,500K", ".", {}}}) {
        XpLocale locale = before;
        locale.decimalSeparator = c.separator;
        XpSetLocale(locale);
        EXPECT_EQ(NumberField::ReadNumber(c.text), c.number) << c.text;
    }
    XpSetLocale(before);
}

TEST(NumberField, TellsOnlyWhatWasTyped)
{
    NumberField field;
    QList<double> numbers;
    QObject::connect(&field, &NumberField::NumberEntered, [&](double number) { numbers << number; });
    field.ShowText("+0.33EV");
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_TRUE(numbers.isEmpty()); // the value is a third, which 0.33 must not replace

    field.selectAll();
    QTest::keyClicks(&field, "none");
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_TRUE(numbers.isEmpty());
    EXPECT_EQ(field.text(), "+0.33EV");

    field.selectAll();
    QTest::keyClicks(&field, "1");
    QTest::keyClick(&field, Qt::Key_Return);
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_EQ(numbers, QList<double>{1});
    QTest::keyClicks(&field, "2"); // replaces it
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_EQ(numbers.last(), 2);

    QTest::keyClicks(&field, "3");
    QTest::keyClick(&field, Qt::Key_Escape);
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_EQ(numbers.size(), 2);
    EXPECT_EQ(field.text(), "+0.33EV");
}

// "Save" is enabled from the first typed key on. When that was no number, there is nothing to save, and the
// commands have to hear of it.
TEST(NumberField, TellsTheCommandsWhenNoNumberWasTyped)
{
    Application application;
    NumberField field;
    field.ShowText("+0.33EV");
    for (const int key : {Qt::Key_Return, Qt::Key_Escape}) {
        QTest::keyClicks(&field, "x");
        application.m_checks = 0;
        QTest::keyClick(&field, Qt::Key(key));
        EXPECT_EQ(application.m_checks, 1);
    }
}

// Digits typed behind the unit would make no number, and be lost.
TEST(NumberField, LetsAClickBeginTheNextNumber)
{
    NumberField field;
    field.resize(60, 22);
    field.ShowText("+0.61EV");
    const auto click = [&] {
        QTest::mouseClick(&field, Qt::LeftButton, {}, {58, 11});
        return field.selectedText();
    };
    QTest::keyClicks(&field, "1");
    field.Take(); // for a button that leaves the focus here
    EXPECT_EQ(click(), "+0.61");
    EXPECT_EQ(click(), "") << "who clicks once more means the place";

    QFocusEvent back(QEvent::FocusIn, Qt::ActiveWindowFocusReason); // to a floating palette
    QCoreApplication::sendEvent(&field, &back);
    EXPECT_EQ(click(), "+0.61");
    QCoreApplication::sendEvent(&field, &back);
    QTest::keyClicks(&field, "12");
    EXPECT_EQ(click(), "") << "who is typing, too";
}

// For Qt, the sign, the parts of the number and the unit are words of their own.
TEST(NumberField, SelectsTheWholeNumber)
{
    NumberField field;
    field.resize(60, 22);
    field.ShowText("+0.61EV");
    for (const int x : {20, 35, 50}) {
        QTest::mouseDClick(&field, Qt::LeftButton, {}, {x, 11});
        EXPECT_EQ(field.selectedText(), "+0.61") << x;
    }
    field.ShowText("Fit"); // has none, and typing must not leave it behind a number
    QTest::mouseDClick(&field, Qt::LeftButton, {}, {20, 11});
    EXPECT_EQ(field.selectedText(), "Fit");
}

// As after "Undo": typed behind the unit, the next number would be lost.
TEST(NumberField, LetsTypingReplaceWhatIsShownAnew)
{
    NumberField field;
    field.show();
    field.setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
    field.ShowText("+0.61EV");
    EXPECT_EQ(field.selectedText(), "+0.61");
    QTest::keyClicks(&field, "x");
    field.Take(); // for a command
    EXPECT_EQ(field.selectedText(), "+0.61");
}
