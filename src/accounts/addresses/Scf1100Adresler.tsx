/*
 * Shows the addresses of one account on a map and in a list, and hands the way to a tapped one
 * over to a navigation app. The screen holds one stage, which starts as loading and is replaced by
 * what the server answers. A pin and a row lead to the same press: an address with a position
 * needs the device's position next and then the choice of an app, while one without a position
 * opens the map to pick a point. A picked point is stored first and the addresses are then read
 * again, so the screen shows what the server holds.
 */
import { useEffect, useState } from 'react';
import { FlatList, Linking, Platform, Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { Account, AccountCardAddress } from '@/core/records/accounts';
import { savedChanges } from '@/core/savedChanges';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { failureReason, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { locateDevice, type Point } from '@/platform/location';
import { LoadFailure } from '@/shell/ScreenState';
import { Icon } from '@/ui/buttons/Icon';
import { askUser } from '@/ui/dialogs/dialogs';
import { MapArea } from '@/ui/map/MapArea';
import { type Region, regionAround } from '@/ui/map/mapState';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { appsFor, NO_POSITION, pointOf, rounded, routeLink } from './route';

/**
 * The reason exists only after a failure and the addresses only when ready, so the page has to
 * check `at` before it can use either.
 */
type Answer =
  { at: 'loading' } | { at: 'failed'; reason: string } | { at: 'ready'; addresses: AccountCardAddress[] };

async function read(cariKey: Key): Promise<Answer> {
  const outcome = await webservice.call<Account>(
    'scf_carikart_getir',
    { key: cariKey },
    { callerShowsRefusal: true },
  );
  // An account whose reply has no addresses counts as ready with an empty list, so the user reads
  // "Kayıt bulunamadı." instead of an error.
  return outcome.state === 'done'
    ? { at: 'ready', addresses: outcome.reply.result?.m_adresler ?? [] }
    : { at: 'failed', reason: failureReason(outcome) };
}

/** A picked point isn't lost to a bad network: it can be sent again. */
async function store({ _key }: AccountCardAddress, point: Point): Promise<boolean> {
  const kart = {
    _key,
    koordinat_latitude: rounded(point.latitude),
    koordinat_longitude: rounded(point.longitude),
  };
  // Goes round until the point is stored or the user gives up, with no limit on the tries. The
  // result tells `locate` whether there is anything new to load.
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

async function handOver(from: Point, address: AccountCardAddress): Promise<void> {
  const app = await pickMenuEntry('Uygulama Seçimi', appsFor(Platform.OS));
  // Leaving the menu without a choice ends the matter silently.
  if (!app) return;
  try {
    // `openURL` rejects if nothing on the device can open the link, which is how an app that isn't
    // installed is noticed.
    await Linking.openURL(routeLink(app, from, address));
  } catch (error) {
    infoPanel.updatePanel(
      `Seçtiğiniz uygulama cihazınızda bulunmuyor ya da uygulamanın gerekli izinleri verilmemiş ${error}`,
      'Error',
    );
  }
}

/** Where an account can be found, and the way there by the phone's navigation app. */
export function Scf1100Adresler({ componentId, cariKey }: { componentId: string; cariKey: Key }) {
  const [stage, setStage] = useState<Answer>({ at: 'loading' });
  /** The address for which the device looks for its own position. */
  const [busy, setBusy] = useState<AccountCardAddress>();

  const newest = useTakeLatest();

  function load() {
    // Going back to loading also takes the map off the page, so it mounts again with the new
    // addresses and works out its region anew.
    setStage({ at: 'loading' });
    return newest(read(cariKey), setStage);
  }
  // An effect may return nothing but a cleanup function, so `void` drops the promise.
  useEffect(() => void load(), [cariKey]);

  async function locate(address: AccountCardAddress) {
    if (!zxcommon.getAuth('scf.scf1100.03'))
      return infoPanel.updatePanel('Adres güncelleme yetkiniz bulunmamaktadır', 'Warning');
    // Only an address without a position gets here, so there are no coordinates of its own to
    // start from.
    const point = await navigation.openScreen<Point>('NuvMap', {
      screenName: 'NuvMap',
      title: translate._('Yeni Adres Seçimi'),
      coords: { latitude: 0, longitude: 0 },
    });
    // Without a picked point, or if storing was given up, the list stays as it is and nothing is
    // loaded.
    if (point && (await store(address, point))) await load();
  }

  async function press(address: AccountCardAddress) {
    // While the device's position is being looked for, taps on other addresses are ignored too.
    if (busy) return;
    if (!pointOf(address)) return locate(address);
    setBusy(address);
    const from = await locateDevice();
    // Cleared before the menu of apps opens, so the row no longer says that the position is being
    // fetched while the user chooses.
    setBusy(undefined);
    if (from) await handOver(from, address);
    else infoPanel.updatePanel(NO_POSITION, 'Error');
  }

  // Rows depend on `busy`, which isn't part of the list's data, so `extraData` is needed to have
  // them drawn again. `busy === item` compares objects, which works because both come from the
  // same loaded array.
  return (
    <View style={styles.page}>
      <NuvNavbar title={translate._('Cari Adresler')} onBack={() => navigation.pop(componentId)} />
      {stage.at === 'loading' ? (
        <LoadingWithRetry
          specialText={`${translate._('Cari adresleri yükleniyor')}...`}
          onRetry={() => void load()}
        />
      ) : stage.at === 'failed' ? (
        <LoadFailure text={stage.reason} onRetry={() => void load()} />
      ) : (
        <>
          <AddressMap addresses={stage.addresses} onPress={address => void press(address)} />
          <FlatList
            data={stage.addresses}
            keyExtractor={address => keyText(address._key)}
            extraData={busy}
            renderItem={({ item }) => (
              <AddressRow address={item} busy={busy === item} onPress={() => void press(item)} />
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

function AddressMap({
  addresses,
  onPress,
}: {
  addresses: AccountCardAddress[];
  onPress: (address: AccountCardAddress) => void;
}) {
  // Addresses without a position get no pin, so a pin's index isn't the index in `addresses`. If
  // the second of three has none, pin 1 is the third address; that is why each entry carries its
  // address along.
  const located = addresses.flatMap(address => {
    const point = pointOf(address);
    return point ? [{ address, ...point, title: address.adresadi ?? '' }] : [];
  });
  // Computed once per mount and then moved by the user. It stands before the early return because
  // hooks must run in the same order on every render, so `regionAround` is also called with an
  // empty list.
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
  busy,
  onPress,
}: {
  address: AccountCardAddress;
  busy: boolean;
  onPress: () => void;
}) {
  const located = Boolean(pointOf(address));
  // Empty parts are dropped before joining, so "Sanayi Sit. 9", "" and "Üsküdar" give "Sanayi Sit.
  // 9 Üsküdar" with a single space. If all are empty, the row leaves the line out.
  const place = [address.adres1, address.adres2, address.ilce].filter(Boolean).join(' ');
  const hint = busy ? 'Konumunuz alınıyor...' : located ? 'Yol tarifi' : 'Haritada konumunu seç';
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon
        name={located ? 'map-marker' : 'map-marker-off'}
        size={26}
        color={located ? colors.BUTTONDARK : colors.LISTGRAYDARK}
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
