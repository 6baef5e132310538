/*
 * Builds the bar through which lines enter an open document, and decides from the document's type,
 * the user's rights and the way serials are entered which buttons and scan modes it offers. The
 * buttons hand their work to the document's bulk entry, while scanned codes go through its scan
 * queue. Documents that hold only services read no codes and get at most the service list.
 */
import { isServiceOnly, serviceCardKind } from '@/core/documentKinds';
import { keyOf } from '@/core/keys';
import { type BarButton, BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { DEFAULT_MODES } from '@/framework/barcode/scanModes';
import { hasLinesForLots } from '@/framework/session/lotQuantities';
import { depotField, isFull, usualCode } from '../entry';
import type { OpenDocument } from './openDocument';

/**
 * Shared by both pickers. The table prefix stays the same whatever the document's type; only the
 * field and the result key differ.
 */
const many = (fieldname: string, targetresultkey: string) => ({
  isMultiLookup: true,
  widgetData: [],
  isRowChange: true,
  multiLookupParameter: { fieldname: `scf_teklif_kalemi.${fieldname}`, targetresultkey, increase: true },
});

export async function pickStocks(document: OpenDocument): Promise<void> {
  const { of, form, session } = document;
  const warehouse = depotField(of);
  await document.bulkEntry.selectProducts('Scf2300', {
    ...many('_key_stoklar', 'stokkartkodu'),
    TSIFSifType: of.type,
    // The one just chosen counts before the server has answered.
    key_sis_depo: keyOf(form?.values[warehouse] ?? session.document?.[warehouse]),
    showStokAddButton: true,
  });
}

/**
 * Offers only services of the kind that fits the document. A request passes an empty filter
 * instead, so its list isn't narrowed by kind.
 */
async function pickServices(document: OpenDocument): Promise<void> {
  const { type, turu } = document.of;
  const value = serviceCardKind(type, turu);
  await document.bulkEntry.selectProducts('Scf2800', {
    ...many('_key_hizmetler', 'hizmetkartkodu'),
    listFilter: type === 'TLP' ? [] : [{ field: 'hizmetkartturu', operator: '=', value }],
  });
}

const CODES = ['B', 'KA.B', 'KO.B', 'PA.B'];

function buttonsOf(document: OpenDocument): BarButton[] {
  const { of, session } = document;
  const bulk = (type: 'Barkod' | 'Seri' | 'Lot', onlyForModes: string[]): BarButton => ({
    text: `Toplu ${type}`,
    onlyForModes,
    onPress: () => {
      // Worked out at the press, not when the buttons are built. Only lots can set it; for
      // barcodes and serials it is false.
      const lacks = type === 'Lot' && hasLinesForLots(session);
      void document.bulkEntry.collectCodes(`Toplu ${type}`, { type, lacks });
    },
  });
  const list = (text: string, open: typeof pickStocks, worksWhenFull?: boolean): BarButton => ({
    text,
    onlyForModes: CODES,
    worksWhenFull,
    onPress: () => void open(document),
  });
  const services =
    of.may('scf.scf2800.00') && of.type !== 'MAL' ? [list('Hizmet Listesi', pickServices)] : [];
  // Must come before the goods buttons. Without the right to services the result is an empty bar,
  // not a fallback to goods.
  if (isServiceOnly(of.type, of.turu)) return services;
  return [
    ...(of.may('scf.scf2100.00') ? [list('Stok Listesi', pickStocks, true)] : []),
    ...services,
    bulk('Barkod', CODES),
    ...(of.sub?.serialsOnLine ? [] : [bulk('Seri', ['S', 'B']), bulk('Lot', ['L', 'B'])]),
  ];
}

/** Goods that come in bring serials that nobody knows yet: they are entered on their line. */
const ON_LINE = ['123S', '123L'];

/** How lines come into the document: by code, in bulk, or out of the lists. */
export function EntryBar({ document }: { document: OpenDocument }) {
  const { of, session, scanQueue } = document;
  // Returns the message that refuses a mode, or undefined if it may be used. A missing key becomes
  // '' and is therefore never refused.
  const refuseMode = (key = '') =>
    of.sub?.serialsOnLine && ON_LINE.includes(key)
      ? 'Seri ya da lot eklemek için stoğa ait kalem üzerine tıklayınız.'
      : undefined;
  const usual = usualCode(of);
  // Prefers the mode whose key has the prefix: for a usual code 'S' it looks for '123S' and falls
  // back to 'S'. Where serials belong on their line, '123S' is refused, so the bar gets no initial
  // mode.
  const start = DEFAULT_MODES.find(({ key }) => key === `123${usual}`)?.key ?? usual;
  return (
    <BarcodeBar
      queue={scanQueue}
      initialMode={refuseMode(start) ? undefined : start}
      modes={
        of.sub?.serialsOnLine ? DEFAULT_MODES.map(mode => mode.key).filter(key => key !== '123SA') : undefined
      }
      readsCodes={!isServiceOnly(of.type, of.turu)}
      buttons={buttonsOf(document)}
      isFull={() => isFull(of, session.lines)}
      showsLog
      refuseMode={refuseMode}
    />
  );
}
