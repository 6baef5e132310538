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
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { toFilterEntry } from '@/framework/list/listRequest';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvDatePicker } from '@/ui/fields/NuvDatePicker';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import type { IconName } from '@/utils/images/icons';
import { dealerRequest } from './dealerLists';
import {
  createServerOperation,
  runningOperations,
  runOperation,
  START_METHOD,
  STOP_METHOD,
} from './serverOperations';

interface MemberAction {
  text: string;
  icon: IconName;
  color: string;
  isShown: boolean;
  /** It can be pressed before a member is chosen. */
  worksWithoutMember?: true;
  run: () => unknown;
}

const DETAIL_FIELDS = ['sozlesmeno', 'sunucuadresi', 'bayi', 'sunucuturu'] as const;
const UPDATE_DATE = 'Güncelleme Tarihi';

/** What a dealer can do with a member's server: look at its state and logs, start, stop and update it. */
export function MemberScreen({ componentId, data: given }: { componentId: string; data?: Partial<Member> }) {
  const [member, setMember] = useState<Partial<Member>>(given ?? {});
  const [areDetailsOpen, setAreDetailsOpen] = useState(false);
  const runningTitle = useObservable(runningOperations, all => all[member.uyekodu ?? '']?.title);
  const isMemberChosen = hasKey(member._key);
  const isDealer = hasKey(data.tanimli__key_nuv_bayi);
  const mayDo = (key: string) => hasRight(`gen.nuv.${key}`);

  /**
   * Returns a function that asks the user and, if he agrees, calls these methods for the member's server. `word`: see
   * `createServerOperation`.
   */
  const confirmedOperation = (word: string, ...methods: string[]) =>
    async function run() {
      const answer = await askUser({
        type: 'Warning',
        title: 'Sunucu İşlemi',
        text: `${member.uyekodu} - ${member.firmaunvani}\n${translate._(`Sunucu ${word} işlemi yapılsın mı?`)}`,
        choices: ['Evet', 'Hayır'],
      });
      if (answer !== 'Evet') return;
      await runOperation(member, createServerOperation(member, word, ...methods));
    };

  /** Asks for the day of the next update and sends it. */
  async function askUpdateDate() {
    const day = await openDialog<string>(UPDATE_DATE, close => <UpdateDateDialog onDay={close} />);
    const kart = { _key_nuv_uye: member._key, guncelleme_tarihi: day };
    if (day) await runOperation(member, { title: UPDATE_DATE, kart, methods: ['nuv_guncelleme_tarihi_gir'] });
  }

  /** Opens another screen about the member, and doesn't wait for it. */
  const openMemberScreen = (screen: string, title: string, props: object = {}) =>
    navigation.push(screen, { title, uye: member, ...props });

  const [start, stop] = [mayDo('nuv3100.05'), mayDo('nuv3100.06')];
  const actions: MemberAction[] = [
    {
      text: 'Sunucu Durumu',
      icon: 'settings',
      color: 'gray',
      isShown: mayDo('nuv3100.01'),
      run: () => openMemberScreen('Nuv0100SunucuDurumu', 'Sunucu Durumu'),
    },
    {
      text: 'Sunucu Kayıtları',
      icon: 'list',
      color: 'gray',
      isShown: mayDo('nuv3100.10'),
      run: () =>
        openMemberScreen('Nuv0100Log', 'Sunucu Kayıtları', {
          wsName: 'nuv_sunucu_kayitlari_getir',
          prefix: '200 LOG 000 ',
        }),
    },
    {
      text: 'Veritabanı Kayıtları',
      icon: 'folder',
      color: 'gray',
      isShown: mayDo('nuv3100.09'),
      run: () =>
        openMemberScreen('Nuv0100Log', 'Veritabanı Kayıtları', {
          wsName: 'nuv_veritabani_kayitlari_getir',
          prefix: '200 DBLOG 000 ',
        }),
    },
    {
      text: 'Durdur & Başlat',
      icon: 'sync',
      color: 'crimson',
      isShown: start && stop,
      run: confirmedOperation('durdurma', STOP_METHOD, START_METHOD),
    },
    {
      text: 'Başlat',
      icon: 'enter',
      color: 'green',
      isShown: !isDealer && start,
      run: confirmedOperation('başlatma', START_METHOD),
    },
    {
      text: 'Durdur',
      icon: 'exit',
      color: 'crimson',
      isShown: !isDealer && stop,
      run: confirmedOperation('durdurma', STOP_METHOD),
    },
    {
      text: 'Güvenli Güncelle',
      icon: 'refresh',
      color: 'steelblue',
      isShown: mayDo('nuv3100.03'),
      run: confirmedOperation('güncelleme', 'nuv_sunucu_guvenli_guncelle'),
    },
    { text: UPDATE_DATE, icon: 'notifications', color: 'orange', isShown: !isDealer, run: askUpdateDate },
    {
      text: 'Teklif Listesi',
      icon: 'list',
      color: 'black',
      isShown: mayDo('nuv2250.00'),
      worksWithoutMember: true,
      run: () =>
        navigation.push('Nuv2250', {
          screenName: 'Nuv2250',
          listFilter: isMemberChosen ? [{ field: '_key_nuv_uye', operator: '=', value: member._key }] : [],
        }),
    },
  ];

  return (
    <View style={styles.page}>
      <NuvNavbar title="Üye Yönetimi" onBack={() => navigation.pop(componentId)} />
      {runningTitle ? (
        <NuvSpinnerWithoutModal _text={runningTitle} />
      ) : (
        <ScrollView contentContainerStyle={styles.content} keyboardShouldPersistTaps="handled">
          <NuvLookup
            label="Üye Kodu"
            targetscreenid="nuv1000"
            targetresultkey="uyekodu"
            filter={dealerRequest().filters?.map(toFilterEntry)}
            value={isMemberChosen ? member : null}
            onChange={(_, row) => setMember((row as Partial<Member>) ?? {})}
          />
          {/* Empty while no member is chosen, so that no button moves when one is. */}
          <View style={styles.titlePlace}>
            {isMemberChosen ? (
              <Pressable
                role="button"
                aria-expanded={areDetailsOpen}
                onPress={() => setAreDetailsOpen(!areDetailsOpen)}
                style={styles.title}
              >
                <Icon name={areDetailsOpen ? 'chevron-up' : 'chevron-down'} color={colors.TEXTLIGHT} />
                <Text style={styles.titleText}>{member.firmaunvani}</Text>
              </Pressable>
            ) : null}
          </View>
          {isMemberChosen && areDetailsOpen ? (
            <View style={styles.details}>
              {DETAIL_FIELDS.map(name => (
                <Text key={name} style={styles.detail}>
                  {member[name]}
                </Text>
              ))}
              <Text style={styles.detail}>{String(member.uyeliktarihi ?? '').split(' ')[0]}</Text>
            </View>
          ) : null}
          {actions
            .filter(step => step.isShown)
            .map(step => (
              <NuvButton
                key={step.text}
                label={step.text}
                color={colors.PAGEBACKGROUNDLIGHT}
                style={styles.step}
                onPress={() =>
                  isMemberChosen || step.worksWithoutMember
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

/** Asks for a day, beginning with tomorrow. */
function UpdateDateDialog({ onDay }: { onDay: (day?: string) => void }) {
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
