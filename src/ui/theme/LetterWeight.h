#pragma once

/// How thick letters are drawn.
namespace LetterWeight {

/// Light letters on a dark ground look no bolder than dark ones on a light ground. For the calling thread, before it draws the first letter.
void keepAsDesigned();

} // namespace LetterWeight
