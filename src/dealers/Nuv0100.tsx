/*
 * Lets the user choose a member and offers the actions on its server that his rights allow. The
 * chosen member is the state that everything else reads: the lookup replaces it, opened screens
 * receive it as `uye`, and orders are built from it. An order passes through `give`, which enters
 * it in `running` under the member's code; as long as it stands there, a spinner takes the place
 * of the whole content.
 */
import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { addDays, today } from '@/core/days';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { hasKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import type { Member } from '@/core/records/dealers';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { toFilterEntry } from '@/framework/list/listRequest';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvDatePicker } from '@/ui/fields/NuvDatePicker';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { ownDealer } from './lists';
import { give, running, START, STOP, serverOrder } from './orders';

/**
 * One button of the page. `shown` decides whether it appears at all; a button that appears but
 * needs a member answers a tap with a warning until one is chosen.
 */
interface Step {
  /**
   * Also the React key of the button, so no two steps may share a text. It is translated only when
   * drawn.
   */
  text: string;
  icon: string;
  color: string;
  shown: boolean;
  /** Also offered where no member is chosen. */
  always?: true;
  run: () => unknown;
}

/**
 * `as const` keeps the names as literal types, so `member[name]` is checked against Member. The
 * membership date is drawn apart from these because its time is cut off at the space.
 */
const DETAILS = ['sozlesmeno', 'sunucuadresi', 'bayi', 'sunucuturu'] as const;
const UPDATE_DATE = 'Güncelleme Tarihi';

/** What a dealer does with a member's server. */
export function Nuv0100({ componentId, data: given }: { componentId: string; data?: Partial<Member> }) {
  // Holds the tapped row when the member list opens this page, otherwise {}, so fields read as
  // undefined until the lookup delivers a member. A later change of `given` has no effect.
  const [member, setMember] = useState<Partial<Member>>(given ?? {});
  const [open, setOpen] = useState(false);
  // The text of the order in progress, or undefined. `running` lives outside the component, so an
  // order given earlier is found again when the page is reopened for the same member.
  const busy = useObservable(running, all => all[member.uyekodu ?? '']?.work);
  const chosen = hasKey(member._key);
  // True for a user who belongs to a dealer. He gets neither the single start and stop nor the
  // update date; the combined stop and start depends on rights alone.
  const dealer = hasKey(data.tanimli__key_nuv_bayi);
  const may = (key: string) => zxcommon.getAuth(`gen.nuv.${key}`);

  // Builds the `run` of a step; nothing is asked or sent until the button is pressed. With
  // ('durdurma', STOP, START) the question reads "Sunucu durdurma işlemi yapılsın mı?", and after
  // a yes the stop call goes out before the start call.
  const server = (word: string, ...methods: string[]) =>
    async function run() {
      const answer = await askUser({
        type: 'Warning',
        title: 'Sunucu İşlemi',
        text: `${member.uyekodu} - ${member.firmaunvani}\n${translate._(`Sunucu ${word} işlemi yapılsın mı?`)}`,
        choices: ['Evet', 'Hayır'],
      });
      // Closing the dialog without a choice counts as a no as well.
      if (answer !== 'Evet') return;
      // `give` returns at once if this member already has an order in progress. For a list with
      // START it also notes the member on the device first, so that an interrupted start can be
      // offered again.
      await give(member, serverOrder(member, word, ...methods));
    };

  async function setUpdateDate() {
    // The box hands its day to `close`; without one the user has cancelled and nothing is sent.
    const day = await openDialog<string>(UPDATE_DATE, close => <DayBox onDay={close} />);
    const kart = { _key_nuv_uye: member._key, guncelleme_tarihi: day };
    // The method is neither START nor STOP, so the note of a server still to be started stays as
    // it is, and `give` may ask about that start afterwards.
    if (day) await give(member, { work: UPDATE_DATE, kart, methods: ['nuv_guncelleme_tarihi_gir'] });
  }

  const view = (screen: string, title: string, props: object = {}) =>
    navigation.push(screen, { title, uye: member, ...props });

  // Stopping and starting in one step needs both rights; each single step needs its own.
  const [start, stop] = [may('nuv3100.05'), may('nuv3100.06')];
  const steps: Step[] = [
    {
      text: 'Sunucu Durumu',
      icon: 'settings',
      color: 'gray',
      shown: may('nuv3100.01'),
      run: () => view('Nuv0100SunucuDurumu', 'Sunucu Durumu'),
    },
    {
      text: 'Sunucu Kayıtları',
      icon: 'list',
      color: 'gray',
      shown: may('nuv3100.10'),
      // Both logs use the same screen and differ in method and prefix. "200 LOG 000 Yedek alındı"
      // is shown as "Yedek alındı"; the database log needs its own prefix, since this one doesn't
      // occur in "200 DBLOG 000 ".
      run: () =>
        view('Nuv0100Log', 'Sunucu Kayıtları', {
          wsName: 'nuv_sunucu_kayitlari_getir',
          prefix: '200 LOG 000 ',
        }),
    },
    {
      text: 'Veritabanı Kayıtları',
      icon: 'folder',
      color: 'gray',
      shown: may('nuv3100.09'),
      run: () =>
        view('Nuv0100Log', 'Veritabanı Kayıtları', {
          wsName: 'nuv_veritabani_kayitlari_getir',
          prefix: '200 DBLOG 000 ',
        }),
    },
    {
      text: 'Durdur & Başlat',
      icon: 'sync',
      color: 'crimson',
      shown: start && stop,
      run: server('durdurma', STOP, START),
    },
    {
      text: 'Başlat',
      icon: 'enter',
      color: 'green',
      shown: !dealer && start,
      run: server('başlatma', START),
    },
    {
      text: 'Durdur',
      icon: 'exit',
      color: 'crimson',
      shown: !dealer && stop,
      run: server('durdurma', STOP),
    },
    {
      text: 'Güvenli Güncelle',
      icon: 'refresh',
      color: 'steelblue',
      shown: may('nuv3100.03'),
      run: server('güncelleme', 'nuv_sunucu_guvenli_guncelle'),
    },
    { text: UPDATE_DATE, icon: 'notifications', color: 'orange', shown: !dealer, run: setUpdateDate },
    {
      text: 'Teklif Listesi',
      icon: 'list',
      color: 'black',
      shown: may('nuv2250.00'),
      always: true,
      // The empty filter without a member is what lets this step be `always`: the offers are then
      // not narrowed to one company.
      run: () =>
        navigation.push('Nuv2250', {
          screenName: 'Nuv2250',
          listFilter: chosen ? [{ field: '_key_nuv_uye', operator: '=', value: member._key }] : [],
        }),
    },
  ];

  // The spinner also hides the lookup, so the member can't be exchanged while its order is in
  // progress.
  return (
    <View style={styles.page}>
      <NuvNavbar title="Üye Yönetimi" onBack={() => navigation.pop(componentId)} />
      {busy ? (
        <NuvSpinnerWithoutModal _text={busy} />
      ) : (
        <ScrollView contentContainerStyle={styles.content} keyboardShouldPersistTaps="handled">
          <NuvLookup
            label="Üye Kodu"
            targetscreenid="nuv1000"
            targetresultkey="uyekodu"
            filter={ownDealer().filters?.map(toFilterEntry)}
            value={chosen ? member : null}
            onChange={(_, row) => setMember((row as Partial<Member>) ?? {})}
          />
          {/* Its place is kept while nobody is chosen: no button moves under the finger. */}
          <View style={styles.titlePlace}>
            {chosen ? (
              <Pressable
                role="button"
                aria-expanded={open}
                onPress={() => setOpen(!open)}
                style={styles.title}
              >
                <Icon name={open ? 'chevron-up' : 'chevron-down'} color={colors.TEXTLIGHT} />
                <Text style={styles.titleText}>{member.firmaunvani}</Text>
              </Pressable>
            ) : null}
          </View>
          {chosen && open ? (
            <View style={styles.details}>
              {DETAILS.map(name => (
                <Text key={name} style={styles.detail}>
                  {member[name]}
                </Text>
              ))}
              <Text style={styles.detail}>{String(member.uyeliktarihi ?? '').split(' ')[0]}</Text>
            </View>
          ) : null}
          {steps
            .filter(step => step.shown)
            .map(step => (
              <NuvButton
                key={step.text}
                label={step.text}
                color={colors.PAGEBACKGROUNDLIGHT}
                style={styles.step}
                onPress={() =>
                  chosen || step.always
                    ? void step.run()
                    : infoPanel.updatePanel('Üye seçilmelidir.', 'Warning')
                }
              >
                <Icon name={step.icon} color={step.color} size={26} />
                <Text style={styles.stepText}>{translate._(step.text)}</Text>
                <Icon name="chevron-forward" size={20} />
              </NuvButton>
            ))}
        </ScrollView>
      )}
    </View>
  );
}

/** Starts at tomorrow: today's update has been. */
function DayBox({ onDay }: { onDay: (day?: string) => void }) {
  // Kept in the box until Tamam, so trying out days changes nothing outside. An empty value from
  // the picker leaves the previous day standing.
  const [day, setDay] = useState(addDays(today(), 1));
  return (
    <DialogBox
      title={UPDATE_DATE}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, onPress: () => onDay(day) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => onDay() },
      ]}
    >
      <NuvDatePicker
        label={UPDATE_DATE}
        clearable={false}
        value={day}
        onChange={value => setDay(value ?? day)}
      />
    </DialogBox>
  );
}

/**
 * `titlePlace` and `title` share the minHeight of 48: the space kept free is as high as the button
 * that fills it.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { padding: 16, gap: 10, width: '100%', maxWidth: 560, alignSelf: 'center' },
  titlePlace: { minHeight: 48 },
  title: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    borderRadius: 8,
    backgroundColor: colors.BUTTONDARK,
  },
  titleText: { flex: 1, color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold' },
  details: { gap: 4 },
  detail: { textAlign: 'center', color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT },
  step: { borderWidth: 1, borderColor: colors.BORDERCOLOR, gap: 16, minHeight: 56 },
  stepText: { flex: 1, fontSize: fonts.FONTSIZEBUTTON, fontWeight: 'bold', color: colors.TEXTDARK },
});
