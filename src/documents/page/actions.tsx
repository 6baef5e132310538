import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { showWhileWaiting } from '@/core/infoPanel';
import { formatNumber } from '@/core/numbers';
import { formatPrice } from '@/core/parameters';
import { turkishToUpperCase } from '@/core/text';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import type { Row } from '@/framework/session/editingSession';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForText, DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import { CodeCamera } from '@/ui/scanner/CodeCamera';
import { unitTotals } from '../entry';
import {
  applyPromotion,
  listPromotions,
  mayApply,
  promotionKinds,
  promotionQuantity,
  usualGift,
} from '../lines/promotions';
import type { OpenDocument } from './openDocument';
import {
  type ActionKey,
  enterDispatchNumber,
  orderNumberTitle,
  SOURCES,
  transferByNumber,
  transferFrom,
} from './transfers';

/** What the document's own menu does. */
export async function runAction(document: OpenDocument, key: ActionKey): Promise<void> {
  const { context, of, session } = document;
  if (key === 'kumulatiftoplamlar')
    return void (await openDialog('Birim Toplamları', close => (
      <UnitTotals lines={session.lines} close={close} />
    )));
  if (key === 'promosyonuygula') return offerPromotions(document);
  // What is taken over has to be the customer's, and his code may just have been typed.
  const customer = () => showWhileWaiting(document.changeQueue.waitForOlder(nextTimestamp()));
  if (key === 'iadeurunleri') await document.takeReturns();
  else if (key === 'irsaliyeno_gir') {
    const number = await askForText({ title: 'İrsaliye Numarası' });
    if (number) await enterDispatchNumber(context, number);
  } else if (key === 'siparisbarkod') {
    const renderAboveField = (write: (text: string) => void) => <CodeCamera onCode={write} />;
    const number = await context.app.askForText({ title: orderNumberTitle(of), renderAboveField });
    if (!number) return;
    await customer();
    document.madeFrom('SIP', await transferByNumber(context, number, document.taken));
  } else {
    await customer();
    const taken = await document.changeQueue.enqueue(nextTimestamp(), () => transferFrom(context, key));
    const [type, are] = SOURCES[key] ?? [];
    document.madeFrom(type, taken, are);
  }
  document.refreshHeader();
}

function UnitTotals({ lines, close }: { lines: Row[]; close: () => void }) {
  const [inMainUnit, setInMainUnit] = useState(false);
  return (
    <DialogBox title="Birim Toplamları" maxHeight={400} buttons={[{ text: 'Kapat', onPress: close }]}>
      <NuvCheckBox label="Ana Birim" value={inMainUnit} onChange={setInMainUnit} />
      <View style={styles.pair}>
        <Text style={styles.bold}>{translate._('Birim')}</Text>
        <Text style={styles.bold}>{translate._('Miktar')}</Text>
      </View>
      {unitTotals(lines, inMainUnit).map(({ birim, miktar }) => (
        <View key={birim} style={styles.pair}>
          <Text style={styles.text}>{birim}</Text>
          <Text style={styles.text}>{formatNumber(miktar)}</Text>
        </View>
      ))}
    </DialogBox>
  );
}

interface Chosen {
  promotion: Row;
  typed: Record<string, string>;
}

/** Lists what fits the document and applies one; a refused choice of gifts is offered again. */
export async function offerPromotions(document: OpenDocument): Promise<void> {
  const { context, overview } = document;
  const { app, of } = context;
  if (!mayApply(of)) return app.showMessage('Promosyon yalnız yeni belgeye uygulanır.', 'Info');
  await showWhileWaiting(document.waitForEntries());
  const promotions = await listPromotions(context);
  if (!promotions) return;
  overview.promotions.set(promotions);
  if (!promotions.length) return app.showMessage('Uygun promosyon yok.', 'Info');
  let typed: Chosen['typed'] = {};
  for (;;) {
    const chosen = await openDialog<Chosen>('Promosyon Uygula', close => (
      <Promotions promotions={promotions} before={typed} close={close} />
    ));
    if (!chosen) return;
    typed = chosen.typed;
    if (await applyPromotion(context, chosen.promotion, typed)) break;
  }
  app.showMessage('Promosyon uygulandı.', 'Success');
  // What else fits is asked for anew.
  overview.promotions.set([]);
}

interface PromotionsProps {
  promotions: Row[];
  before: Chosen['typed'];
  close: (chosen?: Chosen) => void;
}

function Promotions({ promotions, before, close }: PromotionsProps) {
  const [typed, setTyped] = useState(before);
  const shown = (value: unknown) => zxcommon.zxNumericEdit(value);
  return (
    <DialogBox title="Promosyon Uygula" buttons={[{ text: 'Kapat', onPress: () => close() }]}>
      <Text
        style={styles.count}
      >{`${promotions.length}${translate._(' adet uygun promosyon bulunmuştur.')}`}</Text>
      {promotions.map(promotion => {
        const given = { ...usualGift(promotion), ...typed };
        return (
          <View key={String(promotion._key)} style={styles.promotion}>
            <Text style={styles.bold}>{turkishToUpperCase(String(promotion.aciklama ?? ''))}</Text>
            <View style={styles.pair}>
              <Text style={styles.bold}>{promotion.hediyeoperatoru}</Text>
              <Text style={styles.text}>
                {translate._(promotionKinds[Number(promotion.hediyeturu)] ?? '')}
              </Text>
            </View>
            {(promotion.hediyestokdetails ?? []).map((stock: Row) => (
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
                <Text style={styles.most}>{formatNumber(promotionQuantity(promotion))}</Text>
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
            <NuvButton text={translate._('Uygula')} onPress={() => close({ promotion, typed: given })} />
          </View>
        );
      })}
    </DialogBox>
  );
}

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
