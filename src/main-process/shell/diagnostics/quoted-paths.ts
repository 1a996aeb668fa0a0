const quotedPath = /(["'])(?:file:\/\/|~)?(?:\/|[A-Za-z]:\\)(?!\1)[^\r\n]*\1/g;

/**
 * Replaces quoted paths. Each match goes up to the last quotation mark of its line, because names can contain spaces,
 * brackets, colons and quotation marks. Text between two paths is removed, too.
 */
export const replaceQuotedPaths = (text: string, replacement: string): string =>
  text.replace(quotedPath, (_path, mark) => mark + replacement + mark);
