// How long 10,000 notes with a picture each take to come in, and how much memory that takes.

#include "core/interchange/EnexImporter.h"
#include "core/interchange/ImportedFile.h"

#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>

#include <cstdio>
#include <sys/resource.h>

namespace {

long peakMegabytes()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux counts ru_maxrss in kilobytes. It is a peak and doesn't fall again, so main() can only
    // see by how much the import raised it.
    return usage.ru_maxrss / 1024;
}

} // namespace

int main()
{
    const QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("notes.enex")));
    if (!file.open(QIODevice::WriteOnly))
        return 1;
    file.write("<en-export>");
    for (int i = 0; i < 10'000; ++i) {
        const QByteArray number = QByteArray::number(i);
        // The number in front makes the bytes of each picture differ, and so the key that is made
        // of them.
        const QByteArray picture = number + QByteArray(20'000, 'x');
        // The note names its picture by the key of the raw bytes, while the resource holds the
        // same bytes in Base64.
        file.write("<note><title>" + number + "</title><content><![CDATA[<en-note><div>本文</div><en-media hash=\""
                   + ImportedFile::keyOf(picture).toUtf8() + "\"/></en-note>]]></content><created>20240102T030405Z</created><resource><data>"
                   + picture.toBase64() + "</data><mime>image/png</mime></resource></note>");
    }
    file.write("</en-export>");
    file.close();

    // Taken after the file is written, so the peak already holds what building it took.
    const long before = peakMegabytes();
    QElapsedTimer timer;
    timer.start();
    ImportProgress progress;
    const auto result = EnexImporter::importFile(file.fileName(), folder.path(), folder.filePath(QStringLiteral("_Attachments")), progress);
    // A failed import counts as no notes and ends in exit code 1.
    const int notes = result ? result->notes : 0;
    std::printf("%d notes: %lld ms, %ld MB more memory\n", notes, timer.elapsed(), peakMegabytes() - before);
    return notes == 10'000 ? 0 : 1;
}
