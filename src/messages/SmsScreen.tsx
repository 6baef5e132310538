/*
 * Lets the user write one SMS, choose its sender and recipient, and send it through the ERP
 * server, without losing the text or sending it twice unnoticed. `fetchAndShow` fills the form and
 * restores a stored draft; from then on `changeMessage` stores every edit. `confirmAndSend` locks
 * the form, stores the draft with the target number, makes the call and closes the screen on
 * success. If the outcome stays unknown, `maybeReachedNumber` remembers the number, and both a
 * repeated send and leaving the screen then warn about it.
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
import { formatSmsNumber, formatTypedNumber, numberOfRecipient, type Recipient } from './smsNumber';

/**
 * Compared with `message.length`, which counts UTF-16 units, so an emoji takes at least two of the
 * 160.
 */
const MAX_LENGTH = 160;
const MAYBE_SENT_ALREADY = 'Önceki mesaj gönderilmiş olabilir. Yine de gönderilsin mi?';
/**
 * The order matters: confirmAndSend goes on only if the answer equals the first entry.
 */
const SEND_AGAIN_CHOICES = ['Tekrar Gönder', 'Vazgeç'] as const;

interface Props extends Recipient {
  componentId: string;
  firmaAdi?: string;
  cariKartKey?: Key;
  _key_shy_servisformu?: Key;
}

/** Fetches what a method returns, up to 500 rows. */
async function fetchResult<T>(method: string): Promise<T | undefined> {
  // Both methods called through this get the same unfiltered query, though one returns rows and
  // the other a single record.
  const query = { filters: [], sorts: [], params: {}, limit: 500, offset: 0 };
  return resultOf(await webservice.call<T>(method, query));
}

/** Sends one SMS through the ERP server. */
export function SmsScreen({ componentId, _key_shy_servisformu, ...props }: Props) {
  const [senders, setSenders] = useState<string[]>();
  const [credit, setCredit] = useState('');
  const [sender, setSender] = useState<string>();
  // Starts from the props and may change later, whereas `draftName` keeps to the props. A text
  // written for this recipient is therefore found again even if another number was picked
  // meanwhile.
  const [recipient, setRecipient] = useState({
    number: numberOfRecipient(props),
    company: props.firmaAdi ?? '',
    card: props.cariKartKey,
  });
  const [message, setMessage] = useState('');
  const [isSending, setIsSending] = useState(false);
  /** The number that an earlier try without an answer may have reached. */
  const maybeReachedNumber = useRef('');
  // Guards the form against a second fetch: once the senders have arrived, a slower answer must
  // not reset the chosen sender or the text.
  const isLoaded = useRef(false);
  /**
   * The text is stored for each recipient and company, because many customers have no number yet, and some share one.
   */
  const draftName = `sms ${numberOfRecipient(props)} ${props.firmaAdi ?? ''}`;
  const leave = useLeaveWithConfirmation(
    componentId,
    // While the message is being sent it stays stored, and the user is told the outcome wherever he is.
    () => !isSending && message.trim() !== '',
    async () => {
      const drops = await confirmDiscard(
        maybeReachedNumber.current
          ? 'Mesajınızın gönderildiği kesin değil. Çıkmak istiyor musunuz?'
          : 'Yazdığınız mesaj gönderilmedi. Çıkmak istiyor musunuz?',
      );
      // The text is dropped, but the number is handed on, because the earlier try may still have
      // arrived.
      if (drops) void messageDrafts.save(draftName, '', maybeReachedNumber.current);
      return drops;
    },
  );

  /** Sets the text and stores it on the device. */
  function changeMessage(text: string) {
    setMessage(text);
    void messageDrafts.save(draftName, text, maybeReachedNumber.current);
  }

  /** Fetches the senders and what is left of the credit, and restores a text that wasn't sent. */
  async function fetchAndShow() {
    // The three requests run side by side, and nothing is shown until all have ended, so the draft
    // appears together with the senders.
    const [rows, account, left] = await Promise.all([
      fetchResult<{ originator?: string }[]>('msj_params_listele'),
      fetchResult<{ smskontor?: unknown }>('msj_params_getir'),
      messageDrafts.get(draftName),
    ]);
    // An earlier try has succeeded meanwhile, and the user may be writing already.
    if (isLoaded.current) return;
    // Depends on the senders alone. Without them a further try may still fill the form, while a
    // missing credit doesn't count as a failure.
    isLoaded.current = !!rows;
    const written = rows?.[0]?.originator;
    // Several names come in one string with tabs between them. With none, the list is empty and no
    // sender is preselected, yet the form is still shown, as an empty array is truthy.
    const names = written ? written.split('\t') : [];
    setCredit(String(account?.smskontor || ''));
    setSender(names[0]);
    setSenders(names);
    if (!left) return;
    // The updater sees the text as it is now. If the user has typed something already, the stored
    // draft doesn't overwrite it.
    setMessage(written => written || left.text);
    maybeReachedNumber.current = left.reached;
  }
  // Runs once when the screen opens. `void` keeps the promise from being returned to React, which
  // expects a cleanup function or nothing.
  useEffect(() => void fetchAndShow(), []);

  async function pickFromPhoneBook() {
    const card = await navigation.openScreen<PhoneBookRow>('Sis4800', {
      screenName: 'Sis4800',
      isLookup: true,
      pageType: 'LOOKUP',
    });
    // Number, company and card change together, so the card's key sent with the message belongs to
    // the number just picked. Closing the phone book without a choice changes nothing.
    if (card)
      setRecipient({ number: formatSmsNumber(card.ceptelno), company: data.firma_adi, card: card._key });
  }

  /**
   * Sends the message and shows the outcome. Closes the screen once it is sent. Asks first if an earlier try may have
   * reached the same number.
   */
  async function confirmAndSend() {
    // Both numbers are compared as they stand in the field, before formatTypedNumber. The empty
    // string means that no try is in doubt, so it must be ruled out first, or an empty field would
    // match it.
    if (
      maybeReachedNumber.current &&
      maybeReachedNumber.current === recipient.number &&
      (await askUser({
        type: 'Warning',
        title: 'Uyarı!',
        text: MAYBE_SENT_ALREADY,
        choices: SEND_AGAIN_CHOICES,
      })) !== SEND_AGAIN_CHOICES[0]
    )
      return;
    // Makes the fields read-only and disables the buttons, so that the text being sent and the
    // stored draft can't drift apart.
    setIsSending(true);
    // Stores the number as possibly reached before anything is sent. If the app ends during the
    // call, the next opening still knows of the doubt.
    await messageDrafts.save(draftName, message, recipient.number);
    const params = {
      gonderen: sender,
      cepTelNo: formatTypedNumber(recipient.number),
      mesaj: message,
      ...(recipient.card !== undefined && { cariKartKey: recipient.card }),
      ...(_key_shy_servisformu !== undefined && { _key_shy_servisformu }),
    };
    // Refusals are left to this function, which shows their reason below after the draft has been
    // stored.
    const answer = await webservice.call('sis_sms_gonder', { params }, { callerShowsRefusal: true });
    setIsSending(false);
    if (answer.state === 'done') {
      // Clears both the text and the number, so the next message to this recipient starts without
      // a warning.
      void messageDrafts.save(draftName, '');
      await askUser({ type: 'Success', title: 'SMS Gönderildi', text: 'BAŞARILI', choices: ['Tamam'] });
      navigation.pop(componentId);
      return;
    }
    // Set only if the server may have carried the call out. After a plain refusal the older value
    // stands, which may name a number from a try before.
    if (mayBeCarriedOut(answer)) maybeReachedNumber.current = recipient.number;
    // Corrects what was stored before the call. With no earlier doubt, a refused message is kept
    // with an empty number, so sending it again doesn't ask.
    void messageDrafts.save(draftName, message, maybeReachedNumber.current);
    // There are three outcomes: a refusal shows its reason, a lost answer tells the user to ask
    // the recipient before trying again, and for an unsent message nothing more is shown here. In
    // each case the form stays open with its text.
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
          <NuvTextInput label="Firma" readonly value={recipient.company} onChange={() => {}} />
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
            readonly={isSending}
            value={recipient.number}
            onChange={text => setRecipient({ ...recipient, number: text ?? '' })}
            actions={[{ icon: 'reader', label: 'Rehber', onPress: () => void pickFromPhoneBook() }]}
          />
          <NuvTextInput
            label="Mesaj"
            kind="note"
            upper={false}
            maxLength={MAX_LENGTH}
            readonly={isSending}
            value={message}
            onChange={text => changeMessage(text ?? '')}
          />
          <Text style={styles.left}>{`${MAX_LENGTH - message.length}/${MAX_LENGTH}`}</Text>
          <View style={styles.buttons}>
            <NuvButton
              text={translate._('Gönder')}
              color={colors.ACTIONPOSITIVE}
              disabled={isSending || !message.trim()}
              style={styles.button}
              onPress={() => void confirmAndSend()}
            />
            <NuvButton
              text={translate._('Vazgeç')}
              color={colors.ACTIONNEGATIVE}
              disabled={isSending}
              style={styles.button}
              onPress={leave}
            />
          </View>
        </ScrollView>
      ) : (
        <LoadingWithRetry text="SMS Gönderme" onRetry={() => void fetchAndShow()} />
      )}
      <NuvSpinner visible={isSending} />
    </View>
  );
}

/**
 * The form fills a narrow screen and stays centred at 560 on a wider one; the two buttons share
 * the row equally.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  form: { padding: 16, width: '100%', maxWidth: 560, alignSelf: 'center' },
  left: { textAlign: 'right', color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  button: { flex: 1 },
});
