/** System parameters, for both companies and system-wide. */
export const parameters: Record<string, string | number> = {
  'sis.sistem.herzamanbuyukharf': 'H',
  'sis.doviz.genel': 0,
  'sis.doviz.raporlama': 0,
  'sis.ondalik.miktar': 2,
  'sis.ondalik.para': 2,
  'sis.ondalik.doviz': 4,
  'sis.ondalik.listepara': 2,
};
