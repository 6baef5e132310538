import { PixelRatio } from 'react-native';

/**
 * Returns about how wide a text is on one line, in the pixels of styles. Includes the letter size that the user has
 * chosen on his device.
 */
export function estimateTextWidth(text: string, fontSize: number, isBold = false): number {
  let ems = 0;
  for (const letter of text.trim()) {
    if (/[ \u00a0.,:;'|!()\-/ıiIİljtfr]/.test(letter)) ems += 0.32;
    else ems += /[A-ZÇĞÖŞÜ%@mw₺]/.test(letter) ? 0.7 : 0.57;
  }
  return ems * fontSize * (isBold ? 1.07 : 1) * PixelRatio.getFontScale();
}

/** Returns about how wide a text's widest word is. In less room that word would be broken. */
export const widestWordWidth = (text: string, fontSize: number, isBold = false): number =>
  Math.max(...text.split(/\s/).map(word => estimateTextWidth(word, fontSize, isBold)));

/**
 * Returns the font size at which a text fits into the width on one line, at most `maxFontSize`. For sums and times,
 * which must never be cut.
 */
export const fittingFontSize = (
  text: string,
  maxFontSize: number,
  availableWidth: number,
  isBold = false,
): number => maxFontSize * Math.min(1, availableWidth / estimateTextWidth(text, maxFontSize, isBold));
