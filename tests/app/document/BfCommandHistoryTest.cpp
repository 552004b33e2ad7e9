#include "BfCommandHistory.h"

#include "BfCommandUnfinished.h"
#include "BfDocument.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

namespace {

constexpr int failing = -1;

// Moves a value, as commands do with the settings of a picture.
class Move : public BfCommand
{
public:
    Move(const XpSharedPtr<BfDocument>& document, int id, std::atomic<int>& value, int target)
        : BfCommand(document), m_id(id), m_value(value), m_before(value), m_target(target)
    {
    }

    int GetId() const override { return m_id; }
    XpResult Do() override { return m_id == failing ? XpErrGeneric : Set(m_target); }
    XpResult Undo() override { return Set(m_before); }
    XpResult Merge(const XpSharedPtr<BfCommand>& later) override
    {
        if (later->GetId() != m_id)
            return XpErrGeneric;
        m_target = static_cast<const Move&>(*later).m_target;
        return XpOK;
    }

private:
    XpResult Set(int value)
    {
        m_value = value;
        return XpOK;
    }

    int m_id;
    std::atomic<int>& m_value;
    int m_before;
    int m_target;
};

class BfCommandHistoryTest : public testing::Test
{
protected:
    ~BfCommandHistoryTest() override { BfDocument::SetCurrent({}); }

    XpSharedPtr<BfCommand> Make(int id, int target = 0)
    {
        return std::make_shared<Move>(BfDocument::GetCurrent(), id, m_value, target);
    }
    void Drag(int id, int target)
    {
        BfExecuteCommand(std::make_shared<BfCommandUnfinished>(Make(id, target)));
    }
    XpResult Undo() { return m_document->GetCommandProcessor()->Undo(m_history.PeekUndo()); }
    XpResult Redo() { return m_document->GetCommandProcessor()->Redo(m_history.PeekRedo()); }

    XpSharedPtr<BfDocument> m_document = [] {
        auto document = BfDocument::Create(std::make_shared<BfDocSummary>("/tab/first.PNX"));
        BfDocument::SetCurrent(document);
        return document;
    }();
    BfCommandHistory& m_history = *m_document->GetCommandHistory();
    std::atomic<int> m_value = 0;
};

class BfCommandHistoryThreads : public BfCommandHistoryTest
{
};

TEST_F(BfCommandHistoryTest, ListsCommandsInTheOrderInWhichTheyWereDone)
{
    const XpSharedPtr<BfCommand> commands[] = {Make(1), Make(2), Make(3)};
    for (const auto& command : commands)
        m_history.Push(command);
    m_history.MoveUndoToRedo();
    m_history.MoveUndoToRedo();
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(m_history.GetCommandAt(i), commands[i]) << i;
    EXPECT_EQ(m_history.GetCommandAt(-1), nullptr);
    EXPECT_EQ(m_history.GetCommandAt(3), nullptr);
    EXPECT_EQ(m_history.GetRedoCommand(0), commands[1]);
    EXPECT_EQ(m_history.GetRedoCommand(1), commands[2]);

    m_history.MoveRedoToUndo();
    EXPECT_EQ(m_history.GetUndoCommand(1), commands[0]);
    EXPECT_TRUE(m_history.CanRedo());
    m_history.Push(Make(4));
    EXPECT_FALSE(m_history.CanRedo());
}

TEST_F(BfCommandHistoryTest, IsEditedByEverythingButLookingAtAnotherVersion)
{
    m_document->GetVersionStack()->SetEditedId(2);
    m_history.Push(Make(BF_COMMAND_VERSION_EDIT));
    EXPECT_FALSE(m_history.IsEdited());
    EXPECT_FALSE(m_history.HasCommandsForVersion(2));
    m_history.Push(Make(BF_COMMAND_ROTATE));
    EXPECT_TRUE(m_history.IsEdited());
    EXPECT_TRUE(m_history.HasCommandsForVersion(2));
    EXPECT_FALSE(m_history.HasCommandsForVersion(1));
    m_history.MoveUndoToRedo();
    EXPECT_FALSE(m_history.IsEdited());
}

TEST_F(BfCommandHistoryTest, TakesAGestureBackInOneStep)
{
    for (const int value : {10, 20, 30})
        Drag(BF_COMMAND_DEVELOP_EXPOSURE, value);
    m_history.FinishUnfinished();
    Drag(BF_COMMAND_DEVELOP_EXPOSURE, 40);
    Drag(BF_COMMAND_DEVELOP_HUE, 50);
    BfExecuteCommand(Make(BF_COMMAND_DEVELOP_HUE, 60));
    EXPECT_EQ(m_history.GetUndoCount(), 4);

    for (const int value : {50, 40, 30, 0}) {
        EXPECT_EQ(Undo(), XpOK);
        EXPECT_EQ(m_value, value);
    }
    EXPECT_EQ(Undo(), XpErrGeneric);
    EXPECT_EQ(Redo(), XpOK);
    EXPECT_EQ(m_value, 30);
}

// A step to redo would bring back what was there before the gesture went on.
TEST_F(BfCommandHistoryTest, ForgetsWhatCanBeRedoneWhenAGestureGoesOn)
{
    Drag(BF_COMMAND_DEVELOP_KVD, 10);
    Drag(BF_COMMAND_DEVELOP_HUE, 20);
    EXPECT_EQ(Undo(), XpOK);
    Drag(BF_COMMAND_DEVELOP_KVD, 30);
    EXPECT_EQ(m_history.GetUndoCount(), 1);
    EXPECT_FALSE(m_history.CanRedo());
}

TEST_F(BfCommandHistoryTest, ForgetsAGestureThatChangedNothing)
{
    Drag(BF_COMMAND_DEVELOP_TONE_CURVE, 10);
    m_history.DiscardUnfinished(BF_COMMAND_DEVELOP_HUE);
    EXPECT_EQ(m_history.GetUndoCount(), 1);
    m_history.DiscardUnfinished(BF_COMMAND_DEVELOP_TONE_CURVE);
    EXPECT_EQ(m_history.GetUndoCount(), 0);

    BfExecuteCommand(Make(BF_COMMAND_DEVELOP_TONE_CURVE, 20));
    m_history.DiscardUnfinished(BF_COMMAND_DEVELOP_TONE_CURVE);
    EXPECT_EQ(m_history.GetUndoCount(), 1);
}

TEST_F(BfCommandHistoryTest, KeepsWhatCanBeRedoneWhenACommandFails)
{
    BfExecuteCommand(Make(BF_COMMAND_ROTATE, 1));
    EXPECT_EQ(Undo(), XpOK);
    BfExecuteCommand(Make(failing, 2));
    EXPECT_EQ(m_history.GetUndoCount(), 0);
    EXPECT_EQ(m_history.GetRedoCount(), 1);
}

TEST_F(BfCommandHistoryThreads, TakesCommandsFromSeveralThreads)
{
    const auto work = [this] {
        for (int i = 0; i < 200; ++i) {
            Drag(BF_COMMAND_DEVELOP_EXPOSURE, i);
            BfExecuteCommand(Make(BF_COMMAND_DEVELOP_WB_GRAY_POINT, i));
        }
    };
    std::thread other(work);
    work();
    other.join();
    EXPECT_GE(m_history.GetUndoCount(), 600);
    while (m_history.CanUndo())
        ASSERT_EQ(Undo(), XpOK);
}

TEST_F(BfCommandHistoryTest, ActsOnItsOwnTabOnly)
{
    const XpSharedPtr<BfCommand> command = Make(BF_COMMAND_ROTATE, 1);
    BfExecuteCommand(command);

    BfDocument::SetCurrent(BfDocument::Create(std::make_shared<BfDocSummary>("/tab/second.PNX")));
    BfExecuteCommand(Make(BF_COMMAND_ROTATE, 2));
    BfExecuteCommand(command);
    EXPECT_EQ(Undo(), XpErrGeneric);
    EXPECT_EQ(m_value, 2);

    // Back in the first tab, with a document built anew.
    BfDocument::SetCurrent(BfDocument::Create(m_document->GetSummary()));
    EXPECT_EQ(Undo(), XpOK);
    EXPECT_EQ(m_value, 0);
}

} // namespace
