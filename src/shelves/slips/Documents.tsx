/*
 * Shows the documents of a slip and lets the user add or remove them until the slip has a key. The
 * slip and its documents live in observables of the shared open object; this component draws them
 * and sends each change back through its methods. Numbers from the barcode bar go into a queue of
 * open, while the button leads through pick to a lookup screen and from there to open.pick.
 */
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { shelfSlipSources } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import type { ScanMode } from '@/framework/barcode/scanModes';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { showWarningDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import type { OpenSlip } from './openSlip';
import { isTransfer, offered, type SlipDocument, searchOf, sourceOf } from './slip';

/**
 * Makes one scan mode of each [field, label] pair of the source; a label "Fiş No" is abbreviated
 * to "F". A code without a source gives [].
 */
const modesOf = (code: string): ScanMode[] =>
  (sourceOf(code)?.numbers ?? []).map(([field, label]) => ({
    key: field,
    label,
    abbreviation: label.charAt(0),
    codeKind: field,
    placeholder: label,
    testID: 'belge',
    maxLength: 64,
  }));

/** The documents whose goods the slip is about. */
export function Documents({ open, isStarting }: { open: OpenSlip; isStarting: boolean }) {
  // These hooks must stay above the return for transfers: React needs the same hooks in the same
  // order on each render, and the slip's kind may change between renders.
  const slip = useObservable(open.slip);
  const documents = useObservable(open.documents);
  // A key means that the slip is stored. From then on the kind is readonly, and the barcode bar
  // and the delete buttons are gone.
  const locked = !!slip._key;
  if (isTransfer(slip))
    return (
      <View style={styles.fill}>
        <Text style={styles.hint}>
          {translate._('Transfer fişine belge eklenmez. Başlat düğmesine basın.')}
        </Text>
      </View>
    );
  // Without a source there is nothing to search in, so the bar is left out and the rows show no
  // kind text.
  const source = sourceOf(slip.belgeturu);
  // The kind can't be changed while documents are listed, because each row's kind text is read
  // from a field that the current source names. The bar has the kind as its key, so React builds
  // it anew with fresh modes when the kind changes. During the start its codes go to goods instead
  // of searches.
  return (
    <View style={styles.fill}>
      <View style={styles.kind}>
        <NuvCombo
          label="Belge Türü"
          options={offered(slip.turu, appServices.userSettings().hasRight)}
          readonly={locked || documents.length > 0}
          value={slip.belgeturu}
          onChange={belgeturu => open.change({ belgeturu })}
          style={styles.combo}
        />
      </View>
      {locked || !source ? null : (
        <BarcodeBar
          key={slip.belgeturu}
          queue={isStarting ? open.goods : open.searches}
          modes={modesOf(slip.belgeturu)}
          offersDefinitions={false}
          buttons={[{ text: 'Listeden Seç', onPress: () => void pick(open) }]}
        />
      )}
      <ScrollView keyboardShouldPersistTaps="handled" style={styles.fill}>
        {documents.map(row => (
          <View key={keyText(row._key)} style={styles.row}>
            <View style={styles.fill}>
              <View style={styles.line}>
                <Text style={styles.number}>{row.fisno}</Text>
                <Text style={styles.text}>{formatDay(String(row.tarih ?? ''))}</Text>
              </View>
              <View style={styles.line}>
                <Text numberOfLines={1} style={[styles.text, styles.fill]}>
                  {[row.__carikartkodu, row.unvan].filter(Boolean).join(' ')}
                </Text>
                <Text style={styles.what}>{source ? row[source.kind] : ''}</Text>
              </View>
            </View>
            {locked ? null : (
              <NuvButton
                icon="trash-outline"
                label={`${row.fisno}: ${translate._('Sil')}`}
                color={colors.TEXTERROR}
                onPress={() => open.leaveOut(row)}
              />
            )}
          </View>
        ))}
        {documents.length ? null : (
          <Text style={styles.hint}>
            {translate._(
              slip.belgeturu === shelfSlipSources.none
                ? 'Belgesiz fişe ürünler okutularak eklenir.'
                : 'Belgenin numarasını okutun, yazın ya da listeden seçin.',
            )}
          </Text>
        )}
      </ScrollView>
    </View>
  );
}

/**
 * Lets the user pick a document from the source's own list screen. Only the button in the barcode
 * bar calls it, and that bar is shown only with a source, which is what the non-null assertion
 * relies on.
 */
async function pick(open: OpenSlip): Promise<void> {
  // Screen and search come from this one reading of the slip, so they fit each other even if the
  // slip changes while the lookup is open.
  const slip = open.slip.get();
  const { screen } = sourceOf(slip.belgeturu)!;
  const { filters, params } = searchOf(slip);
  const row = await navigation.openScreen<SlipDocument>(screen, {
    screenName: screen,
    isLookup: true,
    filterScreenParameter: filters,
    defaultParam: params,
  });
  // Without a picked row, open.pick isn't called and no warning appears. Otherwise its answer is
  // empty when the document was taken, or the text to show.
  const refused = row && (await open.pick(row));
  if (refused) await showWarningDialog(refused);
}

/**
 * fill and number take the width that is left over, so the date, the kind text and the delete
 * button stay at the right edge.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  kind: { paddingHorizontal: 12, paddingTop: 8 },
  combo: { marginBottom: 0 },
  hint: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 12,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
    backgroundColor: colors.LISTBACKGROUND,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  number: { flex: 1, fontSize: 18, fontWeight: 'bold', color: colors.TEXTSUCCESS },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  what: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTORANGE },
});
