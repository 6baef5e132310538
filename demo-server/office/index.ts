/** Files that are attached to records, and text messages (SMS). */
import { readFileSync } from 'node:fs';
import { type Area, decimal, failure, type ReportContent, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { createPdf } from '../reports/reportOutput.ts';

const toBase64 = (text: string) => Buffer.from(text).toString('base64');

const contract = (): ReportContent => ({
  title: 'Sözleşme',
  details: [['Süre', '12 ay']],
  columns: [
    ['Madde', 40],
    ['İskonto', 12, 'right'],
  ],
  rows: [
    ['Aylık 50.000 ₺ üstü alımlarda', '% 5'],
    ['Peşin ödemelerde', '% 3'],
  ],
  totals: [],
});

/** A file of each kind that the app shows differently. Their contents are only created when somebody opens them. */
const samples: [name: string, type: string, kb: number, content: () => string][] = [
  ['Teslimat notu.txt', 'text/plain', 0.1, () => toBase64('Teslimat sabah 10:00 ile 12:00 arasında.')],
  ['Sözleşme.pdf', 'application/pdf', 21.4, () => createPdf(contract())],
  ['Tabela.png', 'image/png', 23.9, () => readFileSync('assets/icon.png', 'base64')],
  [
    'Fiyat listesi.xls',
    'application/vnd.ms-excel',
    0.2,
    () => toBase64('<table><tr><th>Ürün</th><th>Fiyat</th></tr><tr><td>Kalem</td><td>12,5</td></tr></table>'),
  ],
];

/** Tables whose newest record gets a file, with the kind under which the file is stored. */
const tablesWithFiles = {
  scf_siparis: 'scf2200',
  scf_irsaliye: 'scf2210',
  scf_fatura: 'scf2220',
  shy_servisformu: 'shy_servisformu',
};

let smsCredit = 250;

export const area: Area = {
  dependsOn: ['documents', 'service'],
  rights: 'gen.sis sis5100*:-',
  tables: ['sis_dosya'],
  seed(db) {
    const attach = (owner: Row, kayittipi: string, files = samples) => {
      for (const [dosyaadi, datatipi, kb] of files)
        db.add('sis_dosya', {
          dosyaadi,
          datatipi,
          dosyaboyutu: decimal(kb),
          aciklama: dosyaadi.split('.')[0],
          data: 'sample',
          _key_list: owner._key,
          kayittipi,
          _user: db.table('sis_kullanici')[0]!._key,
        });
    };
    for (const account of db.table('scf_carikart').slice(1, 4)) attach(account, 'scf1100');
    for (const [table, kind] of Object.entries(tablesWithFiles))
      attach(db.table(table).at(-1)!, kind, samples.slice(0, 1));
  },
  computedLists: {
    sis_dosya_listele: (_, { db }) =>
      db.table('sis_dosya').map(({ data, ...row }) => {
        const owner = db.find(row._key_list);
        return { ...row, baglantilistesi: owner?.unvan ?? owner?.aciklama ?? owner?.fisno ?? '' };
      }),
  },
  beforeStoring: {
    sis_dosya(row) {
      if (!row.dosyaadi || !row.data) throw refusal('Dosya seçilmedi.');
      // A new file names its record in other fields than a stored one.
      const { m_key_kayit, m_kayittipi } = row;
      if (m_key_kayit) Object.assign(row, { _key_list: keyOf(m_key_kayit), kayittipi: m_kayittipi ?? '' });
      delete row.m_key_kayit;
      delete row.m_kayittipi;
    },
  },
  methods: {
    sis_dosya_getir({ key }, { db }) {
      const file = db.table('sis_dosya').find(row => row._key === keyOf(key));
      if (!file) throw failure('Dosya bulunamadı.');
      const made = file.data === 'sample' && samples.find(([name]) => name === file.dosyaadi);
      // Stores the created file: a PDF made again has another time in it, which the app takes for a colleague's change.
      if (made) file.data = made[3]();
      return { result: file };
    },
    msj_params_listele: () => ({ result: [{ originator: 'YELDURAN\tYELDURAN OTEL' }] }),
    msj_params_getir: () => ({ result: { smskontor: smsCredit } }),
    sis_sms_gonder({ params }) {
      if (!/^\+?[\d ]{10,16}$/.test(String(params?.cepTelNo ?? '')))
        throw refusal('Cep telefonu numarası hatalı.');
      if (!params.mesaj) throw refusal('Mesaj boş olamaz.');
      smsCredit--;
      return { msg: 'Mesaj gönderildi.' };
    },
  },
  forms: { sis5101: ['sis_dosya', { 'Dosya Bilgileri': '*dosyaadi aciklama !datatipi !dosyaboyutu' }] },
  columnTitles: `
    dosyaadi         Dosya Adı
    datatipi         Dosya Türü
    dosyaboyutu      Boyutu (KB)     numeric:2
    baglantilistesi  Bağlı Kayıtlar
  `,
};
