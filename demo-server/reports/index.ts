/** Methods that every report uses: its parameters, its PDF or printer text, the user's saved parameters, and mail. */
import { companyOf } from '../companies.ts';
import { type Area, type Row, refusal } from '../core.ts';
import { createPdf, createPrinterText } from './reportOutput.ts';
import { designField, requireReport } from './reportParts.ts';

/**
 * Defines the methods with which a user fills in, prints, remembers and mails a report. A report
 * code first brings the parameter form, then the same code with the filled-in `param` brings the
 * content as base64. Both go through `requireReport`, so the company's own codes, which `seed`
 * creates, work like the standard ones. Saved parameters, mail templates and sent mails are rows
 * of the demo database.
 */
const html = (text: string) => `<html><body><p>${text}</p><p>Yelduran Grup</p></body></html>`;

export const area: Area = {
  rights: 'gen.sis sis4400:03',
  tables: ['rpr_ozelrapor', 'rpr_tercih', 'msj_gonderilen'],
  seed(db) {
    // Each title becomes an own report: the standard code "scf1110a" would get the code
    // "scf1110a_ozel", and `bagliraporkodu` leads `requireReport` back to the standard one.
    for (const [bagliraporkodu, raporadi] of Object.entries(companyOf(db).reportTitles))
      db.add('rpr_ozelrapor', { raporkodu: `${bagliraporkodu}_ozel`, raporadi, bagliraporkodu, durum: 'A' });
    // Spread first in each template, so that a template's own `turu` or `ontanimli` wins.
    const general = { durum: 'A', turu: '0', ontanimli: 'f' };
    db.add('msj_mailsablonu', {
      ...general,
      baslik: 'Genel Bilgilendirme',
      mesaj: 'Belgeniz ektedir.',
      ontanimli: 't',
    });
    db.add('msj_mailsablonu', { ...general, turu: '1', baslik: 'Ekstre', mesaj: 'Hesap ekstreniz ektedir.' });
    db.add('msj_mailsablonu', { ...general, turu: '3', baslik: 'Sipariş', mesaj: 'Siparişiniz ektedir.' });
  },
  methods: {
    rpr_dinamik_raporparametreleri_getir({ report_code }, ctx) {
      const report = requireReport(report_code, ctx);
      // The report's main page. The choice of a design always comes after the report's own fields,
      // and further pages follow this one.
      const first: Row = {
        pagename: report.title,
        pagetype: 'Normal',
        tagname: '',
        modelname: 'param',
        alanlar: [...report.parameterFields(ctx), designField()],
        subpages: [],
        parametrefonksiyonlari: report.clientFunctions ?? '',
      };
      return { result: [first, ...(report.parameterPages?.(ctx) ?? [])] };
    },
    rpr_raporsonuc_getir({ report_code, param, format_type }, ctx) {
      const paper = requireReport(report_code, ctx).createContent(param ?? {}, ctx);
      return { result: format_type === 'nuv' ? createPrinterText(paper) : createPdf(paper) };
    },
    // One method both saves and loads: any `type` but 'save' loads, and gives {} if this user has
    // saved nothing for the report. Saving replaces the earlier row, which keeps one row per user
    // and report.
    rpr_rapor_parametresi_kaydet_yukle({ params }, { db, user }) {
      const { type, report, tercih } = params;
      const row = db.table('rpr_tercih').find(one => one._user === user._key && one.report === report);
      if (type !== 'save') return { result: row?.tercih ?? {} };
      if (row) row.tercih = tercih;
      else db.add('rpr_tercih', { _user: user._key, report, tercih });
      return {};
    },
    sis_eposta_kayitliepostaadresleri: (_, { user }) => ({
      result: ['muhasebe@yelduran.example', `${user.kullaniciadi}@yelduran.example`],
    }),
    msj_mailsablonu_getir({ key }, { db }) {
      const row = db.find(key);
      if (!row) throw refusal('Şablon bulunamadı.');
      // The HTML goes into a new object; the row keeps its plain text, which would otherwise be
      // wrapped again at each call.
      return { result: { ...row, mesaj: html(row.mesaj) } };
    },
    sis_eposta_gonder(mail, { db }) {
      if (!mail.sender || !mail.cc) throw refusal('Gönderen ve alıcı boş olamaz.');
      // Lets a test provoke the refusal of a mail server: it is enough that `cc` contains
      // "reddet". A refused mail is not stored, because the row is added only after both checks.
      if (String(mail.cc).includes('reddet'))
        throw refusal('Alıcı adresi posta sunucusu tarafından reddedildi.');
      const { sender, cc, bcc, subject, body, attachments } = mail;
      db.add('msj_gonderilen', { sender, cc, bcc, subject, body, ekler: attachments });
      return { msg: 'Mail kuyruğa alındı.' };
    },
  },
  columnTitles: `
    baslik           Başlık
    mesaj            Mesaj                     note
  `,
};
