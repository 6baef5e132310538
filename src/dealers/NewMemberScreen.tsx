/*
 * Takes a would-be member's code, company name and tax number and reports whether they would be
 * accepted. What is typed gathers in one `entry` state. The button runs `check`, which first looks
 * for members with that code on the server and then hands the entry and the outcome to
 * `findProblem`. The first broken rule goes to the info panel; an entry without problems leads to
 * the closing dialog.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { listArguments, webservice } from '@/core/webservice';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { showWarningDialog } from '@/ui/dialogs/dialogs';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { FieldChain } from '@/ui/fields/FieldChain';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { findProblem, type MemberKind, type NewMember, TAX_NUMBERS, toMemberCode } from './newMember';

/**
 * The kind is filled from the start, so `TAX_NUMBERS[entry.kind]` finds a row on the first render.
 */
const EMPTY: NewMember = { uyekodu: '', firmaunvan: '', kind: 'kurulus', vergino: '' };
/**
 * `findProblem` enforces these limits and the code field's maxLength repeats the 15, so they must
 * change together. Each line doubles as a React key and has to be unique.
 */
const CODE_RULES = [
  'Üye kodu;',
  '- En az 5, en fazla 15 karakterden oluşmalıdır.',
  '- Sayı ile başlamamalıdır.',
  '- Türkçe karakter içermemelidir.',
];

/**
 * Checks whether a company can become a member, and tells the user. It stores nothing: a member is entered at the
 * dealer's desk.
 */
export function NewMemberScreen({
  componentId,
  title = 'Yeni Üye',
}: {
  componentId: string;
  title?: string;
}) {
  const [entry, setEntry] = useState(EMPTY);
  const [busy, setBusy] = useState(false);
  // Merges into the newest state, not the rendered one, so two changes before a render don't undo
  // each other.
  const set = (part: Partial<NewMember>) => setEntry(now => ({ ...now, ...part }));
  // The kind is left out because it is never empty: counting it would make an untouched form look
  // filled in.
  const leave = useLeaveWithConfirmation(componentId, () =>
    Boolean(entry.uyekodu || entry.firmaunvan || entry.vergino),
  );
  // Follows the kind: 'sahis' gives TCKN with 11 digits. The combo empties `vergino` on a change,
  // so no 10-digit number stays behind under the other label.
  const { label, length } = TAX_NUMBERS[entry.kind];

  /** Asks the server whether the code is taken, checks the input and tells the user the result. */
  async function check() {
    setBusy(true);
    // The code is looked up in small letters: a typed ICECEK1 is sent as icecek1.
    const answer = await webservice.call<unknown[]>(
      'nuv_uye_listele',
      listArguments({
        filters: [{ field: 'uyekodu', operator: '=', value: toMemberCode(entry.uyekodu) }],
        params: {},
      }),
    );
    // Comes before the state is looked at, so the button works again after a failed call too.
    setBusy(false);
    if (answer.state !== 'done') return;
    // `entry` belongs to the render in which the button was pressed, so the query and the rules
    // judge the same input even if the user types on meanwhile.
    const problem = findProblem(entry, Boolean(answer.reply.result?.length), data.kullaniciDict?.eposta);
    if (problem) infoPanel.updatePanel(problem, 'Warning');
    else
      await showWarningDialog(
        'Bilgiler uygun. Kayıt buradan yapılamaz: üyenin bayi masasında girilmesi gerekir.',
      );
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title={title} onBack={leave} />
      <ScrollView contentContainerStyle={styles.form} keyboardShouldPersistTaps="handled">
        <View style={styles.notice}>
          {CODE_RULES.map(line => (
            <Text key={line} style={styles.text}>
              {translate._(line)}
            </Text>
          ))}
        </View>
        <FieldChain>
          <NuvTextInput
            label="Üye Kodu"
            order={0}
            upper={false}
            maxLength={15}
            value={entry.uyekodu}
            onChange={text => set({ uyekodu: text ?? '' })}
          />
          <NuvTextInput
            label="Firma Ünvan"
            order={1}
            value={entry.firmaunvan}
            onChange={text => set({ firmaunvan: text ?? '' })}
          />
          <NuvTextInput label="Masa Üstü Kullanıcı Sayısı" readonly value="3" onChange={() => {}} />
          <NuvTextInput label="Mobil Kullanıcı Sayısı" readonly value="3" onChange={() => {}} />
          <NuvCombo<MemberKind>
            label="Firma Türü"
            options={[
              ['kurulus', '- Kuruluş Firması -'],
              ['sahis', '- Şahıs Firması -'],
            ]}
            value={entry.kind}
            onChange={kind => set({ kind, vergino: '' })}
          />
          <NuvTextInput
            label={label}
            kind="digits"
            order={2}
            maxLength={length}
            value={entry.vergino}
            onChange={text => set({ vergino: (text ?? '').trim() })}
          />
        </FieldChain>
      </ScrollView>
      <NuvButton
        text={translate._('Kaydet')}
        testID="Kaydet"
        color={colors.ACTIONPOSITIVE}
        disabled={busy}
        onPress={() => void check()}
        style={styles.save}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  form: { padding: 16, width: '100%', maxWidth: 560, alignSelf: 'center' },
  notice: { backgroundColor: '#FFF4D6', borderRadius: 8, padding: 12, marginBottom: 12, gap: 2 },
  text: { color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT },
  save: { minHeight: 52, margin: 8 },
});
