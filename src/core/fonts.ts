/** Font sizes. The device's own setting enlarges them further. */
export const fonts = {
  FONTSIZETEXT: 16,
  FONTSIZESMALLTEXT: 14,
  FONTSIZEBUTTON: 16,
  FONTSIZEHEADERTEXT: 18,
  FONTSIZEHEADERTEXTMODAL: 18,
  FONTSIZETEXTMODAL: 16,
  FONTSIZENAVBAR: 18,
  FONTSIZETABBAR: 15,
} as const;
