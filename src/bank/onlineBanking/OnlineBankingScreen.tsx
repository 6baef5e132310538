import { useEffect, useRef, useState } from 'react';
import { Image, Pressable, RefreshControl, ScrollView, StyleSheet, Text, View } from 'react-native';
import { appinfo } from '@/core/appinfo';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { OnlineBank, OnlineBankAccount } from '@/core/records/bank';
import { hasRight } from '@/core/rights';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf, webservice } from '@/core/webservice';
import { BANK_AMOUNTS_RIGHT } from '@/framework/records/amountRights';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { Icon } from '@/ui/buttons/Icon';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { pickOption } from '@/ui/dialogs/dialogs';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import type { IconName } from '@/utils/images/icons';
import {
  accountTitle,
  type BankBalances,
  findBanks,
  formatBalance,
  formatBalances,
  formatTotal,
  iconFileName,
  totalsByCurrency,
  withoutBalances,
} from './onlineAccounts';

/** Stands for all branches that the user may see. */
const ALL_BRANCHES = '0';
/** Returns the name of a branch given by its key. Undefined if the user may not see it. */
const branchName = (key: string) => data.subeler.find(one => keyText(one._key) === key)?.subeadi;

/**
 * Fetches the online banks of a branch, given by its key; '0' for all branches that the user may see. Their balances
 * are those that the server has stored: it doesn't ask the banks. If that fails, the caller shows why.
 */
const fetchBanks = (branch: string): Promise<CallOutcome<OnlineBank[]>> =>
  webservice.call(
    'bcs_ebanka_hesabi_listele',
    {
      filters: '',
      sorts: '',
      params: { _key_sis_sube: BigInt(branch) },
      offset: 0,
    },
    { callerShowsRefusal: true },
  );

/**
 * Opens the list of movements and doesn't wait. `bankOrAccount`: whose movements, such as `{ _key_bcs_ebanka: key }`
 * for all accounts of a bank.
 */
function openMovements(bankOrAccount: object) {
  navigation.push('Bcs5000Hareketler', {
    mod: 'View',
    title: 'Hesap hareketleri',
    screenName: 'bcs5030',
    isDataCopy: false,
    isLookup: false,
    isMultiLookup: false,
    listFilter: [],
    paramsDefault: bankOrAccount,
  });
}

/**
 * Balances of the company's accounts at online banks. A tap opens the movements; the button at the bottom asks the
 * banks.
 */
export function OnlineBankingScreen({
  componentId,
  title = 'E-Banka',
}: {
  componentId: string;
  title?: string;
}) {
  const [banks, setBanks] = useState<readonly BankBalances[]>([]);
  const [problem, setProblem] = useState<string>();
  const [isLoading, setIsLoading] = useState(true);
  const [branch, setBranch] = useState(ALL_BRANCHES);
  const [search, setSearch] = useState('');
  /** Key of the bank whose accounts are shown. */
  const [openBank, setOpenBank] = useState<string>();
  const takeLatest = useTakeLatest();
  /** The branch to load, also for a `load` that began before the user chose it. */
  const branchToLoad = useRef(ALL_BRANCHES);

  /** Loads the balances. `asksBanks`: the server first asks the banks for new ones, which takes longer. */
  async function load({ asksBanks = false } = {}) {
    setIsLoading(true);
    setOpenBank(undefined);
    // The balances are read even if this fails, because some banks may have answered.
    if (asksBanks) await webservice.call('bcs_ebanka_guncel_verileri_al');
    await takeLatest(fetchBanks(branchToLoad.current), answer => {
      const rows = resultOf(answer) || [];
      setBanks(hasRight(BANK_AMOUNTS_RIGHT) ? rows : rows.map(withoutBalances));
      setProblem(answer.state === 'done' ? undefined : failureReason(answer));
      setIsLoading(false);
    });
  }
  useEffect(() => void load(), []);

  /** Asks the user for a branch and loads its balances. */
  async function chooseBranch() {
    const options: [string, string][] = [
      [ALL_BRANCHES, 'Yetkili Olduğum Şubeler'],
      ...data.subeler.map((one): [string, string] => [keyText(one._key), one.subeadi]),
    ];
    const chosen = await pickOption({ title: 'Şube', value: branch, options });
    if (!chosen || chosen === branch) return;
    branchToLoad.current = chosen;
    setBranch(chosen);
    void load();
  }

  /** Shows only the banks and accounts that contain this text. */
  const searchFor = (text: string) => {
    setSearch(text);
    setOpenBank(undefined);
  };
  const shownBanks = findBanks(banks, search);
  return (
    <View style={styles.page}>
      <NuvNavbar
        title={title}
        onBack={() => navigation.pop(componentId)}
        actions={[{ icon: 'options', label: 'Diğer', onPress: () => void chooseBranch() }]}
      />
      {isLoading ? (
        <LoadingWithRetry text="Hesaplar" onRetry={() => void load()} />
      ) : problem ? (
        <LoadFailure text={problem} onRetry={() => void load()} />
      ) : (
        <>
          <NuvTextInput
            label="Arama"
            hideLabel
            placeholder="Arama"
            upper={false}
            value={search}
            onChange={text => searchFor(text ?? '')}
            actions={
              search ? [{ icon: 'close', label: 'Aramayı temizle', onPress: () => searchFor('') }] : undefined
            }
            style={styles.search}
          />
          {branch === ALL_BRANCHES ? null : (
            <Text style={styles.branch}>{`${translate._('Şube')}: ${branchName(branch)}`}</Text>
          )}
          <ScrollView
            keyboardShouldPersistTaps="handled"
            refreshControl={<RefreshControl refreshing={false} onRefresh={() => void load()} />}
          >
            {shownBanks.map((bank, index) => {
              const key = keyText(bank._key);
              return (
                <BankWithAccounts
                  key={key}
                  bank={bank}
                  rowIndex={index}
                  isOpen={openBank === key}
                  onToggle={() => setOpenBank(openBank === key ? undefined : key)}
                />
              );
            })}
            {shownBanks.length ? null : <Text style={styles.empty}>{translate._('Kayıt bulunamadı.')}</Text>}
          </ScrollView>
          <View style={styles.totals}>
            {[...totalsByCurrency(banks)].map(([currency, sum]) => (
              <Text key={currency} style={styles.text}>
                <Text style={styles.strong}>{`${currency}: `}</Text>
                {formatTotal(sum)}
              </Text>
            ))}
          </View>
        </>
      )}
      <BottomBarButton>
        <NuvActionButton
          isInBottomBar
          customIcon="cloud-download"
          label="Güncel verileri al"
          onPress={() => {
            if (!isLoading) void load({ asksBanks: true });
          }}
        />
      </BottomBarButton>
    </View>
  );
}

interface BankProps {
  bank: BankBalances;
  /** Decides on the colour: every second row is darker. */
  rowIndex: number;
  isOpen: boolean;
  onToggle: () => void;
}

const ROW_COLORS = [colors.TEXTLIGHT, '#ebebeb'];
const rowColor = (rowIndex: number) => ({ backgroundColor: ROW_COLORS[rowIndex % 2] });

/** A bank's row and, if it is open, those of its accounts. */
function BankWithAccounts({ bank, rowIndex, isOpen, onToggle }: BankProps) {
  return (
    <>
      <View style={[styles.line, rowColor(rowIndex)]}>
        <Pressable
          role="button"
          aria-expanded={isOpen}
          accessibilityLabel={`${bank.aciklama}: ${translate._('Hesaplar')}`}
          onPress={onToggle}
          style={({ pressed }) => [styles.arrow, pressed && styles.pressed]}
        >
          <Icon name={isOpen ? 'chevron-down' : 'chevron-forward'} />
        </Pressable>
        <Pressable
          role="button"
          onPress={() => openMovements({ _key_bcs_ebanka: bank._key })}
          style={({ pressed }) => [styles.line, styles.fill, styles.bank, pressed && styles.pressed]}
        >
          <BankIcon name={bank.ebanka_adi} />
          <View style={styles.fill}>
            <Text style={[styles.text, styles.strong]}>{bank.aciklama}</Text>
            {bank.bakiyeler ? (
              <Text numberOfLines={2} style={styles.text}>
                {`${translate._('T.bakiye')}: ${formatBalances(bank.bakiyeler)}`}
              </Text>
            ) : null}
          </View>
        </Pressable>
      </View>
      {isOpen
        ? bank.hesaplar?.map((account, index) => (
            <AccountRow key={keyText(account._key)} account={account} rowIndex={rowIndex + 1 + index} />
          ))
        : null}
    </>
  );
}

/** By the type of the account: current account, fixed deposit, credit card. */
const ACCOUNT_ICONS: Record<string, IconName> = { 0: 'cash', 1: 'clock', 2: 'card' };

/** An account's row. A tap opens its movements. */
function AccountRow({ account, rowIndex }: { account: OnlineBankAccount; rowIndex: number }) {
  const icon = ACCOUNT_ICONS[String(account.hesapturu)];
  return (
    <Pressable
      role="button"
      onPress={() => openMovements({ _key_bcs_ebanka_hesaplar: account._key })}
      style={({ pressed }) => [styles.line, styles.account, rowColor(rowIndex), pressed && styles.pressed]}
    >
      <View style={styles.icon}>{icon ? <Icon name={icon} /> : null}</View>
      <View style={styles.fill}>
        <Text style={styles.text}>{accountTitle(account)}</Text>
        {account.bakiye === undefined ? null : (
          <Text style={styles.text}>
            <Text style={styles.strong}>{`${translate._('Bakiye')}: `}</Text>
            {formatBalance(account)}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

/** The bank's own icon, or a general one if there is none or it can't be loaded. */
function BankIcon({ name = '' }: { name?: string }) {
  const [hasNoIcon, setHasNoIcon] = useState(!appinfo.bankIconsUrl || !name);
  return (
    <View style={styles.icon}>
      {hasNoIcon ? (
        <Icon name="bank" size={30} color={colors.BUTTONDARK} />
      ) : (
        <Image
          source={{ uri: appinfo.bankIconsUrl + iconFileName(name) }}
          onError={() => setHasNoIcon(true)}
          accessibilityIgnoresInvertColors
          resizeMode="contain"
          style={styles.picture}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  search: { marginHorizontal: 12, marginTop: 12, marginBottom: 8 },
  branch: {
    paddingHorizontal: 12,
    paddingBottom: 8,
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.TEXTDARK,
  },
  fill: { flex: 1 },
  line: { minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 8 },
  bank: { paddingVertical: 6, paddingRight: 12 },
  // Indented, below the name of its bank.
  account: { paddingLeft: 56, paddingRight: 12, paddingVertical: 6 },
  arrow: { width: 48, alignSelf: 'stretch', alignItems: 'center', justifyContent: 'center' },
  icon: { width: 40, alignItems: 'center' },
  picture: { width: 36, height: 36 },
  pressed: { opacity: 0.7 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  strong: { fontWeight: 'bold' },
  empty: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  totals: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    columnGap: 16,
    padding: 12,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
});
