export const TEXT_FONT_FAMILIES = ['Inter', 'Arial', 'Helvetica', 'Georgia', 'Times New Roman', 'Courier New'] as const;
export const DEFAULT_TEXT_FONT_FAMILY = 'Inter';

/** Returns the font family if the editors offer it, or else the default one. */
export const normalizeFontFamily = (family: string | null | undefined): string =>
  TEXT_FONT_FAMILIES.find((known) => known === family) ?? DEFAULT_TEXT_FONT_FAMILY;
