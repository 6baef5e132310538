import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { warehouseNameWithBranch } from '@/core/data';
import { fonts } from '@/core/fonts';
import { keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { confirmRemoval } from '@/framework/appServices';
import { type BarButton, BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { BARCODE_MODE, type ScanMode, SERVICE_CODE_KIND } from '@/framework/barcode/scanModes';
import { useCardDesign } from '@/framework/form/lineCards';
import { chooseLineAction } from '@/framework/form/lineMenu';
import type { FormValues } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';
import { rowDesign as designOf } from '@/framework/rows/rowDesign';
import { lineCardColumns, toCardRow } from '@/framework/session/cardRow';
import type { LineId } from '@/framework/session/editingSession';
import { lineName } from '@/framework/session/lineInfo';
import { hasLinesForLots } from '@/framework/session/lotQuantities';
import { NoLines, SessionLines } from '@/framework/session/SessionLines';
import { useSession } from '@/framework/session/useSession';
import { NuvButton } from '@/ui/buttons/NuvButton';
import type { ServiceFormValues } from '../fields';
import type { OpenServiceForm } from './openServiceForm';
import { changeToUserWarehouse, PARTS_LEAVE_FROM, partsWarehouse } from './partsWarehouse';

/** Scan modes in which a barcode or a service's number is entered. */
const CODE_MODES = ['B', 'H'];
/** The barcode mode without the additional fields that documents send with each code. */
const BARCODE_ONLY_MODE: ScanMode = { ...BARCODE_MODE, entryFields: undefined };
/** The ways to enter a code: barcode, serial number, lot, and the number of a service. */
export const scanModes: (string | ScanMode)[] = [
  BARCODE_ONLY_MODE,
  '123S',
  '123L',
  {
    ...BARCODE_ONLY_MODE,
    key: '123H',
    label: 'Hizmet Numarası',
    abbreviation: 'H',
    codeKind: SERVICE_CODE_KIND,
    placeholder: 'Hizmet Numarası',
    testID: 'hizmet',
    hasShortCodes: true,
  },
];

/** Layout of the cards that narrow windows show. */
const cardDesign = designOf(
  ['kod #1E8CCC 14 left 2', 'miktar+birim black 16 bold right 2 miktar'],
  ['aciklama black 14 left 1'],
  ['birimfiyati+doviz black 13 left 2 para', 'tutari black 15 bold right 2 para'],
);
/** Layout of the table that wide windows show. */
const tableDesign = designOf([
  'kod #1E8CCC 14 left 2',
  'aciklama black 14 left 5',
  'miktar+birim black 14 bold right 2 miktar',
  'birimfiyati+doviz black 14 right 2 para',
  'tutari black 14 bold right 2 para',
]);

/**
 * Opens the product list with the stock levels of the form's warehouse, waits until the user has selected some, and
 * adds them to the form on the server.
 */
async function selectProducts(service: OpenServiceForm): Promise<void> {
  const entered: FormValues<ServiceFormValues> = service.form?.values ?? {};
  await service.bulkEntry.selectProducts('Scf2300', {
    isMultiLookup: true,
    isRowChange: true,
    // The one just chosen counts before the server has answered.
    key_sis_depo: keyOf(entered._key_sis_depo ?? service.session.document?._key_sis_depo),
  });
}

/**
 * Opens the list of services that the company sells, waits until the user has selected some, and adds them to the form
 * on the server.
 */
async function selectServices(service: OpenServiceForm): Promise<void> {
  await service.bulkEntry.selectProducts('Scf2800', {
    isMultiLookup: true,
    isRowChange: true,
    listFilter: [{ field: 'hizmetkartturu', operator: '=', value: 'V' }],
  });
}

/**
 * Returns the buttons beside the barcode field: choose from the lists of products and services, or collect many
 * barcodes, serial numbers or lots and add them together. Each is shown only in the scan modes that it fits.
 */
const barButtons = (service: OpenServiceForm): BarButton[] => [
  { text: 'Stok Listesi', onlyForModes: CODE_MODES, onPress: () => void selectProducts(service) },
  { text: 'Hizmet Listesi', onlyForModes: CODE_MODES, onPress: () => void selectServices(service) },
  {
    text: 'Toplu Barkod',
    onlyForModes: CODE_MODES,
    onPress: () => void service.bulkEntry.collectCodes('Toplu Barkod', { type: 'Barkod' }),
  },
  {
    text: 'Toplu Seri',
    onlyForModes: ['S', ...CODE_MODES],
    onPress: () => void service.bulkEntry.collectCodes('Toplu Seri', { type: 'Seri' }),
  },
  {
    text: 'Toplu Lot',
    onlyForModes: ['L', ...CODE_MODES],
    onPress: () =>
      void service.bulkEntry.collectCodes('Toplu Lot', {
        type: 'Lot',
        lacks: hasLinesForLots(service.session),
      }),
  },
];

/**
 * Shows which warehouse the parts leave. If it isn't the user's own, a button changes the form to that one without a
 * question; with `isLocked` there is no button.
 */
function WarehouseNotice({ service, isLocked }: { service: OpenServiceForm; isLocked: boolean }) {
  const form = service.form!;
  const { name: warehouseName, userWarehouse } = useForm(form, ({ values }) => partsWarehouse(values));
  return (
    <View style={styles.warehouse}>
      <Text style={styles.place}>{`${translate._(PARTS_LEAVE_FROM)}: ${warehouseName}`}</Text>
      {userWarehouse && !isLocked ? (
        <NuvButton
          text={`${translate._('Benim depomdan çıksın')}: ${warehouseNameWithBranch(userWarehouse)}`}
          onPress={() => form.setAsUser(...changeToUserWarehouse(form.values))}
        />
      ) : null}
    </View>
  );
}

/**
 * The tab with material used and work charged. The user scans codes, chooses from lists, and taps a line to change it.
 * If the form is read-only or its lines are locked, he can only look at them.
 */
export function MaterialTab({ service }: { service: OpenServiceForm }) {
  const { lines, pendingCalls } = useSession(service.session);
  const highlightedLine = useObservable(service.highlightedLine);
  const isLocked = service.isReadOnly || !!service.form?.linesLocked;
  /** Opens the screen on which the user changes a line. Doesn't wait for him. */
  const openLine = (id: LineId) => navigation.push('Shy1001MalzemeHizmet', { service, id });
  const columns = lineCardColumns(service.linesPage!);
  const [design, openDesigner] = useCardDesign(
    service,
    'Shy1001m_malzemehizmet',
    cardDesign,
    columns,
    tableDesign,
  );
  /**
   * Shows a line's menu and does what the user chooses: open the line, delete it after a question, or design the cards.
   */
  async function openLineMenu(id: LineId) {
    const line = service.session.findLine(id);
    if (!line) return;
    const title = lineName(line);
    await chooseLineAction({
      title,
      open: () => openLine(id),
      isReadOnly: isLocked,
      remove: isLocked
        ? undefined
        : async () => (await confirmRemoval(service.context.app, title)) && service.deleteLine(id),
      openDesigner: () => openDesigner(toCardRow(line)),
    });
  }
  return (
    <View style={styles.tab}>
      {isLocked ? null : (
        <BarcodeBar
          queue={service.scanQueue}
          modes={scanModes}
          offersDefinitions={false}
          buttons={barButtons(service)}
          showsLog
        />
      )}
      {service.form ? <WarehouseNotice service={service} isLocked={isLocked} /> : null}
      {lines.length || pendingCalls ? null : <NoLines isLocked={isLocked} />}
      <SessionLines
        session={service.session}
        design={design}
        fields={columns}
        highlightedLine={highlightedLine}
        toCardRow={toCardRow}
        onPress={openLine}
        onMenu={id => void openLineMenu(id)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  tab: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  warehouse: { paddingHorizontal: 8, paddingVertical: 4, gap: 4 },
  place: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
});
