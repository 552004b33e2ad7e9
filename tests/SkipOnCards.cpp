// With TMPDIR on a memory card, this leaves out the tests of what cards don't have.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <unistd.h>
#include <vector>

namespace {

namespace fs = std::filesystem;

struct Need
{
    const char* name;
    std::vector<std::string> tests;
};

const Need needs[] = {
    {"links and pipes",
     {"BatchThreads.KeepTheRawFileToWhichATargetLeads",
      "BatchThreads.SaveNothingOnAnotherDiskThanTheChosenOne",
      "BatchThreads.WriteALogThatNobodyElseRules",
      "BfPictureFile.ReplacesNoPictureOfAnotherKindThroughALink",
      "BfViewBatch.ReplacesNoOriginalByAnotherPicture",
      "Browser.FollowsWhatOtherProgramsDo",
      "Browser.ReadsAgainOnlyAFolderWithNewFiles",
      "Browser.ShowsAFolderWithItsLabels",
      "Kt2Convert.WritesOnlyRawFilesThroughALink",
      "LabelInfo.AreWrittenAtTheEndWhenThatFailedBefore",
      "LabelInfo.OfPicturesThatAreMissingLongestMakeRoomForOthers",
      "LabelInfo.OfTwoProgramsAreBothKept",
      "LabelInfo.TellOnceWhereADamagedFileIsKept",
      "LabelInfo.TellTheUserOnceEachTimeTheyCannotBeSavedAnyMore",
      "LabelInfo.UsesNoLinkAndNoPipe",
      "LabelInfo.WaitForTheirOwnCard",
      "MoveFilesThreads.BringTheOthersFromAFailingDisk",
      "OtherVolume.KeepsThePictureOfACardThatComesWhileAnotherIsSaved",
      "SettingsFilePanel.ReplacesNoOtherFileThroughALink",
      "TrashTest.MayBeALinkToAnotherPlace",
      "ThumbnailItem.IsBrokenOnlyWhenItsFileIsThere",
      "ThumbnailLoaderThreads.LoadWhatLiesOnOtherDisksThanOneThatHangs",
      "XpCopyPath.KeepsContentTimesAndPermissions",
      "XpDir.ListsOneLevelByNameAndFilter",
      "XpFileQueries.TellFilesFromFoldersThroughLinks",
      "XpFolderWatch.TellsWhatHasChanged",
      "XpMovePath.GivesAnEntryAnotherSpelling",
      "XpMovePath.LetsALinkLeadToTheSameFile",
      "XpPropertyList.DoesNotWaitForAPipeInItsPlace",
      "XpPropertyList.SavesThroughALinkInAReadOnlyFolder",
      "XpRemoveDirectory.DeletesLinksAndNotWhatTheyLeadTo",
      "XpReplaceFile.KeepsThePermissionsAndLinksOfTheTarget",
      "XpSystem.EndsAProcessThatWaitsForADeadDisk",
      "XpUserDefaults.FileThatCannotBeReadNowKeepsItsValues",
      "XpWriterLock.IsNotALinkToAFileThatAlwaysChanges"}},
    {"permissions",
     {"BatchThreads.LeaveWriteProtectedFilesAlone", "BfDocumentWriter.KeepsTheOldFileAndSaysSoWhenASaveFails",
      "LabelInfo.WaitForAWriteProtectedPictureWhereverItIsMoved",
      "MoveFilesFromAProtectedCard.SaysThatNothingWasMovedAndCopyingWorks",
      "SafeSaving.HidesAPrivatePictureFromOthers", "SafeSaving.KeepsTheOldFileWhenSavingFails",
      "SaveSettingsThreads.LeaveWriteProtectedFilesAlone", "StandardFolders.KeepTemporaryFilesFromOtherUsers",
      "ThumbnailItem.KeepsTheStarsOfWriteProtectedFiles", "TrashTest.LeavesFilesThatItCannotMove",
      "XpFileQueries.AnswerForTheUserWhoAsks", "XpIsDirectoryWritable.LeavesTheFolderAsItIs",
      "XpReplaceFile.GivesANewFileTheUsualPermissions", "XpReplaceFile.LosesNeitherFileWhenItFails"}},
    // These tests exchange two folders, as when another card comes.
    {"way to exchange two folders, or to tell them apart when they were made in the same second",
     {"BatchThreads.KeepTheirHandsOffOtherMemoryCards", "BatchThreads.ReplaceNoPictureOfAnotherMemoryCard",
      "Browser.SelectsNothingOnAnotherCardThatWasSelectedOnTheFormerOne",
      "LabelInfo.AreNotWrittenBelowACardThatIsOut", "MoveFilesThreads.LeaveAnotherCardWithItsFilesAndMarks",
      "OtherVolume.GetsAllFromOneCardAndTakesNothingFromTheNext", "PreviewCache.TellsMemoryCardsApart",
      "XpChosenFile.IsThereUntilAnotherFolderTakesItsPlace",
      "XpFinderTransfer.ReplacesOnlyItemsOfTheSameName"}},
    {"files with holes",
     {"XpFile.ReachesBeyondFourGigabytes", "XpImageIoTiff.RefusesASmallFileThatTakesHours",
      "XpJpeg.ReadsNoTerabytesOfZeros", "XpTiffTagManager.LeavesOutAValueThatWouldFillTheMemory"}},
    {"names with colons or without a coding",
     {"LabelInfo.StayWithOddNames", "ListFolderFiles.GivesThePicturesByName"}},
    // Without such dates, the program never uses what it remembers of the pictures in a folder.
    {"dates that tell each change",
     {"Browser.OpensNoKnownPictureForItsStars", "Browser.ReadsAgainOnlyWhatHasChanged",
      "Cache.ForgetsTheFoldersWrittenLongestAgo", "Cache.IsNoObstacleWhenItIsDamagedOrCannotBeWritten",
      "Cache.KnowsNoTextsWithNumbersInAnotherForm", "Cache.KnowsNothingOfAnotherFolderAtTheSamePath",
      "Cache.KnowsThePicturesThatAreStillThere", "Cache.LeavesLinksAndPipesInItsPlaceAlone"}},
};

bool IsOnCard()
{
    const fs::path link = fs::temp_directory_path() / ("luvara-test-link-" + std::to_string(getpid()));
    std::error_code error;
    fs::create_symlink("nowhere", link, error);
    const bool isRefused = error == std::errc::operation_not_permitted;
    fs::remove(link, error);
    return isRefused;
}

class SkipOnCards : public testing::EmptyTestEventListener
{
    void OnTestStart(const testing::TestInfo& test) override
    {
        const std::string name = std::string(test.test_suite_name()) + "." + test.name();
        for (const Need& need : needs)
            if (std::ranges::count(need.tests, name) > 0 && IsOnCard())
                GTEST_SKIP() << "memory cards have no " << need.name;
    }
};

[[maybe_unused]] const bool isListening = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new SkipOnCards);
    return true;
}();

} // namespace
