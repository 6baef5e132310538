import { type ReactNode, useEffect, useState } from 'react';
import { Image, Linking, Platform, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { accountReferenceOf, VIEW_MOVEMENTS_RIGHT } from '@/accounts/accountActions';
import {
  NO_DEVICE_POSITION,
  navigationAppsFor,
  positionOf,
  routeUrl,
} from '@/accounts/addresses/navigationApps';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { navigation, useScreenModel } from '@/core/navigation';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import type { Account, AccountCardAddress } from '@/core/records/accounts';
import { hasRight } from '@/core/rights';
import { isScreenAvailable } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { pushScreen } from '@/framework/list/openRecord';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import type { Params } from '@/framework/list/types';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';
import { locateDevice } from '@/platform/location';
import { storage } from '@/platform/storage';
import { LoadFailure } from '@/shell/ScreenState';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickOption, showWarningDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import type { VisitedCustomer } from './routeDay';
import { type CustomerState, useCustomer } from './useCustomer';
import { useVisit } from './useVisit';
import {
  type ActivityGroup,
  type ActivityKind,
  activities,
  activityGroups,
  balancesOf,
  type VisitActivity,
} from './visitActivities';
import { UnsentVisits } from './visitOutbox';

interface Props {
  componentId: string;
  rotaCariData: VisitedCustomer;
  ziyaretBasladiFisiVarMi?: boolean;
  /** The day in whose list the user has chosen the customer: the visit can only be saved on it. */
  gun?: string;
}

/**
 * A customer during a visit: what he owes, the way to him, and everything that can be done for him. The visit is
 * started and ended here.
 */
export function VisitScreen({ componentId, rotaCariData, ziyaretBasladiFisiVarMi = false, gun }: Props) {
  const customer = useCustomer(
    componentId,
    rotaCariData._key_scf_carikart._key,
    rotaCariData._key_scf_carikart_adresleri._key,
  );
  const { account, address } = customer;
  // Kept as long as the screen exists, also if its components are made anew: a visit can't be started twice.
  const started = useScreenModel(componentId, () => new Observable(ziyaretBasladiFisiVarMi));
  const visit = useVisit(rotaCariData, address, started, gun);

  /** Opens the form of an activity. If the user has saved something there, records it as part of the visit. */
  async function openActivity(activity: Omit<VisitActivity, 'parameters'>, parameters: Params) {
    const flags = { fromDagitim: true, isCallbackActive: true };
    const onStored = (key: unknown) =>
      void (activity.visitKind && visit.addActivity(activity.visitKind, key));
    const answer = await navigation.openScreen<{ key?: unknown }>(activity.screen, {
      mod: activity.mod ?? 'New',
      title: activity.title,
      parameters: { ...parameters, ...flags },
      ...flags,
      onRecoveredRecord: onStored,
    });
    if (answer) onStored(answer.key);
  }

  /** Ends the visit and closes the screen, unless the user leaves the question before that. */
  async function finish() {
    if (await visit.finish()) navigation.closeWithAnswer(componentId, true);
  }

  /** Returns the page's content: the customer, a spinner while he is being read, or why that failed. */
  const page = () => {
    if (!account)
      return customer.problem ? (
        <LoadFailure text={customer.problem} onRetry={customer.reload} />
      ) : (
        <LoadingWithRetry text="Rota Detay" onRetry={customer.reload} />
      );
    return (
      <>
        <ScrollView contentContainerStyle={styles.content}>
          <CustomerHeader account={account} address={address} photo={customer.balances?.row?.aws_url} />
          <UnsentVisits />
          {hasRight(ACCOUNT_AMOUNTS_RIGHT) ? <Balances customer={customer} /> : null}
          {hasRight(VIEW_MOVEMENTS_RIGHT) ? <MovementsButton account={account} /> : null}
          <Activities account={account} address={address} open={openActivity} />
          <CustomerDetails account={account} address={address} />
        </ScrollView>
        <View style={styles.bottom}>
          <NuvSpinner visible={visit.isBusy} />
          <NuvButton
            text={translate._(visit.isStarted ? 'Ziyareti Bitir' : 'Ziyarete Başla')}
            icon={visit.isStarted ? 'human-male' : 'walk'}
            color={visit.isStarted ? colors.TEXTORANGE : colors.ACTIONPOSITIVE}
            disabled={visit.isBusy}
            onPress={() => void (visit.isStarted ? finish() : visit.start())}
            style={styles.visit}
          />
        </View>
      </>
    );
  };

  return (
    <View style={styles.page}>
      <NuvNavbar title="Rota Detay" onBack={() => navigation.pop(componentId)} />
      {page()}
    </View>
  );
}

interface PhoneEntry {
  key: string;
  /** Label and number, for the menu. */
  text: string;
  number: string;
}
/** Returns the phone numbers of an address as menu entries, the mobile phone first. Missing ones are left out. */
const phonesOf = (address: AccountCardAddress | undefined): PhoneEntry[] =>
  [
    ['Cep Tel', address?.ceptel],
    ['Telefon 1', address?.telefon1],
    ['Telefon 2', address?.telefon2],
  ].flatMap(([label, number]) =>
    number ? [{ key: `phoneNum_${number}`, text: `${label}: ${number}`, number: String(number) }] : [],
  );

/**
 * Lets the user choose one of the address's phone numbers, also if there is only one, and opens the phone's dialler
 * with it. Tells him if there is none.
 */
async function callCustomer(address: AccountCardAddress | undefined): Promise<void> {
  const phones = phonesOf(address);
  if (!phones.length) return void showWarningDialog('dag00012');
  const phone = await pickMenuEntry('Cari Telefon Listesi', phones);
  if (phone) await zxcommon.getPhoneSmsMail('phone', phone.number);
}

/**
 * Lets the user choose a navigation app and opens it with the way from the device to the address. Tells him if one of
 * the two positions isn't known or the app can't be opened.
 */
async function openRoute(address: AccountCardAddress | undefined): Promise<void> {
  if (!address || !positionOf(address)) return void showWarningDialog('dag00013');
  const app = await pickMenuEntry('Rota Çiz', navigationAppsFor(Platform.OS));
  if (!app) return;
  const from = await locateDevice();
  if (!from) return void showWarningDialog(NO_DEVICE_POSITION);
  try {
    await Linking.openURL(routeUrl(app, from, address));
  } catch (error) {
    const text = 'Seçtiğiniz uygulama cihazınızda bulunmuyor ya da uygulamanın gerekli izinleri verilmemiş';
    await showWarningDialog(`${translate._(text)}\n${translate._('URL Hatası')}\n${error}`);
  }
}

/** Opens a map with the address, or tells the user that it has no position. */
function showOnMap(address: AccountCardAddress | undefined): void {
  const coords = address && positionOf(address);
  if (!coords) return void showWarningDialog('dag00013');
  navigation.push('NuvMap', { title: address.adresadi, coords, doNotShowOkIcon: true });
}

const LIGHT_BUTTON = { color: colors.BUTTONLIGHT, textColor: colors.BUTTONDARK };

/** Shows who the customer is and where, with buttons to call him and to find the way. */
function CustomerHeader({
  account,
  address,
  photo,
}: {
  account: Account;
  address?: AccountCardAddress;
  photo?: unknown;
}) {
  const place = [address?.adres1, address?.adres2, address?.ilce].filter(Boolean).join(' ');
  return (
    <View style={styles.card}>
      <View style={styles.row}>
        {photo ? (
          <Image source={{ uri: String(photo) }} style={styles.photo} accessibilityIgnoresInvertColors />
        ) : (
          <View style={[styles.photo, styles.noPhoto]}>
            <Icon name="image" size={32} color={colors.TEXTLIGHT} />
          </View>
        )}
        <View style={styles.fill}>
          <Text style={styles.name}>{account.unvan}</Text>
          <Text style={styles.small}>{`(${account.carikartkodu})`}</Text>
          <Text style={styles.small}>{place || '-'}</Text>
        </View>
        <NuvButton
          icon="phone"
          label={translate._('Ara')}
          color={colors.ACTIONPOSITIVE}
          onPress={() => void callCustomer(address)}
          style={styles.round}
        />
      </View>
      <View style={[styles.row, styles.ways]}>
        <NuvButton
          text={translate._('Haritada Göster')}
          icon="map"
          {...LIGHT_BUTTON}
          onPress={() => showOnMap(address)}
          style={[styles.way, styles.wide]}
          styleText={styles.short}
        />
        <NuvButton
          text={translate._('Rota Çiz')}
          icon="truck"
          {...LIGHT_BUTTON}
          onPress={() => void openRoute(address)}
          style={styles.way}
          styleText={styles.short}
        />
      </View>
    </View>
  );
}

/** Opens the account's movements, which tell what was bought last. Users who may see no amounts can use it, too. */
const MovementsButton = ({ account }: { account: Account }) => (
  <NuvButton
    text={translate._('Cari Hesap Hareketleri')}
    icon="list"
    {...LIGHT_BUTTON}
    style={styles.movements}
    onPress={() =>
      pushScreen(
        'Scf1110',
        { title: 'Cari Hesap Hareketleri', parameters: { dataScreen: accountReferenceOf(account) } },
        {},
      )
    }
  />
);

/**
 * Shows what the customer owes, with a filter by branch and upper operation type. "-" stands for amounts that couldn't
 * be read.
 */
function Balances({ customer }: { customer: CustomerState }) {
  const { balances, filter, operationTypes } = customer;
  const decimals = decimalsFor('para');
  const sums = balances?.row && balancesOf(balances.row);
  const amount = (value: unknown) =>
    value === undefined
      ? '-'
      : `${zxcommon.zxNumberEdit(value, decimals)} ${zxcommon.getDovizSymbol(data.anadovizadi)}`;
  const lines: [string, unknown][] = [
    ['Bakiye', sums?.balance],
    ['Vadesi Geçen Bakiye', balances?.overdue],
    ['İrs. Dahil Bakiye', sums?.withDispatchNotes],
    ['Sip. Dahil Bakiye', sums?.withOrders],
  ];
  return (
    <View style={styles.card}>
      {lines.map(([label, value], at) => (
        <View key={label} style={styles.row}>
          <Text style={[styles.fill, styles.label]}>{translate._(label)}</Text>
          <Text style={at ? styles.amount : styles.balance}>{amount(value)}</Text>
        </View>
      ))}
      {operationTypes.length ? (
        <NuvCombo
          label="Üst İşlem Türü"
          labelAtLeft
          value={filter.operationType}
          options={[
            ['', 'Hepsi'],
            ...operationTypes.map(([key, text]) => [String(key), text] as const),
            ['0', 'Tanımlanmamış'],
          ]}
          onChange={operationType => customer.changeFilter({ operationType })}
          style={styles.filter}
        />
      ) : null}
      {data.subeler.length > 1 ? (
        <NuvCombo
          label="Şube"
          labelAtLeft
          value={filter.branch}
          options={[
            ['', 'Yetkili Olduğum Şubeler'],
            ...data.subeler.map(({ _key, subeadi }) => [keyText(_key), subeadi] as const),
          ]}
          onChange={branch => customer.changeFilter({ branch })}
          style={styles.filter}
        />
      ) : null}
    </View>
  );
}

interface ActivitiesProps {
  account: Account;
  address?: AccountCardAddress;
  open: (activity: Omit<VisitActivity, 'parameters'>, parameters: Params) => Promise<void>;
}

/** Buttons for everything that the user may do for the customer. */
function Activities({ account, address, open }: ActivitiesProps) {
  const isAllowed = (right = '') => !right || hasRight(right);
  const offered = activities.filter(
    activity => isScreenAvailable(activity) && isAllowed(activity.right) && isAllowed(activity.money),
  );
  return (
    <View style={styles.card}>
      {activityGroups.filter(isScreenAvailable).map(group => (
        <ActivityGroupButton key={group.text} group={group} account={account} address={address} open={open} />
      ))}
      <View style={styles.grid}>
        {offered.map(({ parameters, ...activity }) => (
          <NuvButton
            key={activity.text}
            text={translate._(activity.text)}
            icon={activity.icon}
            onPress={() => void open(activity, parameters(account, address))}
            style={styles.work}
            styleText={styles.left}
          />
        ))}
      </View>
    </View>
  );
}

/** On the left the kind of document, which the user can change; on the right the button that opens a new one. */
function ActivityGroupButton({ group, account, address, open }: { group: ActivityGroup } & ActivitiesProps) {
  const kinds = group.kinds.filter(kind => hasRight(kind.right));
  const [storedKind, setStoredKind] = useState<string>();
  const [kindForOnce, setKindForOnce] = useState<ActivityKind>();
  useEffect(() => {
    void storage.get(group.storageName).then(text => text && setStoredKind(now => now ?? text));
  }, [group]);
  const chosen: ActivityKind | undefined =
    kindForOnce ?? kinds.find(kind => kind.turu === storedKind && !kind.isForOnce) ?? kinds[0];
  if (!chosen) return null;

  /** Lets the user choose the kind of document, and stores it on the device unless it is only for once. */
  async function pickKind() {
    const options = kinds.map(kind => [kind.turu, kind.text] as const);
    const next = await pickOption({
      title: `${translate._(group.text)} ${translate._('Türü Seçimi')}`,
      options,
      value: chosen!.turu,
    });
    if (next === undefined) return;
    const chosenForOnce = kinds.find(kind => kind.turu === next && kind.isForOnce);
    setKindForOnce(chosenForOnce);
    if (chosenForOnce) return;
    setStoredKind(next);
    await storage.set(group.storageName, next).catch(() => {});
  }
  const { parameters, kinds: _, storageName: __, ...activity } = group;
  async function begin() {
    await open(activity, { ...parameters(account, chosen!, address), turu: chosen!.slipKind });
    setKindForOnce(undefined);
  }
  return (
    <View style={styles.group}>
      <Pressable
        role="button"
        accessibilityLabel={`${translate._(group.text)} ${translate._('Türü Seçimi')}: ${translate._(chosen.text)}`}
        onPress={() => void pickKind()}
        style={({ pressed }) => [styles.kind, pressed && styles.pressed]}
      >
        <Text style={[styles.fill, styles.small]}>{translate._(chosen.text)}</Text>
        <Icon name="chevron-down" size={20} color={colors.BUTTONDARK} />
      </Pressable>
      <NuvButton
        text={translate._(group.text)}
        icon={group.icon}
        onPress={() => void begin()}
        style={styles.groupOpen}
        styleText={styles.left}
      />
    </View>
  );
}

/** Shows address, phones, region and contact persons. */
function CustomerDetails({ account, address }: { account: Account; address?: AccountCardAddress }) {
  const people = (account.m_yetkililer ?? [])
    .map(one => one.m_adsoyad ?? one._key_sis_rehber_karti?.adsoyad)
    .filter(Boolean);
  const lines: [string, unknown][] = [
    ['Adres', [address?.adres1, address?.adres2].filter(Boolean).join(' ')],
    ['İl / İlçe', [address?._key_sis_sehirler?.sehiradi, address?.ilce].filter(Boolean).join(' / ')],
    [
      'Tel',
      phonesOf(address)
        .map(({ number }) => number)
        .join('\n'),
    ],
    ['Bölge', address?._key_dag_bolge?.aciklama ?? address?._key_dag_bolge?.kodu],
    ['Yetkililer', people.join(', ')],
  ];
  return (
    <View style={styles.card}>
      {lines.map(
        ([label, value]): ReactNode => (
          <View key={label} style={styles.row}>
            <Text style={styles.term}>{translate._(label)}</Text>
            <Text style={[styles.fill, styles.value]}>{String(value || '-')}</Text>
          </View>
        ),
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR },
  fill: { flex: 1 },
  content: { padding: 12, gap: 12, width: '100%', maxWidth: 800, alignSelf: 'center' },
  card: {
    gap: 10,
    padding: 12,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.BORDERCOLOR,
    backgroundColor: colors.TEXTLIGHT,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  left: { textAlign: 'left' },
  short: { fontSize: fonts.FONTSIZESMALLTEXT },
  ways: { flexWrap: 'wrap' },
  way: { flexGrow: 1, borderWidth: 1, borderColor: colors.BORDERCOLOR },
  wide: { flexGrow: 2 },
  movements: { borderWidth: 1, borderColor: colors.BORDERCOLOR },
  photo: { width: 56, height: 56, borderRadius: 8 },
  noPhoto: { backgroundColor: colors.LISTGRAYDARK, alignItems: 'center', justifyContent: 'center' },
  round: { width: 52, height: 52, borderRadius: 26 },
  name: { fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  small: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  label: { fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
  balance: { fontSize: 22, fontWeight: 'bold', color: colors.ACTIONBUTTONCOLOR },
  amount: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  filter: { marginBottom: 0 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  work: { flexBasis: '48%', flexGrow: 1, minHeight: 56, justifyContent: 'flex-start' },
  group: { flexDirection: 'row' },
  kind: {
    flex: 1,
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 10,
    borderWidth: 1,
    borderColor: colors.BUTTONDARK,
    borderTopLeftRadius: 8,
    borderBottomLeftRadius: 8,
  },
  groupOpen: {
    flex: 1,
    justifyContent: 'flex-start',
    borderTopLeftRadius: 0,
    borderBottomLeftRadius: 0,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  term: { width: 84, fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  value: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  bottom: {
    padding: 8,
    backgroundColor: colors.TEXTLIGHT,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  visit: { minHeight: 56 },
});
