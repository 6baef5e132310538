import { useEffect, useState } from 'react';
import { FlatList, Linking, Platform, Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { Account, AccountCardAddress } from '@/core/records/accounts';
import { hasRight } from '@/core/rights';
import { savedChanges } from '@/core/savedChanges';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { failureReason, webservice } from '@/core/webservice';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { locateDevice, type Point } from '@/platform/location';
import { LoadFailure } from '@/shell/ScreenState';
import { Icon } from '@/ui/buttons/Icon';
import { askUser } from '@/ui/dialogs/dialogs';
import { MapArea } from '@/ui/map/MapArea';
import { type Region, regionAround } from '@/ui/map/mapState';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NO_DEVICE_POSITION, navigationAppsFor, positionOf, roundDegrees, routeUrl } from './navigationApps';

type LoadState =
  | { status: 'loading' }
  | { status: 'failed'; reason: string }
  | { status: 'ready'; addresses: AccountCardAddress[] };

/** Fetches the addresses on an account's card. After a failure the caller shows the `reason`. */
async function fetchAddresses(accountKey: Key): Promise<LoadState> {
  const outcome = await webservice.call<Account>(
    'scf_carikart_getir',
    { key: accountKey },
    { callerShowsRefusal: true },
  );
  return outcome.state === 'done'
    ? { status: 'ready', addresses: outcome.reply.result?.m_adresler ?? [] }
    : { status: 'failed', reason: failureReason(outcome) };
}

/**
 * Saves the position that the user has picked for an address, without a question before. Returns true once it is
 * stored, after showing the server's message. After a failure shows why and asks whether to try again, as often as he
 * wants; false if he gives up.
 */
async function savePosition({ _key }: AccountCardAddress, point: Point): Promise<boolean> {
  const kart: Partial<Record<keyof AccountCardAddress, unknown>> = {
    _key,
    koordinat_latitude: roundDegrees(point.latitude),
    koordinat_longitude: roundDegrees(point.longitude),
  };
  for (;;) {
    const outcome = await webservice.call(
      'scf_carikart_adresleri_guncelle',
      { kart },
      { callerShowsRefusal: true },
    );
    if (outcome.state === 'done') {
      savedChanges.reloadLists();
      if (outcome.reply.msg) infoPanel.updatePanel(outcome.reply.msg, 'Success');
      return true;
    }
    const again = await askUser({
      type: 'Warning',
      title: 'Konum kaydedilemedi',
      text: failureReason(outcome),
      choices: ['Tekrar Dene', 'Vazgeç'],
    });
    if (again !== 'Tekrar Dene') return false;
  }
}

/**
 * Lets the user choose a navigation app and opens it with the way from the device to the address, whose position must
 * be known. Shows an error if the app can't be opened.
 */
async function openNavigationApp(from: Point, address: AccountCardAddress): Promise<void> {
  const app = await pickMenuEntry('Uygulama Seçimi', navigationAppsFor(Platform.OS));
  if (!app) return;
  try {
    await Linking.openURL(routeUrl(app, from, address));
  } catch (error) {
    infoPanel.updatePanel(
      `Seçtiğiniz uygulama cihazınızda bulunmuyor ya da uygulamanın gerekli izinleri verilmemiş ${error}`,
      'Error',
    );
  }
}

/** Shows where an account's addresses are, and the way to them. */
export function AccountAddressScreen({ componentId, cariKey }: { componentId: string; cariKey: Key }) {
  const [loadState, setLoadState] = useState<LoadState>({ status: 'loading' });
  /** The address to which the user wants to go, while the device is being located. */
  const [startAddress, setStartAddress] = useState<AccountCardAddress>();

  const takeLatest = useTakeLatest();

  /** Reads the addresses, and shows them or the reason of a failure. */
  function loadAddresses() {
    setLoadState({ status: 'loading' });
    return takeLatest(fetchAddresses(cariKey), setLoadState);
  }
  useEffect(() => void loadAddresses(), [cariKey]);

  /**
   * Lets the user pick the address's position on a map, saves it and reads the addresses again. Without the right to
   * change accounts he is only told so.
   */
  async function pickPosition(address: AccountCardAddress) {
    if (!hasRight('scf.scf1100.03'))
      return infoPanel.updatePanel('Adres güncelleme yetkiniz bulunmamaktadır', 'Warning');
    const point = await navigation.openScreen<Point>('NuvMap', {
      screenName: 'NuvMap',
      title: translate._('Yeni Adres Seçimi'),
      coords: { latitude: 0, longitude: 0 },
    });
    if (point && (await savePosition(address, point))) await loadAddresses();
  }

  /**
   * Opens the way to an address in a navigation app. For an address without a position only lets the user pick that.
   * Does nothing while the device is still being located.
   */
  async function navigateTo(address: AccountCardAddress) {
    if (startAddress) return;
    if (!positionOf(address)) return pickPosition(address);
    setStartAddress(address);
    const from = await locateDevice();
    setStartAddress(undefined);
    if (from) await openNavigationApp(from, address);
    else infoPanel.updatePanel(NO_DEVICE_POSITION, 'Error');
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title={translate._('Cari Adresler')} onBack={() => navigation.pop(componentId)} />
      {loadState.status === 'loading' ? (
        <LoadingWithRetry
          specialText={`${translate._('Cari adresleri yükleniyor')}...`}
          onRetry={() => void loadAddresses()}
        />
      ) : loadState.status === 'failed' ? (
        <LoadFailure text={loadState.reason} onRetry={() => void loadAddresses()} />
      ) : (
        <>
          <AddressMap addresses={loadState.addresses} onPress={address => void navigateTo(address)} />
          <FlatList
            data={loadState.addresses}
            keyExtractor={address => keyText(address._key)}
            extraData={startAddress}
            renderItem={({ item }) => (
              <AddressRow
                address={item}
                isLocating={startAddress === item}
                onPress={() => void navigateTo(item)}
              />
            )}
            ListEmptyComponent={
              <Text style={[styles.text, styles.empty]}>{translate._('Kayıt bulunamadı.')}</Text>
            }
          />
        </>
      )}
    </View>
  );
}

/** Shows the addresses that have a position on a map; nothing if none has. */
function AddressMap({
  addresses,
  onPress,
}: {
  addresses: AccountCardAddress[];
  onPress: (address: AccountCardAddress) => void;
}) {
  const located = addresses.flatMap(address => {
    const point = positionOf(address);
    return point ? [{ address, ...point, title: address.adresadi ?? '' }] : [];
  });
  const [region, setRegion] = useState<Region>(() => regionAround(located));
  if (!located.length) return null;
  return (
    <View style={styles.map}>
      <MapArea
        region={region}
        pins={located}
        onPin={at => onPress(located[at]!.address)}
        onRegion={setRegion}
      />
    </View>
  );
}

function AddressRow({
  address,
  isLocating,
  onPress,
}: {
  address: AccountCardAddress;
  isLocating: boolean;
  onPress: () => void;
}) {
  const hasPosition = Boolean(positionOf(address));
  const place = [address.adres1, address.adres2, address.ilce].filter(Boolean).join(' ');
  const hint = isLocating ? 'Konumunuz alınıyor...' : hasPosition ? 'Yol tarifi' : 'Haritada konumunu seç';
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon
        name={hasPosition ? 'map-marker' : 'map-marker-off'}
        size={26}
        color={hasPosition ? colors.BUTTONDARK : colors.LISTGRAYDARK}
      />
      <View style={styles.fill}>
        <Text style={styles.name}>{address.adresadi}</Text>
        {place ? <Text style={styles.place}>{place}</Text> : null}
        <Text style={styles.hint}>{translate._(hint)}</Text>
      </View>
      <Icon name="chevron-forward" size={24} color={colors.LISTGRAYDARK} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  fill: { flex: 1, gap: 2 },
  map: { height: '40%', overflow: 'hidden' },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'center' },
  empty: { padding: 24 },
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 15,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  place: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  hint: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.ACTIONBUTTONCOLOR },
});
