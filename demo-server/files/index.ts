/** Files attached to records, and text messages to telephones. */
import { type Area, decimal, refuse } from '../core.ts';
import { keyOf } from '../json.ts';

/**
 * The seeded rows share this one base64 text as their content.
 */
const note = Buffer.from('Teslimat sabah 10:00 ile 12:00 arasında.').toString('base64');
/**
 * Lives in the module, not in the database: each sent message lowers it, and it starts at 250
 * again when the module is loaded anew.
 */
let credit = 250;

export const area: Area = {
  tables: ['sis_dosya'],
  // File i hangs on row i + 1, so the three files go to rows 1, 2 and 3 of scf_carikart. That
  // table needs four rows, and sis_kullanici one, before this runs.
  seed(db) {
    for (const [i, dosyaadi] of ['Teslimat notu.txt', 'Sözleşme özeti.txt', 'Fiyat listesi.txt'].entries())
      db.add('sis_dosya', {
        dosyaadi,
        datatipi: 'text/plain',
        dosyaboyutu: decimal(0.1),
        aciklama: dosyaadi.replace('.txt', ''),
        data: note,
        _key_list: db.table('scf_carikart')[i + 1]._key,
        kayittipi: 'scf_carikart',
        _user: db.table('sis_kullanici')[0]._key,
      });
  },
  views: {
    sis_dosya_listele: (_, { db }) =>
      db.table('sis_dosya').map(({ data, ...row }) => {
        const owner = db.find(row._key_list);
        // Only null or undefined moves on to the next name; an empty unvan is shown as it is.
        return { ...row, baglantilistesi: owner?.unvan ?? owner?.aciklama ?? owner?.fisno ?? '' };
      }),
  },
  before: {
    sis_dosya(row) {
      if (!row.dosyaadi || !row.data) throw refuse('Dosya seçilmedi.');
      // The record that a new file belongs to comes under names of its own.
      const { m_key_kayit, m_kayittipi } = row;
      if (m_key_kayit) Object.assign(row, { _key_list: keyOf(m_key_kayit), kayittipi: m_kayittipi ?? '' });
      delete row.m_key_kayit;
      delete row.m_kayittipi;
    },
  },
  methods: {
    msj_params_listele: () => ({ result: [{ originator: 'YELDURAN\tYELDURAN OTEL' }] }),
    msj_params_getir: () => ({ result: { smskontor: credit } }),
    sis_sms_gonder({ params }) {
      // Spaces count towards the 10 to 16 characters after the plus. A missing number becomes
      // empty text and is refused here, so params exists below.
      if (!/^\+?[\d ]{10,16}$/.test(String(params?.cepTelNo ?? '')))
        throw refuse('Cep telefonu numarası hatalı.');
      if (!params.mesaj) throw refuse('Mesaj boş olamaz.');
      // Comes after both checks, so a refused message costs nothing.
      credit--;
      return { msg: 'Mesaj gönderildi.' };
    },
  },
  forms: { sis5101: ['sis_dosya', { 'Dosya Bilgileri': '*dosyaadi aciklama !datatipi !dosyaboyutu' }] },
  words: `
    dosyaadi         Dosya Adı
    datatipi         Dosya Türü
    dosyaboyutu      Boyutu (KB)
    baglantilistesi  Bağlı Kayıtlar
  `,
};
