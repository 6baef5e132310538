import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { infoPanel } from '@/core/info';
import { toJson } from '@/core/json';
import type { Key } from '@/core/keys';
import { keyText } from '@/core/keys';
import { navigation, useUnsaved } from '@/core/navigation';
import { isValidEmailFormat, replaceTurkishCharactersUtf8 } from '@/core/text';
import { translate } from '@/core/translate';
import { mayBeDone, reasonOf, resultOf, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { letters } from '@/framework/delivery/letters';
import { Failed } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { ask, askText } from '@/ui/dialogs/dialogs';
import { mayDrop, useWayOut } from '@/ui/dialogs/leaving';
import { FieldChain } from '@/ui/fields/FieldChain';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { HtmlView } from '@/ui/files/HtmlView';
import { Awaited } from '@/ui/page/Awaited';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import {
  addressList,
  defaultTemplate,
  htmlOf,
  messageKind,
  recipients,
  sendersOf,
  type Template,
  templateFilters,
  withAddresses,
} from './message';

interface ReportMailParams {
  /** Base64. */
  report: string;
  mime: string;
  name: string;
  mailToEmail?: string;
  raporkodu?: string;
  raporparam?: unknown;
  pdfName?: string;
  mailBaslik?: string;
}

interface Props {
  componentId: string;
  _params: ReportMailParams;
  /** Runs after the mail was sent. */
}

/** Who doesn't want the attachment once, mostly doesn't the next time either. */
let attaches = true;

const ADDRESS_BOOK = {
  screenName: 'Sis4800',
  isMultiLookup: true,
  widgetData: [],
  isRowChange: true,
  isSms: true,
  listFilter: [{ field: 'eposta', operator: '!', value: '' }],
};

const isWantedAgain = async () =>
  (await ask({
    type: 'Warning',
    title: 'Mail',
    text: 'Bu mail alıcıya gitmiş olabilir. Tekrar gönderilsin mi?',
    choices: ['Evet', 'Hayır'],
  })) === 'Evet';

/** Sends a report by mail, through the server. */
export function Rpr1303({ componentId, _params: p }: Props) {
  const [senders, setSenders] = useState<[string, string][]>();
  /** Why there are no senders to choose from. */
  const [problem, setProblem] = useState('');
  const [templates, setTemplates] = useState<Template[]>([]);
  const [template, setTemplate] = useState('');
  /** The chosen template's text, filled in by the server. */
  const [html, setHtml] = useState<string>();
  /** That text is still to come: what were typed now would vanish behind it. */
  const [filling, setFilling] = useState(false);
  const [mail, setMail] = useState({
    from: '',
    to: p.mailToEmail ?? '',
    subject: p.mailBaslik || p.name,
    bcc: '',
    message: '',
  });
  const [file, setFile] = useState(p.pdfName || p.name);
  const [attached, setAttached] = useState(attaches);
  const [sending, setSending] = useState(false);
  const [wrong, setWrong] = useState<'to' | 'bcc'>();
  /** Answers of another try come too late: somebody writes already. */
  const begun = useRef(false);
  const wanted = useRef('');
  /** Whom a mail may have reached whose answer got lost. */
  const reached = useRef('');
  // What was written to one customer is never offered to another.
  const letter = toJson(['mail', p.name, p.mailToEmail, p.raporparam]);
  const set = (part: Partial<typeof mail>) => {
    setWrong(undefined);
    setMail(before => ({ ...before, ...part }));
  };

  function write(message: string) {
    set({ message });
    void letters.keep(letter, message, reached.current);
  }

  const raporparam = p.raporparam as { _key?: Key } | undefined;
  const templateParams = { carikey: raporparam?._key, raporparam, raporkodu: p.raporkodu };

  async function load() {
    setProblem('');
    const kind = messageKind(p.raporkodu);
    const query = { filters: templateFilters(kind), sorts: [], params: {}, limit: 500, offset: 0 };
    const [addresses, found, left] = await Promise.all([
      webservice.call<string[]>('sis_eposta_kayitliepostaadresleri'),
      webservice.call<Template[]>('msj_mailsablonu_listele', query),
      letters.get(letter),
    ]);
    if (begun.current) return;
    if (addresses.state !== 'done') return setProblem(reasonOf(addresses, 'Gönderen adresleri okunamadı.'));
    begun.current = true;
    const all = zxcommon.getAuth('gen.sis.sis4400.03');
    const who = { company: data.firma_adi, user: data.user_name, all };
    const own = sendersOf(addresses.reply.result ?? [], who);
    setSenders(own);
    set({ from: own[0]?.[0] ?? '' });
    const list = resultOf(found) || [];
    setTemplates(list);
    reached.current = left?.reached ?? '';
    // What was written when the app ended; a template would hide it.
    if (left?.text) return set({ message: left.text });
    const first = defaultTemplate(list, kind);
    if (first) await choose(keyText(first._key), list);
  }
  useEffect(() => {
    void load();
  }, []);

  async function choose(key: string, list = templates) {
    wanted.current = key;
    setTemplate(key);
    const chosen = list.find(one => keyText(one._key) === key);
    setFilling(!!chosen);
    if (!chosen) return setHtml(undefined);
    const outcome = await webservice.call<{ mesaj?: string }>('msj_mailsablonu_getir', {
      key: chosen._key,
      params: templateParams,
    });
    // The text belongs to the template that stands chosen, whichever answer comes last.
    if (wanted.current !== key) return;
    setFilling(false);
    if (outcome.state === 'done') setHtml(outcome.reply.result?.mesaj || undefined);
    else {
      wanted.current = '';
      setTemplate('');
      setHtml(undefined);
    }
  }

  async function fromAddressBook(field: 'to' | 'bcc') {
    const cards = await navigation.open<{ eposta?: string }[]>('Sis4800', ADDRESS_BOOK);
    const addresses = cards?.flatMap(({ eposta }) => eposta || []) ?? [];
    if (!addresses.length) return;
    setWrong(undefined);
    setMail(before => ({ ...before, [field]: withAddresses(before[field], addresses) }));
  }

  async function send() {
    const [to, bcc] = [recipients(mail.to), addressList(mail.bcc)];
    const bad = !isValidEmailFormat(to) ? 'to' : bcc && !isValidEmailFormat(bcc) ? 'bcc' : undefined;
    setWrong(bad);
    if (bad) return void (await ask({ type: 'Warning', text: 'E-mail yazım formatı hatalı' }));
    if (to === reached.current && !(await isWantedAgain())) return;
    setSending(true);
    await letters.keep(letter, mail.message, to);
    const mime = p.mime === 'pdf' ? 'application/pdf' : 'text/plain';
    const outcome = await webservice.call('sis_eposta_gonder', {
      sender: mail.from,
      cc: to,
      bcc,
      subject: mail.subject,
      body: html === undefined ? htmlOf(mail.message) : replaceTurkishCharactersUtf8(html),
      attachments: attached ? [{ base64data: p.report, mime, name: file }] : [],
    });
    setSending(false);
    if (outcome.state === 'done') {
      void letters.keep(letter, '');
      infoPanel.updatePanel('Mail gönderildi.', 'Success');
      return navigation.answer(componentId, true);
    }
    if (mayBeDone(outcome)) reached.current = to;
    void letters.keep(letter, mail.message, reached.current);
    if (outcome.state === 'unknown') {
      await ask({
        type: 'Warning',
        title: 'Mail',
        text: outcome.unsent
          ? 'Bağlantı yok, mail gönderilmedi. Yazdıklarınız duruyor.'
          : 'Sunucudan cevap gelmedi. Mail gönderilmiş olabilir; tekrar göndermeden önce alıcıya sorun.',
      });
    }
  }

  useUnsaved(() => !!mail.message.trim());
  const leave = useWayOut(async () => {
    if (sending) return;
    const text = reached.current
      ? 'Mesajınızın gönderildiği kesin değil. Çıkmak istiyor musunuz?'
      : 'Yazdığınız mesaj gönderilmedi. Çıkmak istiyor musunuz?';
    if (mail.message.trim() && !(await mayDrop(text, 'Mail'))) return;
    void letters.keep(letter, '', reached.current);
    navigation.pop(componentId);
  });

  const book = (field: 'to' | 'bcc') =>
    navigation.isRegistered('Sis4800')
      ? [{ icon: 'search', label: 'Rehber', onPress: () => void fromAddressBook(field) }]
      : [];
  const error = (field: 'to' | 'bcc') => (wrong === field ? 'E-mail yazım formatı hatalı' : undefined);

  return (
    <View style={styles.page}>
      <NuvNavbar title="E-Mail Gönder" onBack={leave} />
      {senders ? (
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.body}>
          <FieldChain>
            <NuvCombo
              label="Kimden"
              options={senders}
              value={mail.from}
              error={senders.length ? undefined : 'Sunucuda kayıtlı gönderen adresiniz yok.'}
              onChange={from => set({ from: String(from) })}
            />
            <NuvTextInput
              label="Kime"
              kind="email"
              mandatory
              maxLength={256}
              value={mail.to}
              error={error('to')}
              actions={book('to')}
              onChange={to => set({ to: to ?? '' })}
              order={1}
            />
            <NuvTextInput
              label="Başlık"
              upper={false}
              maxLength={512}
              value={mail.subject}
              onChange={subject => set({ subject: subject ?? '' })}
              order={2}
            />
            <NuvTextInput
              label="Bcc"
              kind="email"
              maxLength={256}
              value={mail.bcc}
              error={error('bcc')}
              actions={book('bcc')}
              onChange={bcc => set({ bcc: bcc ?? '' })}
              order={3}
            />
            <NuvCombo
              label="Şablon"
              options={[['', '-'], ...templates.map(one => [keyText(one._key), one.baslik] as const)]}
              value={template}
              onChange={key => void choose(String(key))}
            />
            {filling ? (
              <View style={styles.template}>
                <NuvSpinnerWithoutModal _text="Şablon" />
              </View>
            ) : html === undefined ? (
              <NuvTextInput
                label="Mesaj"
                kind="note"
                upper={false}
                placeholder="Mesajınızı Yazın"
                maxLength={30000}
                value={mail.message}
                onChange={message => write(message ?? '')}
              />
            ) : (
              <View style={styles.template}>
                <HtmlView html={html} title={translate._('Şablon')} />
              </View>
            )}
            <View style={styles.attachment}>
              <NuvCheckBox
                label={`${file}.${p.mime === 'pdf' ? 'pdf' : 'txt'} Ekle`}
                value={attached}
                onChange={on => {
                  attaches = !!on;
                  setAttached(!!on);
                }}
                style={styles.fill}
              />
              <NuvButton
                icon="create"
                label={translate._('E-Posta Eki Dosya Adı')}
                onPress={async () => {
                  const typed = await askText({
                    title: 'E-Posta Eki Dosya Adı:',
                    text: 'E-Posta Eki Dosya Adı Giriniz',
                    value: file,
                    required: true,
                  });
                  if (typed !== undefined) setFile(typed);
                }}
              />
            </View>
          </FieldChain>
        </ScrollView>
      ) : problem ? (
        <Failed text={problem} onRetry={() => void load()} />
      ) : (
        <Awaited text="Mail Adresleri" onRetry={() => void load()} />
      )}
      {senders ? (
        <NuvButton
          text={translate._(sending ? 'Gönderiliyor ...' : 'Gönder')}
          icon="mail"
          color={colors.ACTIONPOSITIVE}
          disabled={sending || filling || !mail.from || !mail.to.trim()}
          onPress={() => void send()}
          style={styles.send}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 16, width: '100%', maxWidth: 640, alignSelf: 'center' },
  template: { height: 240, borderWidth: 1, borderColor: colors.BORDERCOLOR, marginBottom: 12 },
  attachment: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  fill: { flex: 1 },
  send: { margin: 12 },
});
