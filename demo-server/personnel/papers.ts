/** The papers about an employee, from his card. */
import { papers as codes } from '../../src/core/methods.ts';
import type { Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { amount, day, field, record, wanted } from '../reports/reports.ts';
import { ofPerson } from './people.ts';
import { severance } from './severance.ts';

const paper = (title: string, key = 'personelkodu', more: Row[] = [], facts?: Report['make']): Report => ({
  title,
  fields: () => [record('Personel', 'per1000', key), ...more],
  make(param, ctx) {
    const person = wanted(ctx, keyOf(param._key), 'Lütfen Personel Seçiniz!');
    const of = ofPerson(ctx.db, { _key_per_personel: person._key });
    return {
      title,
      facts: [
        ['Adı Soyadı', person.adisoyadi],
        ['Sicil No', person.sicilno],
        ['TC Kimlik No', person.tckimlikno],
        ['Departman', of.personeldepartman],
        ['İşe Başlama', day(person.isebaslamatarihi)],
      ],
      columns: [
        ['Açıklama', 40],
        ['Bilgi', 30],
      ],
      rows: [],
      totals: [],
      ...facts?.(param, ctx),
    };
  },
});

const leaveFields = [
  field('izinbaslangictarihi', 'İzin Başlangıç Tarihi', 'date'),
  field('izinbitistarihi', 'İzin Bitiş Tarihi', 'date'),
  field('gunaraligi', 'Gün', 'numeric', { precision: 0 }),
  field('izindonustarihi', 'İzin Dönüş Tarihi', 'date'),
];
const leave: Report['make'] = param =>
  ({
    rows: [
      ['İzin başlangıcı', day(param.izinbaslangictarihi)],
      ['İzin bitişi', day(param.izinbitistarihi)],
      ['İşe dönüş', day(param.izindonustarihi)],
      ['Gün', String(param.gunaraligi ?? '')],
    ],
  }) as never;
const pay: Report['make'] = (param, ctx) => {
  const of = severance({ key: param._key }, ctx).result as Row;
  return {
    rows: [
      ['Kıdem tazminatı', amount(of.hakedilenkidemtutari)],
      ['İhbar tazminatı', amount(of.ihbartazminattutari)],
      ['Ödenecek', amount(Number(of.kidemnetodenen) + Number(of.ihbarnetodenen))],
    ],
  } as never;
};

const TITLES: Record<string, string> = {
  belirliissozlesmesi: 'Belirli Süreli İş Sözleşmesi',
  belirsizsureliissozlesmesi: 'Belirsiz Süreli İş Sözleşmesi',
  iscibildirimlistesi: 'İşçi Bildirim Listesi',
  sigortaliisegirisbildirgesi: 'Sigortalı İşe Giriş Bildirgesi',
  iscicikisbildirimlistesi: 'İşçi Çıkış Bildirim Listesi',
  istenayrilmabildirgesi: 'İşten Ayrılma Bildirgesi',
  istifadilekcesi: 'İstifa Dilekçesi',
  ibraname: 'İbraname',
  personelcalismabelgesi: 'Çalışma Belgesi',
  vizitekagidi: 'Vizite Kağıdı',
  vizitekagidiescocukicin: 'Vizite Kağıdı (Eş, Çocuk)',
  sigortakolutercihbildirimi: 'Sigorta Kolu Tercih Bildirimi',
  ihtarname: 'İhtarname',
  devamsizliktutanagi: 'Devamsızlık Tutanağı',
  personelisedavetyazisi: 'İşe Davet Yazısı',
  personelailedurumubildirimi: 'Aile Durumu Bildirimi',
  calisanlaraaitkimlikbildirmebelgesi: 'Kimlik Bildirme Belgesi',
};

export const papers: Record<string, Report> = {
  ...Object.fromEntries(
    Object.entries(TITLES).map(([name, title]) => [codes[name as 'ibraname'].code, paper(title)]),
  ),
  [codes.ucretliizinistekformu.code]: paper('Ücretli İzin İstek Formu', undefined, leaveFields, leave),
  [codes.ucretsizizinistekformu.code]: paper('Ücretsiz İzin İstek Formu', undefined, leaveFields, leave),
  [codes.kidemihbartazminatbordrosu.code]: paper('Kıdem-İhbar Tazminatı Bordrosu', 'carikartkodu', [], pay),
};
