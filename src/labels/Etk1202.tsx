/*
 * Screen for printing labels of one stock at a time: scan or open a product, set how many labels
 * each barcode gets, and print them as a PDF. The stock, its unit and its counts live in an
 * `OpenLabels` object, and the component redraws when that object's `now` changes. Design and
 * account sit in observables, while the remaining print options are plain component state.
 * Printing first waits for pending lookups and scans, refuses when a code is still unknown, and
 * then sends everything to the server in one call. `busy` locks the print button and the counts
 * while counts are being filled or labels prepared.
 */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { defaultBranch } from '@/core/data';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { keyText } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { Observable, useObservable } from '@/core/observable';
import type { AccountRow } from '@/core/records/accounts';
import type { LabelDesignRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { BARCODE_MODE } from '@/framework/barcode/scanModes';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { confirmDiscard, useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvStepper } from '@/ui/fields/NuvStepper';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';
import { printouts } from '@/ui/files/printouts';
import { UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { alsoPrinted, barcodesOf, type LabelProduct, pagesOf, perPage, printOf } from './labels';
import { type Branch, branchesOf, branchOf, type Filling, type Labelled, OpenLabels } from './openLabels';
import { RememberedDesign } from './remembered';

interface Props {
  componentId: string;
  title?: string;
  /** The stock of a list's row; from the menu it is read here. */
  data?: LabelProduct;
  /**
   * Branches the caller already has; `branchesOf` also takes undefined, as when the screen is
   * opened without them.
   */
  subeler?: Branch[];
}

/**
 * Each text serves three times: as a choice in the question, as a button, and as the value handed
 * to `open.fill`. The answer is passed on unchanged, so the untranslated text is what counts.
 */
const FILLINGS: readonly Filling[] = ['Depodaki Miktar', 'Miktar=1', 'Miktar=0'];
/**
 * The numbers in the labels of the free fields. They start at 1 but the stored texts at 0, so
 * "Alan 1" is `fields[0]`.
 */
const FIELDS = [1, 2, 3, 4, 5];

/**
 * Only the sentence behind the number is translated. Twelve labels of a stock give its name, a
 * colon, 12 and then that sentence.
 */
const saidOf = ({ stock, labels }: Labelled, then: string) =>
  `${stock.aciklama}: ${labels} ${translate._(then)}`;

/**
 * Asked by `OpenLabels` before another product replaces one whose labels are not printed.
 */
async function mayLeave(before: Labelled): Promise<boolean> {
  const text = saidOf(before, 'etiket basılmadı. Okutulan ürüne geçilsin mi?');
  const choices = ['Vazgeç', 'Geç'] as const;
  // Anything but "Geç" keeps the present product, so closing the dialog without a choice loses no
  // counts.
  return (await askUser({ type: 'Warning', title: 'Uyarı!', text, choices })) === 'Geç';
}

/** Prints labels: the design is chosen once, then it is scan, count, print. */
export function Etk1202({
  componentId,
  title = 'Malzeme Etiket/Barkod Basımı',
  data: stock,
  subeler,
}: Props) {
  // Created through a state initializer, so there is one object for as long as the screen is
  // mounted. Building it in the render itself would drop the scans and counts on every redraw.
  const [open] = useState(() => new OpenLabels(mayLeave));
  const [remembered] = useState(() => new RememberedDesign());
  const [branches] = useState(() => branchesOf(subeler));
  // Kept as key text, the form in which the combo hands its choice back.
  const [branch, setBranch] = useState(() => keyText(defaultBranch()));
  // Cells: "Kaydet" waits for a typed code, and prints with what was found.
  const [designNow] = useState(() => new Observable<LabelDesignRow | undefined>(undefined));
  const [accountNow] = useState(() => new Observable<AccountRow | undefined>(undefined));
  const design = useObservable(designNow);
  const account = useObservable(accountNow);
  // Codes that were typed but match no row, as the lookups report them. A ref is used because
  // `print` reads them after waiting: a state value would still be the one from the render in
  // which the button was pressed.
  const unresolved = useRef<{ design?: string; account?: string }>({});
  // Places already used up on the first sheet, as text because the stepper works with text. It
  // shifts the page count and goes along to the server.
  const [empty, setEmpty] = useState('0');
  // Starts empty and grows as fields are typed in. Typing in "Alan 3" first makes an array of
  // length 3 whose first two places are unset; they show as empty fields.
  const [fields, setFields] = useState<string[]>([]);
  const [more, setMore] = useState(false);
  const [busy, setBusy] = useState(false);
  const now = useObservable(open.now);
  // Leaving asks for confirmation just while there are unprinted labels, and the question names
  // the stock and the number of them.
  const leave = useLeaveWithConfirmation(
    componentId,
    () => !!open.unprinted,
    () => confirmDiscard(saidOf(open.unprinted!, 'etiket basılmadı. Çıkmak istiyor musunuz?')),
  );

  // Sets the counts of the current stock in the chosen way for one branch. `busy` is released in
  // `finally`, so that a call that throws doesn't leave the screen locked. A returned text is an
  // error to show.
  async function fill(how: Filling, of = branch) {
    setBusy(true);
    const failed = await open.fill(how, branchOf(branches, of)).finally(() => setBusy(false));
    if (failed) infoPanel.updatePanel(failed, 'Error');
  }
  // `of` can be given because a newly chosen branch is not yet in `branch` when the question is
  // asked: state set in a handler is seen at the next render.
  async function askFilling(of = branch) {
    const text = 'Depodaki miktarlar getirilsin mi?';
    const answer = await askUser({ type: 'WarningMulti', title: 'Uyarı!', text, choices: FILLINGS });
    // No answer means no change, and the counts stay as they are.
    if (answer) await fill(answer, of);
  }
  // `open` never changes, so this runs once when the screen opens, and its cleanup when the screen
  // goes.
  useEffect(() => {
    // Reading takes a while. A design the user has picked meanwhile wins over the remembered one.
    void remembered.read().then(found => found && designNow.set(designNow.get() ?? found));
    // Opened from a list's row, the stock is shown first and then the user is asked how to fill
    // its counts. From the menu there is no stock, and the screen waits for a scan.
    if (stock?._key)
      void open.show(stock).then(failed => {
        if (failed) infoPanel.updatePanel(failed, 'Error');
        void askFilling();
      });
    // Closes the calls of this object, as their answers have no screen to go to any more.
    return () => open.calls.close();
  }, [open]);

  async function print() {
    // A second press does nothing while the first is at work.
    if (!now || busy) return;
    setBusy(true);
    // Lets a typed design or account code find its row before the two are read below. The scans
    // come after that, for they can still change the counts.
    await appServices.waitForLookups();
    // A quantity that was just typed behind a scan is one of them.
    await open.scans.waitUntilSent();
    // A scan that found nothing stops the printing, so that nobody takes the printed labels for
    // the full set. The reason is shown where there is one.
    const failed = open.unread;
    if (failed) {
      setBusy(false);
      return infoPanel.updatePanel(failed.reason ?? 'Barkod bulunamadı', 'Warning');
    }
    if (unresolved.current.design || unresolved.current.account) {
      setBusy(false);
      // The account field may be in the closed part, so it is opened to show the user which code
      // is meant.
      if (unresolved.current.account) setMore(true);
      return infoPanel.updatePanel(UNRESOLVED_CODE, 'Warning');
    }
    // `open.print` hands over the counts as they stand now, after the scans, and not those of the
    // render in which the button was pressed.
    const content = await open
      .print(counted => {
        // Design and account are read from their observables for the same reason: a lookup may
        // have finished during the wait, and `design` and `account` of this render would be out of
        // date. A count that is empty or no number goes as 0.
        const params = printOf({
          ...counted,
          labels: Number(counted.labels) || 0,
          fields,
          account: accountNow.get(),
          design: designNow.get(),
          branch,
          empty,
        });
        return waitWithProgress('Hazırlanıyor', webservice.call<string>('etk_etiket_hazirla', { params }));
      })
      .finally(() => setBusy(false));
    // Nothing is opened when no content comes back.
    if (content) printouts.openViewer({ content, kind: 'pdf', title: 'Etiket Sayfa Görünümü' });
  }

  // The count is text in the state, so it becomes a number here; empty text gives 0.
  const labels = Number(now?.labels) || 0;
  // Labels that go along for other units than the chosen one. Without a stock the unit list is
  // empty.
  const others = alsoPrinted(now?.barcodes, now?.unit, now?.stock.birim_listesi ?? []);
  // Shows the chosen unit's number first and the others with their names behind it: 10 labels and
  // 2 of a unit called Koli read "10 + 2 Koli".
  const printed = [labels, ...others.map(({ many, name }) => `${many} ${name}`)].join(' + ');
  // The pages follow from the sum over all units, so in that example from 12 labels, plus the
  // places left empty on the first sheet.
  const pages = pagesOf(
    others.reduce((sum, { many }) => sum + many, labels),
    design,
    empty,
  );
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      <BarcodeBar queue={open.scans} modes={[{ ...BARCODE_MODE, quantity: 'typed' }]} showsLog />
      <ScrollView keyboardShouldPersistTaps="handled" style={styles.fill} contentContainerStyle={styles.body}>
        <NuvLookup
          label="Etiket Tasarımı"
          targetscreenid="etk1100"
          targetresultkey="tasarimadi"
          value={design}
          onChange={(_, row) => {
            // Emptying the field also clears the design used for printing. What is remembered for
            // next time is replaced by a new choice, but not wiped by an empty field.
            designNow.set(row as LabelDesignRow | undefined);
            if (row) remembered.keep(row as LabelDesignRow);
          }}
          onUnresolved={typed => {
            unresolved.current.design = typed;
          }}
          testID="tasarim"
        />
        {now ? (
          <Stock open={open} now={now} busy={busy} onFill={how => void fill(how)} />
        ) : (
          <Text style={styles.hint}>{translate._('Etiketi basılacak ürünün barkodunu okutun.')}</Text>
        )}
        <NuvButton
          text={translate._('Diğer')}
          iconRight={more ? 'chevron-up' : 'chevron-down'}
          color={colors.LISTGRAYDARK}
          onPress={() => setMore(!more)}
        />
        {/* What is typed there stays while it is closed. */}
        <View style={more ? styles.more : styles.closed}>
          <NuvCombo
            label="Şube"
            options={branches.map(([key, name]) => [keyText(key), name] as const)}
            value={branch}
            onChange={key => {
              // The new key is passed on directly, since `branch` in this closure is still the old
              // one. Without a stock there is nothing to count, so no question comes.
              setBranch(key);
              if (now) void askFilling(key);
            }}
          />
          <Text style={styles.text}>
            {`${translate._('Bir Sayfadaki Etiket Sayısı')}: ${perPage(design)}`}
          </Text>
          <NuvStepper
            usesKeypad
            label="İlk Sayfada Boş Etiket Sayısı"
            value={empty}
            onChange={setEmpty}
            testID="bos"
          />
          <NuvLookup
            label="Cari Kodu"
            targetscreenid="scf1100"
            targetresultkey="carikartkodu"
            infofields={['unvan']}
            value={account}
            onChange={value => accountNow.set((value as AccountRow | null) ?? undefined)}
            onUnresolved={typed => {
              // Called with the text that found no account. `print` then refuses until the field
              // is resolved or emptied.
              unresolved.current.account = typed;
            }}
          />
          <View style={styles.fields}>
            {FIELDS.map((n, at) => (
              <NuvNumberInput
                key={n}
                label={`Alan ${n}`}
                value={fields[at]}
                onChange={text => setFields(Object.assign([...fields], { [at]: text ?? '' }))}
                style={styles.field}
              />
            ))}
          </View>
        </View>
      </ScrollView>
      <View style={styles.bottom}>
        <Text style={styles.text}>
          {`${translate._('Basılacak Etiket Sayısı')}: ${printed}`}
          {design ? `   ${translate._('Sayfa Sayısı')}: ${pages}` : ''}
        </Text>
        <NuvButton
          icon="print"
          text={translate._(busy ? 'Hazırlanıyor...' : 'Kaydet')}
          testID="Kaydet"
          color={colors.ACTIONPOSITIVE}
          disabled={busy || !now}
          onPress={() => void print()}
          style={styles.print}
        />
      </View>
    </View>
  );
}

/**
 * Card of the current stock with one stepper for each barcode of the chosen unit. A stock without
 * barcodes gets a single stepper for the total instead. The steppers are read-only while the
 * parent is busy, so a count can't change under a running fill or print.
 */
function Stock(p: { open: OpenLabels; now: Labelled; busy: boolean; onFill: (how: Filling) => void }) {
  const { open, now } = p;
  // The steppers hand this same `now` back with the typed number, which ties the number to the
  // stock that was on screen when it was typed. A scan may have replaced it since.
  const { stock, unit, labels } = now;
  // A count is addressed by its position in this list. The position is also part of the React key,
  // so two rows with the same barcode don't clash.
  const rows = barcodesOf(now.barcodes, unit);
  // With one unit or none there is no choice to make, and the combo is left out.
  const units = stock.birim_listesi ?? [];
  return (
    <View style={styles.card}>
      <Text style={styles.name}>{stock.aciklama}</Text>
      <Text style={styles.text}>
        {stock.stokkartkodu}
        {stock.fiyatkartsayisi ? `   #FK ${formatNumber(stock.fiyatkartsayisi, 0)}` : ''}
      </Text>
      {units.length > 1 ? (
        <NuvCombo
          label="Birim"
          options={units.map(([key, name]) => [keyText(key), name] as const)}
          value={keyText(unit)}
          onChange={key => open.choose(key)}
          style={styles.close}
        />
      ) : null}
      {rows.map((row, at) => (
        <View key={`${row.barkod} ${at}`} style={styles.line}>
          <View style={styles.fill}>
            <Text style={styles.code}>{row.barkod}</Text>
            {row.varyantbilgi ? <Text style={styles.small}>{row.varyantbilgi}</Text> : null}
          </View>
          <NuvStepper
            usesKeypad
            label={`${row.barkod}: ${translate._('Basım Adedi')}`}
            hideLabel
            readonly={p.busy}
            value={String(row.adedi ?? 0)}
            onChange={many => open.count(at, many, now)}
            testID={`adet-${at}`}
            style={styles.count}
          />
        </View>
      ))}
      {rows.length ? null : (
        <NuvStepper
          usesKeypad
          label="Basım Adedi"
          readonly={p.busy}
          value={labels}
          onChange={many => open.total(many, now)}
          testID="adet"
          style={styles.close}
        />
      )}
      <View style={styles.line}>
        {FILLINGS.map(how => (
          <NuvButton
            key={how}
            text={translate._(how)}
            color={colors.TEXTLIGHT}
            textColor={colors.BUTTONDARK}
            disabled={p.busy}
            onPress={() => p.onFill(how)}
            style={styles.filling}
            styleText={styles.fillingText}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  fill: { flex: 1 },
  body: { padding: 12, gap: 10 },
  more: { gap: 10 },
  closed: { display: 'none' },
  hint: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  card: { padding: 12, gap: 8, borderWidth: 2, borderRadius: 8, borderColor: colors.NUVLOGOORANGE },
  name: { fontSize: 20, fontWeight: 'bold', color: colors.TEXTDARK },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  small: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  code: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  count: { width: 170, marginBottom: 0 },
  close: { marginBottom: 0 },
  filling: { flex: 1, borderWidth: 1, borderColor: colors.BUTTONDARK, paddingHorizontal: 4 },
  fillingText: { fontSize: fonts.FONTSIZESMALLTEXT },
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  field: { flexBasis: '30%', flexGrow: 1 },
  bottom: { padding: 8, gap: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  print: { minHeight: 52 },
});
