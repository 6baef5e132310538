/*
 * Carries out the entries of an open document's menu and draws the two dialogs they need.
 * runDocumentAction chooses by the entry's key; transfers first wait for older changes in the
 * document's queue, then pass what was taken to addSources, and the header is refreshed last.
 * Promotions go their own way: openPromotions fetches them, PromotionsDialog closes with the
 * chosen one and its gift quantities, and the result of applyPromotion decides whether the dialog
 * opens again. The fetched promotions are also kept in the document's overview, which is emptied
 * once one has been applied.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { showWhileWaiting } from '@/core/infoPanel';
import { formatNumber } from '@/core/numbers';
import { formatPrice } from '@/core/parameters';
import type { AnyDocumentLine, Promotion } from '@/core/records/documents';
import { turkishToUpperCase } from '@/core/text';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForText, DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import { CodeCamera } from '@/ui/scanner/CodeCamera';
import { quantitiesByUnit } from '../documentSetup';
import {
  applyPromotion,
  defaultGiftQuantities,
  fetchPromotions,
  maxGiftQuantity,
  mayApplyPromotions,
  promotionTypeNames,
} from '../lines/promotions';
import type { OpenDocument } from './openDocument';
import {
  type ActionKey,
  orderNumberTitle,
  SOURCE_OF_ACTION,
  selectAndTransfer,
  setDispatchNoteNumber,
  transferOrderByNumber,
} from './transfers';

/**
 * Carries out an entry of the document's menu and waits until that is finished: it shows totals by unit, applies
 * promotions, adds returned goods or transfers other documents. Tells the user the outcome, and shows the changed
 * header. Doesn't check his rights.
 */
export async function runDocumentAction(document: OpenDocument, key: ActionKey): Promise<void> {
  const { context, setup, session } = document;
  // Only reads the lines, so it returns without refreshing the header. `void` drops the dialog's
  // result, as the function promises none.
  if (key === 'kumulatiftoplamlar')
    return void (await openDialog('Birim Toplamları', close => (
      <UnitTotalsDialog lines={session.lines} close={close} />
    )));
  if (key === 'promosyonuygula') return openPromotions(document);
  /** Waits until a typed account is confirmed: the lists show only what is that account's. */
  const waitForAccount = () => showWhileWaiting(document.changeQueue.waitForOlder(nextTimestamp()));
  // The branches from here on end at the refresh below, except when no order number is given.
  if (key === 'iadeurunleri') await document.returns.selectLines();
  else if (key === 'irsaliyeno_gir') {
    const number = await askForText({ title: 'İrsaliye Numarası' });
    // An empty answer leaves the number as it was; the header is refreshed all the same.
    if (number) await setDispatchNoteNumber(context, number);
  } else if (key === 'siparisbarkod') {
    // A code from the camera is written into the dialog's field, so it comes back as the dialog's
    // answer just like a typed number.
    const renderAboveField = (write: (text: string) => void) => <CodeCamera onCode={write} />;
    const number = await context.app.askForText({ title: orderNumberTitle(setup), renderAboveField });
    if (!number) return;
    await waitForAccount();
    // The transfer is awaited before addSources is called: if it throws, no source is noted for
    // it.
    document.addSources(
      'SIP',
      await transferOrderByNumber(context, number, document.transferredOrderNumbers),
    );
  } else {
    await waitForAccount();
    // The timestamp is taken after the wait, so it is later than the one waited for, and the
    // selection takes its place in the queue behind those older changes.
    const taken = await document.changeQueue.enqueue(nextTimestamp(), () => selectAndTransfer(context, key));
    // A key without an entry gives undefined for both values; without the empty list, taking them
    // apart would throw.
    const [type, are] = SOURCE_OF_ACTION[key] ?? [];
    document.addSources(type, taken, are);
  }
  document.refreshHeader();
}

/** Shows the lines' quantities added up by unit. */
function UnitTotalsDialog({ lines, close }: { lines: AnyDocumentLine[]; close: () => void }) {
  // The switch is the only state: the sums are worked out from the lines at each drawing. Each
  // unit has to come out once, as it is the key of its row.
  const [inMainUnit, setInMainUnit] = useState(false);
  return (
    <DialogBox title="Birim Toplamları" maxHeight={400} buttons={[{ text: 'Kapat', onPress: close }]}>
      <NuvCheckBox label="Ana Birim" value={inMainUnit} onChange={setInMainUnit} />
      <View style={styles.pair}>
        <Text style={styles.bold}>{translate._('Birim')}</Text>
        <Text style={styles.bold}>{translate._('Miktar')}</Text>
      </View>
      {quantitiesByUnit(lines, inMainUnit).map(({ unit, quantity }) => (
        <View key={unit} style={styles.pair}>
          <Text style={styles.text}>{unit}</Text>
          <Text style={styles.text}>{formatNumber(quantity)}</Text>
        </View>
      ))}
    </DialogBox>
  );
}

/** The promotion that the user applies, and the gifts that he has chosen. */
interface SelectedPromotion {
  promotion: Promotion;
  /** Quantities by the products' keys. */
  giftQuantities: Record<string, string>;
}

/**
 * Waits for scanned codes, then shows the promotions that fit the document and applies the one that the user selects.
 * If it is refused, he can choose again. Tells him if none fits, or if the document is stored already: then it is too
 * late.
 */
export async function openPromotions(document: OpenDocument): Promise<void> {
  const { context, overview } = document;
  const { app, setup } = context;
  // Asked first, so that a stored document costs neither a wait nor a call.
  if (!mayApplyPromotions(setup)) return app.showMessage('Promosyon yalnız yeni belgeye uygulanır.', 'Info');
  // Has to come before the fetch: promotions fetched earlier would be chosen for a document that
  // lacks the codes still on their way.
  await showWhileWaiting(document.waitForEntries());
  const promotions = await fetchPromotions(context);
  // No result ends this without a message here, unlike an empty list, which is kept and reported
  // below.
  if (!promotions) return;
  // Set even if the list is empty, so that promotions of an earlier fetch don't stay in the
  // overview.
  overview.promotions.set(promotions);
  if (!promotions.length) return app.showMessage('Uygun promosyon yok.', 'Info');
  // Kept outside the loop so that a refusal doesn't cost the user his entries: the next dialog
  // starts with them.
  let giftQuantities: SelectedPromotion['giftQuantities'] = {};
  for (;;) {
    const chosen = await openDialog<SelectedPromotion>('Promosyon Uygula', close => (
      <PromotionsDialog promotions={promotions} giftQuantitiesBefore={giftQuantities} close={close} />
    ));
    // 'Kapat' closes without a value. The fetched promotions then stay in the overview, as none of
    // them has been used.
    if (!chosen) return;
    giftQuantities = chosen.giftQuantities;
    // Only success leaves the loop. After a refusal the same promotions are shown again, without
    // another fetch.
    if (await applyPromotion(context, chosen.promotion, giftQuantities)) break;
  }
  app.showMessage('Promosyon uygulandı.', 'Success');
  // The others may no longer fit: they are fetched again.
  overview.promotions.set([]);
}

interface PromotionsProps {
  promotions: readonly Promotion[];
  giftQuantitiesBefore: SelectedPromotion['giftQuantities'];
  /**
   * Called without an argument if the user gives up.
   */
  close: (chosen?: SelectedPromotion) => void;
}

/** Shows promotions, in which the user enters quantities of gifts. */
function PromotionsDialog({ promotions, giftQuantitiesBefore, close }: PromotionsProps) {
  // One record for all promotions, by product key: if two of them give the same product, a
  // quantity typed at one also shows at the other.
  const [typed, setTyped] = useState(giftQuantitiesBefore);
  const shown = (value: unknown) => zxcommon.zxNumericEdit(value);
  return (
    <DialogBox title="Promosyon Uygula" buttons={[{ text: 'Kapat', onPress: () => close() }]}>
      <Text
        style={styles.count}
      >{`${promotions.length}${translate._(' adet uygun promosyon bulunmuştur.')}`}</Text>
      {promotions.map(promotion => {
        // What was typed wins over the default: with a default of 1 and a typed 3, the field shows
        // 3. A cleared field stays empty, because its empty text still counts as an entry; only a
        // missing key falls back to the default.
        const given = { ...defaultGiftQuantities(promotion), ...typed };
        return (
          <View key={String(promotion._key)} style={styles.promotion}>
            <Text style={styles.bold}>{turkishToUpperCase(String(promotion.aciklama ?? ''))}</Text>
            <View style={styles.pair}>
              <Text style={styles.bold}>{promotion.hediyeoperatoru}</Text>
              <Text style={styles.text}>
                {translate._(promotionTypeNames[Number(promotion.hediyeturu)] ?? '')}
              </Text>
            </View>
            {(promotion.hediyestokdetails ?? []).map(stock => (
              <NuvQuantityInput
                key={String(stock._key)}
                label={`${stock.stokkartkodu} | ${stock.aciklama}`}
                value={given[String(stock._key)] ?? ''}
                onChange={value => setTyped({ ...typed, [String(stock._key)]: value ?? '' })}
              />
            ))}
            <View style={styles.pair}>
              <Text style={styles.text}>
                {`${translate._('Promosyon M.')} `}
                <Text style={styles.most}>{formatNumber(maxGiftQuantity(promotion))}</Text>
              </Text>
              <Text
                style={styles.text}
              >{`${translate._('Birim F.')} ${formatPrice(promotion.hediyebirimfiyat)}`}</Text>
            </View>
            <View style={styles.pair}>
              <Text
                style={styles.text}
              >{`${translate._('İndirim T.')} ${shown(promotion.hediyeindirimtutari)}`}</Text>
              <Text
                style={styles.text}
              >{`${translate._('İndirim %')} ${shown(promotion.hediyeindirimorani)}`}</Text>
            </View>
            <NuvButton
              text={translate._('Uygula')}
              onPress={() => close({ promotion, giftQuantities: given })}
            />
          </View>
        );
      })}
    </DialogBox>
  );
}

/**
 * `pair` serves both dialogs: it pushes two texts to the opposite ends of a row.
 */
const styles = StyleSheet.create({
  pair: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    minHeight: 32,
    alignItems: 'center',
    gap: 12,
  },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  bold: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, fontWeight: 'bold' },
  most: { color: colors.TEXTERROR },
  count: { color: colors.TEXTERROR, fontStyle: 'italic', fontSize: fonts.FONTSIZETEXT },
  promotion: { gap: 6, marginTop: 16, padding: 10, borderRadius: 8, backgroundColor: colors.LISTBACKGROUND },
});
