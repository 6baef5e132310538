/*
 * Brings stock into an open document in two ways: by a code with a quantity from the bar, or by
 * rows picked in the stock list. Both end in a method of the document, `enter` or `addRows`. The
 * bar itself keeps only the two texts being typed.
 */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import { NuvButton } from '@/ui/NuvButton';
import { NuvNumberInput, NuvTextInput, type TextHandle } from '@/ui/NuvTextInput';
import { depotField, isFull, refKey } from './entry';
import type { OpenDocument } from './openDocument';
import type { Row } from './session/session';

/**
 * Puts the table before the field name: '_key_stoklar' becomes 'scf_teklif_kalemi._key_stoklar'.
 */
const many = (fieldname: string, targetresultkey: string) => ({
  isMultiLookup: true,
  widgetData: [],
  isRowChange: true,
  multiLookupParameter: { fieldname: `scf_teklif_kalemi.${fieldname}`, targetresultkey, increase: true },
});

export async function pickStocks(document: OpenDocument): Promise<void> {
  const { of, session } = document;
  const rows = await navigation.open<Row[]>('Scf2300', {
    ...many('_key_stoklar', 'stokkartkodu'),
    screenName: 'Scf2300',
    TSIFSifType: of.type,
    key_sis_depo: refKey(session.document?.[depotField(of)]),
    showStokAddButton: true,
  });
  // With no rows, or an empty array, the document stays untouched.
  if (rows?.length) await document.addRows(rows);
}

/** Codes that are typed or scanned, one after the other; what wasn't taken stays to be mended. */
export function EntryBar({ document }: { document: OpenDocument }) {
  const [code, setCode] = useState('');
  const [quantity, setQuantity] = useState('1');
  const field = useRef<TextHandle>(null);

  async function send() {
    const no = code.trim();
    if (!no) return;
    // Comes before the fields are emptied, so that the code and its quantity still stand there
    // after the warning.
    if (isFull(document.of, document.session.lines))
      return infoPanel.updatePanel('Maximum kalem sayısına ulaşılmıştır.', 'Warning');
    // Emptied before the wait, so that the next code can be entered while this one is on its way.
    // `quantity` below is still the value of this render: if 5 was typed, '5' is sent although the
    // field already shows 1.
    setCode('');
    setQuantity('1');
    const taken = await document.enter('multi_barcode', [{ no, miktar: quantity, kareBarkod: '' }]);
    // Looks at the field as it is after the wait. If it is still empty, the refused code returns;
    // if the next one has been begun, that one is kept.
    if (!taken) setCode(now => now || no);
    field.current?.focus();
  }

  return (
    <View style={styles.bar}>
      <NuvNumberInput
        label="Miktar"
        hideLabel
        value={quantity}
        onChange={text => setQuantity(text ?? '')}
        style={styles.quantity}
      />
      <NuvTextInput
        ref={field}
        label="Barkod"
        hideLabel
        placeholder="Barkod"
        upper={false}
        keepFocus
        value={code}
        onChange={text => setCode(text ?? '')}
        onSubmit={() => void send()}
        testID="barkod-input"
        style={styles.code}
      />
      <NuvButton icon="arrow-forward" label="Ekle" testID="barkod-submit" onPress={() => void send()} />
      <NuvButton icon="cube" label="Stok Listesi" onPress={() => void pickStocks(document)} />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 6, padding: 8 },
  quantity: { width: 70, marginBottom: 0 },
  code: { flex: 1, marginBottom: 0 },
});
