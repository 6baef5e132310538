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
import { BARCODE_MODE, type ScanMode } from '@/framework/barcode/scanModes';
import { useCardDesign } from '@/framework/form/lineCards';
import { chooseLineAction } from '@/framework/form/lineMenu';
import { useForm } from '@/framework/form/useForm';
import { rowDesign as designOf } from '@/framework/rows/rowDesign';
import { lineCardColumns, toCardRow } from '@/framework/session/cardRow';
import type { LineId } from '@/framework/session/editingSession';
import { lineName } from '@/framework/session/lineInfo';
import { hasLinesForLots } from '@/framework/session/lotQuantities';
import { SessionLines } from '@/framework/session/SessionLines';
import { useSession } from '@/framework/session/useSession';
import { NuvButton } from '@/ui/buttons/NuvButton';
import type { OpenService } from './openService';
import { LEAVES, partsLeave, toOwn } from './warehouse';

const CODES = ['B', 'H'];
const PLAIN: ScanMode = { ...BARCODE_MODE, entryFields: undefined };
const modes = [
  PLAIN,
  '123S',
  '123L',
  {
    ...PLAIN,
    key: '123H',
    label: 'Hizmet Numarası',
    code: 'H',
    kind: 'hizmet',
    placeholder: 'Hizmet Numarası',
    testID: 'hizmet',
  },
];

const card = designOf(
  ['kod #1E8CCC 14 left 2', 'miktar+birim black 16 bold right 2 miktar'],
  ['aciklama black 14 left 1'],
  ['birimfiyati+doviz black 13 left 2 para', 'tutari black 15 bold right 2 para'],
);
/** Layout of the table that wide windows show. */
const table = designOf([
  'kod #1E8CCC 14 left 2',
  'aciklama black 14 left 5',
  'miktar+birim black 14 bold right 2 miktar',
  'birimfiyati+doviz black 14 right 2 para',
  'tutari black 14 bold right 2 para',
]);

const picking = (fieldname: string, targetresultkey: string) => ({
  isMultiLookup: true,
  widgetData: [],
  isRowChange: true,
  multiLookupParameter: {
    fieldname: `shy_servisformu_malzemehizmet.${fieldname}`,
    targetresultkey,
    increase: true,
  },
});

async function pickStocks(service: OpenService): Promise<void> {
  await service.bulkEntry.selectProducts('Scf2300', {
    ...picking('_key_stoklar', 'stokkartkodu'),
    // The one just chosen counts before the server has answered.
    key_sis_depo: keyOf(service.form?.values._key_sis_depo ?? service.session.document?._key_sis_depo),
  });
}

async function pickServices(service: OpenService): Promise<void> {
  await service.bulkEntry.selectProducts('Scf2800', {
    ...picking('_key_hizmetler', 'hizmetkartkodu'),
    listFilter: [{ field: 'hizmetkartturu', operator: '=', value: 'V' }],
  });
}

const buttonsOf = (service: OpenService): BarButton[] => [
  { text: 'Stok Listesi', onlyForModes: CODES, onPress: () => void pickStocks(service) },
  { text: 'Hizmet Listesi', onlyForModes: CODES, onPress: () => void pickServices(service) },
  {
    text: 'Toplu Barkod',
    onlyForModes: CODES,
    onPress: () => void service.bulkEntry.collectCodes('Toplu Barkod', { type: 'Barkod' }),
  },
  {
    text: 'Toplu Seri',
    onlyForModes: ['S', ...CODES],
    onPress: () => void service.bulkEntry.collectCodes('Toplu Seri', { type: 'Seri' }),
  },
  {
    text: 'Toplu Lot',
    onlyForModes: ['L', ...CODES],
    onPress: () =>
      void service.bulkEntry.collectCodes('Toplu Lot', {
        type: 'Lot',
        lacks: hasLinesForLots(service.session),
      }),
  },
];

/** Vans and branches have parts of their own: whose leave the stock stands above them, and the user's can take their place. */
function Warehouse({ service, locked }: { service: OpenService; locked: boolean }) {
  const form = service.form!;
  const { name, own } = useForm(form, ({ values }) => partsLeave(values));
  return (
    <View style={styles.warehouse}>
      <Text style={styles.place}>{`${translate._(LEAVES)}: ${name}`}</Text>
      {own && !locked ? (
        <NuvButton
          text={`${translate._('Benim depomdan çıksın')}: ${warehouseNameWithBranch(own)}`}
          onPress={() => form.setAsUser(...toOwn(form.values))}
        />
      ) : null}
    </View>
  );
}

/** Material that was used and work that is charged, by code or out of the lists. */
export function MaterialTab({ service }: { service: OpenService }) {
  const { lines, pendingCalls } = useSession(service.session);
  const marked = useObservable(service.highlightedLine);
  const locked = service.isReadOnly || !!service.form?.linesLocked;
  const open = (id: LineId) => navigation.push('Shy1001MalzemeHizmet', { service, id });
  const columns = lineCardColumns(service.linesPage!);
  const [design, layOut] = useCardDesign(service, 'Shy1001m_malzemehizmet', card, columns, table);
  async function menu(id: LineId) {
    const line = service.session.findLine(id);
    if (!line) return;
    const title = lineName(line);
    await chooseLineAction({
      title,
      open: () => open(id),
      isReadOnly: locked,
      remove: locked
        ? undefined
        : async () => (await confirmRemoval(service.context.app, title)) && service.deleteLine(id),
      openDesigner: () => layOut(toCardRow(line)),
    });
  }
  return (
    <View style={styles.tab}>
      {locked ? null : (
        <BarcodeBar
          queue={service.scanQueue}
          modes={modes}
          offersDefinitions={false}
          buttons={buttonsOf(service)}
          showsLog
        />
      )}
      {service.form ? <Warehouse service={service} locked={locked} /> : null}
      {lines.length || pendingCalls ? null : (
        <Text style={styles.none}>
          {translate._('Henüz satır yok.')}
          {locked ? '' : `\n${translate._('Eklemek için barkod okutun ya da yukarıdaki listelerden seçin.')}`}
        </Text>
      )}
      <SessionLines
        session={service.session}
        design={design}
        fields={columns}
        highlightedLine={marked}
        toCardRow={toCardRow}
        onPress={open}
        onMenu={id => void menu(id)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  tab: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  warehouse: { paddingHorizontal: 8, paddingVertical: 4, gap: 4 },
  place: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
});
