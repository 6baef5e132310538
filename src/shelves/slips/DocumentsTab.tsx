/*
 * Draws the part of a slip's screen where its documents are chosen. All state is in the
 * observables of open: the header decides what is shown and what is locked, and the documents fill
 * the list. Scanned or typed numbers go to one of two queues of open, depending on whether the
 * slip is being started. The lookup button goes through pickDocument instead, which hands the
 * picked row to open.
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
import type { OpenShelfSlip } from './openShelfSlip';
import {
  createDocumentSearch,
  documentKindChoices,
  findDocumentKind,
  type SlipDocument,
} from './slipDocuments';
import { isTransfer } from './slipHeader';

/**
 * Returns the kinds of number by which the user can look for documents of this kind, as choices for the barcode bar; []
 * for a slip without documents.
 */
const scanModesOf = (code: string): ScanMode[] =>
  (findDocumentKind(code)?.numberFields ?? []).map(([field, label]) => ({
    key: field,
    label,
    abbreviation: label.charAt(0),
    codeKind: field,
    placeholder: label,
    testID: 'belge',
    maxLength: 64,
  }));

/**
 * Users choose the documents whose products the slip moves. After the start they can only be looked at. `isStarting`:
 * the slip is being stored, so scanned codes are already products.
 */
export function DocumentsTab({ open, isStarting }: { open: OpenShelfSlip; isStarting: boolean }) {
  // Both observables are read before the return for transfers, since React needs the same hooks on
  // each render and the header can turn into a transfer or back.
  const header = useObservable(open.header);
  const documents = useObservable(open.documents);
  // The key is the only sign of a stored slip here. While isStarting is true but the key is still
  // missing, the tab isn't locked yet, and the barcode bar stays to take early product codes.
  const isLocked = !!header._key;
  // A transfer has no documents, so neither the choice of kind nor the barcode bar is drawn for
  // it.
  if (isTransfer(header))
    return (
      <View style={styles.fill}>
        <Text style={styles.hint}>
          {translate._('Transfer fişine belge eklenmez. Başlat düğmesine basın.')}
        </Text>
      </View>
    );
  // Undefined for a slip without documents. The barcode bar is then left out, and the hint at the
  // bottom tells the user to scan products instead.
  const documentKind = findDocumentKind(header.belgeturu);
  // The kind is fixed once a document is listed, since the rows take their kind text from the
  // field that the current kind names. A new kind also gives the barcode bar a new key, so React
  // starts it afresh with that kind's number fields. During the start the same bar serves
  // products: each mode gets a typed quantity, the quantity field appears, and codes go to
  // earlyCodes rather than documentNumbers.
  return (
    <View style={styles.fill}>
      <View style={styles.kind}>
        <NuvCombo
          label="Belge Türü"
          options={documentKindChoices(header.turu, appServices.userSettings().hasRight)}
          readonly={isLocked || documents.length > 0}
          value={header.belgeturu}
          onChange={belgeturu => open.changeHeader({ belgeturu })}
          style={styles.combo}
        />
      </View>
      {isLocked || !documentKind ? null : (
        <BarcodeBar
          key={header.belgeturu}
          queue={isStarting ? open.earlyCodes : open.documentNumbers}
          modes={scanModesOf(header.belgeturu).map(mode =>
            isStarting ? { ...mode, quantity: 'typed' } : mode,
          )}
          last={isStarting ? open.earlyQuantity : undefined}
          hasQuantityField={isStarting}
          offersDefinitions={false}
          buttons={[{ text: 'Listeden Seç', onPress: () => void pickDocument(open) }]}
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
                <Text style={styles.what}>{documentKind ? row[documentKind.kindTextField] : ''}</Text>
              </View>
            </View>
            {isLocked ? null : (
              <NuvButton
                icon="trash"
                label={`${row.fisno}: ${translate._('Sil')}`}
                color={colors.TEXTERROR}
                onPress={() => open.removeDocument(row)}
              />
            )}
          </View>
        ))}
        {documents.length ? null : (
          <Text style={styles.hint}>
            {translate._(
              header.belgeturu === shelfSlipSources.none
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
 * Opens the list of documents that fit the slip, and adds the one that the user picks to the slip on the screen;
 * nothing is stored yet. Tells him if it can't be added, such as because another slip has it.
 */
async function pickDocument(open: OpenShelfSlip): Promise<void> {
  // The header is read once, before the lookup opens, so that screen, filters and parameters all
  // belong to the same kind and warehouse.
  const header = open.header.get();
  // The assertion holds because the button that leads here is part of the barcode bar, which is
  // drawn only if the kind was found. A call from elsewhere would have to check this first.
  const { listScreen } = findDocumentKind(header.belgeturu)!;
  const { filters, params } = createDocumentSearch(header);
  // The lookup gets the filters as its screen parameter, so the user chooses only among documents
  // that fit the header.
  const row = await navigation.openScreen<SlipDocument>(listScreen, {
    screenName: listScreen,
    isLookup: true,
    filterScreenParameter: filters,
    defaultParam: params,
  });
  // Leaving the lookup without a choice gives no row, so nothing is added and no dialog appears.
  // With a row, an empty answer means that it was added, and a text is the reason why not.
  const problem = row && (await open.addPickedDocument(row));
  if (problem) await showWarningDialog(problem);
}

/**
 * flex: 1 on fill and number makes the texts give way, so a long name is cut to one line while the
 * kind text and the delete button keep their width.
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
