import { infoPanel } from '@/core/info';
import { hasKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { Ctx, RecordForm, Row } from './types';

export type How = 'New' | 'Modify' | 'View' | 'copy';

interface Access {
  view: boolean;
  change: boolean;
  tabs: boolean;
}
type Rule = (
  row: Row,
  may: { approve: boolean; locked: boolean },
) => [message: string, ...locks: Lock[]] | undefined;
type Lock = 'view' | 'change' | 'tabs';
const ALL_LOCKS: Lock[] = ['view', 'change', 'tabs'];

const linked: Rule = row => (hasKey(row._key_shy_servisformu_bagli) ? ['scf02543', ...ALL_LOCKS] : undefined);
const accounted: Rule = row => (row.muhasebelesme === 'M' ? ['scf02126', ...ALL_LOCKS] : undefined);
const cancelled: Rule = row => (row.iptal === 'X' ? ['scf02124', 'view', 'change'] : undefined);
const madeByPayment = (row: Row): boolean =>
  ['_key_bcs_cs_bordro', '_key_scf_fatura_kdviade', '_key_bcs_cs_bordro_dovizfarki'].some(key =>
    hasKey(row[key]),
  ) ||
  ['muhasebefisi', 'odemeislemleri', 'borcalacakesleme', 'satiselemani_prim'].some(
    list => row[`m_${list}_baglantilari`]?.length > 0,
  );

/** Why a document opens only to be looked at. The first rule of a kind that applies counts. */
const RULES: Record<string, Rule[]> = {
  Sipariş: [
    (row, may) => (!may.approve && row.onay === 'KABUL' ? ['scf02125', ...ALL_LOCKS] : undefined),
    row =>
      row.siparisdurum === undefined && Number(row.bekleyenmiktarhesaplanan) > 0 ? ['', 'view'] : undefined,
    row => (row.siparisdurum !== '+ Bekleyen Miktarlar Var' ? ['', ...ALL_LOCKS] : undefined),
  ],
  Teklif: [
    row => (row.siparisdurum === undefined && row.siparisbilgi === '' ? ['', 'view'] : undefined),
    row => (row.siparisdurum === '+ Siparis Tamam.' ? ['scf00770', ...ALL_LOCKS] : undefined),
    row =>
      row.faturadurum === '- Tamamı Faturalandırılmış'
        ? ['Hata: Faturalandırılmış teklifler değiştirilemez!', ...ALL_LOCKS]
        : undefined,
  ],
  İrsaliye: [cancelled, accounted, row => (row.__fatura === 'F' ? ['scf02127', 'tabs'] : undefined), linked],
  Fatura: [cancelled, accounted],
  'Malzeme Fişi': [accounted, linked],
  'Cari Hesap Fişi': [
    (row, may) =>
      row.kilitli === 't' && !may.locked
        ? ['Hata: Belge kilitlenmiştir. Değiştirilemez!', ...ALL_LOCKS]
        : undefined,
    row => (hasKey(row.odemeplanikodu) ? ['scf00630', ...ALL_LOCKS] : undefined),
    row =>
      madeByPayment(row)
        ? ['Bir ödeme sonucu oluşan oluşan cari hesap fişleri Değiştirilemez!', ...ALL_LOCKS]
        : undefined,
  ],
};
const LOCKABLE = ['TEK', 'SIP', 'FAT', 'IRS', 'MAL', 'TLP'];

/** How a record may be opened, and the messages that say why not otherwise. */
export function accessTo(
  row: Row,
  title: string,
  sifType: unknown,
  may: { approve: boolean; locked: boolean },
) {
  const access: Access = { view: false, change: true, tabs: true };
  const messages: string[] = [];
  const apply = (found: ReturnType<Rule>) => {
    if (!found) return;
    const [message, ...locks] = found;
    if (message) messages.push(message);
    for (const lock of locks) access[lock] = lock === 'view';
  };
  const rules = RULES[title] ?? [];
  apply(rules.map(rule => rule(row, may)).find(Boolean));
  if (LOCKABLE.includes(String(sifType)) && row.kilitli === 't' && !may.locked)
    apply(['scf02123', ...ALL_LOCKS]);
  if (row.kilitli === 'E') apply(['Belge kilitlenmiştir. Değiştirilemez!', ...ALL_LOCKS]);
  return { ...access, messages };
}

/** The one way from a list to a record: tap, edit button, menu and add button obey the same rules. */
export function openRecord(form: RecordForm, how: How, row: Row | undefined, c: Ctx, module: string): void {
  const parameters = form.parameters?.(row, c);
  const props = {
    screenName: form.screen,
    moduleName: form.module ?? module,
    templateType: form.template ?? form.screen.toLowerCase(),
    title: form.title,
    parameters,
    isAuthView: c.rights.view,
  };
  const push = (more: Record<string, unknown>) => navigation.push(form.screen, { ...props, ...more });
  if (!row || how === 'New') {
    push({ mod: 'New' });
    return;
  }
  const record = form.data?.(row) ?? row;
  if (how === 'copy') {
    push({ mod: 'Modify', isDataCopy: true, data: record });
    return;
  }
  const access = accessTo(row, form.title, parameters?.sifType, {
    approve: c.can(form.approve),
    locked: c.can(form.locked),
  });
  if (how === 'Modify') for (const message of access.messages) infoPanel.updatePanel(message, 'Error');
  push({
    data: record,
    mod: how === 'View' || access.view || !c.rights.change ? 'View' : 'Modify',
    isDataCopy: false,
    isAuthChange: c.rights.change && access.change,
    isAuthListTabChange: access.tabs,
  });
}
