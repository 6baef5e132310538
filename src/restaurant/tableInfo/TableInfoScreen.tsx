import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import { hasKey, type Key, keyNumber, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable, useObservable } from '@/core/observable';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { failureReason, resultOf } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';
import type { OrderPlace } from '@/restaurant/order/orderEntry';
import { formatWithCurrency } from '@/restaurant/shared/amounts';
import { GUEST_COUNTS } from '@/restaurant/shared/options';
import { ProblemBar } from '@/restaurant/shared/ProblemBar';
import { restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';
import type { Row, Table, TableInfo } from '@/restaurant/shared/types';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { TabBar } from '@/ui/page/TabBar';
import { ExtraCover } from './extraCover';
import {
  creditOf,
  fetchPayer,
  fetchVisits,
  PAYER_KINDS,
  type PayerKind,
  payerKindOf,
  payerName,
} from './payers';

interface Props {
  componentId: string;
  title: string;
  restaurantData: RestaurantData;
  info: TableInfo;
  /** The table with the order that is changed. Without one, an order is taken next, at `place`. */
  table?: Table;
  place?: OrderPlace & { title: string };
}

interface Payer {
  kind: PayerKind;
  key: Key;
  record?: Row;
}

const PAYER_FIELDS = PAYER_KINDS.map(kind => kind.field);

/** Waiters enter whom a table is charged to, and how many sit there. */
export function TableInfoScreen({ componentId, title, restaurantData, info, table, place }: Props) {
  const { parameters } = restaurantData;
  // The order's account or guest stays until the waiter chooses another one or clears it, even if it couldn't be
  // read.
  const [payer] = useState(() => {
    const own = payerKindOf(info, parameters.prefersGuestCard);
    return new Observable<Payer>({ kind: own, key: info[own.field] });
  });
  const { kind, key, record } = useObservable(payer);
  const unresolved = useRef('');
  // Some companies want the guests of a new table counted: there nothing is preselected.
  const isCounted = parameters.needsGuestCount && place?.kind === 'table';
  const [guests, setGuests] = useState(isCounted ? '-' : String(Number(info.kisisayisi) || 1));
  const [note, setNote] = useState(info.masanotu ?? '');
  const [problem, setProblem] = useState('');
  const [isSaving, setSaving] = useState(false);
  const [opened] = useState(typed);
  const isTouched = (...names: (keyof TableInfo)[]) =>
    names.some(name => !sameKey(typed()[name], opened[name]));
  const [cover] = useState(() => table && new ExtraCover(appServices, restaurantData, table));
  const leave = useLeaveWithConfirmation(
    componentId,
    () => !!table && isTouched(...PAYER_FIELDS, 'masanotu', 'kisisayisi'),
  );
  // Over the counter somebody always pays: what nobody pays for has a slip of its own.
  const isSale = place?.kind === 'counter';
  const tabs = PAYER_KINDS.filter(
    one => appServices.userSettings().hasRight(one.right) && !(isSale && one.field === '_key_rst_odenmez'),
  );

  useEffect(() => {
    void cover?.load();
    if (hasKey(info[kind.field]) && appServices.userSettings().hasRight(kind.right))
      void fetchPayer(appServices, kind.field, key).then(
        found => sameKey(payer.get().key, key) && payer.set({ kind, key, record: found ?? undefined }),
      );
    // Only the one that the order came with is read here: what is chosen later is a whole record already.
  }, []);

  /** Ignores the answer of a search that began before the waiter changed from accounts to guests, for example. */
  const choose = (row: Row | undefined, of = kind) =>
    of === payer.get().kind && payer.set({ kind: of, key: row?._key ?? 0, record: row });
  const change = (next: PayerKind) => next !== kind && payer.set({ kind: next, key: 0 });

  function typed(): TableInfo {
    const now = payer.get();
    const keyIn = (field: PayerKind['field']) => (field === now.kind.field ? keyNumber(now.key) : 0);
    return {
      _key_scf_carikart: keyIn('_key_scf_carikart'),
      _key_ote_poskarti: keyIn('_key_ote_poskarti'),
      _key_rst_odenmez: keyIn('_key_rst_odenmez'),
      masanotu: note,
      kisisayisi: Number(guests) || 0,
    };
  }
  async function takeOrder() {
    const next = { ...place, info: typed(), closes: componentId };
    if (!(await navigation.openScreen<boolean>('Rst1000MasaDetay', next))) return;
    // That was a sale over the counter: the next guest isn't charged to this one's account.
    choose(undefined);
    setNote('');
    setGuests('1');
  }
  async function store({ _key_rst_salon, order }: Table) {
    const { _key } = order!;
    const read = await restaurantCalls(appServices).fetchHallOrders(_key_rst_salon);
    const now = resultOf(read)?.__siparisler?.find(one => sameKey(one._key, _key));
    // The server stores all fields at once, so those that weren't touched here go back as a colleague has left them.
    const theirs = now && {
      ...(!isTouched(...PAYER_FIELDS) &&
        Object.fromEntries(PAYER_FIELDS.map(name => [name, keyNumber(now[name])]))),
      ...(!isTouched('masanotu') && { masanotu: now.masanotu ?? '' }),
      ...(!isTouched('kisisayisi') && { kisisayisi: Number(now.kisisayisi) || 1 }),
    };
    // Before the number of guests, which tells whether it still has to be charged.
    const covered = now && (await cover?.chargeNewGuests(typed().kisisayisi, Number(now.kisisayisi) || 1));
    if (covered && 'problem' in covered) return setProblem(covered.problem);
    const outcome =
      read.state === 'unknown'
        ? read
        : await restaurantCalls(appServices).saveTableInfo(_key, { ...typed(), ...theirs });
    if (outcome.state !== 'done')
      return setProblem(failureReason(outcome, 'Yanıt gelmedi, tekrar deneyiniz.'));
    const more = covered && toBigOrZero(covered.sum).gt(0);
    const charged = more ? [`${translate._('Küver eklendi:')} ${formatWithCurrency(covered.sum)}`] : [];
    appServices.showMessage([...charged, 'Masa bilgisi kaydedildi.'], 'Success');
    navigation.pop(componentId);
  }
  async function save() {
    setSaving(true);
    setProblem('');
    await appServices.waitForLookups();
    if (unresolved.current) setProblem(UNRESOLVED_CODE);
    else await (table ? store(table) : takeOrder());
    setSaving(false);
  }

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      <TabBar
        tabs={tabs.map(one => ({ key: one.field, label: one.title }))}
        selected={kind.field}
        onSelect={field => change(PAYER_KINDS.find(one => one.field === field)!)}
      />
      <ScrollView contentContainerStyle={styles.page} keyboardShouldPersistTaps="handled">
        <NuvCombo
          label="Kişi Sayısı"
          readonly={isSaving}
          options={isCounted ? [['-', '-'], ...GUEST_COUNTS] : GUEST_COUNTS}
          value={guests}
          onChange={setGuests}
        />
        {cover ? (
          <ExtraCoverSwitch
            cover={cover}
            more={Number(guests) - (Number(info.kisisayisi) || 1)}
            readonly={isSaving}
          />
        ) : null}
        <NuvLookup
          key={kind.field}
          label="Kart No"
          readonly={isSaving || !tabs.includes(kind)}
          targetscreenid={kind.targetscreenid}
          targetresultkey={kind.targetresultkey}
          value={record ?? key}
          onChange={(_, row) => choose(row, kind)}
          onUnresolved={(typed = '') => {
            if (unresolved.current) setProblem('');
            unresolved.current = typed;
          }}
        />
        <View>
          <Text style={styles.label}>{translate._('Adı Soyadı')}</Text>
          <Text style={styles.name}>{payerName(kind, record, parameters) || '-'}</Text>
        </View>
        {parameters.showsInfoDetails ? (
          <>
            <NuvTextInput
              label="Masa Notu"
              kind="note"
              readonly={isSaving}
              value={note}
              onChange={text => setNote(text ?? '')}
            />
            <PayerDetails kind={kind} record={record} />
          </>
        ) : null}
      </ScrollView>
      <ProblemBar text={problem} />
      <View style={styles.foot}>
        <NuvButton
          text={translate._('Kaydet')}
          icon="checkmark"
          color={colors.ACTIONPOSITIVE}
          disabled={isSaving}
          onPress={() => void save()}
        />
      </View>
    </View>
  );
}

/** Whoever joins a table with a cover pays it, too. Whether those who leave have had theirs only the waiter knows. */
function ExtraCoverSwitch({ cover, more, readonly }: { cover: ExtraCover; more: number; readonly: boolean }) {
  const isWanted = useObservable(cover.isWanted);
  const hasCover = toBigOrZero(useObservable(cover.amountPerGuest)).gt(0);
  if (hasCover && more < 0)
    return (
      <Text style={styles.label}>
        {translate._('Küver azalmaz: gerekirse masada iptal edip yeniden ekleyin.')}
      </Text>
    );
  const sum = cover.amountFor(more);
  if (!toBigOrZero(sum).gt(0)) return null;
  const label = `${translate._('Küver')}: ${more} ${translate._('kişi daha')}, ${formatWithCurrency(sum)}`;
  return (
    <NuvSwitch label={label} readonly={readonly} value={isWanted} onChange={on => cover.isWanted.set(on)} />
  );
}

/** The balance and limit of the chosen account or guest, and how often he was here. */
function PayerDetails({ kind, record }: { kind: PayerKind; record?: Row }) {
  const [account, setAccount] = useState<Row>();
  const [visits, setVisits] = useState({ last: '', count: '' });
  const behind = kind.field === '_key_rst_odenmez' ? record?._key_scf_carikart : undefined;
  useEffect(() => {
    let isOver = false;
    setVisits({ last: '', count: '' });
    setAccount(undefined);
    const key = kind.field === '_key_rst_odenmez' ? behind : record?._key;
    const field = kind.field === '_key_rst_odenmez' ? '_key_scf_carikart' : kind.field;
    if (hasKey(key)) {
      void fetchVisits(appServices, field, key).then(found => isOver || setVisits(found));
      if (behind)
        void fetchPayer(appServices, '_key_scf_carikart', behind).then(
          found => isOver || setAccount(found ?? undefined),
        );
    }
    return () => {
      isOver = true;
    };
  }, [kind, record, behind]);
  const credit = account ? creditOf('_key_scf_carikart', account) : creditOf(kind.field, record);
  const isAccount = Boolean(account) || kind.field === '_key_scf_carikart';
  // Who may not see the balance doesn't see what is left of the limit either: one could be reckoned from the other.
  const seesBalance = !isAccount || hasRight(ACCOUNT_AMOUNTS_RIGHT);
  const rows: [string, string][] = [
    ...(seesBalance ? [['Bakiye', formatNumber(credit.balance, 2)] satisfies [string, string]] : []),
    ['Limit', formatNumber(credit.limit, 2)],
    ...(seesBalance ? [['Kalan', formatNumber(credit.left, 2)] satisfies [string, string]] : []),
    ['Son Geliş', formatDay(visits.last)],
    ['Toplam Geliş', visits.count || '0'],
  ];
  return (
    <View>
      {rows.map(([name, value]) => (
        <View key={name} style={styles.row}>
          <Text style={styles.label}>{translate._(name)}</Text>
          <Text style={styles.value}>{value}</Text>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  page: { padding: 16, gap: 12 },
  label: { fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
  name: { fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  row: {
    minHeight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    borderBottomWidth: 1,
    borderColor: '#DDDDDD',
  },
  value: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  foot: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
