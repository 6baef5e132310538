import { dailyRates, userRecord } from '../backgroundData';
import {
  type CompanyData,
  createCompanyData,
  data,
  type PeriodRecord,
  type UserBranch,
  type UserWarehouse,
} from '../data';
import { type Day, today } from '../days';
import { isYes } from '../flags';
import { deepCopy } from '../json';
import { keyText, type Row } from '../keys';
import { methods } from '../methods';
import {
  type CallOutcome,
  failureReason,
  resultOf,
  runOrShowUnreadable,
  SHORT_TIMEOUT_MS,
  UNREADABLE_REPLY,
  webservice,
  withoutCompany,
} from '../webservice';

/**
 * A company that the user may open, with his branches, warehouses and defaults in it, and its fiscal periods. Devices
 * store it, so its fields keep their names.
 */
export interface CompanyRow {
  firmakodu: number;
  firmaadi: string;
  ontanimlifirmakodu?: number;
  donemler: PeriodRecord[];
  subeler?: { _key: UserBranch['_key']; subeadi: string; depolar: UserWarehouse[] }[];
  [field: string]: any;
}

/** Formats a fiscal period for the choice: "[1] 2026-01-01/2026-12-31", with " *" if it is the company's default. */
export const formatPeriod = (p: PeriodRecord): string =>
  `[${p.donemkodu}] ${p.baslangictarihi}/${p.bitistarihi}${isYes(p.ontanimli) ? ' *' : ''}`;

/**
 * Fetches the companies that the user may open, with their fiscal periods; [] if there are none. Undefined if they
 * couldn't be read; he is told why unless `silent`.
 */
export async function fetchCompanies({ silent = false } = {}): Promise<CompanyRow[] | undefined> {
  const options = { ms: SHORT_TIMEOUT_MS, silent };
  const outcome = await webservice.call<CompanyRow[]>(methods.firmaDonem, withoutCompany, options);
  const rows = resultOf(outcome);
  if (outcome.state !== 'done' || !Array.isArray(rows)) return undefined;
  void webservice.sendClientProof(outcome.reply.msg);
  return rows
    .filter(Boolean)
    .map(row => ({ ...row, donemler: (row.donemler ?? []).filter(Boolean).map(withoutTimes) }));
}

/** Returns the fiscal period with days in place of timestamps. */
const withoutTimes = (period: PeriodRecord): PeriodRecord => ({
  ...period,
  baslangictarihi: String(period.baslangictarihi ?? '').slice(0, 10),
  bitistarihi: String(period.bitistarihi ?? '').slice(0, 10),
});

/** The rights on a warehouse, each with the lists of branches and warehouses that it decides about. */
const WAREHOUSE_RIGHTS = [
  ['hareket_gorebilme', 'subeListHareket', 'depoListHareket'],
  ['islem_yapabilme', 'subeListIslem', 'depoListIslem'],
  ['miktar_gorebilme', 'subeListMiktar', 'depoListMiktar'],
] as const;

/** Returns whether a right on a warehouse is given. The server sends a flag, or any value for yes. */
const hasWarehouseRight = (value: unknown): boolean => isYes(value, Boolean(value));

/** Returns a list filter for records of these branches. */
const branchFilter = (subeler: UserBranch[]): CompanyData['yetkiliSubelerJson'] => ({
  field: '_key_sis_sube',
  operator: 'IN',
  value: subeler.map(sube => keyText(sube._key)).join(','),
});

/**
 * Returns the user's branches and warehouses in a company: all of them, and for each right (see movements, work, see
 * quantities) those where he has it. Leaves out a branch where he has it in no warehouse.
 */
function branchesAndWarehouses(
  company: CompanyRow,
): Pick<
  CompanyData,
  | 'subeler'
  | 'depolar'
  | 'yetkiliSubelerJson'
  | 'yetkiliSubelerHareketJson'
  | (typeof WAREHOUSE_RIGHTS)[number][1 | 2]
> {
  const subeler = (company.subeler ?? []).flatMap((sube, i): UserBranch[] =>
    sube
      ? [
          {
            _key: sube._key,
            subeadi: sube.subeadi,
            depolar: (sube.depolar ?? []).filter(Boolean),
            aktifpasif: company.aktifpasifsubeler?.[i],
          },
        ]
      : [],
  );
  const withBranch = (sube: UserBranch) => sube.depolar.map(depo => ({ ...depo, subeadi: sube.subeadi }));
  const lists = WAREHOUSE_RIGHTS.map(([right, subeList, depoList]) => {
    const allowed = subeler
      .map(sube => ({ ...sube, depolar: withBranch(sube).filter(depo => hasWarehouseRight(depo[right])) }))
      .filter(sube => sube.depolar.length);
    return { [subeList]: deepCopy(allowed), [depoList]: allowed.flatMap(sube => sube.depolar) };
  });
  const byRight = Object.assign({}, ...lists) as Pick<CompanyData, (typeof WAREHOUSE_RIGHTS)[number][1 | 2]>;
  return {
    subeler,
    depolar: subeler.flatMap(withBranch),
    yetkiliSubelerJson: branchFilter(subeler),
    yetkiliSubelerHareketJson: branchFilter(byRight.subeListHareket),
    ...byRight,
  };
}

/**
 * Returns the user's default authority codes by kind of record: `{ sif: [{ key, kodu, aciklama }], malzeme: [] }`. []
 * for "sif" and "malzeme" if he has none. The server sends rows of [code, key, kind, description].
 */
function authorityCodes(rows: unknown): CompanyData['ontanimliyetkikodlari'] {
  const codes: CompanyData['ontanimliyetkikodlari'] = { sif: [], malzeme: [] };
  for (const [kodu, key, kind, aciklama] of Array.isArray(rows) ? rows.filter(Boolean) : []) {
    codes[String(kind)] ??= [];
    codes[String(kind)]!.push({ key, kodu, aciklama });
  }
  return codes;
}

/**
 * Fetches a company's parameters, the user's rights and the menu at the same time. He is told of each failure unless
 * `silent`.
 */
export const fetchCompanySettings = (
  firma_kodu: unknown,
  { silent = false } = {},
): Promise<[parameters: CallOutcome, rights: CallOutcome, menu: CallOutcome]> => {
  const fetchSetting = (method: string) =>
    webservice.call(method, { ...withoutCompany, firma_kodu }, { ms: SHORT_TIMEOUT_MS, silent });
  return Promise.all([
    fetchSetting('sis_parametreler_getir'),
    fetchSetting('sis_firma_yetki_listesi_getir'),
    fetchSetting('sis_mobile_menu_getir'),
  ]);
};

/**
 * Opens a company and fiscal period: loads parameters, rights and menu, then writes everything to `data` in one step.
 * Returns undefined if that succeeded, else the reason as a text; the former company then stays open. Shows no other
 * screen.
 */
export const openCompany = (
  company: CompanyRow,
  period: PeriodRecord,
  isGivenUp: () => boolean,
  chosenOn = today(),
  companySettings = fetchCompanySettings(company.firmakodu),
): Promise<string | undefined> =>
  runOrShowUnreadable(
    () => applyCompany(company, period, isGivenUp, chosenOn, companySettings),
    UNREADABLE_REPLY,
  );

/**
 * Does the same as `openCompany` and returns the same, but throws if a reply can't be understood. Succeeds without the
 * menu, which the main menu fetches again.
 */
async function applyCompany(
  company: CompanyRow,
  period: PeriodRecord,
  isGivenUp: () => boolean,
  periodChosen: Day,
  companySettings: ReturnType<typeof fetchCompanySettings>,
): Promise<string | undefined> {
  const loginNumber = data.loginNumber;
  const [parameters, rights, menu] = await companySettings;
  if (loginNumber !== data.loginNumber || isGivenUp()) return 'Vazgeçildi.';
  if (parameters.state !== 'done') return failureReason(parameters);
  if (rights.state !== 'done') return failureReason(rights);

  const next: CompanyData = createCompanyData();
  for (const name of Object.keys(next) as (keyof CompanyData)[])
    if (company[name] !== undefined && company[name] !== null)
      (next as Record<string, unknown>)[name] = company[name];
  Object.assign(data, next, branchesAndWarehouses(company), {
    firmsInfo: company,
    firma_kodu: company.firmakodu,
    firma_adi: company.firmaadi,
    donem_kodu: period.donemkodu,
    donem_adi: formatPeriod(period),
    donem_baslangic_tarihi: period.baslangictarihi,
    donem_bitis_tarihi: period.bitistarihi,
    periodChosen,
    donemler: company.donemler,
    anadovizkey: keyText(company.anadovizkey),
    raporlamadovizkey: keyText(company._key_sis_doviz_raporlama),
    ontanimli_sube_key: company.ontanimli__key_sis_sube ?? 0,
    ontanimliyetkikodlari: authorityCodes(company.ontanimliyetkikodlari),
    parameters: Object.fromEntries(
      (parameters.reply.result ?? []).filter(Boolean).map((row: Row) => [row.kodu, row.degeri]),
    ),
    menu: resultOf(menu),
    firmaYetkiListesi: Object.fromEntries((rights.reply.result ?? []).map((key: string) => [key, true])),
    loginInfo: true,
  });
  void dailyRates.ensureLoaded();
  void userRecord.ensureLoaded();
  return undefined;
}
