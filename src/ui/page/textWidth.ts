import { PixelRatio } from 'react-native';

/** Room that a text takes on one line, as near as one gets without drawing it; with the letters that the user has chosen. */
export function estimateTextWidth(text: string, fontSize: number, isBold = false): number {
  let ems = 0;
  for (const letter of text.trim()) {
    if (/[ \u00a0.,:;'|!()\-/ıiIİljtfr]/.test(letter)) ems += 0.32;
    else ems += /[A-ZÇĞÖŞÜ%@mw₺]/.test(letter) ? 0.7 : 0.57;
  }
  return ems * fontSize * (isBold ? 1.07 : 1) * PixelRatio.getFontScale();
}

/** The least that a text over several lines needs: below it a word breaks in its middle. */
export const widestWordWidth = (text: string, fontSize: number, isBold = false): number =>
  Math.max(...text.split(/\s/).map(word => estimateTextWidth(word, fontSize, isBold)));

/** For a sum or a time, which must never be cut or broken: letters as large as its room allows. */
export const fittingFontSize = (
  text: string,
  maxFontSize: number,
  availableWidth: number,
  isBold = false,
): number => maxFontSize * Math.min(1, availableWidth / estimateTextWidth(text, maxFontSize, isBold));
