import { useEffect, useState } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyOf, sameKey } from '@/core/keys';
import { decimalsFor, formatPrice } from '@/core/parameters';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { Product } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { valueName } from '@/framework/form/template';
import { isAmountField } from '@/framework/records/amountCurrency';
import { maySeePriceList } from '@/framework/records/amountRights';
import { showRefusal } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { ItemEdit } from '@/framework/session/itemEdit';
import { lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import { useServerValue } from '@/framework/session/useServerValue';
import { useSession } from '@/framework/session/useSession';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvNumberInput, type NuvNumberInputProps } from '@/ui/fields/NuvTextInput';
import { maySeeAmounts } from '../documentSetup';
import { lineAccess } from '../form/fieldStates';
import type { OpenDocument } from '../form/openDocument';

/**
 * Shows prices of a product that was just added, lets the user change quantity, price and discount of its line, and
 * waits. Returns true if he presses "Ekle"; his changes are sent. "İptal" or leaving undoes them and returns false: the
 * caller then removes the line. Shows a refusal.
 */
export async function openProductInfo(document: OpenDocument, id: LineId): Promise<boolean> {
  const edit = document.session.editLine(id);
  const added = await openDialog<boolean>(
    'Stok Bilgileri',
    close => <ProductInfoDialog document={document} id={id} edit={edit} close={close} />,
    { isQuestion: true },
  );
  const outcome = await (added ? edit.commit() : edit.undo());
  showRefusal(document.context.app, outcome);
  return !!added;
}

interface Props {
  document: OpenDocument;
  id: LineId;
  edit: ItemEdit;
  close: (added?: boolean) => void;
}

/**
 * Returns name and price of the price lists, two at most, that the company has chosen to show here. A price is for one
 * unit of the line, such as a box. [] until they are fetched, without an answer, which isn't shown, and without the
 * right to see them.
 */
function useListPrices(
  { setup }: OpenDocument,
  line: Partial<AnyDocumentLine>,
): [name: string, value: unknown][] {
  const [card, setCard] = useState<Partial<Product>>({});
  const key = keyOf(productOrServiceOf(line));
  useEffect(() => {
    void appServices.callServer('scf_stokkart_getir', { key }, { silent: true }).then(outcome => {
      if (outcome.state === 'done') setCard(outcome.reply.result ?? {});
    });
  }, [key]);
  const { unitKey } = lineUnits(line);
  const unit: Row | undefined = card.m_birimler?.find(one => sameKey(one._key, unitKey));
  return [1, 2].flatMap(n => {
    const field = setup.parameter(`scf.sif.stokbilgigostermodu.fiyat${n}`);
    return field && unit && maySeePriceList(field, setup.hasRight)
      ? [[setup.parameter(`scf.stok.${field}`) ?? field, unit[field]] as [string, unknown]]
      : [];
  });
}

/** Get the further numbers if the user types "5+3" into the first one. */
const FURTHER_DISCOUNTS = ['indirim2', 'indirim3', 'indirim4', 'indirim5'];

export function ProductInfoDialog({ document, id, edit, close }: Props) {
  const { setup, context } = document;
  const { height } = useWindowDimensions();
  const line: Partial<AnyDocumentLine> & Row = useSession(document.session).findLine(id) ?? {};
  const card = productOrServiceOf(line);
  const prices = useListPrices(document, line);
  const { fieldStates } = lineAccess(setup, line, document.settings);
  // The server says how many decimals a price has: a screw costs 0,0375.
  const price = document.linesPage?.alanlar.find(one => valueName(one.fieldname) === 'birimfiyati');

  const field = (name: string, label: string, decimals: number, readonly = !!fieldStates[name]?.locked) => (
    <SavedNumberInput
      key={name}
      Input={name === 'miktar' ? NuvQuantityInput : NuvNumberInput}
      label={label}
      decimals={decimals}
      isMoney={isAmountField(name)}
      minDecimals={Math.min(decimals, 2)}
      onFurtherNumbers={
        name === 'indirim1' ? FURTHER_DISCOUNTS.map(one => value => void edit.change(one, value)) : undefined
      }
      readonly={readonly}
      value={line[name]}
      onDone={value => edit.change(name, value).then(outcome => showRefusal(context.app, outcome))}
    />
  );
  return (
    <DialogBox
      title="Stok Bilgileri"
      maxHeight={0.7 * height}
      buttons={[
        { text: 'Ekle', color: colors.ACTIONPOSITIVE, onPress: () => close(true) },
        { text: 'İptal', color: colors.ACTIONNEGATIVE, onPress: () => close(false) },
      ]}
    >
      <Text style={styles.name}>{`${card.stokkartkodu ?? ''} ${card.aciklama ?? ''}`}</Text>
      {maySeeAmounts(setup)
        ? prices.map(([name, value]) => (
            <View key={name} style={styles.pair}>
              <Text style={styles.text}>{translate._(name)}</Text>
              <Text style={styles.text}>{formatPrice(value)}</Text>
            </View>
          ))
        : null}
      {field('miktar', 'Miktar', decimalsFor('miktar', setup.parameter))}
      {maySeeAmounts(setup) ? (
        <>
          {field('birimfiyati', 'Birim Fiyatı', Number(price?.precision ?? 2))}
          {field('indirim1', 'İndirim 1 %', 2)}
          {field('dovizkuru', 'Döviz Kuru', decimalsFor('doviz', setup.parameter))}
          {field('tutari', 'Tutarı', 2, true)}
        </>
      ) : null}
    </DialogBox>
  );
}

/** A number field that sends its value when the user leaves it, and then shows the server's. */
function SavedNumberInput({
  Input,
  value,
  onDone,
  ...p
}: {
  Input: typeof NuvNumberInput;
  label: string;
  decimals: number;
  isMoney: boolean;
  onFurtherNumbers?: NuvNumberInputProps['onFurtherNumbers'];
  minDecimals: number;
  readonly: boolean;
  value: unknown;
  onDone: (value: string) => Promise<unknown>;
}) {
  const { field } = useServerValue(value, onDone);
  return <Input {...p} {...field} labelAtLeft />;
}

const styles = StyleSheet.create({
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK, marginBottom: 8 },
  pair: { flexDirection: 'row', justifyContent: 'space-between', minHeight: 32 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
