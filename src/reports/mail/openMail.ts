import { data } from '@/core/data';
import { infoPanel, showWhileSending } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { type Key, keyText } from '@/core/keys';
import { Observable } from '@/core/observable';
import { isValidEmailFormat, replaceTurkishCharactersUtf8 } from '@/core/text';
import { translate } from '@/core/translate';
import { failureReason, mayBeCarriedOut, resultOf, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { messageDrafts } from '@/framework/sending/messageDrafts';
import { askUser } from '@/ui/dialogs/dialogs';
import { confirmDiscard } from '@/ui/dialogs/leaveScreen';
import {
  addressList,
  defaultTemplate,
  htmlOf,
  inBoth,
  messageKind,
  recipients,
  sendersOf,
  type Template,
  templateFilters,
  withAddresses,
} from './message';

export interface ReportMailParams {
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

/** Who doesn't want the attachment once, mostly doesn't the next time either. */
let attaches = true;

const about = (addresses: string, text: string) => `${addresses}\n${translate._(text)}`;

const isWantedAgain = async (addresses: string) =>
  (await askUser({
    type: 'Warning',
    title: 'Mail',
    text: about(addresses, 'Bu mail alıcıya gitmiş olabilir. Tekrar gönderilsin mi?'),
    choices: ['Evet', 'Hayır'],
  })) === 'Evet';

/** A report on its way to somebody, with what is written to him. */
export class OpenMail {
  readonly mail: Observable<{ from: string; to: string; subject: string; bcc: string; message: string }>;
  readonly file: Observable<{ name: string; isAttached: boolean }>;
  readonly senders = new Observable<[string, string][] | undefined>(undefined);
  /** Why there are no senders to choose from. */
  readonly problem = new Observable('');
  readonly templates = new Observable<Template[]>([]);
  /** The chosen one; its text is filled in by the server, and as long as that is still to come nobody can write. */
  readonly template = new Observable<{ key: string; html?: string; isFilling?: boolean }>({ key: '' });
  readonly isSending = new Observable(false);
  readonly wrong = new Observable<'to' | 'bcc' | undefined>(undefined);
  /** All whom a mail may have reached whose answer got lost. */
  private reached = '';
  /** What was written to one customer is never offered to another. */
  private readonly draft: string;

  constructor(readonly p: ReportMailParams) {
    const { mailToEmail = '', mailBaslik, name, pdfName, raporparam } = p;
    this.mail = new Observable({
      from: '',
      to: mailToEmail,
      subject: mailBaslik || name,
      bcc: '',
      message: '',
    });
    this.file = new Observable({ name: pdfName || name, isAttached: attaches });
    this.draft = toJson(['mail', name, p.mailToEmail, raporparam]);
  }

  load = async (): Promise<void> => {
    this.problem.set('');
    const kind = messageKind(this.p.raporkodu);
    const query = { filters: templateFilters(kind), sorts: [], params: {}, limit: 500, offset: 0 };
    const [addresses, found, left] = await Promise.all([
      webservice.call<string[]>('sis_eposta_kayitliepostaadresleri'),
      webservice.call<Template[]>('msj_mailsablonu_listele', query),
      messageDrafts.get(this.draft),
    ]);
    // Answers of another try come too late: somebody writes already.
    if (this.senders.get()) return;
    if (addresses.state !== 'done')
      return this.problem.set(failureReason(addresses, 'Gönderen adresleri okunamadı.'));
    const all = zxcommon.getAuth('gen.sis.sis4400.03');
    const own = sendersOf(addresses.reply.result ?? [], {
      company: data.firma_adi,
      user: data.user_name,
      all,
    });
    this.mail.change({ from: own[0]?.[0] ?? '' });
    this.senders.set(own);
    const templates = resultOf(found) || [];
    this.templates.set(templates);
    this.reached = left?.reached ?? '';
    // What was written when the app ended; a template would hide it.
    if (left?.text) return this.mail.change({ message: left.text });
    const first = defaultTemplate(templates, kind);
    if (first) await this.choose(keyText(first._key));
  };

  set(part: Partial<ReturnType<typeof this.mail.get>>): void {
    this.wrong.set(undefined);
    this.mail.change(part);
    if (part.message !== undefined) void messageDrafts.save(this.draft, part.message, this.reached);
  }

  add(field: 'to' | 'bcc', addresses: string[]): void {
    if (addresses.length) this.set({ [field]: withAddresses(this.mail.get()[field], addresses) });
  }

  attach(isAttached: boolean): void {
    attaches = isAttached;
    this.file.change({ isAttached });
  }

  choose = async (key: string): Promise<void> => {
    const chosen = this.templates.get().find(one => keyText(one._key) === key);
    const wanted = { key, isFilling: !!chosen };
    this.template.set(wanted);
    if (!chosen) return;
    const { raporkodu } = this.p;
    const raporparam = this.p.raporparam as { _key?: Key } | undefined;
    const outcome = await webservice.call<{ mesaj?: string }>('msj_mailsablonu_getir', {
      key: chosen._key,
      params: { carikey: raporparam?._key, raporparam, raporkodu },
    });
    // The text belongs to the template that stands chosen, whichever answer comes last.
    if (this.template.get() !== wanted) return;
    const html = resultOf(outcome)?.mesaj || undefined;
    this.template.set(outcome.state === 'done' ? { key, html } : { key: '' });
  };

  /** True when the server has it. */
  async send(): Promise<boolean> {
    const { from, subject, message, ...typed } = this.mail.get();
    const [to, bcc] = [recipients(typed.to), addressList(typed.bcc)];
    const bad = !isValidEmailFormat(to) ? 'to' : bcc && !isValidEmailFormat(bcc) ? 'bcc' : undefined;
    this.wrong.set(bad);
    if (bad) {
      await askUser({ type: 'Warning', text: 'E-mail yazım formatı hatalı' });
      return false;
    }
    const all = addressList([to, bcc].join());
    const again = inBoth(all, this.reached);
    if (again && !(await isWantedAgain(again))) return false;
    this.isSending.set(true);
    const reached = withAddresses(this.reached, [all]);
    await messageDrafts.save(this.draft, message, reached);
    const { html } = this.template.get();
    const { report, mime } = this.p;
    const { name, isAttached } = this.file.get();
    const type = mime === 'pdf' ? 'application/pdf' : 'text/plain';
    const outcome = await showWhileSending(
      webservice.call(
        'sis_eposta_gonder',
        {
          sender: from,
          cc: to,
          bcc,
          subject,
          body: html === undefined ? htmlOf(message) : replaceTurkishCharactersUtf8(html),
          attachments: isAttached ? [{ base64data: report, mime: type, name }] : [],
        },
        { callerShowsRefusal: true },
      ),
    );
    this.isSending.set(false);
    if (outcome.state === 'done') {
      void messageDrafts.save(this.draft, '');
      infoPanel.updatePanel('Mail gönderildi.', 'Success');
      return true;
    }
    if (mayBeCarriedOut(outcome)) this.reached = reached;
    void messageDrafts.save(this.draft, message, this.reached);
    const text =
      outcome.state === 'refused'
        ? failureReason(outcome)
        : outcome.unsent
          ? 'Bağlantı yok, mail gönderilmedi. Yazdıklarınız duruyor.'
          : 'Sunucudan cevap gelmedi. Mail gönderilmiş olabilir; tekrar göndermeden önce alıcıya sorun.';
    // By now its user may be writing the next one: what is said of that one must not hide it.
    await askUser({ type: 'Warning', title: 'Mail', text: about(to, text) });
    return false;
  }

  get isWritten(): boolean {
    return !!this.mail.get().message.trim();
  }

  /** False: its user goes on writing. */
  async mayLeave(): Promise<boolean> {
    // It goes on by itself. What doesn't go out is there again at the next opening.
    if (this.isSending.get()) return true;
    const text = this.reached
      ? 'Mesajınızın gönderildiği kesin değil. Çıkmak istiyor musunuz?'
      : 'Yazdığınız mesaj gönderilmedi. Çıkmak istiyor musunuz?';
    if (this.isWritten && !(await confirmDiscard(text, 'Mail'))) return false;
    void messageDrafts.save(this.draft, '', this.reached);
    return true;
  }
}
