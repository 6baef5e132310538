/*
 * Draws the mail form of a report over an `OpenMail`, which keeps the fields, the lists to choose
 * from and the progress. The component subscribes to each of these and hands every change back to
 * the model, so what is on screen follows from the model alone. `load` must have brought the
 * senders before there is a form at all. After that the user fills in the fields or chooses a
 * template, and `send` decides whether the screen may close.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { keyText } from '@/core/keys';
import { navigation, useScreenModel, useUnsavedCheck } from '@/core/navigation';
import { useObservable } from '@/core/observable';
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
import { OpenMail, type ReportMailParams } from './openMail';

/**
 * Several people can be chosen at once, which is why the answer is read as a list of cards below.
 */
const ADDRESS_BOOK = {
  screenName: 'Sis4800',
  isMultiLookup: true,
  widgetData: [],
  isRowChange: true,
  isSms: true,
  listFilter: [{ field: 'eposta', operator: '!', value: '' }],
};

/** Sends a report by mail, through the server. */
export function Rpr1303({ componentId, _params: p }: { componentId: string; _params: ReportMailParams }) {
  // The model is made from the screen's parameters, and its loading is started but not waited for.
  // Whatever arrives later reaches the page through the subscriptions below.
  const open = useScreenModel(
    componentId,
    () => new OpenMail(p),
    mail => void mail.load(),
  );
  const mail = useObservable(open.mail);
  // Holds the name of the attachment and whether it goes along. These are kept apart from the
  // fields of the mail, and are changed through `attach` and `file.change`, not through `set`.
  const file = useObservable(open.file);
  // Three cases must be told apart: undefined while nothing is loaded, an empty list when the user
  // has no sender, and a filled one. An empty array is truthy, so the second case still shows the
  // form, together with the error.
  const senders = useObservable(open.senders);
  const problem = useObservable(open.problem);
  const templates = useObservable(open.templates);
  // With a template chosen, `html` replaces the field for the message. During `isFilling` neither
  // is shown, and the mail can't be sent.
  const { key: template, html, isFilling } = useObservable(open.template);
  const isSending = useObservable(open.isSending);
  // Holds 'to' or 'bcc' when the address there was found to be wrong, and marks just that field.
  const wrong = useObservable(open.wrong);

  // Asked at the moment of leaving, hence a function. A plain value would be the one of the last
  // render.
  useUnsavedCheck(() => open.isWritten);
  // `mayLeave` is awaited, as it may have to ask the user. Only a yes pops the screen, and whoever
  // opened it gets no answer of true.
  const leave = useLeaveScreen(async () => {
    if (await open.mayLeave()) navigation.pop(componentId);
  });
  // The true tells the opener that the mail is out. When `send` gives false, nothing is closed and
  // the fields keep their contents.
  async function send() {
    if (await open.send()) navigation.closeWithAnswer(componentId, true);
  }
  async function fromAddressBook(field: 'to' | 'bcc') {
    // The answer can be undefined, and a card can lack its address. Both end as nothing to add:
    // the first through `?? []`, the second through the [] that `flatMap` dissolves. Two cards of
    // which one has no address give a list of one.
    const cards = await navigation.openScreen<{ eposta?: string }[]>('Sis4800', ADDRESS_BOOK);
    open.add(field, cards?.flatMap(({ eposta }) => eposta || []) ?? []);
  }

  // Returns the actions for an address field. Without the address book's screen the list is empty,
  // so the user isn't offered a button that leads nowhere.
  const book = (field: 'to' | 'bcc') =>
    navigation.isRegistered('Sis4800')
      ? [{ icon: 'search', label: 'Rehber', onPress: () => void fromAddressBook(field) }]
      : [];
  // The text is the same for both fields; which of them shows it depends on `wrong`.
  const error = (field: 'to' | 'bcc') => (wrong === field ? 'E-mail yazım formatı hatalı' : undefined);

  // The senders decide first: if they are there, an older problem is no longer shown. Without them
  // the page shows the problem, or else the spinner, and either can start `load` again. The button
  // below appears together with the form. It is disabled while the mail is on its way or a
  // template is being filled, and also without a sender or with a receiver of nothing but spaces.
  return (
    <View style={styles.page}>
      <NuvNavbar title="E-Mail Gönder" onBack={leave} />
      {senders ? (
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.body}>
          <FieldChain>
            {/* What is changed while it goes out would reach nobody. */}
            <NuvCombo
              label="Kimden"
              readonly={isSending}
              options={senders}
              value={mail.from}
              error={senders.length ? undefined : 'Sunucuda kayıtlı gönderen adresiniz yok.'}
              onChange={from => open.set({ from: String(from) })}
            />
            <NuvTextInput
              label="Kime"
              readonly={isSending}
              kind="email"
              mandatory
              maxLength={256}
              value={mail.to}
              error={error('to')}
              actions={book('to')}
              onChange={to => open.set({ to: to ?? '' })}
              order={1}
            />
            <NuvTextInput
              label="Başlık"
              readonly={isSending}
              upper={false}
              maxLength={512}
              value={mail.subject}
              onChange={subject => open.set({ subject: subject ?? '' })}
              order={2}
            />
            {/* In sight: who has once sent without it does so from then on. */}
            <View style={styles.attachment}>
              <NuvCheckBox
                label={`${file.name}.${p.mime === 'pdf' ? 'pdf' : 'txt'} Ekle`}
                value={file.isAttached}
                readonly={isSending}
                onChange={on => open.attach(!!on)}
                style={styles.fill}
              />
              <NuvButton
                icon="create"
                label={translate._('E-Posta Eki Dosya Adı')}
                disabled={isSending}
                onPress={async () => {
                  // Asks for the name without its extension, which the label of the checkbox adds
                  // from the kind of file: 'pdf' for a PDF, and 'txt' for anything else.
                  const typed = await askForText({
                    title: 'E-Posta Eki Dosya Adı:',
                    text: 'E-Posta Eki Dosya Adı Giriniz',
                    value: file.name,
                    required: true,
                  });
                  // The name changes only if the dialog returned one. Undefined leaves the
                  // attachment as it was.
                  if (typed !== undefined) open.file.change({ name: typed });
                }}
              />
            </View>
            <NuvTextInput
              label="Bcc"
              readonly={isSending}
              kind="email"
              maxLength={256}
              value={mail.bcc}
              error={error('bcc')}
              actions={book('bcc')}
              onChange={bcc => open.set({ bcc: bcc ?? '' })}
              order={3}
            />
            <NuvCombo
              label="Şablon"
              readonly={isSending}
              options={[['', '-'], ...templates.map(one => [keyText(one._key), one.baslik] as const)]}
              value={template}
              onChange={key => void open.choose(String(key))}
            />
            {isFilling ? (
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
                onChange={message => open.set({ message: message ?? '' })}
              />
            ) : (
              <View style={styles.template}>
                <HtmlView html={html} title={translate._('Şablon')} />
              </View>
            )}
          </FieldChain>
        </ScrollView>
      ) : problem ? (
        <LoadFailure text={problem} onRetry={() => void open.load()} />
      ) : (
        <LoadingWithRetry text="Mail Adresleri" onRetry={() => void open.load()} />
      )}
      {senders ? (
        <NuvButton
          text={translate._(isSending ? 'Gönderiliyor ...' : 'Gönder')}
          icon="mail"
          color={colors.ACTIONPOSITIVE}
          disabled={isSending || isFilling || !mail.from || !mail.to.trim()}
          onPress={() => void send()}
          style={styles.send}
        />
      ) : null}
    </View>
  );
}

/**
 * `template` is used for the spinner as well as for the finished text, so both take the same 240
 * and nothing below them moves. `fill` gives the checkbox the room that the rename button leaves.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 16, width: '100%', maxWidth: 640, alignSelf: 'center' },
  template: { height: 240, borderWidth: 1, borderColor: colors.BORDERCOLOR, marginBottom: 12 },
  attachment: { flexDirection: 'row', alignItems: 'center', gap: 8, marginBottom: 12 },
  fill: { flex: 1 },
  send: { margin: 12 },
});
