const quotedPath = /(["'])(?:file:\/\/|~)?(?:\/|[A-Za-z]:\\)(?!\1)[^\r\n]*\1/g;

/**
 * Replaces a path in quotation marks, up to the last such mark of its line: names may hold blanks, brackets, colons and
 * quotation marks. What stands between two paths goes, too.
 */
export const replaceQuotedPaths = (text: string, replacement: string): string =>
  text.replace(quotedPath, (_path, mark) => mark + replacement + mark);
