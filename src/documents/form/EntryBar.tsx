import { isServiceOnly, serviceCardKind } from '@/core/documentKinds';
import { keyOf } from '@/core/keys';
import { type BarButton, BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { DEFAULT_MODES } from '@/framework/barcode/scanModes';
import { hasLinesForLots } from '@/framework/session/lotQuantities';
import { defaultScanMode, hasMaxLines, warehouseField } from '../documentSetup';
import type { OpenDocument } from './openDocument';

/**
 * Opens the list of products, with stock levels of the document's warehouse, waits until it is closed, and adds the
 * selected products to the document as lines.
 */
export async function selectProducts(document: OpenDocument): Promise<void> {
  const { setup, form, session } = document;
  const warehouse = warehouseField(setup);
  await document.bulkEntry.selectProducts('Scf2300', {
    isMultiLookup: true,
    isRowChange: true,
    TSIFSifType: setup.type,
    // The form has a new warehouse before the server has confirmed it.
    key_sis_depo: keyOf(form?.values[warehouse] ?? session.document?.[warehouse]),
    showStokAddButton: true,
  });
}

/**
 * Opens the list of services that the company sells or, for a purchase, buys; waits until it is closed, and adds the
 * selected ones to the document as lines.
 */
async function selectServices(document: OpenDocument): Promise<void> {
  const { type, turu } = document.setup;
  const value = serviceCardKind(type, turu);
  await document.bulkEntry.selectProducts('Scf2800', {
    isMultiLookup: true,
    isRowChange: true,
    listFilter: type === 'TLP' ? [] : [{ field: 'hizmetkartturu', operator: '=', value }],
  });
}

/** Modes of the barcode bar that read products' barcodes. */
const CODE_MODES = ['B', 'KA.B', 'KO.B', 'PA.B'];

/**
 * Returns the buttons beside the barcode field that this user may use for this document: lists of products and
 * services, and the screens that collect many barcodes, serials or lots. For documents with services only, at most
 * their list.
 */
function entryButtons(document: OpenDocument): BarButton[] {
  const { setup, session } = document;
  const bulk = (type: 'Barkod' | 'Seri' | 'Lot', onlyForModes: string[]): BarButton => ({
    text: `Toplu ${type}`,
    onlyForModes,
    onPress: () => {
      const lacks = type === 'Lot' && hasLinesForLots(session);
      void document.bulkEntry.collectCodes(`Toplu ${type}`, { type, lacks });
    },
  });
  const list = (text: string, open: typeof selectProducts, worksWhenFull?: boolean): BarButton => ({
    text,
    onlyForModes: CODE_MODES,
    worksWhenFull,
    onPress: () => void open(document),
  });
  const services =
    setup.hasRight('scf.scf2800.00') && setup.type !== 'MAL' ? [list('Hizmet Listesi', selectServices)] : [];
  if (isServiceOnly(setup.type, setup.turu)) return services;
  return [
    ...(setup.hasRight('scf.scf2100.00') ? [list('Stok Listesi', selectProducts, true)] : []),
    ...services,
    bulk('Barkod', CODE_MODES),
    ...(setup.subKind?.serialsOnLine ? [] : [bulk('Seri', ['S', 'B']), bulk('Lot', ['L', 'B'])]),
  ];
}

/** Modes for serials and lots. Goods that come in have new ones, which are entered on their line. */
const MODES_ENTERED_ON_LINE = ['123S', '123L'];

/** The barcode bar, and buttons for adding lines in bulk or from lists. */
export function EntryBar({ document }: { document: OpenDocument }) {
  const { setup, session, scanQueue } = document;
  const refuseMode = (key = '') =>
    setup.subKind?.serialsOnLine && MODES_ENTERED_ON_LINE.includes(key)
      ? 'Seri ya da lot eklemek için stoğa ait kalem üzerine tıklayınız.'
      : undefined;
  const defaultMode = defaultScanMode(setup);
  const start = DEFAULT_MODES.find(({ key }) => key === `123${defaultMode}`)?.key ?? defaultMode;
  return (
    <BarcodeBar
      queue={scanQueue}
      initialMode={refuseMode(start) ? undefined : start}
      modes={
        setup.subKind?.serialsOnLine
          ? DEFAULT_MODES.map(mode => mode.key).filter(key => key !== '123SA')
          : undefined
      }
      readsCodes={!isServiceOnly(setup.type, setup.turu)}
      buttons={entryButtons(document)}
      isFull={() => hasMaxLines(setup, session.lines)}
      showsLog
      refuseMode={refuseMode}
    />
  );
}
