/*
 * Shows the form for mailing a report, while a `ReportMailModel` holds all that is typed, loaded
 * or in progress. Each part of the model is observed, and each input goes back through the model,
 * so the fields keep no state of their own. Loading comes first: until the senders are there, the
 * page shows a spinner or the failure, both with a retry. Sending then locks the form, and only a
 * mail that was sent closes the screen with an answer.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { keyText } from '@/core/keys';
import { navigation, useScreenModel, useUnsavedCheck } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import type { PhoneBookRow } from '@/core/records/system';
import { translate } from '@/core/translate';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForText } from '@/ui/dialogs/dialogs';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { FieldChain } from '@/ui/fields/FieldChain';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { HtmlView } from '@/ui/files/HtmlView';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { ReportMailModel, type ReportMailParams } from './reportMailModel';

/** Opens the company's address book to choose several people, only those with a mail address. */
const ADDRESS_BOOK_PARAMS = {
  screenName: 'Sis4800',
  isMultiLookup: true,
  isRowChange: true,
  listFilter: [{ field: 'eposta', operator: '!', value: '' }],
};

/**
 * Lets the user write a mail with a report attached, and sends it through the server. Closes with true once it is sent.
 */
export function ReportMailScreen({
  componentId,
  _params: params,
}: {
  componentId: string;
  _params: ReportMailParams;
}) {
  // Loading starts through the last argument, without being awaited. The page is drawn at once and
  // follows the model's observables; the retry buttons call the same `load`.
  const model = useScreenModel(
    componentId,
    () => new ReportMailModel(params),
    mail => void mail.load(),
  );
  const mail = useObservable(model.mail);
  const file = useObservable(model.attachment);
  // Undefined until they are loaded. An empty list is something else: it counts as loaded, so the
  // form appears, with an error at the sender's field.
  const senders = useObservable(model.senders);
  // Looked at only while there are no senders. Once these are there, the form is shown whatever
  // this says.
  const problem = useObservable(model.loadError);
  const templates = useObservable(model.templates);
  // `html` decides what stands in the place of the message. While it is undefined the user writes
  // a text of his own; otherwise the filled template is shown, which can't be edited here.
  const { key: templateKey, html, isLoading: isLoadingTemplate } = useObservable(model.template);
  const isSending = useObservable(model.isSending);
  // Names one field at a time, so 'to' and 'bcc' never show the error together.
  const invalidField = useObservable(model.invalidField);

  // Passed as a function, so the check sees the model as it is when the user leaves, not as it was
  // at this render.
  useUnsavedCheck(() => model.hasMessage);
  // The model may refuse, and then the screen stays. Leaving this way pops the screen without an
  // answer, unlike a sent mail, which closes it with true.
  const leave = useLeaveScreen(async () => {
    if (await model.confirmLeaving()) navigation.pop(componentId);
  });
  // If the mail isn't sent, the screen stays open with everything that was typed, and the user can
  // try again.
  async function send() {
    if (await model.send()) navigation.closeWithAnswer(componentId, true);
  }
  async function addFromAddressBook(field: 'to' | 'bcc') {
    // Nothing may come back, for instance when no answer is given; `cards` is then undefined and
    // an empty list is added. Cards without an address drop out, because `flatMap` flattens their
    // [] to nothing: 'a@b', undefined and 'c@d' give two addresses.
    const cards = await navigation.openScreen<Pick<PhoneBookRow, 'eposta'>[]>('Sis4800', ADDRESS_BOOK_PARAMS);
    model.addAddresses(field, cards?.flatMap(({ eposta }) => eposta || []) ?? []);
  }

  /** Returns the field's button for the address book; [] if the app doesn't have that screen. */
  const addressBookButton = (field: 'to' | 'bcc') =>
    navigation.isRegistered('Sis4800')
      ? [{ icon: 'search' as const, label: 'Rehber', onPress: () => void addFromAddressBook(field) }]
      : [];
  // The error hangs on the field that the model has named, so it goes away as soon as the model
  // names another or none.
  const addressError = (field: 'to' | 'bcc') =>
    invalidField === field ? 'E-mail yazım formatı hatalı' : undefined;

  // One of three pages is drawn below the bar: the form, the failure or the spinner, in this order
  // of precedence. The send button stands outside the scrolled part, so it stays in view. It also
  // waits for a template that is still loading, since the mail would otherwise go out before its
  // content is known, and it needs a sender and a receiver that isn't just spaces.
  return (
    <View style={styles.page}>
      <NuvNavbar title="E-Mail Gönder" onBack={leave} />
      {senders ? (
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.body}>
          <FieldChain>
            {/* Fields are locked while the mail is sent: later changes wouldn't be in it. */}
            <NuvCombo
              label="Kimden"
              readonly={isSending}
              options={senders}
              value={mail.from}
              error={senders.length ? undefined : 'Sunucuda kayıtlı gönderen adresiniz yok.'}
              onChange={from => model.change({ from: String(from) })}
            />
            <NuvTextInput
              label="Kime"
              readonly={isSending}
              kind="email"
              mandatory
              maxLength={256}
              value={mail.to}
              error={addressError('to')}
              actions={addressBookButton('to')}
              onChange={to => model.change({ to: to ?? '' })}
              order={1}
            />
            <NuvTextInput
              label="Başlık"
              readonly={isSending}
              upper={false}
              maxLength={512}
              value={mail.subject}
              onChange={subject => model.change({ subject: subject ?? '' })}
              order={2}
            />
            {/* Always shown, because the user's last choice also holds for the next mails. */}
            <View style={styles.attachment}>
              <NuvCheckBox
                label={`${file.name}.${params.mime === 'pdf' ? 'pdf' : 'txt'} Ekle`}
                value={file.isAttached}
                readonly={isSending}
                onChange={on => model.setAttached(!!on)}
                style={styles.fill}
              />
              <NuvButton
                icon="create"
                label={translate._('E-Posta Eki Dosya Adı')}
                disabled={isSending}
                onPress={async () => {
                  // The dialog starts with the present name. The extension isn't part of it: the
                  // checkbox adds '.pdf' or '.txt' by itself, so 'Ekstre' is shown there as
                  // 'Ekstre.pdf'.
                  const typed = await askForText({
                    title: 'E-Posta Eki Dosya Adı:',
                    text: 'E-Posta Eki Dosya Adı Giriniz',
                    value: file.name,
                    required: true,
                  });
                  // Undefined means that no name was given, and the old one stays.
                  if (typed !== undefined) model.attachment.change({ name: typed });
                }}
              />
            </View>
            <NuvTextInput
              label="Bcc"
              readonly={isSending}
              kind="email"
              maxLength={256}
              value={mail.bcc}
              error={addressError('bcc')}
              actions={addressBookButton('bcc')}
              onChange={bcc => model.change({ bcc: bcc ?? '' })}
              order={3}
            />
            <NuvCombo
              label="Şablon"
              readonly={isSending}
              options={[['', '-'], ...templates.map(one => [keyText(one._key), one.baslik] as const)]}
              value={templateKey}
              onChange={key => void model.chooseTemplate(String(key))}
            />
            {isLoadingTemplate ? (
              <View style={styles.template}>
                <NuvSpinnerWithoutModal _text="Şablon" />
              </View>
            ) : html === undefined ? (
              <NuvTextInput
                label="Mesaj"
                readonly={isSending}
                kind="note"
                upper={false}
                placeholder="Mesajınızı Yazın"
                maxLength={30000}
                value={mail.message}
                onChange={message => model.change({ message: message ?? '' })}
              />
            ) : (
              <View style={styles.template}>
                <HtmlView html={html} title={translate._('Şablon')} />
              </View>
            )}
          </FieldChain>
        </ScrollView>
      ) : problem ? (
        <LoadFailure text={problem} onRetry={() => void model.load()} />
      ) : (
        <LoadingWithRetry text="Mail Adresleri" onRetry={() => void model.load()} />
      )}
      {senders ? (
        <NuvButton
          text={translate._(isSending ? 'Gönderiliyor ...' : 'Gönder')}
          icon="mail"
          color={colors.ACTIONPOSITIVE}
          disabled={isSending || isLoadingTemplate || !mail.from || !mail.to.trim()}
          onPress={() => void send()}
          style={styles.send}
        />
      ) : null}
    </View>
  );
}

/**
 * The spinner and the finished template share one box of fixed height, so the fields around it
 * don't jump when the template arrives. On wide screens the form is at most 640 wide and stays in
 * the middle.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 16, width: '100%', maxWidth: 640, alignSelf: 'center' },
  template: { height: 240, borderWidth: 1, borderColor: colors.BORDERCOLOR, marginBottom: 12 },
  attachment: { flexDirection: 'row', alignItems: 'center', gap: 8, marginBottom: 12 },
  fill: { flex: 1 },
  send: { margin: 12 },
});
