import { addDays, type Day } from '@/core/days';
import { employeeReports } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction, Params, Row } from '@/framework/list/types';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';

/**
 * Returns by which values a report knows its employee. The address for e-mails is only read if the user may see
 * employees' cards.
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

/**
 * Returns the days of a leave as reports ask for them: first and last day at home, the day back at work (`bitistarihi`
 * of the leave), and how many days are taken. {} for rows that aren't leaves.
 */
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

/**
 * Returns a menu entry that opens a report about an employee, with him filled in, and for a leave also its days. It
 * works in the list of employees and in lists of their records. Only users with `right` see it.
 */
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

/** Requests for paid and for unpaid leave. */
export const leaveRequestReports = [
  createReport('ucretliizinistekformu', 'Ücretli İzin İstek Formu'),
  createReport('ucretsizizinistekformu', 'Ücretsiz İzin İstek Formu'),
];
/** Creates the menu entry for the report with an employee's severance pay. */
export const createSeveranceReport = (text: string, right?: string) =>
  createReport('kidemihbartazminatbordrosu', text, right);

/** All reports about an employee. */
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
