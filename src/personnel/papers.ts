import { addDays, type Day } from '@/core/days';
import { employeeReports } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction, Params, Row } from '@/framework/list/types';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';

/**
 * Whose paper it is, under both names that the reports know. The address to mail it to stands on the card, which is
 * read for nobody who may not see it.
 */
const about = (
  _key: unknown,
  { sicilno, personelsicilno = sicilno, carikartkodu, adisoyadi, personeladisoyadi = adisoyadi }: Row,
  seesCards: boolean,
): Params => ({
  mailToParams: seesCards ? { getirWsName: 'per_personel_getir', getirWsKey: _key } : {},
  personelkodu: { _key, personelkodu: personelsicilno, adisoyadi: personeladisoyadi },
  carikartkodu: { _key, carikartkodu, adisoyadi: personeladisoyadi },
});

/** The days of a leave as its request names them: the last one at home, and the one back at work. */
const daysOf = ({ baslangictarihi: from, bitistarihi: back, izinligunsayisi: count }: Row): Params => {
  if (!from || !back) return {};
  const [start, end] = [from, back].map(day => String(day).slice(0, 10)) as [Day, Day];
  return {
    izinbaslangictarihi: start,
    izinbitistarihi: end > start ? addDays(end, -1) : start,
    izindonustarihi: end,
    gunaraligi: toBigOrZero(count).toFixed(),
  };
};

/** A paper about an employee, from his own row or from that of one of his records. */
const paper = (
  name: keyof typeof employeeReports,
  text: string,
  right = employeeReports[name].right,
): ListAction => ({
  ...reportAction(
    employeeReports[name].code,
    text,
    (row, list) => ({
      ...about(row._key_per_personel ?? row._key, row, list.hasRight(EMPLOYEE_CARD_RIGHT)),
      ...daysOf(row),
    }),
    right,
  ),
  key: name,
});

export const leaveRequests = [
  paper('ucretliizinistekformu', 'Ücretli İzin İstek Formu'),
  paper('ucretsizizinistekformu', 'Ücretsiz İzin İstek Formu'),
];
export const severancePaper = (text: string, right?: string) =>
  paper('kidemihbartazminatbordrosu', text, right);

export const allPapers = [
  paper('belirliissozlesmesi', 'Personel Belirli Süreli İş Sözleşmesi'),
  paper('belirsizsureliissozlesmesi', 'Personel Belirsiz Süreli İş Sözleşmesi'),
  paper('iscibildirimlistesi', 'İşçi Bildirim Listesi (EK-1)'),
  paper('sigortaliisegirisbildirgesi', 'Sigortalı İşe Giriş Bildirgesi'),
  paper('iscicikisbildirimlistesi', 'İşçi Çıkış Bildirim Listesi (EK-2)'),
  paper('istenayrilmabildirgesi', 'İşten Ayrılma Bildirgesi (İAB)'),
  paper('istifadilekcesi', 'İstifa Dilekçesi'),
  paper('ibraname', 'İbraname'),
  severancePaper('Kıdem-İhbar Tazminatı Bordrosu'),
  paper('personelcalismabelgesi', 'Personel Çalışma Belgesi'),
  paper('vizitekagidi', 'Vizite Kağıdı(EK-4)'),
  paper('vizitekagidiescocukicin', 'Vizite Kağıdı-Eş, Çocuk için (EK-4)'),
  paper('sigortakolutercihbildirimi', 'Sigorta Kolu Tercih Bildirimi'),
  ...leaveRequests,
  paper('ihtarname', 'İhtarname'),
  paper('devamsizliktutanagi', 'Devamsızlık Tutanağı (EK-5)'),
  paper('personelisedavetyazisi', 'Personel İşe Davet Yazısı'),
  paper('personelailedurumubildirimi', 'Personel Aile Durumu Bildirimi'),
  paper('calisanlaraaitkimlikbildirmebelgesi', 'Çalışanlara Ait Kimlik Bildirme Belgesi (Polis)'),
];
