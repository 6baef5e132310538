/*
 * Lets the user pick a customer and an address off the route, or resume such a visit that is still
 * running. A choice goes through chooseAccount, which reads the account; its addresses become
 * buttons, and a single address is opened without a tap. Both ways end in openVisit, which hands
 * over to the screen of the visit and closes this one when that reports an end. The visits passed
 * in are a snapshot, so openVisit adds those saved since.
 */
import { useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { type Key, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { Account, AccountRow } from '@/core/records/accounts';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { LoadFailure } from '@/shell/ScreenState';
import { Icon } from '@/ui/buttons/Icon';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { hoursAndMinutes, openVisitsOutsideRoute, type StoredVisit } from './routeDay';
import { type ValueOrReasonToShow, valueOrReason, visitsSinceLoad } from './visitRequests';

/**
 * RouteScreen passes these by name when it opens the screen, so the names must match there.
 * Without a list of visits, none are shown as running.
 */
interface Props {
  componentId: string;
  title?: string;
  allZiyaretFisleriInView?: StoredVisit[];
  gun?: string;
}

/**
 * Lets the user visit somebody who isn't on today's route: he chooses the customer and the address. Lists such visits
 * that haven't ended.
 */
export function VisitOutsideRouteScreen({
  componentId,
  title = 'Rota Dışı Ziyaret',
  allZiyaretFisleriInView: visits = [],
  gun,
}: Props) {
  const [chosen, setChosen] = useState<AccountRow | null>(null);
  // Undefined while nothing is chosen or the request is running; then either the account or the
  // reason for the failure.
  const [account, setAccount] = useState<ValueOrReasonToShow<Account>>();
  const [busy, setBusy] = useState(false);
  const running = openVisitsOutsideRoute(visits);

  /** Opens the screen of the visit. Closes this one, too, if the visit has ended. */
  async function openVisit(_key: Key, unvan: unknown, address: Key) {
    // Builds the same shape that a customer of the route has, with 0 in place of a route key. The
    // start is recognised by the address: keys are compared as text, so 12 and '12' count as
    // equal.
    const finished = await navigation.openScreen('Dag1100RotaDetay', {
      rotaCariData: {
        _key_dag_rota: 0,
        _key_scf_carikart: { _key, unvan },
        _key_scf_carikart_adresleri: { _key: address },
      },
      // Such a visit may have been started since this screen was opened.
      ziyaretBasladiFisiVarMi: openVisitsOutsideRoute([...visits, ...visitsSinceLoad.get()]).some(
        one => keyText(one._key_scf_carikart_adresleri) === keyText(address),
      ),
      gun,
    });
    // Passes the end on as this screen's own answer. If the visit is still open, the user comes
    // back to this list.
    if (finished) navigation.closeWithAnswer(componentId, true);
  }

  /** Number of the newest choice, so that a late answer for an earlier one is ignored. */
  const newestChoice = useRef(0);

  /**
   * Reads the chosen account and shows its addresses. If it has only one, opens the visit at once. null empties the
   * choice.
   */
  async function chooseAccount(row: AccountRow | null) {
    // Emptying the choice counts as well. If choice 1 is still loading when choice 2 is made, the
    // answer for 1 finds 2 here and is dropped.
    const thisChoice = ++newestChoice.current;
    setChosen(row);
    // Removes the old addresses at once, so that none of them can be tapped for the new customer.
    setAccount(undefined);
    // Must be set to false for an emptied choice too, because the dropped answer returns before it
    // would stop the spinner.
    setBusy(Boolean(row?._key));
    if (!row?._key) return;
    const answer = valueOrReason(
      await webservice.call<Account>('scf_carikart_getir', { key: row._key }, { callerShowsRefusal: true }),
    );
    if (thisChoice !== newestChoice.current) return;
    setBusy(false);
    // Stored before the visit is opened, so the address is listed when the user comes back.
    setAccount(answer);
    const addresses = ('value' in answer && answer.value?.m_adresler) || [];
    // Not if the user has gone to another screen meanwhile.
    if (addresses.length === 1 && navigation.currentComponentId() === componentId)
      await openVisit(row._key, row.unvan, addresses[0]!._key);
  }

  // Empty while loading and after a failure as well; therefore the text about a missing address
  // also checks that an account has arrived.
  const addresses = (account && 'value' in account && account.value?.m_adresler) || [];
  return (
    <View style={styles.page}>
      <NuvNavbar title={title} onBack={() => navigation.pop(componentId)} />
      <ScrollView contentContainerStyle={styles.content} keyboardShouldPersistTaps="handled">
        <NuvLookup
          label="Ziyaret edilecek cari"
          targetscreenid="scf1100"
          targetresultkey="carikartkodu"
          infofields={['unvan']}
          value={chosen}
          onChange={row => void chooseAccount(row as AccountRow | null)}
        />
        <NuvSpinner visible={busy} />
        {account && 'reason' in account ? (
          <LoadFailure text={account.reason} onRetry={() => void chooseAccount(chosen)} />
        ) : null}
        {account && 'value' in account && !addresses.length ? (
          <Text style={styles.problem}>{translate._('Carinin adresi yok.')}</Text>
        ) : null}
        {addresses.map(address => (
          <PlaceButton
            key={keyText(address._key)}
            name={address.adresadi}
            detail={[address.adres1, address.adres2, address.ilce].filter(Boolean).join(' ')}
            onPress={() => void openVisit(chosen!._key!, chosen!.unvan, address._key!)}
          />
        ))}
        {running.length ? <Text style={styles.heading}>{translate._('Devam eden ziyaretler')}</Text> : null}
        {running.map(one => (
          <PlaceButton
            key={keyText(one._key)}
            name={one.cariunvan}
            detail={hoursAndMinutes(one.saat)}
            onPress={() =>
              void openVisit(one._key_scf_carikart, one.cariunvan, one._key_scf_carikart_adresleri)
            }
          />
        ))}
      </ScrollView>
    </View>
  );
}

/**
 * Shared by addresses and running visits; the detail is the address for the former and the
 * starting time for the latter.
 */
const PlaceButton = ({ name, detail, onPress }: { name?: string; detail: string; onPress: () => void }) => (
  <Pressable
    role="button"
    onPress={onPress}
    style={({ pressed }) => [styles.place, pressed && styles.pressed]}
  >
    <Icon name="map-marker" size={26} color={colors.BUTTONDARK} />
    <View style={styles.fill}>
      <Text style={styles.name}>{name}</Text>
      <Text style={styles.detail}>{detail}</Text>
    </View>
    <Icon name="chevron-forward" size={24} color={colors.LISTGRAYDARK} />
  </Pressable>
);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  fill: { flex: 1, gap: 2 },
  content: { padding: 12, gap: 8, width: '100%', maxWidth: 800, alignSelf: 'center' },
  problem: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTERROR },
  heading: { marginTop: 12, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  place: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 12,
    borderWidth: 1,
    borderRadius: 10,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
});
