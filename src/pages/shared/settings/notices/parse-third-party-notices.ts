/**
 * Turns the notices text into sections: the text is split at its headings, whatever precedes the
 * first one is dropped, and sections without a title are removed.
 */
export interface ThirdPartyNoticeSection {
  title: string;
  /** Paragraphs of the section. */
  description: string[];
  source: string | undefined;
  license: string | undefined;
  licenseText: string | undefined;
}

const FIELD = /^(Source|License|License text):/;

function parseSection(text: string): ThirdPartyNoticeSection {
  const [title = '', ...lines] = text.split(/\r?\n/);
  // The first matching line wins, and an empty value becomes undefined. The colon in the name
  // keeps "License:" from matching "License text:".
  const field = (name: string) =>
    lines
      .find((line) => line.startsWith(name))
      ?.slice(name.length)
      .trim() || undefined;
  // Joining with line feeds first removes carriage returns, so a blank line separates paragraphs
  // in both formats.
  const paragraphs = lines
    .join('\n')
    .split('\n\n')
    .map((paragraph) => paragraph.trim());
  return {
    title: title.trim(),
    description: paragraphs.filter((it) => it && !FIELD.test(it)).map((it) => it.replaceAll('\n', ' ')),
    source: field('Source:'),
    license: field('License:'),
    licenseText: field('License text:'),
  };
}

/** Parses the Markdown file with the third-party notices. Each second-level heading starts a section. */
export const parseThirdPartyNotices = (text: string): ThirdPartyNoticeSection[] =>
  text
    .split(/^## /m)
    .slice(1)
    .map(parseSection)
    .filter(({ title }) => title);
