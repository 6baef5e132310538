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
const createEmployeeParams = (
  employeeKey: unknown,
  { sicilno, personelsicilno = sicilno, carikartkodu, adisoyadi, personeladisoyadi = adisoyadi }: Row,
  maySeeCards: boolean,
): Params => ({
  mailToParams: maySeeCards ? { getirWsName: 'per_personel_getir', getirWsKey: employeeKey } : {},
  personelkodu: { _key: employeeKey, personelkodu: personelsicilno, adisoyadi: personeladisoyadi },
  carikartkodu: { _key: employeeKey, carikartkodu, adisoyadi: personeladisoyadi },
});

/** The days of a leave as its request names them: the last one at home, and the one back at work. */
const createLeaveParams = ({
  baslangictarihi: from,
  bitistarihi: back,
  izinligunsayisi: count,
}: Row): Params => {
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
const createReport = (
  name: keyof typeof employeeReports,
  text: string,
  right = employeeReports[name].right,
): ListAction => ({
  ...reportAction(
    employeeReports[name].code,
    text,
    (row, list) => ({
      ...createEmployeeParams(row._key_per_personel ?? row._key, row, list.hasRight(EMPLOYEE_CARD_RIGHT)),
      ...createLeaveParams(row),
    }),
    right,
  ),
  key: name,
});

export const leaveRequestReports = [
  createReport('ucretliizinistekformu', 'Ücretli İzin İstek Formu'),
  createReport('ucretsizizinistekformu', 'Ücretsiz İzin İstek Formu'),
];
export const createSeveranceReport = (text: string, right?: string) =>
  createReport('kidemihbartazminatbordrosu', text, right);

export const allReports = [
  createReport('belirliissozlesmesi', 'Personel Belirli Süreli İş Sözleşmesi'),
  createReport('belirsizsureliissozlesmesi', 'Personel Belirsiz Süreli İş Sözleşmesi'),
  createReport('iscibildirimlistesi', 'İşçi Bildirim Listesi (EK-1)'),
  createReport('sigortaliisegirisbildirgesi', 'Sigortalı İşe Giriş Bildirgesi'),
  createReport('iscicikisbildirimlistesi', 'İşçi Çıkış Bildirim Listesi (EK-2)'),
  createReport('istenayrilmabildirgesi', 'İşten Ayrılma Bildirgesi (İAB)'),
  createReport('istifadilekcesi', 'İstifa Dilekçesi'),
  createReport('ibraname', 'İbraname'),
  createSeveranceReport('Kıdem-İhbar Tazminatı Bordrosu'),
  createReport('personelcalismabelgesi', 'Personel Çalışma Belgesi'),
  createReport('vizitekagidi', 'Vizite Kağıdı(EK-4)'),
  createReport('vizitekagidiescocukicin', 'Vizite Kağıdı-Eş, Çocuk için (EK-4)'),
  createReport('sigortakolutercihbildirimi', 'Sigorta Kolu Tercih Bildirimi'),
  ...leaveRequestReports,
  createReport('ihtarname', 'İhtarname'),
  createReport('devamsizliktutanagi', 'Devamsızlık Tutanağı (EK-5)'),
  createReport('personelisedavetyazisi', 'Personel İşe Davet Yazısı'),
  createReport('personelailedurumubildirimi', 'Personel Aile Durumu Bildirimi'),
  createReport('calisanlaraaitkimlikbildirmebelgesi', 'Çalışanlara Ait Kimlik Bildirme Belgesi (Polis)'),
];
