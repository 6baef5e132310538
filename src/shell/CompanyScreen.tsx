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
  forgetChoice,
  openChoice,
  type RememberedChoice,
  rememberChoice,
  rememberedChoice,
} from '@/core/login/chosenCompany';
import { type CompanyRow, fetchCompanies, formatPeriod, openCompany } from '@/core/login/companies';
import { loadLanguage } from '@/core/login/language';
import { navigation, useBackHandler } from '@/core/navigation';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { Columns, useHasLittleHeight } from '@/ui/page/columns';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { Checkbox } from './Checkbox';
import { ChoiceField } from './ChoiceField';
import { confirmAndLogout } from './confirmLeave';
import { isHotelStillOn } from './fiscalPeriodChange';
import { Logo } from './Logo';
import { LoadFailure } from './ScreenState';

interface CompanyChoice {
  company: CompanyRow;
  period: PeriodRecord | undefined;
}

/**
 * Returns the fiscal period to select first: the current one, else the company's default, else the first. Undefined if
 * there is none.
 */
const defaultPeriod = ({ donemler }: CompanyRow) =>
  findCurrentPeriod(donemler) ?? donemler.find(period => isYes(period.ontanimli)) ?? donemler[0];

/** Returns the user's default company, else the first. Undefined if there is none. */
const defaultCompany = (rows: CompanyRow[]) =>
  rows.findLast(row => row.ontanimlifirmakodu === row.firmakodu) ?? rows[0];

/**
 * Returns the company and fiscal period to select first: those chosen the last time, but the company's current period
 * if that one has ended since. If they no longer exist, the user's defaults. Undefined if there is no company.
 */
function initialChoice(rows: CompanyRow[], chosen?: RememberedChoice): CompanyChoice | undefined {
  const before = rows.find(row => sameKey(row.firmakodu, chosen?.firmakodu));
  const period = before?.donemler.find(({ _key }) => sameKey(_key, chosen?.periodKey));
  if (before && period && !hasPeriodEndedSince(chosen!.chosenOn, period)) return { company: before, period };
  const company = (period && before) ?? defaultCompany(rows);
  return company && { company, period: defaultPeriod(company) };
}

/**
 * Returns whether the company's hotel still books on the last day of this fiscal period. Undefined if the server
 * doesn't answer.
 */
const isHotelOnLastDay = ({ firmakodu: firma_kodu }: CompanyRow, { donemkodu, bitistarihi }: PeriodRecord) =>
  isHotelStillOn(bitistarihi, { firma_kodu, donem_kodu: donemkodu });

/**
 * Returns the choice with last year's fiscal period if a new one begins today and the hotel's night audit hasn't closed
 * the old one yet. Returns it unchanged on any other day, for other companies, or if the server doesn't answer. Asks
 * the user nothing.
 */
async function keepOldPeriodUntilAudit(choice: CompanyChoice): Promise<CompanyChoice> {
  const { company, period } = choice;
  const eve = addDays(today(), -1);
  const before = company.donemler.find(({ bitistarihi }) => bitistarihi === eve);
  const isNew = before && period?.baslangictarihi === today();
  return isNew && (await isHotelOnLastDay(company, before)) ? { company, period: before } : choice;
}

/**
 * Lets the user choose company and fiscal period, after the login or from the menu. With `goesOn` he has agreed to the
 * current period, which is opened at once.
 */
export function CompanyScreen({ componentId, goesOn }: { componentId: string; goesOn?: true }) {
  const [busy, setBusy] = useState('Firma - Dönem Bilgisi');
  const [rows, setRows] = useState<CompanyRow[]>([]);
  const [choice, setChoice] = useState<CompanyChoice>();
  const [remember, setRemember] = useState(false);
  const [hasNone, setHasNone] = useState(false);
  const [problem, setProblem] = useState('');
  /** Counts the attempts. What an earlier one brings is ignored, also after the user has given up. */
  const latestAttempt = useRef(0);
  useEffect(
    () => () => {
      latestAttempt.current++;
    },
    [],
  );

  /** What to repeat if the user presses the button while waiting: loading, or opening the chosen company. */
  const retry = useRef(load);

  /** Fetches the companies and selects the one that is open or remembered. */
  async function load() {
    const attempt = ++latestAttempt.current;
    retry.current = load;
    setBusy('Firma - Dönem Bilgisi');
    const language = loadLanguage();
    const read = await fetchCompanies();
    const companies = read ?? [];
    const remembered = await rememberedChoice();
    const suggested = initialChoice(companies, openChoice() ?? remembered);
    const first = suggested && !data.loginInfo ? await keepOldPeriodUntilAudit(suggested) : suggested;
    if (attempt !== latestAttempt.current) return;
    setHasNone(read?.length === 0);
    setRows(companies);
    setChoice(first);
    setRemember(Boolean(remembered));
    if (goesOn && first) return connect(first, Boolean(remembered));
    if (companies.length) {
      setBusy('Dil Paketi');
      await language;
      if (attempt !== latestAttempt.current) return;
    }
    setBusy('');
  }
  useEffect(() => {
    void load();
  }, []);

  const low = useHasLittleHeight();
  // From the menu, back returns there. After a login it asks whether to log out.
  const [fromMenu] = useState(data.loginInfo);
  const back = () => (fromMenu ? navigation.pop(componentId) : void confirmAndLogout());
  useBackHandler(() => {
    back();
    return true;
  });

  /**
   * Opens the chosen company and fiscal period, remembers or forgets the choice as the user wants, and shows the main
   * menu. If that fails, stays and shows why. Does nothing more if he gives up.
   */
  async function connect(to = choice, rememberIt = remember) {
    if (!to?.period) return infoPanel.updatePanel('Firma ve Dönem seçimi yapmalısınız!', 'Error');
    if (!(await webservice.networkState())) return setBusy('');
    const { company, period } = to;
    const attempt = ++latestAttempt.current;
    retry.current = () => connect(to, rememberIt);
    const isGivenUp = () => attempt !== latestAttempt.current;
    setProblem('');
    setBusy('Firma - Dönem Bilgisi');
    // A period chosen after its end is wanted as it is. But a hotel's New Year's Eve can still go on, and then the user
    // is asked later.
    const isOver = period.bitistarihi < today();
    const isNight = isOver && (await isHotelOnLastDay(company, period)) !== false;
    const chosen = isNight ? period.bitistarihi : today();
    const failed = await openCompany(company, period, isGivenUp, chosen);
    if (isGivenUp()) return;
    if (failed !== undefined) {
      setBusy('');
      infoPanel.removeMessage(failed);
      return setProblem(failed);
    }
    void (rememberIt ? rememberChoice(company, period) : forgetChoice()).catch(() => {});
    navigation.setRoot('Sis2100');
  }

  /** Returns the content, below a title bar if the screen was opened from the menu. */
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
    latestAttempt.current++;
    setBusy('');
  };
  if (busy) return framed(<LoadingWithRetry text={busy} onRetry={() => retry.current()} onGiveUp={giveUp} />);
  if (!choice)
    return framed(
      <LoadFailure
        text={hasNone ? 'Kullanıcınıza açık bir firma yok.' : 'Firma - Dönem bilgisi alınamadı.'}
        onRetry={load}
      >
        {fromMenu ? null : (
          <NuvButton text={translate._('Çıkış')} color={colors.ACTIONNEGATIVE} onPress={confirmAndLogout} />
        )}
      </LoadFailure>,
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
        <Checkbox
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
