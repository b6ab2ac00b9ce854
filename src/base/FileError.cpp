/*
 * Turns the code of a `FileError` into one sentence for the user, grouping codes that mean the
 * same to somebody who can't see errno. The file's path stays out of it, so whoever shows the
 * sentence has to name the file.
 */
#include "base/FileError.h"

#include <cerrno>

using namespace Qt::StringLiterals;

QString FileError::text() const
{
    switch (code) {
    // The codes of our own are negative and those of errno positive, so one switch can hold both
    // without a clash.
    case IntoItself:
        return u"フォルダをそれ自身の中に入れることはできません。"_s;
    case NotText:
        return u"文字として読めないファイルです。"_s;
    case LeadsOutside:
        return u"メモのフォルダの外へのリンクなので使えません。"_s;
    case UnknownEncoding:
        return u"古い文字コードで書かれていて、どの文字コードか確かめられません。"_s;
    case ChangedSince:
        return u"ほかの端末やアプリがファイルを変更したか、動かしました。"_s;
    case EXDEV: // as the system has it for folders that it encrypts itself; other disks are reached by copying
        return u"暗号化されたフォルダの外に移すと、暗号化されないまま残ります。"_s;
    case ENOSPC:
    case EDQUOT:
        return u"ディスクの空き容量が足りません。"_s;
    case EIO:
    case EREMOTEIO:
        return u"ディスクがエラーを返しました。"_s;
    case ENOMEDIUM:
    case ENODEV:
    case ENXIO:
        return u"ディスクが見つかりません。"_s;
    case ENOTCONN:
    case ECONNRESET:
    case ECONNABORTED:
    case ETIMEDOUT:
    case EHOSTDOWN:
    case EHOSTUNREACH:
    case ENETDOWN:
    case ENETUNREACH:
    case ESHUTDOWN:
    case ESTALE:
        return u"ディスクに接続できません。"_s;
    case EBUSY:
    case ETXTBSY:
        return u"ほかのアプリが使用中です。"_s;
    // Comes also from `FileContents::read`, for files above `mostBytes`.
    case EFBIG:
        return u"ファイルが大きすぎます。"_s;
    case EACCES:
    case EPERM:
        return u"アクセス権がありません。"_s;
    case EROFS:
        return u"書き込みできない場所です。"_s;
    case ENOENT:
    case ENOTDIR:
        return u"ファイルまたはフォルダが見つかりません。"_s;
    case EEXIST:
    case ENOTEMPTY:
        return u"同じ名前の項目がすでにあります。"_s;
    // `FileContents::open` gives EINVAL for pipes, sockets and devices as well, so the sentence
    // speaks of the name or the form.
    case EINVAL:
    case EILSEQ:
        return u"このディスクでは使えない名前か形式です。"_s;
    case ENAMETOOLONG:
        return u"名前が長すぎます。"_s;
    case EISDIR:
        return u"ファイルではなくフォルダです。"_s;
    case ELOOP:
        return u"リンクの先を確かめられません。"_s;
    case ENOSYS:
    case EOPNOTSUPP:
        return u"このディスクではできない操作です。"_s;
    case ENOMEM:
        return u"メモリが足りません。"_s;
    case EMFILE:
    case ENFILE:
        return u"開いているファイルが多すぎます。"_s;
    // Any code without a sentence of its own ends here, 0 included.
    default:
        return u"思いがけないエラーが起きました。"_s;
    }
}
