#include "XpVolumes.h"

#include <gmock/gmock.h>

TEST(XpVolumes, AreThoseThatUsersKnow)
{
    constexpr const char* mounts =
        "26 32 0:24 / /proc rw,relatime - proc proc rw\n"
        "32 2 254:0 / / rw,relatime shared:1 - ext4 /dev/vda rw\n"
        "40 32 8:1 / /boot/efi rw - vfat /dev/sda1 rw\n"
        "41 32 8:2 / /home rw - ext4 /dev/sda2 rw\n"
        "42 32 0:50 / /run/user/1000 rw - tmpfs tmpfs rw\n"
        "43 32 8:17 / /run/media/me/Card\\040ZOR rw shared:9 master:3 - vfat /dev/sdb1 rw\n"
        "44 32 8:33 / /media/me/Archive\\0402 rw - ext4 /dev/sdc1 rw\n"
        "45 32 0:51 / /mnt/nas rw - nfs4 nas:/pictures rw\n"
        "46 32 0:52 / /net rw - autofs auto.net rw\n"
        "47 32 8:49 / /data rw - btrfs /dev/sdd1 rw\n"
        "48 32 8:49 /old /data/.snapshots rw - btrfs /dev/sdd1 rw\n"
        "49 32 7:1 / /snap/core/1 ro - squashfs /dev/loop1 ro\n"
        "cut short";
    EXPECT_THAT(XpListVolumes(mounts), testing::ElementsAre("/", "/data", "/media/me/Archive 2", "/mnt/nas",
                                                            "/run/media/me/Card ZOR"));
    EXPECT_EQ(XpListVolumes().front(), "/");
}
