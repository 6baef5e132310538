import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data, defaultWarehouse } from '@/core/data';
import { fonts } from '@/core/fonts';
import { hasKey, keyText } from '@/core/keys';
import type { Product } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf, type ServerCall } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { createDoneOutcome } from '@/framework/form/openedRecord';
import { valueName } from '@/framework/form/template';
import type { FormTarget, LiveForm, Values } from '@/framework/form/types';
import { fetchWarehouseGroups, type WarehouseGroup, warehouseChoices } from '@/framework/list/commonOptions';
import { createHiddenColumnsTest } from '@/framework/records/amountRights';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openSheet } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';

const STATUS_METHOD = 'scf_malzeme_durumu_getir';

/** What the server computes the status for: one warehouse or a group of them, never both. */
interface StatusQuery {
  _key_sis_depo?: string;
  /** Key of a group of warehouses. */
  _key_sis_depofiltre?: string;
  /** Amounts are in the company's reporting currency. */
  raporlamadovizinegorehesapla: boolean;
  /** Computed from invoices. */
  faturayagorehesapla: boolean;
}

/** Returns the query that the screen begins with: the user's default warehouse. */
const createInitialQuery = (): StatusQuery => ({
  _key_sis_depo: keyText(defaultWarehouse(data.depoListHareket)?._key) || undefined,
  raporlamadovizinegorehesapla: false,
  faturayagorehesapla: false,
});

/** What the form needs to know beside the status itself. */
interface LoadedStatus {
  $query: StatusQuery;
  /** The product; undefined if it couldn't be read. */
  $card?: Product;
  /** Name of the group of warehouses, if one was chosen. */
  $warehouse?: string;
}

/**
 * Fetches the product's status, and the product itself unless it is known. Returns both together, with the query and
 * the chosen warehouses in fields that begin with `$`; or the failed answer. Without a warehouse the status is empty,
 * and the server isn't asked for it.
 */
async function readStatus({ row, screenParams }: FormTarget, call: ServerCall): Promise<CallOutcome> {
  const key = screenParams.dataScreen?._key;
  const query: StatusQuery = row.query ?? createInitialQuery();
  const warehouseKey = query._key_sis_depo ?? query._key_sis_depofiltre;
  const [status, productAnswer] = await Promise.all([
    // Without a warehouse the server would add up those that the user may not see.
    warehouseKey ? call(STATUS_METHOD, { params: query, key }) : createDoneOutcome({}),
    row.card ? createDoneOutcome(row.card) : call('scf_stokkart_getir', { key }),
  ]);
  if (status.state !== 'done') return status;
  const loaded: LoadedStatus = { $query: query, $card: resultOf(productAnswer), $warehouse: row.warehouse };
  return createDoneOutcome({ ...status.reply.result, ...loaded });
}

/**
 * Lets the user choose the warehouse, or a group of warehouses, and how amounts are computed. Closes with the new
 * query, or undefined.
 */
function OptionsDialog({ query, close }: { query: StatusQuery; close: (query?: Values) => void }) {
  const [chosen, setChosen] = useState(query);
  const [groups, setGroups] = useState<WarehouseGroup[]>([]);
  useEffect(() => {
    void fetchWarehouseGroups(data.depoListHareket).then(all =>
      setGroups(all.filter(one => one.isFullyVisible)),
    );
  }, []);
  const change = (values: Partial<StatusQuery>) => setChosen({ ...chosen, ...values });
  const group = groups.find(one => one.key === chosen._key_sis_depofiltre);
  return (
    <DialogBox
      title="Seçenekler"
      buttons={[
        {
          text: 'Tamam',
          color: colors.ACTIONPOSITIVE,
          onPress: () => close({ query: chosen, warehouse: group?.name }),
        },
        { text: 'Kapat', color: colors.LISTGRAYDARK, onPress: () => close() },
      ]}
    >
      <NuvCombo
        label="Depo Grubu"
        placeholder={groups.length ? undefined : 'Depo Grubu Yok'}
        options={groups.map(one => [one.key, one.name])}
        value={chosen._key_sis_depofiltre}
        onChange={key => change({ _key_sis_depofiltre: String(key), _key_sis_depo: undefined })}
      />
      <NuvCombo
        label="Depo"
        placeholder={data.depoListHareket.length ? undefined : 'Depo yok.'}
        options={warehouseChoices(data.depoListHareket)}
        value={chosen._key_sis_depo}
        onChange={key => change({ _key_sis_depo: keyText(key), _key_sis_depofiltre: undefined })}
      />
      <NuvSwitch
        label="Raporlama Dövizine Göre Hesapla"
        value={chosen.raporlamadovizinegorehesapla}
        onChange={raporlamadovizinegorehesapla => change({ raporlamadovizinegorehesapla })}
      />
      <NuvSwitch
        label="Faturaya Göre Hesapla"
        value={chosen.faturayagorehesapla}
        onChange={faturayagorehesapla => change({ faturayagorehesapla })}
      />
    </DialogBox>
  );
}

/** Shows the product and the chosen warehouse, with a button to choose another one. */
function ProductBar({ form }: { form: LiveForm }) {
  const { $query, $card, $warehouse } = form.record;
  const {
    $query: query,
    $card: product,
    $warehouse: groupName,
  }: LoadedStatus = { $query, $card, $warehouse };
  const unit = product?.m_birimler?.[0]?._key_sis_stok_birim_listesi;
  const warehouseName = hasKey(query._key_sis_depo)
    ? warehouseChoices(data.depoListHareket).find(([key]) => key === query._key_sis_depo)?.[1]
    : groupName;
  const openOptions = async () => {
    const answer = await openSheet<Values>('Seçenekler', close => (
      <OptionsDialog query={query} close={close} />
    ));
    if (answer) form.emit('press:secenekler', { ...answer, card: product });
  };
  return (
    <View style={styles.bar}>
      {product ? (
        <>
          <Text style={styles.name} numberOfLines={2}>
            {product.aciklama}
          </Text>
          <Text style={styles.code}>{`${product.stokkartkodu}  [${unit?.birimadi ?? 'Birim yok'}]`}</Text>
        </>
      ) : null}
      <NuvButton
        icon="options"
        text={translate._(warehouseName ?? 'Depo seçilmedi.')}
        onPress={() => void openOptions()}
      />
    </View>
  );
}

/** Users see how much of a product there is, and what came in and went out, in one warehouse or a group of them. */
export const ProductStatusForm = defineForm({
  code: 'Scf2130',
  title: 'Malzeme Durumu',
  template: ['scf2130', 'SHS'],
  api: { read: readStatus, add: STATUS_METHOD },
  viewOnly: true,
  adaptPages(all, { hasRight }) {
    const isHidden = createHiddenColumnsTest(STATUS_METHOD, hasRight);
    for (const page of all)
      page.alanlar = page.alanlar.filter(field => !isHidden?.(valueName(field.fieldname)));
  },
  components: { bar: ProductBar },
  rules: [{ on: 'press:secenekler', run: (_, __, { value }) => ({ recordToLoad: value }) }],
});

const styles = StyleSheet.create({
  bar: { padding: 12, gap: 6, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  code: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
});
