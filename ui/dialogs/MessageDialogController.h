#pragma once

#include "BfNotificationCode.h"

#include <QDialog>

#include <utility>
#include <vector>

class BfNotificationWithPrompt;
class QVBoxLayout;

// A message or question to the user, above all other windows of the program. For the main thread; others ask
// with BfAskUser.
//
//     MessageDialogController question(text, BF_PROMPT_CANCEL | BF_PROMPT_YES | BF_PROMPT_ICON_WARNING,
//                                      {{BF_PROMPT_YES, GetText("Messages/DocumentClose/Save")}});
//     if (question._doModal() == BF_PROMPT_YES)
class MessageDialogController : public QDialog
{
    Q_OBJECT

public:
    // Texts that say what the buttons do, instead of "Yes" or "OK".
    using ButtonTexts = std::vector<std::pair<bfPromptFlags, QString>>;

    // The first sentence of the message becomes the heading. `promptFlags` are bfPromptFlags: the buttons,
    // and an icon.
    MessageDialogController(const QString& message, int promptFlags, const ButtonTexts& texts = {});

    // Returns the bit of the pressed button. Escape is Cancel, or else No, or else the only button. After
    // BfNotificationManager::StopAsking, there is no window, and the answer is Cancel.
    int _doModal();

    // Asks a question of the core and returns the answer, which the caller passes on. Some questions have a
    // check box that switches them off; after that, the answer comes without a window.
    static int Ask(const BfNotificationWithPrompt& prompt);

    bool CanCancel() const { return m_escapeAnswer == BF_PROMPT_CANCEL; }
    void reject() override;

private:
    void AddText(const QString& message);
    QLayout* MakeButtons(int shown, const ButtonTexts& texts);

    QVBoxLayout* m_texts;
    int m_escapeAnswer = 0;
};
