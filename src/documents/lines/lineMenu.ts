import { data, defaultWarehouse } from '@/core/data';
import { goodsDirection } from '@/core/documentKinds';
import { showWhileWaiting } from '@/core/infoPanel';
import { keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { AnyDocumentLine } from '@/core/records/documents';
import { isScreenAvailable } from '@/core/screenRegistry';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { confirmRemoval } from '@/framework/appServices';
import { chooseLineAction } from '@/framework/form/lineMenu';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import type { LotSelection } from '@/framework/list/rowSelection';
import { STOCK_LEVELS_RIGHT } from '@/framework/records/amountRights';
import { codesLeftOf } from '@/framework/session/bulkEntry';
import type { LineId, Row } from '@/framework/session/editingSession';
import { lineName, lineUnits, mainUnitName, productOrServiceOf } from '@/framework/session/lineInfo';
import { isQuantityLeftToLots, quantityLackingLots } from '@/framework/session/lotQuantities';
import { refreshScanLog } from '@/framework/session/scanLog';
import { canHavePromotions, keyTextOf, warehouseField } from '../documentSetup';
import { lineAccess } from '../form/fieldStates';
import type { OpenDocument } from '../form/openDocument';
import { trackedLineOf } from '../scan/codeCollection';
import { deleteLine } from './lineChanges';
import { removePromotion } from './promotions';
import { selectSerialsOrLots } from './selectSerialsOrLots';

export interface MenuEntry {
  key: string;
  text: string;
  right?: string;
  screen?: string;
  run: () => unknown;
}

/** Opens a line in its editor, read-only if it is locked. Doesn't wait until that is closed. */
export const openLine = (document: OpenDocument, id: LineId) =>
  navigation.push('Scf2201Kalemler', { document, id });

/** Tells the user the outcome. `name`: what the question calls the line. */
async function confirmAndDeleteLine(document: OpenDocument, id: LineId, name: string) {
  if (!(await confirmRemoval(document.context.app, name))) return;
  if (!(await deleteLine(document.context, id))) return;
  document.highlightedLine.set(undefined);
  refreshScanLog(document, id);
}

/**
 * Returns menu entries about a line's product or service, such as its movements, stock levels and pictures, and for a
 * product the one that removes its promotion. Only those that this user may use.
 */
function productEntries(document: OpenDocument, id: LineId, line: AnyDocumentLine): MenuEntry[] {
  const { setup, session, context } = document;
  const { _key, stokkartkodu, hizmetkartkodu, aciklama } = productOrServiceOf(line);
  const dataScreen = { _key: keyTextOf(_key), stokkartkodu, aciklama };
  const birimadi = lineUnits(line).units[0]?.[1];
  const screenEntry = (
    key: string,
    text: string,
    right: string,
    screen: string,
    title: string,
    more: Row = {},
  ) => ({
    key,
    text,
    right,
    screen,
    run: () =>
      navigation.push(screen, {
        screenName: screen,
        templateType: screen.toLowerCase(),
        mod: '',
        pageType: '',
        title,
        parameters: { dataScreen: { ...dataScreen, birimadi } },
        ...more,
      }),
  });
  const depots = data.depoListMiktar.map(depot => depot._key);

  const material: MenuEntry[] = [
    screenEntry('malzemehareket', 'Malzeme Hareketleri', 'scf.scf2100.06', 'Scf2110', 'Malzeme Hareketleri', {
      parameters: { dataScreen: { ...dataScreen, birimadi, depolar: depots } },
    }),
    ...(setup.hasRight(STOCK_LEVELS_RIGHT)
      ? [
          screenEntry('malzemedurum', 'Malzeme Durumu', 'scf.scf2100.09', 'Scf2130', 'Malzeme Durumu', {
            params: { _key_sis_depo: defaultWarehouse(data.depoListMiktar)?._key },
          }),
        ]
      : []),
    screenEntry(
      'stokdepomiktarlari',
      'Depo Miktarları',
      STOCK_LEVELS_RIGHT,
      'Scf2320',
      'Stok Depo Miktarları',
    ),
    ...(canHavePromotions(setup)
      ? [
          {
            key: 'promosyonkaldir',
            text: 'Promosyon Kaldır',
            right: 'scf.scf2620.05',
            run: () => removePromotion(context, id),
          },
        ]
      : []),
    screenEntry(
      'stokvaryantmiktarlari',
      'Varyant Miktarları',
      STOCK_LEVELS_RIGHT,
      'Scf2170',
      translate._('Varyant Miktarları'),
      { selectedDepoKey: keyOf(session.document?.[warehouseField(setup)]) },
    ),
    {
      key: 'stokresimleri',
      text: 'Stok Resimleri',
      run: () =>
        navigation.push('NuvImageManager', {
          _key_kayit: _key,
          kayitturu: 'scf_stokkart',
          extraInfo: stokkartkodu,
          name: aciklama,
        }),
    },
  ];
  const service: MenuEntry[] = [
    screenEntry('hizmethareket', 'Hizmet Hareketleri', 'scf.scf2800.05', 'Scf2810', 'Hizmet Hareketleri', {
      parameters: { hizmet: { _key: keyTextOf(_key), hizmetkartkodu } },
    }),
  ];
  return (line.kalemturu === 'HZMT' ? service : material)
    .filter(isScreenAvailable)
    .filter(({ right }) => !right || setup.hasRight(right));
}

/**
 * Returns the menu entries by which serials or lots of a line are entered, and the one that opens the line itself.
 * Undefined if its product has none, the lines are locked, or the document is a request.
 */
function serialOrLotEntries(document: OpenDocument, id: LineId): MenuEntry[] | undefined {
  const { setup, session, linesLocked } = document;
  const line = session.findLine(id);
  const takip = line && productOrServiceOf(line).takip;
  if (!line || linesLocked || setup.type === 'TLP' || (takip !== 'S' && takip !== 'L')) return undefined;
  const serial = takip === 'S';
  const name = serial ? 'Seri' : 'Lot';
  /**
   * Returns what the lists of serials and lots need to know of the line. Waits first for what the user has entered
   * before, such as another warehouse.
   */
  const fetchTrackedLine = async () => {
    await showWhileWaiting(document.changeQueue.waitForOlder(nextTimestamp()));
    // Codes that were scanned just before are in the line by now.
    const now = session.findLine(id) ?? line;
    const lots: LotSelection = {
      unit: mainUnitName(now),
      ...(!isQuantityLeftToLots(session, id, now) && {
        lacks: quantityLackingLots(session, id, now).toFixed(),
        isLimited: goodsDirection(setup.type, setup.turu) === 'out',
      }),
    };
    return { ...trackedLineOf(document, now), lots };
  };
  /** Opens the page that collects codes for the line, with `rows` in it. */
  const collect = async (rows?: Row[]) =>
    document.bulkEntry.collectCodes(
      `Toplu ${name}`,
      { type: name, line: await fetchTrackedLine() },
      id,
      rows,
    );
  return [
    {
      key: `${name}Listesi`,
      text: `${name} Listesi`,
      right: 'scf.scf2400.00',
      run: async () => {
        const rows = await selectSerialsOrLots(name, await fetchTrackedLine());
        if (!rows.length) return;
        const enter = () => document.enterCodes('multi_serial', rows, id);
        const left = codesLeftOf(await document.changeQueue.enqueue(nextTimestamp(), enter), rows);
        // What wasn't added is shown in the page for codes, to be sent again.
        if (left.length) await collect(left);
      },
    },
    { key: `Toplu${name}`, text: `Toplu ${name}`, run: () => collect() },
    ...(serial
      ? [
          {
            key: 'SeriAralik',
            text: 'Seri Aralık',
            run: () => document.bulkEntry.collectCodes('Seri Aralık', { type: 'SeriAralik' }, id),
          },
        ]
      : []),
    { key: 'duzenle', text: 'Düzenle', run: () => openLine(document, id) },
  ].filter(({ right }: MenuEntry) => !right || setup.hasRight(right));
}

/**
 * Opens a line in its editor. If its product has serials or lots, first shows a menu where the user can enter those
 * instead; if he closes it, nothing opens.
 */
export async function openLineOrSerials(document: OpenDocument, id: LineId): Promise<void> {
  const tracked = serialOrLotEntries(document, id);
  if (!tracked) return openLine(document, id);
  await (await pickMenuEntry('İşlemler', tracked))?.run();
}

/**
 * Shows the menu of a line, and waits until what the user chooses there is done. Before a deletion he is asked. Does
 * nothing if the line was deleted. `openDesigner` lets him design how the lines are shown, with this one as the
 * example.
 */
export async function openLineMenu(
  document: OpenDocument,
  id: LineId,
  openDesigner: (line: AnyDocumentLine) => unknown,
): Promise<void> {
  const { setup, session, settings, linesLocked } = document;
  const line = session.findLine(id);
  if (!line) return;
  const title = lineName(line);
  const isReadOnly = linesLocked || lineAccess(setup, line, settings).locked;
  await chooseLineAction({
    title,
    open: () => (isReadOnly ? openLine : openLineOrSerials)(document, id),
    isReadOnly,
    extraEntries: productEntries(document, id, line),
    remove: linesLocked ? undefined : () => confirmAndDeleteLine(document, id, title),
    openDesigner: () => openDesigner(line),
  });
}
