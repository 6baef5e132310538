/** Texts that a list row takes from the records it refers to: the first path whose reference the row has. */
export const joins: Record<string, string[]> = {
  carikartkodu: ['_key_scf_carikart.carikartkodu'],
  __carikartkodu: ['_key_scf_carikart.carikartkodu'],
  cariunvan: ['_key_scf_carikart.unvan'],
  carikartunvani: ['_key_scf_carikart.unvan'],
  __carifirma: ['_key_scf_carikart.unvan'],
  sube: ['_key_sis_sube.subeadi'],
  subeadi: ['_key_sis_sube.subeadi'],
  depo: ['_key_sis_depo.depoadi', '_key_sis_depo_source.depoadi'],
  depoadi: ['_key_sis_depo.depoadi'],
  doviz: ['_key_sis_doviz.adi'],
  dovizadi: ['_key_sis_doviz.adi'],
  dovizturu: ['_key_sis_doviz.adi'],
  ekleyenkullaniciadi: ['_user.kullaniciadi'],
};
