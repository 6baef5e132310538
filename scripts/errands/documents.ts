import { PaymentModel } from '@/cash/payment/paymentModel';
import { type DocumentSubKind, documentKinds, type SifType } from '@/core/documentKinds';
import { keyOf } from '@/core/keys';
import type { DocumentScreen } from '@/documents/form/DocumentScreen';
import { runDocumentAction } from '@/documents/form/documentActions';
import { OpenDocument } from '@/documents/form/openDocument';
import type { ActionKey } from '@/documents/form/transfers';
import type { DocumentLineScreen } from '@/documents/lines/DocumentLineScreen';
import type { FooterItemScreen } from '@/documents/lines/FooterItemScreen';
import { deleteLine } from '@/documents/lines/lineChanges';
import {
  addActions,
  day,
  drawScreen,
  errand,
  fetchResult,
  fetchRow,
  goToNextDay,
  loadList,
  loadNewest,
  type PropsOf,
  pressMenuEntry,
  type Row,
  rowMenuActions,
  screens,
  setAnswers,
  setScreenAnswers,
  takeOpened,
  waitUntil,
  withoutNotes,
} from './app';
import {
  chooseAccount,
  editItem,
  enterValues,
  openRecord,
  type RecordScreen,
  saveRecord,
  scanProduct,
  scanSerialOrLot,
  waitUntilIdle,
} from './records';

type OpenDocumentScreen = RecordScreen<OpenDocument>;
const TYPES: Record<string, [type: SifType, list: string]> = {
  fatura: ['FAT', 'Scf2220'],
  irsaliye: ['IRS', 'Scf2210'],
  siparis: ['SIP', 'Scf2200'],
  teklif: ['TEK', 'Scf2500'],
  talep: ['TLP', 'Scf2250'],
  malzeme: ['MAL', 'Scf2700'],
  teslimat: ['TSL', 'Scf2520'],
};
interface Kind extends Pick<DocumentSubKind, 'turu' | 'side' | 'service' | 'priceDifference'> {
  /** Such as "fatura 3". */
  name: string;
  type: SifType;
  list: string;
  /** It has a customer or supplier. */
  hasAccount: boolean;
}
const allKinds: Kind[] = Object.entries(TYPES).flatMap(([name, [type, list]]) => {
  const hasAccount = !['MAL', 'TLP'].includes(type);
  const all = documentKinds[type].subKinds.filter(one => one.addRight || type === 'TSL');
  if (!all.length) return [{ name, type, turu: '', list, hasAccount }];
  return all.map(kind => ({ ...kind, name: `${name} ${kind.turu}`, type, list, hasAccount }));
});
const kindsNamed = (...names: string[]) => allKinds.filter(({ name }) => names.includes(name));

const openDocument = (props: PropsOf<typeof DocumentScreen>) => openRecord('Scf2201', props, OpenDocument);
/** Opens a new document from its list. */
async function openNew({ list: name, type, turu }: Kind): Promise<OpenDocumentScreen> {
  const props = await withoutNotes(async () => {
    const [model] = await loadList(name);
    for (const entry of addActions(model, model.context)) {
      await entry.run(undefined, model.context);
      const props = takeOpened('Scf2201');
      if (props && String(props.parameters?.sifTur ?? '') === turu) return props;
    }
  });
  return openDocument(props ?? { mod: 'New', parameters: { sifType: type, sifTur: turu } });
}
async function enterAccount(
  screen: OpenDocumentScreen,
  { hasAccount, type, side, turu }: Kind,
  other = false,
) {
  const codes = side === 'A' ? ['120.010', '120.011'] : ['120.003', '120.004'];
  if (hasAccount) await chooseAccount(screen, codes[Number(other)]!);
  if (type === 'MAL' && turu === '1') {
    const to = fetchResult('sis_depo_listele')[1];
    await enterValues(screen, {
      _key_sis_sube_dest: to._key_sis_sube._key ?? to._key_sis_sube,
      _key_sis_depo_dest: to._key,
    });
  }
}
async function enterProducts(screen: OpenDocumentScreen, { service, priceDifference, side }: Kind) {
  if (!service && !priceDifference) {
    await scanProduct(screen, 'KRT-001');
    return scanProduct(screen, 'KRT-004', '3');
  }
  const cards: Row[] = fetchResult(service ? 'scf_hizmetkart_listele' : 'scf_stokkart_listele', {
    limit: 20,
  });
  const card = cards.find(one =>
    service ? one.hizmetkartturu === (side === 'A' ? 'A' : 'V') : one.takip === '-',
  );
  await screen.model.addSelectedRows([{ ...(card ?? cards[0]), selectedMiktar: '2' }]);
  await waitUntilIdle(screen);
}
const editLine = (screen: OpenDocumentScreen, at: number, values: Row) =>
  editItem(
    screen,
    'Scf2201Kalemler',
    { document: screen.model, id: screen.model.session.state.lineIds[at] } satisfies PropsOf<
      typeof DocumentLineScreen
    >,
    values,
  );

const enterContents = async (screen: OpenDocumentScreen, kind: Kind) => {
  await enterAccount(screen, kind);
  await enterProducts(screen, kind);
};
type Step = (screen: OpenDocumentScreen, kind: Kind) => unknown;
/** Adds an errand for each kind: a new document is filled in and saved. `before` and `after` are steps around filling it in. */
function addErrands(what: string, of: Kind[], { before, after }: { before?: Step; after?: Step } = {}): void {
  for (const kind of of)
    errand(`${what}: ${kind.name}`, async () => {
      const screen = await openNew(kind);
      await before?.(screen, kind);
      await enterContents(screen, kind);
      await after?.(screen, kind);
      await saveRecord(screen);
    });
}

const commonKinds = kindsNamed(
  'fatura 1',
  'fatura 3',
  'irsaliye 1',
  'irsaliye 3',
  'siparis 1',
  'siparis 2',
  'teklif 1',
  'talep',
  'malzeme 1',
  'malzeme 3',
);
const mainKinds = [...commonKinds, ...kindsNamed('fatura 8', 'malzeme 5', 'malzeme 6')];
const otherKinds = kindsNamed(
  'fatura 2',
  'fatura 5',
  'irsaliye 5',
  'teklif 2',
  'malzeme 2',
  'malzeme 8',
  'teslimat 2',
);

// ---- New documents
addErrands('new', allKinds);
addErrands('number and notes typed', allKinds, {
  before: screen =>
    enterValues(screen, {
      fisno: 'ELLE-1',
      belgeno: 'B-77',
      belgeno2: 'ABC2026000000777',
      aciklama: 'Acele',
    }),
});
addErrands('in euros, with discounts', allKinds, {
  before: screen => enterValues(screen, { _key_sis_doviz: '1837', dovizkuru: '50.25' }),
  async after(screen, { priceDifference, hasAccount }) {
    if (!priceDifference)
      await editLine(screen, 0, { miktar: '12', birimfiyati: '3.5', ...(hasAccount && { indirim1: '10' }) });
    if (hasAccount)
      await editItem(
        screen,
        'Scf2201Altlar',
        { document: screen.model } satisfies PropsOf<typeof FooterItemScreen>,
        { aciklama: 'İskonto', oran: '5' },
      );
  },
});
const fetchWarehouse = (name: string) => fetchRow('sis_depo', 'depoadi', name);
const fieldSuffix = ({ type }: Kind) => (type === 'MAL' || type === 'TLP' ? '' : '_source');
addErrands('another branch, then another warehouse', allKinds, {
  before: (screen, kind) =>
    enterValues(screen, {
      [`_key_sis_sube${fieldSuffix(kind)}`]: keyOf(fetchWarehouse('Sahil Depo')._key_sis_sube),
    }),
  after: (screen, kind) =>
    enterValues(screen, { [`_key_sis_depo${fieldSuffix(kind)}`]: fetchWarehouse('Mağaza')._key }),
});
const year = () => Number(day().slice(0, 4));
const days: Record<string, () => string> = {
  yesterday: () => day(-1),
  tomorrow: () => day(1),
  'last month': () => day(-34),
  'last 30 December': () => `${year() - 1}-12-30`,
  'next 3 January': () => `${year() + 1}-01-03`,
};
for (const [when, date] of Object.entries(days))
  addErrands(`dated ${when}`, mainKinds, { before: screen => enterValues(screen, { tarih: date() }) });
addErrands('dated yesterday at last', mainKinds, {
  after: screen => enterValues(screen, { tarih: day(-1) }),
});

// ---- The next day
addErrands('begun today, saved tomorrow', [...mainKinds, ...otherKinds], { after: goToNextDay });
addErrands('opened today, filled in tomorrow', commonKinds, { before: goToNextDay });
addErrands('dated today, filled in tomorrow', commonKinds, {
  async before(screen) {
    await enterValues(screen, { tarih: day(-5) });
    await goToNextDay();
  },
});
/** Stores a document and opens it, or a copy, from its list on the next day. Undefined if the app doesn't open it. */
async function reopenStored(
  kind: Kind,
  how: 'Modify' | 'kopyala',
  values: Row = {},
): Promise<OpenDocumentScreen | undefined> {
  await storeNew(kind, values);
  await goToNextDay();
  const found = await loadNewest(kind.list);
  if (how === 'Modify') found.model.context.openRecord(how, found.row);
  else await pressMenuEntry(found, how);
  const props = takeOpened('Scf2201');
  return props && openDocument(props);
}
async function storeNew(kind: Kind, values: Row = {}) {
  const screen = await openNew(kind);
  await enterContents(screen, kind);
  // Offers and requests have to be approved before another document can be made from them.
  await enterValues(screen, { ...(['TEK', 'TLP'].includes(kind.type) && { onay: 'KABUL' }), ...values });
  await saveRecord(screen);
}
const changeSteps: Record<string, Step> = {
  'a quantity': screen => editLine(screen, 0, { miktar: '5' }),
  'a price': screen => editLine(screen, 1, { birimfiyati: '99.9' }),
  async 'the goods'(screen) {
    await scanProduct(screen, 'KRT-002', '2');
    await deleteLine(screen.model.context, screen.model.session.state.lineIds[0]!);
    await waitUntilIdle(screen);
  },
  'the date': screen => enterValues(screen, { tarih: day(-5) }),
  'the partner': (screen, kind) => enterAccount(screen, kind, true),
};
for (const kind of [...mainKinds, ...otherKinds]) {
  for (const [what, change] of Object.entries(changeSteps))
    errand(`next day, ${what} changed: ${kind.name}`, async () => {
      const screen = await reopenStored(kind, 'Modify');
      if (!screen) return;
      await change(screen, kind);
      await saveRecord(screen);
    });
  errand(`next day, copied: ${kind.name}`, async () => {
    const screen = await reopenStored(kind, 'kopyala', { tarih: day(-14) });
    if (screen) await saveRecord(screen);
  });
  errand(`next day, copied and changed: ${kind.name}`, async () => {
    const screen = await reopenStored(kind, 'kopyala');
    if (!screen) return;
    await enterValues(screen, { tarih: day(-4) });
    await enterAccount(screen, kind, true);
    await editLine(screen, 0, { miktar: '2' });
    await saveRecord(screen);
  });
  errand(`cancelled and removed: ${kind.name}`, async () => {
    await storeNew(kind);
    setAnswers({ 'İptal Nedeni': 'Yanlış' });
    await pressMenuEntry(await loadNewest(kind.list), 'iptalet');
    await pressMenuEntry(await loadNewest(kind.list), 'sil');
  });
}

// ---- Documents made from another one
const sources = kindsNamed(
  'siparis 1',
  'siparis 2',
  'irsaliye 1',
  'irsaliye 3',
  'irsaliye 8',
  'teklif 1',
  'teklif 2',
  'talep',
  'teslimat 1',
  'teslimat 2',
);
for (const kind of sources)
  for (const part of ['whole', 'in part'])
    for (let n = 0; n < 6; n++)
      errand(`carried on ${part}, way ${n + 1}: ${kind.name}`, async () => {
        await withoutNotes(() => storeNew(kind));
        await goToNextDay();
        const { model, row } = await loadNewest(kind.list);
        const way = rowMenuActions(model, row).filter((one: Row) => one.screen === 'Scf2201')[n];
        await way?.run(row, model.context);
        const props = takeOpened('Scf2201');
        if (!props) return;
        const screen = await openDocument(props);
        if (part === 'in part') await editLine(screen, 0, { miktar: '0.5' });
        await saveRecord(screen);
      });
/** Entries of a new document's menu that take over another document's lines. */
const SOURCE_ACTIONS: Record<string, ActionKey[]> = {
  'fatura 1': ['irsaliye'],
  'fatura 3': ['siparisfisi', 'siparishareketi', 'irsaliye', 'tekliffisi', 'tekliffisihareketi'],
  'fatura 6': ['iadeurunleri'],
  'fatura 7': ['iadeurunleri'],
  'fatura 8': ['iadeurunleri'],
  'irsaliye 3': ['siparisfisi', 'siparishareketi'],
  'irsaliye 6': ['iadeurunleri'],
  'irsaliye 8': ['iadeurunleri'],
  'siparis 1': ['talepfisi', 'talephareketi'],
  'siparis 2': ['tekliffisi'],
  'teklif 1': ['talepfisi'],
  'teslimat 2': ['siparisfisi'],
};
for (const [name, actions] of Object.entries(SOURCE_ACTIONS))
  for (const action of actions)
    for (const first of ['the partner', 'nothing'])
      errand(`takes ${action} after ${first}: ${name}`, async () => {
        const [kind] = kindsNamed(name);
        const screen = await openNew(kind!);
        if (first === 'the partner') await enterAccount(screen, kind!);
        const pick = async (screen: string, props: Row) => {
          const [model] = await loadList(screen, props);
          const [row] = model.state.rows;
          return row && [{ ...row, selectedMiktar: row.miktar }];
        };
        for (const one of screens.keys())
          if (/^Scf2\d/.test(one)) setScreenAnswers({ [one]: props => pick(one, props) });
        await runDocumentAction(screen.model, action);
        await waitUntilIdle(screen);
        await saveRecord(screen);
      });

// ---- Products with lots, serials or variants, and many at once
addErrands('lots and serials', commonKinds, {
  async after(screen) {
    await scanSerialOrLot(screen, 'PEY-3', 'L', '2');
    await scanSerialOrLot(screen, 'BO20261001', 'S');
  },
});
addErrands('sizes', commonKinds, {
  async after(screen) {
    const shirt = fetchRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
    const sizes: Row[] = fetchResult('scf_stokkart_getir', { key: shirt._key }).m_varyantlar;
    const m_varyantlar = sizes.slice(0, 2).map(({ _key }) => ({ _key, miktar: 2 }));
    setScreenAnswers({ Scf2300Varyant: () => m_varyantlar });
    await scanProduct(screen, 'OZL-VARYANT');
    await screen.model.addSelectedRows([{ ...shirt, selectedMiktar: 1, m_varyantlar }]);
    await waitUntilIdle(screen);
  },
});
addErrands('many at once, and one taken back', commonKinds, {
  async after(screen) {
    const cards = ['KRT-001', 'KRT-002', 'KRT-004'].map(code =>
      fetchRow('scf_stokkart', 'stokkartkodu', code),
    );
    await screen.model.enterCodes(
      'multi_barcode',
      cards.map(({ barkodu }, n) => ({ no: barkodu, miktar: `${n + 1}` })),
    );
    await waitUntilIdle(screen);
    await screen.model.addSelectedRows(cards.map((card, n) => ({ ...card, selectedMiktar: `${n + 2}` })));
    await waitUntilIdle(screen);
    await scanProduct(screen, 'KRT-001', '-1');
  },
});
addErrands('sales person, plan and address', commonKinds, {
  async after(screen) {
    setScreenAnswers({ Scf4200: payInto(1) });
    const plan = fetchResult('scf_odeme_plani_listele')[1];
    const person = fetchResult('scf_satiselemani_listele')[1];
    await enterValues(screen, {
      saat: '08:15:00',
      _key_scf_satiselemani: person,
      _key_scf_odeme_plani: plan,
      surucuad: 'Veli',
      sevkadresi1: 'Şantiye',
    });
  },
});

// ---- Invoices that are paid at once
/** Returns the payment screen's answer: 10 paid into each cash box but the last, which gets the rest. */
const payInto = (boxes: number) => async (props: Row) => {
  const payment = await drawScreen('Scf4200', props, PaymentModel, PaymentModel.prototype.load);
  const { model } = payment;
  await waitUntil(() => model.stage.get() !== 'loading');
  for (const [n, box] of model.paymentMethods.slice(0, boxes).entries())
    model.enterAmount(box, n < boxes - 1 ? '10' : model.proposedAmount(box));
  await model.finish();
  await payment.leave();
  return payment.answer();
};
for (const kind of kindsNamed('fatura 1', 'fatura 2', 'fatura 3', 'fatura 5', 'fatura 7'))
  for (const boxes of [1, 2])
    errand(`paid at once into ${boxes}: ${kind.name}`, async () => {
      const screen = await openDocument({
        mod: 'New',
        parameters: { sifType: 'FAT', sifTur: kind.turu, isKasaFisi: true },
      });
      setScreenAnswers({ Scf4200: payInto(boxes) });
      await enterContents(screen, kind);
      await saveRecord(screen);
    });
