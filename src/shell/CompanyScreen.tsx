import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data, type PeriodRecord } from '@/core/data';
import { addDays, today } from '@/core/days';
import { findCurrentPeriod, hasPeriodEndedSince } from '@/core/fiscalPeriod';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import {
  type CompanyRow,
  fetchCompanies,
  forgetChoice,
  formatPeriod,
  loadLanguage,
  openCompany,
  type RememberedChoice,
  rememberChoice,
  rememberedChoice,
} from '@/core/login';
import { navigation, useBackHandler } from '@/core/navigation';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { Columns, useHasLittleHeight } from '@/ui/page/columns';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { Mark } from './Checkbox';
import { ChoiceField } from './ChoiceField';
import { askToLeave } from './confirmLeave';
import { isLastNight } from './fiscalPeriodChange';
import { Logo } from './Logo';
import { Failed } from './ScreenState';

interface Choice {
  company: CompanyRow;
  period: PeriodRecord | undefined;
}

/** Next year's books can be the company's default before it has begun. */
const defaultPeriod = ({ donemler }: CompanyRow) =>
  findCurrentPeriod(donemler) ?? donemler.find(period => isYes(period.ontanimli)) ?? donemler[0];

const defaultCompany = (rows: CompanyRow[]) =>
  rows.findLast(row => row.ontanimlifirmakodu === row.firmakodu) ?? rows[0];

/** The company and period to begin with: the ones in use or remembered, as far as they are still offered. */
function firstChoice(rows: CompanyRow[], chosen?: RememberedChoice): Choice | undefined {
  const before = rows.find(row => sameKey(row.firmakodu, chosen?.firmakodu));
  const period = before?.donemler.find(({ _key }) => sameKey(_key, chosen?.periodKey));
  if (before && period && !hasPeriodEndedSince(chosen!.chosenOn, period)) return { company: before, period };
  const company = (period && before) ?? defaultCompany(rows);
  return company && { company, period: defaultPeriod(company) };
}

/** Whether a company's hotel still books on the last day of these books. */
const isOpenAtNight = ({ firmakodu: firma_kodu }: CompanyRow, { donemkodu, bitistarihi }: PeriodRecord) =>
  isLastNight(bitistarihi, { firma_kodu, donem_kodu: donemkodu });

/** Who comes to a hotel's desk after midnight on New Year goes on in the old books until the night's audit. */
async function untilAudit(choice: Choice): Promise<Choice> {
  const { company, period } = choice;
  const eve = addDays(today(), -1);
  const before = company.donemler.find(({ bitistarihi }) => bitistarihi === eve);
  const isNew = before && period?.baslangictarihi === today();
  return isNew && (await isOpenAtNight(company, before)) ? { company, period: before } : choice;
}

/** Whoever changes the company begins with the one in use. */
const inUse = () =>
  data.loginInfo
    ? {
        firmakodu: data.firma_kodu,
        periodKey: data.donemler.find(({ donemkodu }) => donemkodu === data.donem_kodu)?._key,
        chosenOn: data.periodChosen,
      }
    : undefined;

/** @param goesOn the user has agreed to the present books: they are opened at once */
export function Sis2101({ componentId, goesOn }: { componentId: string; goesOn?: true }) {
  const [busy, setBusy] = useState('Firma - Dönem Bilgisi');
  const [rows, setRows] = useState<CompanyRow[]>([]);
  const [choice, setChoice] = useState<Choice>();
  const [remember, setRemember] = useState(false);
  const [hasNone, setHasNone] = useState(false);
  const [problem, setProblem] = useState('');
  /** What an earlier try brings is nobody's any more, also when whoever waited has turned back. */
  const newest = useRef(0);
  useEffect(
    () => () => {
      newest.current++;
    },
    [],
  );

  /** What is waited for now. Asking for the texts anew must not open a company that nobody has chosen yet. */
  const again = useRef(load);

  async function load() {
    const mine = ++newest.current;
    again.current = load;
    setBusy('Firma - Dönem Bilgisi');
    const language = loadLanguage();
    const read = await fetchCompanies();
    const companies = read ?? [];
    const remembered = await rememberedChoice();
    const usual = firstChoice(companies, inUse() ?? remembered);
    const first = usual && !data.loginInfo ? await untilAudit(usual) : usual;
    if (mine !== newest.current) return;
    setHasNone(read?.length === 0);
    setRows(companies);
    setChoice(first);
    setRemember(Boolean(remembered));
    if (goesOn && first) return connect(first, companies, Boolean(remembered));
    if (companies.length) {
      setBusy('Dil Paketi');
      await language;
      if (mine !== newest.current) return;
    }
    setBusy('');
  }
  useEffect(() => {
    data.isPanelAvailable = true;
    void load();
  }, []);

  const low = useHasLittleHeight();
  // Opened from the menu, back returns to it; after the login there is only the way out.
  const [fromMenu] = useState(data.loginInfo);
  const back = () => (fromMenu ? navigation.pop(componentId) : void askToLeave());
  useBackHandler(() => {
    back();
    return true;
  });

  async function connect(to = choice, among = rows, remembers = remember) {
    if (!to?.period) return infoPanel.updatePanel('Firma ve Dönem seçimi yapmalısınız!', 'Error');
    if (!(await webservice.networkState())) return setBusy('');
    const { company, period } = to;
    const mine = ++newest.current;
    again.current = () => connect(to, among, remembers);
    const isGivenUp = () => mine !== newest.current;
    setProblem('');
    setBusy('Firma - Dönem Bilgisi');
    // Who chooses books after their end wants just these, but not a hotel's desk on their last night.
    const isOver = period.bitistarihi < today();
    const isNight = isOver && (await isOpenAtNight(company, period)) !== false;
    const chosen = isNight ? period.bitistarihi : today();
    const failed = await openCompany(company, period, among, isGivenUp, chosen);
    if (isGivenUp()) return;
    if (failed !== undefined) {
      setBusy('');
      infoPanel.removeMessage(failed);
      return setProblem(failed);
    }
    void (remembers ? rememberChoice(company, period) : forgetChoice()).catch(() => {});
    navigation.setRoot('Sis2100');
  }

  const framed = (content: ReactNode) =>
    fromMenu ? (
      <View style={styles.whole}>
        <NuvNavbar title="Firma - Dönem" onBack={back} />
        {content}
      </View>
    ) : (
      content
    );
  const giveUp = () => {
    newest.current++;
    setBusy('');
  };
  if (busy) return framed(<LoadingWithRetry text={busy} onRetry={() => again.current()} onGiveUp={giveUp} />);
  if (!choice)
    return framed(
      <Failed
        text={hasNone ? 'Kullanıcınıza açık bir firma yok.' : 'Firma - Dönem bilgisi alınamadı.'}
        onRetry={load}
      >
        {fromMenu ? null : (
          <NuvButton text={translate._('Çıkış')} color={colors.ACTIONNEGATIVE} onPress={askToLeave} />
        )}
      </Failed>,
    );
  return framed(
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
      <View style={[styles.form, low && styles.wide]}>
        <Logo />
        {fromMenu ? null : (
          <Text role="heading" style={styles.title}>
            {translate._('Firma - Dönem')}
          </Text>
        )}
        <Columns isWide={low}>
          <ChoiceField
            label={translate._('Firma')}
            icon="cloud-sync"
            options={rows.map(row => [row.firmakodu, row.firmaadi] as const)}
            value={choice.company.firmakodu}
            onChange={firmakodu => {
              const company = rows.find(row => row.firmakodu === firmakodu)!;
              setChoice({ company, period: defaultPeriod(company) });
            }}
          />
          <ChoiceField
            label={translate._('Dönem')}
            icon="calendar-sync"
            options={choice.company.donemler.map(
              period => [keyText(period._key), formatPeriod(period)] as const,
            )}
            value={keyText(choice.period?._key)}
            onChange={key =>
              setChoice({
                ...choice,
                period: choice.company.donemler.find(({ _key }) => sameKey(_key, key)),
              })
            }
          />
        </Columns>
        <Mark
          label={translate._('Firma - Dönem Hatırla')}
          on={remember}
          onPress={() => setRemember(!remember)}
        />
        <Text role="alert" style={styles.problem}>
          {translate._(problem)}
        </Text>
        <NuvButton
          text={translate._('Bağlan')}
          testID="connect"
          color={colors.ACTIONPOSITIVE}
          onPress={() => connect()}
          style={styles.button}
        />
      </View>
    </ScrollView>,
  );
}

const styles = StyleSheet.create({
  whole: { flex: 1 },
  page: { flexGrow: 1, justifyContent: 'center', padding: 20, paddingBottom: 40 },
  form: { width: '100%', maxWidth: 420, alignSelf: 'center' },
  wide: { maxWidth: 800 },
  title: {
    fontSize: fonts.FONTSIZEHEADERTEXT,
    fontWeight: 'bold',
    color: colors.BUTTONDARK,
    textAlign: 'center',
    paddingBottom: 12,
  },
  problem: {
    minHeight: 28,
    paddingTop: 8,
    color: colors.TEXTERROR,
    fontSize: fonts.FONTSIZETEXT,
    textAlign: 'center',
  },
  button: { minHeight: 52, marginTop: 8 },
});
