/*
 * Shows the scanning page of a shelf slip and turns what the user taps into calls on the ShelfWork
 * it is given. The barcode bar works on the queue work.scans, while the page below it shows the
 * movement in hand or, without one, the scan log. The parts share their state through observables
 * of work, such as movement, place and target, and write back through its methods. The movement's
 * sent mark decides what is locked: without it fields can be edited, 'now' means it is being
 * added, and 'unheard' that no answer came, which look then settles with the user.
 */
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
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvStepper } from '@/ui/fields/NuvStepper';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import type { Kind } from './goods';
import type { Levels } from './levels';
import { PickList } from './PickList';
import type { ShelfWork } from './shelfWork';
import { hasDocuments, isNumbered, isTransfer, type Movement, type Place } from './slip';

/**
 * The kind of code serves as key, codeKind and testID alike, so filtering modes by key also
 * filters them by kind of code. Without the last argument quantity stays undefined.
 */
const mode = (codeKind: Kind, label: string, abbreviation: string, quantity?: 'said'): ScanMode => ({
  key: codeKind,
  label,
  abbreviation,
  codeKind,
  placeholder: label,
  testID: codeKind,
  maxLength: 256,
  quantity,
});
/**
 * Serial numbers and shelves go without a quantity. For serials this agrees with the quantity
 * field in Stock, which is read-only for them.
 */
const MODES = [
  mode('barkod', 'Barkod', 'B', 'said'),
  mode('seri', 'Seri', 'S'),
  mode('lot', 'Lot', 'L', 'said'),
  mode('stok', 'Stok Kodu', 'SK', 'said'),
  mode('raf', 'Raf Yeri', 'R'),
];
/** What documents hold is found by barcode, serial and lot only. */
const OF_DOCUMENTS = MODES.filter(one => one.key !== 'stok');

interface Props {
  work: ShelfWork;
  /**
   * Only handed on to the list of document lines, as a parameter of that screen.
   */
  levels: Levels;
  /** Something else is shown: what is scanned gets here all the same. */
  isHidden: boolean;
  onScan: () => void;
}

/** Where codes become movements: a stock, its quantity, its shelf. */
export function Lines({ work, levels, isHidden, onScan }: Props) {
  // Undefined as long as no goods are in hand, which switches the whole page to its other view.
  const movement = useObservable(work.movement);
  const isOffline = useObservable(work.calls.isOffline);
  // Decides two things together: with documents the mode for product codes is gone, and the button
  // that opens the document lines is there instead.
  const withDocuments = hasDocuments(work.slip);
  const buttons: BarButton[] = withDocuments
    ? [{ text: 'Belge Kalemleri', onPress: () => void pickLine(work, levels) }]
    : [];
  // While hidden, the bar stays mounted out of sight so that it goes on taking codes, but Hand is
  // unmounted. For the wait reason a movement in hand comes before a lost connection: with both,
  // the bar says 'Sırada'. Only while the movement is being added, or with none in hand, can it
  // say 'Bekliyor'.
  return (
    <View style={isHidden ? outOfSight : styles.fill}>
      <BarcodeBar
        queue={work.scans}
        modes={withDocuments ? OF_DOCUMENTS : MODES}
        offersDefinitions={false}
        lastScanQuantity={work.counted}
        buttons={buttons}
        waitReason={movement && movement.sent !== 'now' ? 'Sırada' : isOffline ? 'Bekliyor' : undefined}
        isHidden={isHidden}
        onScan={onScan}
      />
      {isHidden ? null : <Hand work={work} movement={movement} />}
    </View>
  );
}

/** The goods in hand; with none what was booked last, and what is still to be fetched. */
function Hand({ work, movement }: { work: ShelfWork; movement?: Movement }) {
  const problem = useObservable(work.problem);
  // Both this state and the unsure one disable the add button. While unsure, the user goes on
  // through the button next to the problem, so that the same goods aren't simply added a second
  // time.
  const adding = movement?.sent === 'now';
  const isUnsure = movement?.sent === 'unheard';
  // Code and line key together tell goods apart. Code 'A1' on a line with key text '7' gives 'A1
  // 7'. A new quantity leaves this as it is, so the page neither scrolls nor blocks the button
  // while the user changes the amount, but another serial number of the same line counts as new
  // goods.
  const inHand = movement && `${movement.code} ${keyText(movement.line._key_kalem)}`;
  // The goods before them may just have been booked: a second tap was meant for those.
  const isFirstMoment = useIsJustOpened(inHand);
  // What comes in stands on top, and so does why the next codes wait.
  const page = useRef<ComponentRef<typeof ScrollView>>(null);
  // Runs also when the goods leave the hand, because inHand then becomes undefined.
  useEffect(() => page.current?.scrollTo({ y: 0, animated: false }), [inHand, problem]);
  // Set for exit slips only. Without goods in hand, these show the log and the pick list. Other
  // slips show the log with older entries, the shelf fields and a hint instead. With goods in
  // hand, all slips show the card and the shelf fields.
  const picking = work.slip.turu === shelfSlipKinds.exit ? work.picking : undefined;
  return (
    <>
      <ScrollView
        ref={page}
        keyboardShouldPersistTaps="handled"
        style={styles.fill}
        contentContainerStyle={styles.body}
      >
        <OfflineNotice
          isOffline={work.calls.isOffline}
          consequence="Okutmaya devam edin, kodlar bağlantı gelince işlenecek."
        />
        {problem ? (
          <View style={styles.problem}>
            <Text role="alert" style={styles.problemText}>
              {problem}
            </Text>
            {isUnsure ? (
              <NuvButton text={translate._('Eklenmiş mi, Bak')} onPress={() => void look(work)} />
            ) : null}
          </View>
        ) : null}
        {movement ? <Stock work={work} movement={movement} /> : null}
        {movement ? null : <ScanLog queue={work.scans} showsOlder={!picking} />}
        {movement || !picking ? <Places work={work} movement={movement} /> : null}
        {movement ? null : picking ? (
          <PickList picking={picking} onPick={({ row }) => void work.pick(row)} />
        ) : (
          <Text style={styles.hint}>
            {translate._(
              isTransfer(work.slip)
                ? 'Ürünü, bulunduğu rafı, sonra hedef rafı okutun. Hedef rafı bir daha okutunca işleme eklenir.'
                : 'Ürünü, sonra rafı okutun. Rafı bir daha okutunca işleme eklenir.',
            )}
          </Text>
        )}
      </ScrollView>
      <View pointerEvents={isFirstMoment ? 'none' : 'auto'} style={styles.bottom}>
        <NuvButton
          text={translate._(adding ? 'Ekleniyor...' : 'İşleme Ekle')}
          testID="isleme-ekle"
          color={colors.ACTIONPOSITIVE}
          disabled={adding || isUnsure}
          onPress={() => void work.add(true)}
          style={styles.add}
        >
          {movement && !movement.sent ? <Booking work={work} movement={movement} /> : null}
        </NuvButton>
      </View>
    </>
  );
}

/** What the button will do, in view also where the fields above are not. */
function Booking({ work, movement }: { work: ShelfWork; movement: Movement }) {
  const place = useObservable(work.place);
  const target = useObservable(work.target);
  // Only transfers have a second shelf. A shelf not chosen yet shows as a question mark: a
  // transfer of 5 from A-01 without a target reads "5 → A-01 → ?".
  const places = isTransfer(work.slip) ? [place, target] : [place];
  return (
    <Text style={styles.booking}>
      {[formatNumber(movement.amount), ...places.map(one => one?.kod ?? '?')].join(' → ')}
    </Text>
  );
}

/**
 * Shows the goods in hand and lets the user change them. Line and quantity are locked as soon as
 * the movement has any sent mark. The close button is disabled only during 'now', so goods whose
 * answer never came can still be dropped.
 */
function Stock({ work, movement }: { work: ShelfWork; movement: Movement }) {
  // Nobody is typing into a field that has gone: shelves would wait for him.
  useEffect(() => () => work.typing.set(false), [work]);
  // lines holds the document lines to choose from, and line is the one in use. Several give a
  // combo, which shows what is left of each. A single one is named as text, and a line without a
  // document number shows nothing here.
  const { line, lines, code, name, sent } = movement;
  // Numbered goods without a code show a request to scan one, in the colour of a problem. Takip
  // 'S' asks for a serial number, any other numbered line for a lot.
  const numbered = isNumbered(line);
  return (
    <View style={styles.card}>
      <View style={styles.line}>
        <Text style={styles.name}>{name}</Text>
        <NuvButton
          icon="close"
          label={`${name}: ${translate._('Kaldır')}`}
          color={colors.LISTGRAYDARK}
          disabled={sent === 'now'}
          onPress={() => work.drop()}
        />
      </View>
      {numbered ? (
        <Text style={code ? styles.text : styles.problemText}>
          {code
            ? `${translate._(line.takip === 'S' ? 'Seri' : 'Lot')}: ${code}`
            : translate._(line.takip === 'S' ? 'Seri numarasını okutun.' : 'Lot numarasını okutun.')}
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
          onChange={key => void work.chooseLine(key)}
        />
      ) : line.fisno ? (
        <Text style={styles.text}>{`Belge No: ${line.fisno} - Sıra No: ${line.sirano}`}</Text>
      ) : null}
      <Held work={work} movement={movement} />
      <NuvStepper
        usesKeypad
        label={line.birimadi ? `${translate._('Miktar')} (${line.birimadi})` : 'Miktar'}
        decimals={work.decimals}
        readonly={!!sent || line.takip === 'S'}
        value={movement.amount}
        onChange={amount => work.change({ amount })}
        onTyping={isTyping => work.typing.set(isTyping)}
        testID="miktar"
        style={styles.close}
      />
    </View>
  );
}

/** Where to go for it: the shelves that have it, and how much. */
function Held({ work, movement: { held = [], sent } }: { work: ShelfWork; movement: Movement }) {
  const place = useObservable(work.place);
  // Goods without known shelves get no chips at all, whether held is missing or empty.
  if (!held.length) return null;
  return (
    <View style={styles.chips}>
      {held.map(one => {
        // Compared by key with the shared place, so the chip is also marked when the shelf was
        // chosen in another way, such as in the field below. The amount on a chip is cut, not
        // rounded up: with 2 decimals 1.239 shows as 1.23, so the user isn't promised more than
        // the shelf has. A shelf without an amount shows its code only.
        const chosen = sameKey(one._key, place?._key);
        return (
          <Pressable
            key={keyText(one._key)}
            role="button"
            aria-pressed={chosen}
            disabled={!!sent}
            onPress={() => work.choose(one, 'place')}
            style={[styles.chip, chosen && styles.chosen]}
          >
            <Text style={[styles.chipCode, chosen && styles.chosenText]}>{one.kod}</Text>
            {one.amount === undefined ? null : (
              <Text style={[styles.text, chosen && styles.chosenText]}>
                {formatNumber(toBig(one.amount)?.round(work.decimals, Big.roundDown))}
              </Text>
            )}
          </Pressable>
        );
      })}
    </View>
  );
}

/**
 * Lets the user choose shelves by hand. Both fields report to work.choose, and the second argument
 * tells it whether the shelf is the place or the target.
 */
function Places({ work, movement }: { work: ShelfWork; movement?: Movement }) {
  const place = useObservable(work.place);
  const target = useObservable(work.target);
  // What was sent stays as it was until it is known whether it got in.
  const isSent = !!movement?.sent;
  const { _key_sis_depo } = work.slip;
  // Applies to both fields: a slip moves goods within its own warehouse only.
  const ofWarehouse = { field: '_key_sis_depo', operator: '=' as const, value: _key_sis_depo };
  const held = movement?.held;
  // Narrows the first field to shelves that have the goods: key texts '3' and '8' become _key IN
  // '3,8'. Without such shelves no filter is added, so the whole warehouse is offered. An empty
  // list in the filter would stand for no shelf. The target field doesn't get this filter, because
  // goods may go to a shelf that has none of them yet.
  const holding = held?.length
    ? [{ field: '_key', operator: 'IN' as const, value: held.map(one => keyText(one._key)).join(',') }]
    : [];
  return (
    <View style={styles.places}>
      <View style={styles.line}>
        <PlaceField
          label={isTransfer(work.slip) ? 'Alınacak Raf' : 'Raf Yeri'}
          value={place}
          readonly={isSent}
          filter={[ofWarehouse, ...holding]}
          onChange={chosen => void work.choose(chosen, 'place')}
          testID="rafyeri"
        />
        <NuvButton
          icon="warehouse"
          label={translate._('Mevcut Raf Yerleri')}
          disabled={isSent}
          onPress={() => void pickPlace(work)}
        />
      </View>
      {isTransfer(work.slip) ? (
        <PlaceField
          label="Hedef Raf Yeri"
          value={target}
          readonly={isSent}
          filter={[ofWarehouse]}
          onChange={chosen => void work.choose(chosen, 'target')}
          testID="hedefrafyeri"
        />
      ) : null}
    </View>
  );
}

/**
 * Wraps the shelf lookup and cuts its row down to the key and code that make up a Place.
 */
function PlaceField(p: {
  label: string;
  value: Place | undefined;
  readonly: boolean;
  /**
   * For 'IN' the value is one text with the keys separated by commas, as Places builds it.
   */
  filter: { field: string; operator: '=' | 'IN'; value: unknown }[];
  /**
   * Called without a place when the lookup reports no row.
   */
  onChange: (place?: Place) => void;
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

/** A line of the documents in place of a code, for goods whose label is gone. */
async function pickLine(work: ShelfWork, levels: Levels): Promise<void> {
  // The list gets the slip's documents and warehouse as its parameters. If the user leaves it
  // without choosing, there is no row and the goods in hand stay as they are.
  const row = await navigation.openScreen<ShelfSlipDocumentLine>('Scf7101Kalemler', {
    isLookup: true,
    levels,
    paramsDefault: {
      ...companyAndPeriodArguments(),
      belgeKeys: work.documents,
      _key_sis_depo: work.slip._key_sis_depo,
    },
  });
  if (row) await work.pick(row);
}

/** Where the stock in hand lies already. */
async function pickPlace(work: ShelfWork): Promise<void> {
  // Read at the moment of the tap. The search below needs the line's stock, so without goods the
  // user gets a warning and no screen opens.
  const line = work.movement.get()?.line;
  if (!line) {
    await askUser({ type: 'Warning', title: 'Uyarı!', text: 'Stok seçimi yapınız' });
    return;
  }
  const row = await navigation.openScreen<ShelfStockLevel>('Scf7101Rafyerleri', {
    isLookup: true,
    paramsDefault: {
      ...companyAndPeriodArguments(),
      _key_scf_stokkart: line._key_scf_stokkart,
      _key_sis_depo: work.slip._key_sis_depo,
      birimkey: line._key_scf_stokkart_birimleri,
    },
  });
  // The row names key and code of the shelf differently from a Place, so both are mapped first.
  // What choose returns is a text for the user if it doesn't take the shelf. Without a row nothing
  // is chosen or reported.
  const refused = row && work.choose({ _key: row._key_scf_rafyeri, kod: row.rafyerikodu }, 'place');
  if (refused) infoPanel.updatePanel(refused, 'Warning');
}

/** Nothing is booked twice because an answer was lost: where the slip can't tell, the user sees what is there. */
async function look(work: ShelfWork): Promise<void> {
  // Any result other than undefined means that the matter is settled, so the user is asked only
  // when it can't be decided without him.
  if ((await work.findOut()) !== undefined) return;
  const found = await work.look();
  // Without the slip's movements the user would have nothing to judge by. He gets the error
  // instead of the question, and the movement stays unsure.
  if (found === undefined) return infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
  const answer = await askUser({
    type: 'Warning',
    title: 'Yanıt Gelmeyen İşlem',
    text: `${found}\n${translate._('Sizin işleminiz fişte mi? Başkasınınki de olabilir.')}`,
    choices: ['Eklenmiş', 'Tekrar Ekle', 'Sonra'],
  });
  // 'Eklenmiş' completes the movement without sending it, 'Tekrar Ekle' adds it once more. With
  // 'Sonra' neither happens, so the movement stays in hand and the user can look again later.
  if (answer === 'Eklenmiş') work.booked();
  if (answer === 'Tekrar Ekle') await work.add();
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
  // Clear of the button that closes the slip: gloves press wide.
  bottom: { padding: 8, paddingBottom: 22, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  add: { minHeight: 60 },
  booking: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTLIGHT },
});
