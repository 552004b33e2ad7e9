#pragma once

#include "FileHandle.h"
#include "OpenImage.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "XpString.h"

#include <gtest/gtest.h>

#include <stdexcept>

// A raw file as the application has it: opened, with its samples.
class OpenedFile
{
public:
    explicit OpenedFile(const XpString& path)
    {
        const quor_velmic::FileHandle file(fopen(path, "rb"));
        if (quor_velmic::OpenImage(m_image, file.get(), quor_velmic::VmImageTypePNX) ||
            m_image->Load(file.get()))
            throw std::runtime_error("the raw file does not open");
    }
    quor_velmic::VmPNX& Image() const { return dynamic_cast<quor_velmic::VmPNX&>(*m_image); }

    // Saves into the file at this path, and takes the samples from there, as the application does.
    int SaveTo(const XpString& path, quor_velmic::IVmSaveCallback* callback = nullptr) const
    {
        return quor_velmic::SaveAsPnx(path.c_str(), path.c_str(), "Luvara Ver. 4.2", m_image.get(), callback);
    }

private:
    std::unique_ptr<quor_velmic::IVmImage> m_image;
};
