/*
 * Prints labels for products that are scanned or handed over by a product list. One OpenLabels
 * object per mounted screen holds the current product, its numbers of labels and the queue of
 * scans; the screen draws its observable `current` and sends changes back through its methods. The
 * design and the account are kept beside it, in observables. Filling in numbers and printing share
 * one busy flag, which blocks a second print and locks the steppers. Printing first lets look-ups
 * and scans finish, then checks for codes without a match, and only then asks the server for the
 * PDF and opens it.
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
import {
  barcodesOfUnit,
  countPages,
  createPrintParams,
  type LabelProduct,
  labelsOfOtherUnits,
  labelsPerPage,
} from './labelCounts';
import { LastDesign } from './lastDesign';
import {
  allBranches,
  type BranchWithWarehouses,
  type CountChoice,
  findBranch,
  OpenLabels,
  type ProductLabels,
} from './openLabels';

/**
 * `data` and `subeler` are taken once, when the screen mounts; a later change of either has no
 * effect. `data` is loaded only if it has a `_key`.
 */
interface Props {
  componentId: string;
  title?: string;
  /** The row of a product list. Without it the user scans a product. */
  data?: LabelProduct;
  subeler?: BranchWithWarehouses[];
}

/**
 * These texts serve twice: translated as captions of the buttons on the product card, and
 * untranslated as the values that OpenLabels.setCounts takes. A changed spelling must therefore be
 * changed in CountChoice too.
 */
const COUNT_CHOICES: readonly CountChoice[] = ['Depodaki Miktar', 'Miktar=1', 'Miktar=0'];
/**
 * Captions count from 1 but the array of typed texts from 0, so what is typed into "Alan 3" lands
 * in fields[2].
 */
const FIELD_NUMBERS = [1, 2, 3, 4, 5];

/** Returns a question about labels that weren't printed: "Çay 500 gr: 12 etiket basılmadı. …". */
const describeLabels = ({ product, labels }: ProductLabels, question: string) =>
  `${product.aciklama}: ${labels} ${translate._(question)}`;

/** Asks whether to go on with the next product, although these labels weren't printed. */
async function confirmNextProduct(previous: ProductLabels): Promise<boolean> {
  const text = describeLabels(previous, 'etiket basılmadı. Okutulan ürüne geçilsin mi?');
  const choices = ['Vazgeç', 'Geç'] as const;
  // Any answer other than "Geç" counts as no, so unprinted labels are given up only on an explicit
  // yes.
  return (await askUser({ type: 'Warning', title: 'Uyarı!', text, choices })) === 'Geç';
}

/** Users choose a design, scan products, correct the numbers of labels, and print them. */
export function PrintLabelsScreen({
  componentId,
  title = 'Malzeme Etiket/Barkod Basımı',
  data: product,
  subeler,
}: Props) {
  // Created inside useState, so that renders share one object. The effect below depends on that:
  // it closes the calls of `open` when its cleanup runs.
  const [open] = useState(() => new OpenLabels(confirmNextProduct));
  const [lastDesign] = useState(() => new LastDesign());
  const [branches] = useState(() => allBranches(subeler));
  // Held as text, because the options of the combo below are built with keyText too and the value
  // has to match one of them.
  const [branch, setBranch] = useState(() => keyText(defaultBranch()));
  // Observables, because printing waits for typed codes and then needs what was found for them.
  const [currentDesign] = useState(() => new Observable<LabelDesignRow | undefined>(undefined));
  const [currentAccount] = useState(() => new Observable<AccountRow | undefined>(undefined));
  const design = useObservable(currentDesign);
  const account = useObservable(currentAccount);
  // Codes typed into the two look-ups for which no row was found. A ref suits them: nothing drawn
  // depends on them, and `print` must see the latest value after its waits, not the one of the
  // render in which it started.
  const unresolved = useRef<{ design?: string; account?: string }>({});
  const [usedLabels, setUsedLabels] = useState('0');
  const [fields, setFields] = useState<string[]>([]);
  const [showsMore, setShowsMore] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const current = useObservable(open.current);
  // The question reads `open.unprinted!` without a check, so it relies on the condition before it
  // having been true.
  const leave = useLeaveWithConfirmation(
    componentId,
    () => !!open.unprinted,
    () => confirmDiscard(describeLabels(open.unprinted!, 'etiket basılmadı. Çıkmak istiyor musunuz?')),
  );

  // Fills in the numbers of labels for the product in one of the three ways, for the given branch.
  // The steppers stay locked meanwhile, and `finally` unlocks them even if the call throws.
  async function setCounts(choice: CountChoice, branchKey = branch) {
    setIsBusy(true);
    const failed = await open
      .setCounts(choice, findBranch(branches, branchKey))
      .finally(() => setIsBusy(false));
    // OpenLabels reports a failure as a text that it returns, so nothing returned means success.
    if (failed) infoPanel.updatePanel(failed, 'Error');
  }
  // Takes the branch as an argument because a caller that has just called setBranch still sees the
  // old `branch` until the next render.
  async function askForCounts(branchKey = branch) {
    const text = 'Depodaki miktarlar getirilsin mi?';
    const answer = await askUser({ type: 'WarningMulti', title: 'Uyarı!', text, choices: COUNT_CHOICES });
    // Without an answer the numbers stay as they are.
    if (answer) await setCounts(answer, branchKey);
  }
  useEffect(() => {
    // The remembered design arrives late. If the user has chosen one in the meantime,
    // `currentDesign.get()` is set and wins over the one found.
    void lastDesign.fetch().then(found => found && currentDesign.set(currentDesign.get() ?? found));
    // The question about quantities waits until the product is loaded, as the numbers are filled
    // in for that product.
    if (product?._key)
      void open.loadProduct(product).then(failed => {
        if (failed) infoPanel.updatePanel(failed, 'Error');
        void askForCounts();
      });
    // `open` stays the same object for the life of the screen, so this runs when the screen goes
    // away.
    return () => open.calls.close();
  }, [open]);

  // Keeps a fixed order: wait, check, print. Waiting comes first because a code or quantity that
  // is still under way can change what the checks look at. Each early return after the busy flag
  // is set has to clear it itself; once printing has begun, `finally` does so.
  async function print() {
    if (!current || isBusy) return;
    setIsBusy(true);
    const mayPrint = await appServices.waitForLookups();
    // This includes a quantity that the user has just typed after a scan.
    await open.scans.waitUntilSent();
    if (!mayPrint) return setIsBusy(false);
    // Read after the scans were sent, since a scan that finished during the wait may be the one
    // whose code is missing.
    const failed = open.missingCode;
    if (failed) {
      setIsBusy(false);
      return infoPanel.updatePanel(failed.reason ?? 'Barkod bulunamadı', 'Warning');
    }
    // A typed code without a match would otherwise be dropped silently: the observables hold only
    // found rows, so the labels would come out without the account or design that the user meant.
    if (unresolved.current.design || unresolved.current.account) {
      setIsBusy(false);
      // The account's field is in the part that can be closed, so it is opened to show the user
      // what the warning is about. The design's field is in view anyway.
      if (unresolved.current.account) setShowsMore(true);
      return infoPanel.updatePanel(UNRESOLVED_CODE, 'Warning');
    }
    const content = await open
      .print(counted => {
        // The number of labels is a text here, and an empty or unreadable one becomes 0. Design
        // and account are read from their observables, because the constants `design` and
        // `account` belong to the render in which the button was pressed and miss what the
        // look-ups found during the wait.
        const params = createPrintParams({
          ...counted,
          labels: Number(counted.labels) || 0,
          fields,
          account: currentAccount.get(),
          design: currentDesign.get(),
          branch,
          usedLabels,
        });
        return waitWithProgress('Hazırlanıyor', webservice.call<string>('etk_etiket_hazirla', { params }));
      })
      .finally(() => setIsBusy(false));
    // No content means that there is nothing to show, so no viewer opens.
    if (content) printouts.openViewer({ content, kind: 'pdf', title: 'Etiket Sayfa Görünümü' });
  }

  const labels = Number(current?.labels) || 0;
  // Labels of the product's other units are printed along with those of the chosen one, so they
  // count for the text and for the pages.
  const otherLabels = labelsOfOtherUnits(
    current?.barcodes,
    current?.unitKey,
    current?.product.birim_listesi ?? [],
  );
  // With 12 labels of the chosen unit and 3 of another one named "Koli", this reads "12 + 3 Koli".
  const labelsText = [labels, ...otherLabels.map(({ many, name }) => `${many} ${name}`)].join(' + ');
  // Pages are counted from the sum over all units, 12 + 3 = 15 in that example, together with the
  // labels already missing from the first sheet. The result is shown only once a design is chosen.
  const pages = countPages(
    otherLabels.reduce((sum, { many }) => sum + many, labels),
    design,
    usedLabels,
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
            // Clearing the field empties the current design but not the remembered one, as only a
            // real row is saved.
            currentDesign.set(row as LabelDesignRow | undefined);
            if (row) lastDesign.save(row as LabelDesignRow);
          }}
          onUnresolved={typed => {
            unresolved.current.design = typed;
          }}
          testID="tasarim"
        />
        {current ? (
          <ProductCard open={open} now={current} busy={isBusy} onFill={how => void setCounts(how)} />
        ) : (
          <Text style={styles.hint}>{translate._('Etiketi basılacak ürünün barkodunu okutun.')}</Text>
        )}
        <NuvButton
          text={translate._('Diğer')}
          iconRight={showsMore ? 'chevron-up' : 'chevron-down'}
          color={colors.LISTGRAYDARK}
          onPress={() => setShowsMore(!showsMore)}
        />
        {/* What is typed there stays while it is closed. */}
        <View style={showsMore ? styles.more : styles.closed}>
          <NuvCombo
            label="Şube"
            options={branches.map(([key, name]) => [keyText(key), name] as const)}
            value={branch}
            onChange={key => {
              // The new key is passed on directly, because `branch` still has its old value in
              // this handler. Without a product there are no numbers to ask about.
              setBranch(key);
              if (current) void askForCounts(key);
            }}
          />
          <Text style={styles.text}>
            {`${translate._('Bir Sayfadaki Etiket Sayısı')}: ${labelsPerPage(design)}`}
          </Text>
          <NuvStepper
            usesKeypad
            label="İlk Sayfada Boş Etiket Sayısı"
            value={usedLabels}
            onChange={setUsedLabels}
            testID="bos"
          />
          <NuvLookup
            label="Cari Kodu"
            targetscreenid="scf1100"
            targetresultkey="carikartkodu"
            infofields={['unvan']}
            value={account}
            onChange={value => currentAccount.set((value as AccountRow | null) ?? undefined)}
            onUnresolved={typed => {
              unresolved.current.account = typed;
            }}
          />
          <View style={styles.fields}>
            {FIELD_NUMBERS.map((n, at) => (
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
          {`${translate._('Basılacak Etiket Sayısı')}: ${labelsText}`}
          {design ? `   ${translate._('Sayfa Sayısı')}: ${pages}` : ''}
        </Text>
        <NuvButton
          icon="print"
          text={translate._(isBusy ? 'Hazırlanıyor...' : 'Kaydet')}
          testID="Kaydet"
          color={colors.ACTIONPOSITIVE}
          disabled={isBusy || !current}
          onPress={() => void print()}
          style={styles.print}
        />
      </View>
    </View>
  );
}

/** Shows the product with its barcodes, and lets the user change the numbers of labels. */
function ProductCard(p: {
  /**
   * `now` is the state that this card was drawn from. It goes back with each changed number, so
   * that OpenLabels can tell which product and unit the change was meant for.
   */
  open: OpenLabels;
  now: ProductLabels;
  busy: boolean;
  onFill: (how: CountChoice) => void;
}) {
  const { open, now } = p;
  const { product, unitKey, labels } = now;
  // The position in this list, not in `now.barcodes`, is what setCountOfBarcode receives, so the
  // rows mustn't be sorted or filtered any further here. If the unit has no barcodes, a single
  // stepper sets the number for the whole unit instead.
  const rows = barcodesOfUnit(now.barcodes, unitKey);
  const units = product.birim_listesi ?? [];
  return (
    <View style={styles.card}>
      <Text style={styles.name}>{product.aciklama}</Text>
      <Text style={styles.text}>
        {product.stokkartkodu}
        {product.fiyatkartsayisi ? `   #FK ${formatNumber(product.fiyatkartsayisi, 0)}` : ''}
      </Text>
      {units.length > 1 ? (
        <NuvCombo
          label="Birim"
          options={units.map(([key, name]) => [keyText(key), name] as const)}
          value={keyText(unitKey)}
          onChange={key => open.setUnit(key)}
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
            onChange={many => open.setCountOfBarcode(at, many, now)}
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
          onChange={many => open.setCount(many, now)}
          testID="adet"
          style={styles.close}
        />
      )}
      <View style={styles.line}>
        {COUNT_CHOICES.map(how => (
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

/**
 * `closed` hides its part with display: 'none' instead of leaving it out, as unmounting would drop
 * whatever the look-up in it holds itself.
 */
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
