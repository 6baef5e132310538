import { useContext, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { ScreenIdContext } from '@/core/navigation';
import type { ProductUnit, ProductUnitBarcode } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { CodePageOpener } from '@/framework/barcode/HiddenCodeEntry';
import { defineLineForm } from '@/framework/form/defineForm';
import type { FieldRule, Form, LiveForm } from '@/framework/form/types';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { takeEarlyCodes } from '@/ui/scanner/keyRouting';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';

/** Kinds of barcodes that the server can create: kind, text of the button, and what it does. */
const BARCODES_TO_CREATE = [
  ['RANDOM', 'B', 'Barkod üret'],
  ['ADET', 'AD', 'Adet barkodu üret'],
  ['KG', 'KG', 'Kilogram barkodu üret'],
  ['PLU', 'PLU', 'PLU barkodu üret'],
] as const;

/**
 * Has the server create a barcode when one of the buttons is pressed, and sets it. Without an answer nothing changes;
 * the user has been told.
 */
const createBarcodeRule: FieldRule<ProductUnitBarcode, ProductUnit> = {
  on: BARCODES_TO_CREATE.map(([kind]) => `press:${kind}`),
  async run(form, app, { field }) {
    const kind = field.replace('press:', '');
    const params =
      kind === 'RANDOM'
        ? {
            turu: form.values.turu === 'M' ? 'MIKTARLI' : kind,
            onnumara: form.parameter('scf.stok.barkod.eanonnumara'),
          }
        : { turu: kind, onnumara: '' };
    const query = { filters: [], params, limit: 50, offset: 0 };
    const made = await app.callServer('scf_stokkart_barkod_uret', query);
    return made.state === 'done' && made.reply.msg ? { set: { barkod: made.reply.msg } } : undefined;
  },
};

/**
 * Returns whether the form has the same barcode once more for this product, in any unit: a box would be sold as a
 * piece. A created barcode can be such a one, because the server only knows those of stored products.
 */
function isAlreadyUsed({
  values,
  lineIndex,
  parentForm: unit,
}: Form<ProductUnitBarcode, ProductUnit>): boolean {
  const others = (unit?.parentForm?.lines('m_birimler') ?? []).filter((_, at) => at !== unit?.lineIndex);
  const codes: Partial<ProductUnitBarcode>[] = [
    ...(unit?.lines('m_barkodlar') ?? []).filter((_, at) => at !== lineIndex),
    ...others.flatMap(one => one.m_barkodlar ?? []),
  ];
  return codes.some(({ barkod }) => barkod === values.barkod);
}

/** Returns how many decimals the quantity in the barcode has: the company's number for scales labels, else "0". */
const initialDecimals = (form: Form<ProductUnitBarcode, ProductUnit>): string =>
  form.values.turu === 'M' ? String(form.parameter('scf.stok.barkod.ondalik') ?? '0') : '0';

/**
 * Buttons above the form that read a barcode with the camera, or have the server create one. Codes from a scanner are
 * taken, too. Not shown in view mode.
 */
function BarcodeButtons({ form }: { form: LiveForm<ProductUnitBarcode, ProductUnit> }) {
  const [isCameraOpen, setIsCameraOpen] = useState(false);
  const screen = useContext(ScreenIdContext);
  if (form.mode === 'View') return null;
  function takeScanned() {
    const code = takeEarlyCodes(screen).at(-1);
    if (code) form.setAsUser('barkod', code);
  }
  return (
    <View style={styles.bar}>
      <CodePageOpener openCodePage={takeScanned} />
      <View style={styles.buttons}>
        <NuvButton
          icon="barcode-scan"
          label={translate._(isCameraOpen ? 'Kamerayı kapat' : 'Kamerayla oku')}
          onPress={() => setIsCameraOpen(!isCameraOpen)}
          style={styles.button}
        />
        {BARCODES_TO_CREATE.map(([kind, text, label]) => (
          <NuvButton
            key={kind}
            text={text}
            label={translate._(label)}
            onPress={() => form.emit(`press:${kind}`)}
            style={styles.button}
          />
        ))}
      </View>
      {isCameraOpen ? (
        <NuvBarkod
          cameraOpen
          style={styles.camera}
          finderWidth={160}
          finderHeight={90}
          barcodeReceived={({ data }) => {
            form.setAsUser('barkod', data);
            setIsCameraOpen(false);
          }}
        />
      ) : null}
    </View>
  );
}

/** Users enter one barcode of a product's unit: scanned, typed or created by the server. */
export const ProductBarcodeForm = defineLineForm<ProductUnitBarcode, ProductUnit>({
  code: 'Scf2101Barkodlar',
  components: { bar: BarcodeButtons },
  saveChecks: [
    'requiredFields',
    form => (isAlreadyUsed(form) ? { text: 'Bu barkod kartta zaten var.', field: 'barkod' } : undefined),
  ],
  rules: [
    createBarcodeRule,
    { on: 'turu', alsoRunsFor: 'form', run: form => ({ set: { ondalik: initialDecimals(form) } }) },
    {
      // A scanner ends each code with the return key, which leads to this field. A number of 10 and more is the next
      // barcode.
      on: 'ondalik',
      run: (form, _, { value }) =>
        Number(value) < 10 ? undefined : { set: { barkod: value, ondalik: initialDecimals(form) } },
    },
  ],
});

const styles = StyleSheet.create({
  bar: { padding: 8, gap: 8, backgroundColor: colors.TEXTLIGHT },
  buttons: { flexDirection: 'row', justifyContent: 'center', gap: 8 },
  button: { minWidth: 52, minHeight: 44, paddingHorizontal: 8 },
  camera: { width: 200, height: 200, alignSelf: 'center' },
});
