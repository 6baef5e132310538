import { type ComponentRef, useEffect, useRef } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { companyAndPeriodArguments } from '@/core/data';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import { shelfSlipKinds } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { Big, formatNumber, toBig } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import type { ShelfSlipDocumentLine, ShelfStockLevel } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { type BarButton, BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { outOfSight } from '@/framework/barcode/HiddenCodeEntry';
import { OfflineNotice } from '@/framework/barcode/OfflineNotice';
import { ScanLog } from '@/framework/barcode/ScanLog';
import type { ScanMode } from '@/framework/barcode/scanModes';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';
import { waitForNumberAnswer } from '@/ui/fields/editing';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvStepper } from '@/ui/fields/NuvStepper';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { enterTypedCode } from '@/ui/scanner/keyRouting';
import type { ObservableLineOrder } from './lineOrder';
import type { MovementInput } from './movementInput';
import type { MovementRecorder } from './movementRecorder';
import { PickList } from './PickList';
import {
  type ChosenShelf,
  hasLostStoredMovement,
  isTracked,
  type PendingMovement,
  serialOrLotHint,
} from './pendingMovement';
import { hasDocuments, isTransfer } from './slipHeader';
import type { CodeKind } from './slipLookups';

/** Returns a kind of code that the user can choose for the barcode bar. */
const createScanMode = (
  codeKind: CodeKind,
  label: string,
  abbreviation: string,
  options?: Pick<ScanMode, 'quantity' | 'hasShortCodes' | 'readsSerialsOrLots'>,
): ScanMode => ({
  key: codeKind,
  label,
  abbreviation,
  codeKind,
  placeholder: label,
  testID: codeKind,
  maxLength: 256,
  quantity: 'typed',
  ...options,
});
const SCAN_MODES = [
  createScanMode('barkod', 'Barkod', 'B'),
  createScanMode('seri', 'Seri', 'S', { quantity: undefined }),
  createScanMode('lot', 'Lot', 'L', { readsSerialsOrLots: true }),
  createScanMode('stok', 'Stok Kodu', 'SK', { hasShortCodes: true }),
  createScanMode('raf', 'Raf Yeri', 'R'),
];
/** Products of documents can't be found by their product code. */
const SCAN_MODES_FOR_DOCUMENTS = SCAN_MODES.filter(one => one.key !== 'stok');

interface Props {
  recorder: MovementRecorder;
  lineOrder: ObservableLineOrder;
  /** Another tab is shown. Codes are taken all the same. */
  isHidden: boolean;
  /** Called when a code was scanned while the tab is hidden. */
  onScan: () => void;
}

/**
 * Users scan products and shelves here. Shows the pending movement or, if there is none, what was added last and what
 * is left.
 */
export function ScanTab({ recorder, lineOrder, isHidden, onScan }: Props) {
  const movement = useObservable(recorder.input.pendingMovement);
  const isWaiting = !!useObservable(recorder.calls.waitsFor);
  const withDocuments = hasDocuments(recorder.header);
  const buttons: BarButton[] = withDocuments
    ? [{ text: 'Belge Kalemleri', onPress: () => void pickLineFromList(recorder, lineOrder) }]
    : [];
  return (
    <View style={isHidden ? outOfSight : styles.fill}>
      <BarcodeBar
        queue={recorder.scans}
        modes={withDocuments ? SCAN_MODES_FOR_DOCUMENTS : SCAN_MODES}
        offersDefinitions={false}
        last={recorder.typedQuantity}
        buttons={buttons}
        waitReason={movement && movement.sent !== 'now' ? 'Sırada' : isWaiting ? 'Bekliyor' : undefined}
        isHidden={isHidden}
        onScan={onScan}
      />
      {isHidden ? null : <MovementPage recorder={recorder} movement={movement} />}
    </View>
  );
}

/** Shows the pending movement with its button, or the scan log and what is left to be fetched. */
function MovementPage({ recorder, movement }: { recorder: MovementRecorder; movement?: PendingMovement }) {
  const problem = useObservable(recorder.input.problem);
  const isPressed = useObservable(recorder.scans.codes, () => recorder.isButtonPressed);
  const isAdding = movement?.sent === 'now' || isPressed;
  const isUnsure = movement?.sent === 'unheard';
  const movementId = movement && `${movement.code} ${keyText(movement.line._key_kalem)}`;
  // This button may just have added the movement before: a second tap was meant for that one.
  const isFirstMoment = useIsJustOpened(movementId);
  // Scrolls to the top, where a new movement or problem is shown.
  const page = useRef<ComponentRef<typeof ScrollView>>(null);
  useEffect(() => page.current?.scrollTo({ y: 0, animated: false }), [movementId, problem]);
  const picking = recorder.header.turu === shelfSlipKinds.exit ? recorder.remainingLines : undefined;
  return (
    <>
      <ScrollView
        ref={page}
        keyboardShouldPersistTaps="handled"
        style={styles.fill}
        contentContainerStyle={styles.body}
      >
        <OfflineNotice
          calls={recorder.calls}
          consequence="Okutmaya devam edin, kodlar bağlantı gelince işlenecek."
        />
        {problem ? (
          <View style={styles.problem}>
            <Text role="alert" style={styles.problemText}>
              {problem}
            </Text>
            {isUnsure ? (
              <NuvButton
                text={translate._('Eklenmiş mi, Bak')}
                onPress={() => void checkUnansweredMovement(recorder)}
              />
            ) : null}
          </View>
        ) : null}
        {movement ? <MovementCard input={recorder.input} movement={movement} /> : null}
        {movement ? null : <ScanLog queue={recorder.scans} showsOlder={!picking} />}
        {movement || !picking ? <ShelfFields input={recorder.input} movement={movement} /> : null}
        {movement ? null : picking ? (
          <PickList
            remainingLines={picking}
            onPick={({ row }) => void recorder.pickLine(row, confirmDropping)}
          />
        ) : (
          <Text style={styles.hint}>
            {translate._(
              isTransfer(recorder.header)
                ? 'Ürünü, bulunduğu rafı, sonra hedef rafı okutun. Hedef rafı bir daha okutunca işleme eklenir.'
                : 'Ürünü, sonra rafı okutun. Rafı bir daha okutunca işleme eklenir.',
            )}
          </Text>
        )}
      </ScrollView>
      <View pointerEvents={isFirstMoment ? 'none' : 'auto'} style={styles.bottom}>
        <NuvButton
          text={translate._(isAdding ? 'Ekleniyor...' : 'İşleme Ekle')}
          testID="isleme-ekle"
          color={colors.ACTIONPOSITIVE}
          disabled={isAdding || isUnsure}
          onPress={() => void addByHand(recorder)}
          style={styles.add}
        >
          {movement && !movement.sent ? <AddButtonText input={recorder.input} movement={movement} /> : null}
        </NuvButton>
      </View>
    </>
  );
}

/** Adds the pending movement. Before that asks whether a number that waits for its code is this product's. */
async function addByHand(recorder: MovementRecorder): Promise<void> {
  enterTypedCode({ goesOn: true });
  if (await waitForNumberAnswer()) recorder.addByButton();
}

/** Shows on the button what it will add: quantity and shelves, such as "5 → A-01 → B-02". */
function AddButtonText({ input, movement }: { input: MovementInput; movement: PendingMovement }) {
  const place = useObservable(input.shelf);
  const target = useObservable(input.targetShelf);
  const places = isTransfer(input.header) ? [place, target] : [place];
  return (
    <Text style={styles.booking}>
      {[formatNumber(movement.amount), ...places.map(one => one?.kod ?? '?')].join(' → ')}
    </Text>
  );
}

/** Shows the pending movement's product, and lets the user change line and quantity or drop it. */
function MovementCard({ input, movement }: { input: MovementInput; movement: PendingMovement }) {
  // Codes wait while the user types. If the field disappears meanwhile, they must go on.
  useEffect(() => () => input.isTypingQuantity.set(false), [input]);
  const { line, lines, code, name, sent } = movement;
  const isTrackedLine = isTracked(line);
  return (
    <View style={styles.card}>
      <View style={styles.line}>
        <Text style={styles.name}>{name}</Text>
        <NuvButton
          icon="close"
          label={`${name}: ${translate._('Kaldır')}`}
          color={colors.LISTGRAYDARK}
          disabled={sent === 'now'}
          onPress={() => void dropMovement(input)}
        />
      </View>
      {isTrackedLine ? (
        <Text style={code ? styles.text : styles.problemText}>
          {code ? `${translate._(line.takip === 'S' ? 'Seri' : 'Lot')}: ${code}` : serialOrLotHint(line)}
        </Text>
      ) : null}
      {lines.length > 1 ? (
        <NuvCombo
          label="Belge Kalemi"
          readonly={!!sent}
          options={lines.map(one => [
            keyText(one._key_kalem),
            `Belge No: ${one.fisno} - Sıra No: ${one.sirano} (${formatNumber(one.kalanmiktar)})`,
          ])}
          value={keyText(line._key_kalem)}
          onChange={key => void input.switchToLine(key)}
        />
      ) : line.fisno ? (
        <Text style={styles.text}>{`Belge No: ${line.fisno} - Sıra No: ${line.sirano}`}</Text>
      ) : null}
      <ShelfChoices input={input} movement={movement} />
      <NuvStepper
        usesKeypad
        label={line.birimadi ? `${translate._('Miktar')} (${line.birimadi})` : 'Miktar'}
        decimals={input.decimals}
        readonly={!!sent || line.takip === 'S'}
        value={movement.amount}
        onChange={amount => input.setQuantity(amount)}
        onTyping={isTyping => input.isTypingQuantity.set(isTyping)}
        testID="miktar"
        style={styles.close}
      />
    </View>
  );
}

/** Shows the shelves that the product lies on, with its quantity there. A tap chooses one. */
function ShelfChoices({
  input,
  movement: { held = [], sent },
}: {
  input: MovementInput;
  movement: PendingMovement;
}) {
  const place = useObservable(input.shelf);
  if (!held.length) return null;
  return (
    <View style={styles.chips}>
      {held.map(one => {
        const chosen = sameKey(one._key, place?._key);
        return (
          <Pressable
            key={keyText(one._key)}
            role="button"
            aria-pressed={chosen}
            disabled={!!sent}
            onPress={() => input.setShelf(one, 'shelf')}
            style={[styles.chip, chosen && styles.chosen]}
          >
            <Text style={[styles.chipCode, chosen && styles.chosenText]}>{one.kod}</Text>
            {one.amount === undefined ? null : (
              <Text style={[styles.text, chosen && styles.chosenText]}>
                {formatNumber(toBig(one.amount)?.round(input.decimals, Big.roundDown))}
              </Text>
            )}
          </Pressable>
        );
      })}
    </View>
  );
}

/** The fields for the shelf and, in transfers, the target shelf. */
function ShelfFields({ input, movement }: { input: MovementInput; movement?: PendingMovement }) {
  const place = useObservable(input.shelf);
  const target = useObservable(input.targetShelf);
  // What was sent can't change until it is known whether it is stored.
  const isSent = !!movement?.sent;
  const { _key_sis_depo } = input.header;
  const ofWarehouse = { field: '_key_sis_depo', operator: '=' as const, value: _key_sis_depo };
  const held = movement?.held;
  const hasProduct = held?.length
    ? [{ field: '_key', operator: 'IN' as const, value: held.map(one => keyText(one._key)).join(',') }]
    : [];
  return (
    <View style={styles.places}>
      <View style={styles.line}>
        <ShelfField
          label={isTransfer(input.header) ? 'Alınacak Raf' : 'Raf Yeri'}
          value={place}
          readonly={isSent}
          filter={[ofWarehouse, ...hasProduct]}
          onChange={chosen => void input.setShelf(chosen, 'shelf')}
          testID="rafyeri"
        />
        <NuvButton
          icon="warehouse"
          label={translate._('Mevcut Raf Yerleri')}
          disabled={isSent}
          onPress={() => void pickShelf(input)}
        />
      </View>
      {isTransfer(input.header) ? (
        <ShelfField
          label="Hedef Raf Yeri"
          value={target}
          readonly={isSent}
          filter={[ofWarehouse]}
          onChange={chosen => void input.setShelf(chosen, 'targetShelf')}
          testID="hedefrafyeri"
        />
      ) : null}
    </View>
  );
}

function ShelfField(p: {
  label: string;
  value: ChosenShelf | undefined;
  readonly: boolean;
  filter: { field: string; operator: '=' | 'IN'; value: unknown }[];
  onChange: (place?: ChosenShelf) => void;
  testID: string;
}) {
  return (
    <NuvLookup
      label={p.label}
      targetscreenid="scf7000"
      targetresultkey="kod"
      filter={p.filter}
      value={p.value}
      readonly={p.readonly}
      onChange={row => p.onChange(row ? { _key: row._key, kod: row.kod } : undefined)}
      testID={p.testID}
      style={styles.place}
    />
  );
}

/**
 * Asks the user whether the product that he is moving may be dropped. Tells him that it isn't on the slip yet or, if its
 * quantity was being corrected, not any more.
 */
async function confirmDropping(movement: PendingMovement): Promise<boolean> {
  const { name, amount, line } = movement;
  const reason = hasLostStoredMovement(movement)
    ? 'Düzeltme için eski miktar fişten silindi. Yenisi eklenmezse bu ürün fişte eksik kalır.'
    : 'Bu ürün henüz fişe eklenmedi.';
  const answer = await askUser({
    type: 'Warning',
    title: 'Ürün Kaldırılsın mı?',
    text: `${name}: ${formatNumber(amount)} ${line.birimadi ?? ''}\n${translate._(reason)}`,
    choices: ['Ürüne Dön', 'Kaldır'],
  });
  return answer === 'Kaldır';
}

/** Drops the pending movement. Asks only if the user may believe that the slip still has its old quantity. */
async function dropMovement(input: MovementInput): Promise<void> {
  const movement = input.pendingMovement.get();
  if (movement && hasLostStoredMovement(movement) && !(await confirmDropping(movement))) return;
  // A scan can have added it while the question was open.
  if (input.pendingMovement.get() === movement) input.dropMovement();
}

/**
 * Opens the list of the documents' lines and waits. The line that the user picks becomes the product that he is moving,
 * and isn't on the slip yet. Nothing changes if he leaves the list.
 */
async function pickLineFromList(recorder: MovementRecorder, lineOrder: ObservableLineOrder): Promise<void> {
  const row = await navigation.openScreen<ShelfSlipDocumentLine>('Scf7101Kalemler', {
    isLookup: true,
    levels: lineOrder,
    paramsDefault: {
      ...companyAndPeriodArguments(),
      belgeKeys: recorder.documentKeys,
      _key_sis_depo: recorder.header._key_sis_depo,
    },
  });
  if (row) await recorder.pickLine(row, confirmDropping);
}

/** Lets the user choose one of the shelves that the pending product lies on. Tells him if no product is pending. */
async function pickShelf(input: MovementInput): Promise<void> {
  const line = input.pendingMovement.get()?.line;
  if (!line) {
    await askUser({ type: 'Warning', title: 'Uyarı!', text: 'Stok seçimi yapınız' });
    return;
  }
  const row = await navigation.openScreen<ShelfStockLevel>('Scf7101Rafyerleri', {
    isLookup: true,
    paramsDefault: {
      ...companyAndPeriodArguments(),
      _key_scf_stokkart: line._key_scf_stokkart,
      _key_sis_depo: input.header._key_sis_depo,
      birimkey: line._key_scf_stokkart_birimleri,
    },
  });
  const problem = row && input.setShelf({ _key: row._key_scf_rafyeri, kod: row.rafyerikodu }, 'shelf');
  if (problem) infoPanel.updatePanel(problem, 'Warning');
}

/**
 * Finds out whether the movement that got no answer is on the slip. If the server can't tell, shows the user what the
 * slip has and asks him. Adds it again only if he says so; if he leaves, everything stays.
 */
async function checkUnansweredMovement(recorder: MovementRecorder): Promise<void> {
  if ((await recorder.sender.settleUnansweredMovement()) !== undefined) return;
  const movementsText = await recorder.sender.fetchMovementsText();
  if (movementsText === undefined) return infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
  const answer = await askUser({
    type: 'Warning',
    title: 'Yanıt Gelmeyen İşlem',
    text: `${movementsText}\n${translate._('Sizin işleminiz fişte mi? Başkasınınki de olabilir.')}`,
    choices: ['Eklenmiş', 'Tekrar Ekle', 'Sonra'],
  });
  if (answer === 'Eklenmiş') recorder.sender.completeMovement();
  if (answer === 'Tekrar Ekle') await recorder.sender.addMovement();
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  body: { paddingVertical: 10, gap: 10 },
  hint: { padding: 12, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  card: {
    marginHorizontal: 12,
    padding: 12,
    gap: 8,
    borderWidth: 2,
    borderRadius: 8,
    borderColor: colors.NUVLOGOORANGE,
  },
  line: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  name: { flex: 1, alignSelf: 'center', fontSize: 20, fontWeight: 'bold', color: colors.TEXTDARK },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  close: { marginBottom: 0 },
  places: { paddingHorizontal: 12, gap: 10 },
  place: { flex: 1, marginBottom: 0 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: {
    minHeight: 52,
    minWidth: 84,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 10,
    borderWidth: 1,
    borderRadius: 8,
    borderColor: colors.TEXTINPUTBORDER,
  },
  chosen: { backgroundColor: colors.BUTTONDARK },
  chipCode: { fontSize: 18, fontWeight: 'bold', color: colors.TEXTDARK },
  chosenText: { color: colors.TEXTLIGHT },
  problem: { marginHorizontal: 12, padding: 10, gap: 8, borderRadius: 8, backgroundColor: '#FCEBEA' },
  problemText: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTERROR },
  // Keeps its distance from the button that closes the slip, for users in gloves.
  bottom: { padding: 8, paddingBottom: 22, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  add: { minHeight: 60 },
  booking: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTLIGHT },
});
