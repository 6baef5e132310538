import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { equalsFilter } from '@/core/data';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { findRowByKey, type Key, keyText, type Row, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type {
  ProductUnitRow,
  StocktakeLineRow,
  StocktakeSerialOrLot,
  StocktakeVariant,
} from '@/core/records/stock';
import { savedChanges } from '@/core/savedChanges';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { fetchAllPages, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { InputForScreenBelow } from '@/framework/barcode/HiddenCodeEntry';
import { MAY_BE_SAVED, SavingOverlay } from '@/framework/form/FormScreen';
import { fetchRows } from '@/framework/list/listService';
import { confirmWithLines, DELETE_QUESTION } from '@/framework/question/saveConfirmation';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { confirmDiscard, useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvStepper } from '@/ui/fields/NuvStepper';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { formatCountedQuantity } from './countedQuantity';
import type { CountedItem } from './countingRequests';

/** The line that is opened, as the list of lines hands it over. */
export interface LineToCorrect {
  /** Key of the line. */
  key: Key;
  /** Key of the stocktake. */
  countKey: Key;
  /** Key of the product. */
  stokkartKey: Key;
  /** Counted quantity. */
  sayimmiktari: string;
  /** Name of the unit. */
  birimadi: string;
  birimKey: Key;
}

/** The quantity of a line before and after the user has corrected it. */
export interface CorrectedQuantity {
  before: string;
  now: string;
}

/** One variant, serial or lot of a line. */
type LineDetail = Pick<StocktakeVariant, '_key'> & Partial<StocktakeVariant & StocktakeSerialOrLot>;

interface Props {
  componentId: string;
  /** "View": the line can't be changed. */
  mod: string;
  /** What the line is made of: just a quantity, variants, or serials or lots. */
  seriMod: 'barkod' | 'varyant' | 'seri';
  title: string;
  /** The line, with code and name of its product. */
  parameters: { stokkartkodu: string; stokaciklama: string; kalem: LineToCorrect; key: Key };
  /**
   * Called after each change that is stored, or may be, as there was no answer. `quantity`: set if only the quantity of a
   * line without variants, serials and lots was changed, and that is stored.
   */
  onCorrected: (quantity?: CorrectedQuantity) => void;
}

const PAGE_LENGTH = 50;

/**
 * Fetches all rows whose field has this key, page by page. Undefined if a page can't be read, of which the user was
 * told.
 */
const fetchAllRows = <R extends Row>(
  method: string,
  field: keyof R & string,
  key: Key,
): Promise<R[] | undefined> =>
  fetchAllPages(PAGE_LENGTH, offset =>
    fetchRows<R>(method, {
      filters: [equalsFilter(field, key)],
      sorts: [],
      params: {},
      limit: PAGE_LENGTH,
      offset,
    }),
  );

/**
 * Users correct one line of a stocktake: its quantity and unit, or the quantities of its variants. They can delete
 * single variants, serials and lots.
 */
export function StocktakeLineScreen({
  componentId,
  mod,
  seriMod,
  title,
  parameters: { key: lineKey, kalem: line, stokkartkodu: productCode, stokaciklama: productName },
  onCorrected,
}: Props) {
  const isReadOnly = mod === 'View';
  /** The line has just a quantity, no variants, serials or lots. */
  const isPlain = seriMod === 'barkod';
  const [unitKey, setUnitKey] = useState<Key>(line.birimKey);
  const [units, setUnits] = useState<[Key, string][]>([[line.birimKey, line.birimadi]]);
  /**
   * The line's variants, serials or lots with their quantities (`miktar`). A plain line has itself as its only detail.
   */
  const [details, setDetails] = useState<LineDetail[] | undefined>(
    isPlain ? [{ _key: lineKey, miktar: line.sayimmiktari }] : undefined,
  );
  const plainDetail: LineDetail = details?.[0] ?? { _key: lineKey };
  const [hasLoadFailed, setLoadFailed] = useState(false);
  /** Quantities that the user has typed and not saved yet, by the detail's key. */
  const [typedQuantities, setTypedQuantities] = useState<Record<string, string>>({});
  const [isSaving, setSaving] = useState(false);
  /** Begins the names of the server's methods for the details. */
  const methodPrefix =
    seriMod === 'varyant' ? 'scf_sayimfisi_kalemi_varyant' : 'scf_sayimfisi_kalemi_serilot';
  /** Returns the quantity to show for a detail: the typed one, or else the stored one. */
  const quantityOf = (detail: LineDetail): string =>
    typedQuantities[keyText(detail._key)] ?? String(detail.miktar ?? '');
  /** Notes a quantity that the user has typed. It isn't sent before he saves. */
  const typeQuantity = (detail: LineDetail, quantity: string): void =>
    setTypedQuantities({ ...typedQuantities, [keyText(detail._key)]: quantity });

  /** Fetches the line's variants, serials or lots as the server has them now, or a plain line itself. */
  async function fetchDetails(): Promise<LineDetail[] | undefined> {
    if (!isPlain)
      return fetchAllRows<LineDetail>(`${methodPrefix}_listele`, '_key_scf_sayimfisi_kalemi', lineKey);
    const lines = await fetchAllRows<StocktakeLineRow>('scf_sayimfisi_kalemi_listele', '_key', lineKey);
    return lines?.map(row => ({ _key: row._key, miktar: row.sayimmiktari }));
  }
  const takeLatest = useTakeLatest();
  /**
   * Fetches the line's variants, serials or lots and shows them. Typed quantities stay. After a failure a button offers
   * another try.
   */
  function loadDetails(): Promise<void> {
    setLoadFailed(false);
    return takeLatest(fetchDetails(), rows => {
      if (rows) setDetails(rows);
      else setLoadFailed(true);
    });
  }
  useEffect(() => {
    if (!isPlain) return void loadDetails();
    void fetchAllRows<ProductUnitRow>(
      'scf_stokkart_birimleri_listele',
      '_key_scf_stokkart',
      line.stokkartKey,
    ).then(rows => rows?.length && setUnits(rows.map(row => [row._key, row.birimkod])));
  }, []);

  /**
   * Calls a method of the server that changes something, once, and tells the user the result. Returns true if it is
   * stored; then lists that show it are read again. False if it was refused, or there was no answer: then it may be
   * stored.
   */
  async function sendChange(method: string, args: Row, quantity?: CorrectedQuantity): Promise<boolean> {
    const answer = await webservice.call(method, args);
    const isStored = answer.state === 'done';
    if (answer.state !== 'refused') onCorrected(isStored ? quantity : undefined);
    if (isStored) {
      savedChanges.reloadLists();
      infoPanel.updatePanel(answer.reply.msg ?? '', 'Success');
    }
    return isStored;
  }

  /**
   * Asks the user whether to delete a variant, serial or lot, with its present quantity, and deletes it on the server.
   * Then, also after a no, reads and shows what is left. Tells him the result.
   */
  async function confirmAndDelete(detail: LineDetail): Promise<void> {
    const mayDelete = await confirmWithLines(appServices, DELETE_QUESTION, async () => {
      const now = findRowByKey(await fetchDetails(), detail._key);
      return now && `${now.ozellikaciklamalari ?? now.numarasi} (${formatCountedQuantity(now.miktar)})`;
    });
    if (!mayDelete) return void (await loadDetails());
    if (await sendChange(`${methodPrefix}_sil`, { key: detail._key, params: '' })) await loadDetails();
  }

  const hasChanges = !sameKey(unitKey, line.birimKey) || Object.keys(typedQuantities).length > 0;
  /** Asks the user whether to leave without saving, or while the server hasn't answered to a save. False: he stays. */
  async function confirmLeave(): Promise<boolean> {
    if (isSaving) return confirmDiscard(MAY_BE_SAVED);
    const text = 'Değişiklik sayıma işlenmedi. Çıkarsanız kaybolur.';
    const choices = ['Düzenlemeye Dön', 'Yine de Çık'] as const;
    return (await askUser({ type: 'Warning', title: 'Uyarı!', text, choices })) === 'Yine de Çık';
  }
  const leave = useLeaveWithConfirmation(componentId, () => hasChanges, confirmLeave);

  /**
   * Before a save looks on the server whether colleagues have changed the quantities that it would replace. Returns
   * true without a question if they haven't, else asks the user whether to save all the same. False if he doesn't want
   * that, and after telling him if the server can't be reached or something that he has changed was deleted.
   */
  async function confirmReplacing(): Promise<boolean> {
    const now = await fetchDetails();
    if (!now) return false;
    const changedByOthers = now.filter(detail => {
      const typed = typedQuantities[keyText(detail._key)];
      const before = details?.find(one => sameKey(one._key, detail._key))?.miktar ?? detail.miktar;
      const isExpected = [before, typed ?? before].some(quantity =>
        toBigOrZero(quantity).eq(toBigOrZero(detail.miktar)),
      );
      return (isPlain || typed !== undefined) && !isExpected;
    });
    setDetails(now);
    const deleted = details?.filter(
      detail => keyText(detail._key) in typedQuantities && !findRowByKey(now, detail._key),
    );
    if (deleted?.length) {
      // The server would refuse these each time, and the save would never get to those behind them.
      const remaining = Object.entries(typedQuantities).filter(([key]) => findRowByKey(now, key));
      setTypedQuantities(Object.fromEntries(remaining));
      const names = deleted.map(
        detail =>
          `${detail.ozellikaciklamalari ?? productName} (${formatCountedQuantity(quantityOf(detail))})`,
      );
      const text = [translate._('Siz bakarken silinmiş, sayıma işlenmedi:'), ...names].join('\n');
      await askUser({ type: 'Warning', title: 'Uyarı!', text, choices: ['Tamam'] });
      return false;
    }
    if (!changedByOthers.length) return true;
    const quantities = changedByOthers.map(detail => formatCountedQuantity(detail.miktar)).join(', ');
    const text = `${translate._('Siz bakarken sayım sürmüş, şu anki miktar:')} ${quantities}`;
    const choices = ['Düzenlemeye Dön', 'Yine de Kaydet'] as const;
    return (await askUser({ type: 'Warning', title: 'Miktar Değişmiş', text, choices })) === 'Yine de Kaydet';
  }

  /**
   * Saves the changes on the server, variants one by one, and closes the screen. If one fails, the screen stays open
   * with those that aren't saved yet. Closes without a call if nothing was changed.
   */
  async function save(): Promise<void> {
    if (!hasChanges) return navigation.pop(componentId);
    setSaving(true);
    if (!(await confirmReplacing())) return setSaving(false);
    if (isPlain) {
      const kart: CountedItem & { _key: Key } = {
        _key: lineKey,
        _key_scf_sayimfisi: line.countKey,
        _key_scf_stokkart: line.stokkartKey,
        _key_scf_stokkart_birimleri: unitKey,
        sayimmiktari: quantityOf(plainDetail),
      };
      const quantity = sameKey(unitKey, line.birimKey)
        ? { before: String(plainDetail.miktar), now: quantityOf(plainDetail) }
        : undefined;
      if (!(await sendChange('scf_sayimfisi_kalemi_guncelle', { kart }, quantity))) return setSaving(false);
      return navigation.pop(componentId);
    }
    for (const [_key, quantity] of Object.entries(typedQuantities)) {
      const kart = { _key, sayimmiktari: Number(quantity) };
      if (!(await sendChange(`${methodPrefix}_guncelle`, { kart }))) return setSaving(false);
      setTypedQuantities(({ [_key]: _, ...unsaved }) => unsaved);
    }
    navigation.pop(componentId);
  }

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      {isSaving ? <InputForScreenBelow /> : null}
      <View style={styles.product}>
        <Text style={styles.code}>{productCode}</Text>
        <Text style={styles.name}>{productName}</Text>
      </View>
      <View style={styles.fill}>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.fill}
          contentContainerStyle={styles.body}
        >
          {isPlain ? (
            <>
              <NuvStepper
                usesKeypad
                label="Miktar"
                min={-999_999}
                decimals={decimalsFor('miktar')}
                readonly={isReadOnly}
                value={quantityOf(plainDetail)}
                onChange={quantity => typeQuantity(plainDetail, quantity)}
                testID="deposayim-kalem-miktar"
              />
              <NuvCombo
                label="Birim"
                readonly={isReadOnly}
                options={units as [string, string][]}
                value={unitKey}
                onChange={setUnitKey}
              />
            </>
          ) : hasLoadFailed ? (
            <NuvButton text={translate._('Tekrar Dene')} icon="refresh" onPress={() => void loadDetails()} />
          ) : details ? (
            details.map(detail => (
              <View key={keyText(detail._key)} style={styles.row}>
                {seriMod === 'varyant' ? (
                  <>
                    <Text style={styles.detail}>{detail.ozellikaciklamalari}</Text>
                    <NuvStepper
                      usesKeypad
                      label={detail.ozellikaciklamalari ?? ''}
                      hideLabel
                      min={-999_999}
                      decimals={decimalsFor('miktar')}
                      readonly={isReadOnly}
                      value={quantityOf(detail)}
                      onChange={quantity => typeQuantity(detail, quantity)}
                      style={styles.amount}
                    />
                  </>
                ) : (
                  <>
                    <Text style={styles.detail}>{detail.numarasi}</Text>
                    <Text style={styles.code}>{formatCountedQuantity(detail.miktar)}</Text>
                  </>
                )}
                {isReadOnly ? null : (
                  <NuvButton
                    icon="trash"
                    label={`${detail.ozellikaciklamalari ?? detail.numarasi}: ${translate._('Sil')}`}
                    color={colors.TEXTERROR}
                    onPress={() => void confirmAndDelete(detail)}
                  />
                )}
              </View>
            ))
          ) : (
            <LoadingWithRetry text={title} onRetry={() => void loadDetails()} />
          )}
          {details && !details.length ? (
            <Text style={styles.name}>{translate._('Kayıt bulunamadı.')}</Text>
          ) : null}
        </ScrollView>
        {isSaving ? <SavingOverlay /> : null}
      </View>
      {isReadOnly ? null : (
        <View style={styles.bottom}>
          <NuvButton
            text={translate._('Kaydet')}
            testID="Kaydet"
            disabled={isSaving}
            onPress={() => void save()}
          />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  fill: { flex: 1 },
  product: { padding: 12, gap: 2, backgroundColor: colors.LISTBACKGROUND },
  code: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  name: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  body: { padding: 12, gap: 8 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingVertical: 6,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  detail: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  amount: { flex: 1, marginBottom: 0 },
  bottom: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
