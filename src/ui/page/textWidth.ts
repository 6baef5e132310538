import { PixelRatio } from 'react-native';

/** Room that a text takes on one line, as near as one gets without drawing it; with the letters that the user has chosen. */
export function textWidth(text: string, fontSize: number, bold = false): number {
  let ems = 0;
  for (const letter of text.trim()) {
    if (/[ \u00a0.,:;'|!()\-/ıiIİljtfr]/.test(letter)) ems += 0.32;
    else ems += /[A-ZÇĞÖŞÜ%@mw₺]/.test(letter) ? 0.7 : 0.57;
  }
  return ems * fontSize * (bold ? 1.07 : 1) * PixelRatio.getFontScale();
}

/** The least that a text over several lines needs: below it a word breaks in its middle. */
export const widestWord = (text: string, fontSize: number, bold = false): number =>
  Math.max(...text.split(/\s/).map(word => textWidth(word, fontSize, bold)));

/** For a sum or a time, which must never be cut or broken: letters as large as its room allows. */
export const fitting = (text: string, fontSize: number, room: number, bold = false): number =>
  fontSize * Math.min(1, room / textWidth(text, fontSize, bold));
