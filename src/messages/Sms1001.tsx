/*
 * Shows a form that sends one SMS through sis_sms_gonder and keeps its text as a draft until the
 * server confirms it. `load` fetches the senders, the credit and the draft together, and the form
 * replaces the loading view once `senders` is set. `write` stores each edit, and `send` stores the
 * text once more before the call, with the number it is about to reach. The ref `reached` links
 * these steps: it holds the number of a try whose outcome is unknown, goes into the draft, and
 * makes the next `send` to that number ask first.
 */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import type { Key } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { PhoneBookRow } from '@/core/records/system';
import { translate } from '@/core/translate';
import { failureReason, mayBeCarriedOut, resultOf, webservice } from '@/core/webservice';
import { messageDrafts } from '@/framework/sending/messageDrafts';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { confirmDiscard, useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { numberFor, type Recipient, smsNumber, typedNumber } from './number';

/**
 * Limits the message field and feeds the counter under it: 30 characters show 130/160.
 */
const LENGTH = 160;
const TWICE = 'Önceki mesaj gönderilmiş olabilir. Yine de gönderilsin mi?';
const AGAIN = ['Tekrar Gönder', 'Vazgeç'] as const;

interface Props extends Recipient {
  componentId: string;
  firmaAdi?: string;
  cariKartKey?: Key;
  _key_shy_servisformu?: Key;
}

async function read<T>(method: string): Promise<T | undefined> {
  const query = { filters: [], sorts: [], params: {}, limit: 500, offset: 0 };
  return resultOf(await webservice.call<T>(method, query));
}

/** One SMS, sent by the ERP server. */
export function Sms1001({ componentId, _key_shy_servisformu, ...props }: Props) {
  const [senders, setSenders] = useState<string[]>();
  const [credit, setCredit] = useState('');
  const [sender, setSender] = useState<string>();
  // Picking from the phone book replaces all three values together, while typing changes only the
  // number. The draft's name comes from the props, so it stays the same in both cases.
  const [to, setTo] = useState({
    number: numberFor(props),
    company: props.firmaAdi ?? '',
    card: props.cariKartKey,
  });
  const [message, setMessage] = useState('');
  const [sending, setSending] = useState(false);
  /** Whom an earlier try may have reached whose answer got lost. */
  const reached = useRef('');
  // A ref and not state, because a `load` that is still waiting has to see what another one has
  // set meanwhile.
  const begun = useRef(false);
  /** What was written to one customer is never offered to another: many have no number yet, some share one. */
  const name = `sms ${numberFor(props)} ${props.firmaAdi ?? ''}`;
  const leave = useLeaveWithConfirmation(
    componentId,
    // On its way it is kept, and whoever leaves is told what came of it.
    () => !sending && message.trim() !== '',
    async () => {
      const drops = await confirmDiscard(
        reached.current
          ? 'Mesajınızın gönderildiği kesin değil. Çıkmak istiyor musunuz?'
          : 'Yazdığınız mesaj gönderilmedi. Çıkmak istiyor musunuz?',
      );
      // Empties the text but passes on the number in doubt, as discarding a text doesn't settle
      // whether it was sent.
      if (drops) void messageDrafts.save(name, '', reached.current);
      return drops;
    },
  );

  function write(text: string) {
    setMessage(text);
    void messageDrafts.save(name, text, reached.current);
  }

  async function load() {
    const [rows, account, left] = await Promise.all([
      read<{ originator?: string }[]>('msj_params_listele'),
      read<{ smskontor?: unknown }>('msj_params_getir'),
      messageDrafts.get(name),
    ]);
    // Answers of another try come too late: somebody writes already.
    if (begun.current) return;
    // Stays false if the senders couldn't be fetched, so that the answers of another try still
    // count.
    begun.current = !!rows;
    // The first row holds all sender names, separated by tabs: 'A\tB' gives A and B, with A
    // preselected. The check avoids splitting an empty string, which would give one nameless
    // sender.
    const written = rows?.[0]?.originator;
    const names = written ? written.split('\t') : [];
    // A missing credit and a credit of 0 both leave the field empty.
    setCredit(String(account?.smskontor || ''));
    setSender(names[0]);
    setSenders(names);
    if (!left) return;
    // Takes the current text and not the one from when `load` began, so that anything typed in
    // between wins over the draft.
    setMessage(written => written || left.text);
    reached.current = left.reached;
  }
  useEffect(() => void load(), []);

  async function pick() {
    const card = await navigation.openScreen<PhoneBookRow>('Sis4800', {
      screenName: 'Sis4800',
      isLookup: true,
      pageType: 'LOOKUP',
    });
    // Without a chosen card the recipient stays as it was.
    if (card) setTo({ number: smsNumber(card.ceptelno), company: data.firma_adi, card: card._key });
  }

  async function send() {
    // Asks only if the number in doubt is the one in the field now; another number is sent to
    // straight away. Any answer but the first choice stops here, before anything is locked or
    // stored.
    if (
      reached.current &&
      reached.current === to.number &&
      (await askUser({ type: 'Warning', title: 'Uyarı!', text: TWICE, choices: AGAIN })) !== AGAIN[0]
    )
      return;
    setSending(true);
    // Awaited before the call, so that the draft already names the number if the app is closed
    // while the message is on its way.
    await messageDrafts.save(name, message, to.number);
    // The two keys are left out when undefined, so the server gets them only where the message
    // belongs to a customer card or a service form.
    const params = {
      gonderen: sender,
      cepTelNo: typedNumber(to.number),
      mesaj: message,
      ...(to.card !== undefined && { cariKartKey: to.card }),
      ...(_key_shy_servisformu !== undefined && { _key_shy_servisformu }),
    };
    const answer = await webservice.call('sis_sms_gonder', { params }, { callerShowsRefusal: true });
    setSending(false);
    if (answer.state === 'done') {
      // Saved without a number, since nothing is in doubt after a confirmed send.
      void messageDrafts.save(name, '');
      await askUser({ type: 'Success', title: 'SMS Gönderildi', text: 'BAŞARILI', choices: ['Tamam'] });
      navigation.pop(componentId);
      return;
    }
    // Otherwise the ref keeps its value: a clear failure now doesn't settle what became of an
    // earlier try.
    if (mayBeCarriedOut(answer)) reached.current = to.number;
    // Replaces the number stored before the call. If the first try is clearly refused, the draft
    // goes back from that number to none.
    void messageDrafts.save(name, message, reached.current);
    // A refusal is shown here because the call was made with callerShowsRefusal. For a message
    // that never left, this function shows nothing.
    if (answer.state === 'refused') await showWarningDialog(failureReason(answer));
    else if (!answer.unsent)
      await showWarningDialog(
        'Sunucudan cevap gelmedi. Mesaj gönderilmiş olabilir; tekrar göndermeden önce alıcıya sorun.',
      );
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title="SMS Gönderme" onBack={leave} />
      {senders ? (
        <ScrollView contentContainerStyle={styles.form} keyboardShouldPersistTaps="handled">
          <NuvTextInput label="Firma" readonly value={to.company} onChange={() => {}} />
          <NuvTextInput label="Kontör" readonly value={credit} onChange={() => {}} />
          <NuvCombo
            label="Gönderen"
            options={senders.map(name => [name, name] as const)}
            value={sender}
            onChange={name => setSender(String(name))}
          />
          <NuvTextInput
            label="Cep Tel"
            kind="digits"
            maxLength={20}
            readonly={sending}
            value={to.number}
            onChange={text => setTo({ ...to, number: text ?? '' })}
            actions={[{ icon: 'reader', label: 'Rehber', onPress: () => void pick() }]}
          />
          <NuvTextInput
            label="Mesaj"
            kind="note"
            upper={false}
            maxLength={LENGTH}
            readonly={sending}
            value={message}
            onChange={text => write(text ?? '')}
          />
          <Text style={styles.left}>{`${LENGTH - message.length}/${LENGTH}`}</Text>
          <View style={styles.buttons}>
            <NuvButton
              text={translate._('Gönder')}
              color={colors.ACTIONPOSITIVE}
              disabled={sending || !message.trim()}
              style={styles.button}
              onPress={() => void send()}
            />
            <NuvButton
              text={translate._('Vazgeç')}
              color={colors.ACTIONNEGATIVE}
              disabled={sending}
              style={styles.button}
              onPress={leave}
            />
          </View>
        </ScrollView>
      ) : (
        <LoadingWithRetry text="SMS Gönderme" onRetry={() => void load()} />
      )}
      <NuvSpinner visible={sending} />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  form: { padding: 16, width: '100%', maxWidth: 560, alignSelf: 'center' },
  left: { textAlign: 'right', color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  button: { flex: 1 },
});
