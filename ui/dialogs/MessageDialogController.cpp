#include "MessageDialogController.h"

#include "BfNotificationManager.h"
#include "ButtonRow.h"
#include "DialogParent.h"
#include "IconLabel.h"
#include "Icons.h"
#include "TextLabel.h"
#include "Texts.h"
#include "XpUserDefaults.h"

#include <QCheckBox>
#include <QPushButton>

#include <algorithm>

namespace {

constexpr int iconSize = 24;
constexpr int textWidth = 340;
constexpr int lineDistance = 2;

struct Button
{
    bfPromptFlags bit;
    const char* text;
};

// From left to right. Escape presses the first one that is shown.
constexpr Button buttons[] = {
    {BF_PROMPT_CANCEL, "Strings/Cancel"},
    {BF_PROMPT_NO, "Strings/No"},
    {BF_PROMPT_YES_TO_ALL, "Strings/YesToAll"},
    {BF_PROMPT_YES, "Strings/Yes"},
    {BF_PROMPT_OK, "Strings/Ok"},
};

// The text of buttons that replace a file. Its old content is lost, so Return presses another one by default.
constexpr char replace[] = "Strings/Replace";

// Questions whose buttons have texts of their own, wherever the question is asked.
struct ButtonOfQuestion
{
    const char* question;
    bfPromptFlags bit;
    const char* text;
};
constexpr ButtonOfQuestion buttonsOfQuestions[] = {
    {"Warnings/Contents/Remove", BF_PROMPT_YES, "MenuThumbnail/Edit/Delete"},
    {"Warnings/Contents/Remove", BF_PROMPT_NO, "Strings/Cancel"},
    {"Warnings/Contents/RemoveSeveral", BF_PROMPT_YES, "MenuThumbnail/Edit/Delete"},
    {"Warnings/Contents/RemoveSeveral", BF_PROMPT_NO, "Strings/Cancel"},
    {"Warnings/DocumentRead/FoundEmbeddedColorProfile", BF_PROMPT_YES, "Strings/ColorSpace/AdobeRGB"},
    {"Warnings/DocumentRead/FoundEmbeddedColorProfile", BF_PROMPT_NO, "Strings/ColorSpace/sRGB"},
    {"Warnings/MakeFolder/NotExists", BF_PROMPT_OK, "Strings/Create"},
    {"Messages/Batch/OverWrite", BF_PROMPT_OK, replace},
    {"Messages/Batch/OverWrite", BF_PROMPT_NO, "Strings/LeaveOut"},
    {"Messages/Batch/OverWrite", BF_PROMPT_YES_TO_ALL, "Strings/ReplaceAll"},
    {"Messages/Batch/OverWrite", BF_PROMPT_YES, replace},
    {"Messages/DocumentWrite/ChangedOutside", BF_PROMPT_OK, replace},
    {"Warnings/DocumentWrite/LosesExtras", BF_PROMPT_OK, replace},
    {"Warnings/DocumentWrite/NewFileBeside", BF_PROMPT_OK, "SaveDialog/Save"},
    {"Warnings/DocumentWrite/ReplaceBeside", BF_PROMPT_OK, replace},
    {"Warnings/DocumentWrite/ReplaceOriginal", BF_PROMPT_OK, replace},
};

QIcon GetIcon(int promptFlags)
{
    switch (promptFlags & BF_PROMPT_ICON_MASK) {
    case BF_PROMPT_ICON_INFORMATION:
        return Icons::Get("information", Look::quietText);
    case BF_PROMPT_ICON_WARNING:
        return Icons::Get("warning", Look::warning);
    case BF_PROMPT_ICON_ERROR:
        return Icons::Get("error", Look::error);
    }
    return {};
}

TextLabel* MakeText(const QString& text, TextLabel::Kind kind)
{
    auto* label = new TextLabel(text, kind);
    label->setWordWrap(true);
    label->setFixedWidth(textWidth);
    return label;
}

int GetAnswerWithoutWindow(int promptFlags)
{
    for (const int answer : {BF_PROMPT_OK, BF_PROMPT_YES, BF_PROMPT_YES_TO_ALL, BF_PROMPT_NO})
        if (promptFlags & answer)
            return answer;
    return BF_PROMPT_CANCEL;
}

} // namespace

MessageDialogController::MessageDialogController(const QString& message, int promptFlags,
                                                 const ButtonTexts& texts)
    : QDialog(FindDialogParent()), m_texts(new QVBoxLayout)
{
    setWindowTitle(GetText("Strings/ApplicationName"));
    auto* layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setSpacing(16);
    auto* top = new QHBoxLayout;
    top->setSpacing(16);
    layout->addLayout(top);

    const bool isDeletion = IsTextOf("Warnings/Contents/Remove", ToXpString(message)) ||
                            IsTextOf("Warnings/Contents/RemoveSeveral", ToXpString(message));
    const QIcon icon = isDeletion ? Icons::Get("trash") : GetIcon(promptFlags);
    if (!icon.isNull())
        top->addWidget(new IconLabel(icon, iconSize), 0, Qt::AlignTop);
    top->addLayout(m_texts);
    m_texts->setSpacing(lineDistance);
    AddText(message);

    ButtonTexts buttonTexts = texts;
    for (const ButtonOfQuestion& button : buttonsOfQuestions) {
        if (!IsTextOf(button.question, ToXpString(message)))
            continue;
        buttonTexts.emplace_back(button.bit, GetText(button.text));
        if (button.text == replace)
            promptFlags |= BF_PROMPT_RETURN_CANCELS;
    }
    layout->addLayout(MakeButtons(promptFlags & ~BF_PROMPT_ICON_MASK, buttonTexts));
}

void MessageDialogController::AddText(const QString& message)
{
    const auto [heading, rest] = SplitMessage(message);
    m_texts->addWidget(MakeText(heading, TextLabel::Title));
    if (!rest.isEmpty())
        m_texts->addWidget(MakeText(rest, TextLabel::Quiet));
}

QLayout* MessageDialogController::MakeButtons(int shown, const ButtonTexts& texts)
{
    auto* row = new ButtonRow(this);
    QPushButton* first = nullptr;
    for (const Button& button : buttons) {
        if (!(shown & button.bit))
            continue;
        const auto own = std::ranges::find(texts, button.bit, &ButtonTexts::value_type::first);
        const char* const usual = shown == BF_PROMPT_YES ? "Strings/Ok" : button.text;
        QPushButton* const added = row->Add(own == texts.end() ? GetText(usual) : own->second);
        connect(added, &QPushButton::clicked, this, [this, bit = button.bit] { done(bit); });
        if (!first) {
            first = added;
            m_escapeAnswer = button.bit;
        }
    }
    if (shown & BF_PROMPT_RETURN_CANCELS)
        first->setDefault(true);
    return row;
}

void MessageDialogController::reject()
{
    done(m_escapeAnswer);
}

int MessageDialogController::_doModal()
{
    const BfNotificationManager* const manager = BfGetNotificationManager();
    return manager && !manager->IsAsking() ? int(BF_PROMPT_CANCEL) : exec();
}

int MessageDialogController::Ask(const BfNotificationWithPrompt& prompt)
{
    XpUserDefaults& defaults = XpUserDefaults::GetStandard();
    const XpString key = "CheckFlags " + prompt.GetCheckSignature();
    int isSwitchedOff = 0;
    if (!prompt.GetCheckSignature().IsEmpty() && defaults.Get(key, &isSwitchedOff) && isSwitchedOff)
        return GetAnswerWithoutWindow(prompt.GetFlags());

    MessageDialogController dialog(ToQString(prompt.GetMessage()), prompt.GetFlags());
    QCheckBox* check = nullptr;
    if (!prompt.GetCheckMessage().IsEmpty()) {
        check = new QCheckBox(ToQString(prompt.GetCheckMessage()));
        dialog.m_texts->addWidget(check);
    }
    const int answer = dialog._doModal();
    if (check && check->isChecked()) {
        defaults.SetBool(key, true);
        (void)defaults.Synchronize(); // if this fails, the user is asked once more
    }
    return answer;
}
