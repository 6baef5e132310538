import { data } from '@/core/data';
import { infoPanel, showWhileSending } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { type Key, keyText } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { MailTemplate, MailTemplateRow } from '@/core/records/system';
import { hasRight } from '@/core/rights';
import { isValidEmailFormat, replaceTurkishCharactersUtf8 } from '@/core/text';
import { translate } from '@/core/translate';
import { failureReason, mayBeCarriedOut, resultOf, webservice } from '@/core/webservice';
import { messageDrafts } from '@/framework/sending/messageDrafts';
import { askUser } from '@/ui/dialogs/dialogs';
import { confirmDiscard } from '@/ui/dialogs/leaveScreen';
import {
  addAddresses,
  commonAddresses,
  createSenderChoices,
  defaultTemplate,
  formatAddresses,
  formatRecipients,
  messageAsHtml,
  templateFilters,
  templateKindOf,
} from './mailContents';

/** What the mail screen is opened with. Callers pass these names untyped, so they can't be renamed here alone. */
export interface ReportMailParams {
  /** Content of the report, in Base64. */
  report: string;
  /** "pdf" or "text". */
  mime: string;
  /** Name of the report, and of the attachment if there is no `pdfName`. */
  name: string;
  /** Proposed recipients, separated by commas. */
  mailToEmail?: string;
  /** Code of the report. It decides which templates are offered. */
  raporkodu?: string;
  /** The report's parameters, from which the server fills in a template. */
  raporparam?: unknown;
  /** Name of the attachment, without ending. */
  pdfName?: string;
  /** Proposed subject. The name of the report if not given. */
  mailBaslik?: string;
}

/** Whether the next mail has the report attached: as the user has chosen last, until the app is closed. */
let attachesByDefault = true;

/** Returns a translated text below the addresses that it is about. */
const withAddressesAbove = (addresses: string, text: string) => `${addresses}\n${translate._(text)}`;

/** Asks the user whether to send the mail again to these addresses, which an earlier try may have reached. */
const confirmSendingAgain = async (addresses: string): Promise<boolean> =>
  (await askUser({
    type: 'Warning',
    title: 'Mail',
    text: withAddressesAbove(addresses, 'Bu mail alıcıya gitmiş olabilir. Tekrar gönderilsin mi?'),
    choices: ['Evet', 'Hayır'],
  })) === 'Evet';

/**
 * A mail with a report attached while the user writes it. The typed message is stored on the device until the mail is
 * sent or the user discards it.
 */
export class ReportMailModel {
  /** What the user has typed. `from` is one of the addresses in `senders`. */
  readonly mail: Observable<{ from: string; to: string; subject: string; bcc: string; message: string }>;
  /** Name without ending, and whether the report is attached. */
  readonly attachment: Observable<{ name: string; isAttached: boolean }>;
  /** Addresses to send from, each with its label. Undefined until they were fetched, [] if the user has none. */
  readonly senders = new Observable<[string, string][] | undefined>(undefined);
  /** Text for the user that says why the addresses couldn't be fetched. "" if there was no failure. */
  readonly loadError = new Observable('');
  /** Templates that fit the report. */
  readonly templates = new Observable<MailTemplateRow[]>([]);
  /**
   * The chosen template; key "" for none. `html`: its text. `isLoading`: the text is still to come, and the mail can't
   * be sent.
   */
  readonly template = new Observable<{ key: string; html?: string; isLoading?: boolean }>({ key: '' });
  readonly isSending = new Observable(false);
  /** The field that had an invalid address at the last try to send. Undefined again after any change. */
  readonly invalidField = new Observable<'to' | 'bcc' | undefined>(undefined);
  /** Addresses, separated by commas, that an earlier try without an answer may have reached. */
  private possibleRecipients = '';
  /**
   * The draft's name on the device. It has recipient and report in it, so that no text for one customer is offered to
   * another.
   */
  private readonly draftName: string;

  /** Proposes recipients, subject and attachment from `params`. Fetches nothing yet: call `load`. */
  constructor(readonly params: ReportMailParams) {
    const { mailToEmail = '', mailBaslik, name, pdfName, raporparam } = params;
    this.mail = new Observable({
      from: '',
      to: mailToEmail,
      subject: mailBaslik || name,
      bcc: '',
      message: '',
    });
    this.attachment = new Observable({ name: pdfName || name, isAttached: attachesByDefault });
    this.draftName = toJson(['mail', name, params.mailToEmail, raporparam]);
  }

  /**
   * Fetches senders and templates, and restores the stored draft of this mail. Without a draft it chooses the default
   * template. Sets `loadError` if the senders can't be fetched; call it again then.
   */
  load = async (): Promise<void> => {
    this.loadError.set('');
    const kind = templateKindOf(this.params.raporkodu);
    const query = { filters: templateFilters(kind), sorts: [], params: {}, limit: 500, offset: 0 };
    const [addresses, templatesOutcome, draft] = await Promise.all([
      webservice.call<string[]>('sis_eposta_kayitliepostaadresleri'),
      webservice.call<MailTemplateRow[]>('msj_mailsablonu_listele', query),
      messageDrafts.get(this.draftName),
    ]);
    // Another call of `load` was faster, and the user may be writing already.
    if (this.senders.get()) return;
    if (addresses.state !== 'done')
      return this.loadError.set(failureReason(addresses, 'Gönderen adresleri okunamadı.'));
    const mayUseAllAddresses = hasRight('gen.sis.sis4400.03');
    const senders = createSenderChoices(addresses.reply.result ?? [], {
      company: data.firma_adi,
      user: data.user_name,
      mayUseAllAddresses,
    });
    this.mail.change({ from: senders[0]?.[0] ?? '' });
    this.senders.set(senders);
    const templates = resultOf(templatesOutcome) || [];
    this.templates.set(templates);
    this.possibleRecipients = draft?.reached ?? '';
    // A template would hide the restored message.
    if (draft?.text) return this.mail.change({ message: draft.text });
    const template = defaultTemplate(templates, kind);
    if (template) await this.chooseTemplate(keyText(template._key));
  };

  /** Changes what the user has typed: { subject: 'Fatura' }. */
  change(part: Partial<ReturnType<typeof this.mail.get>>): void {
    this.invalidField.set(undefined);
    this.mail.change(part);
    if (part.message !== undefined)
      void messageDrafts.save(this.draftName, part.message, this.possibleRecipients);
  }

  addAddresses(field: 'to' | 'bcc', addresses: string[]): void {
    if (addresses.length) this.change({ [field]: addAddresses(this.mail.get()[field], addresses) });
  }

  /** Sets whether the report is attached, for this mail and the next ones. */
  setAttached(isAttached: boolean): void {
    attachesByDefault = isAttached;
    this.attachment.change({ isAttached });
  }

  /**
   * Chooses a template by its key and fetches its text, filled in for this report. That text is then sent in place of
   * the typed message, which comes back if the user chooses "" (none). Without an answer none is chosen; the user has
   * been told.
   */
  chooseTemplate = async (key: string): Promise<void> => {
    const chosen = this.templates.get().find(one => keyText(one._key) === key);
    const state = { key, isLoading: !!chosen };
    this.template.set(state);
    if (!chosen) return;
    const { raporkodu } = this.params;
    const raporparam = this.params.raporparam as { _key?: Key } | undefined;
    const outcome = await webservice.call<MailTemplate>('msj_mailsablonu_getir', {
      key: chosen._key,
      params: { carikey: raporparam?._key, raporparam, raporkodu },
    });
    // The user may have chosen another template meanwhile.
    if (this.template.get() !== state) return;
    const html = resultOf(outcome)?.mesaj || undefined;
    this.template.set(outcome.state === 'done' ? { key, html } : { key: '' });
  };

  /**
   * Sends the mail through the server. Asks the user first if an earlier try may have reached the same people. Returns
   * true once the server has it, else false, also if an address is invalid; the user is told in any case. What he has
   * typed stays until it is sent.
   */
  async send(): Promise<boolean> {
    const { from, subject, message, ...typed } = this.mail.get();
    const [to, bcc] = [formatRecipients(typed.to), formatAddresses(typed.bcc)];
    const invalid = !isValidEmailFormat(to) ? 'to' : bcc && !isValidEmailFormat(bcc) ? 'bcc' : undefined;
    this.invalidField.set(invalid);
    if (invalid) {
      await askUser({ type: 'Warning', text: 'E-mail yazım formatı hatalı' });
      return false;
    }
    const recipients = formatAddresses([to, bcc].join());
    const repeated = commonAddresses(recipients, this.possibleRecipients);
    if (repeated && !(await confirmSendingAgain(repeated))) return false;
    this.isSending.set(true);
    const possibleRecipients = addAddresses(this.possibleRecipients, [recipients]);
    await messageDrafts.save(this.draftName, message, possibleRecipients);
    const { html } = this.template.get();
    const { report, mime } = this.params;
    const { name, isAttached } = this.attachment.get();
    const type = mime === 'pdf' ? 'application/pdf' : 'text/plain';
    const outcome = await showWhileSending(
      webservice.call(
        'sis_eposta_gonder',
        {
          sender: from,
          cc: to,
          bcc,
          subject,
          body: html === undefined ? messageAsHtml(message) : replaceTurkishCharactersUtf8(html),
          attachments: isAttached ? [{ base64data: report, mime: type, name }] : [],
        },
        { callerShowsRefusal: true },
      ),
    );
    this.isSending.set(false);
    if (outcome.state === 'done') {
      void messageDrafts.save(this.draftName, '');
      infoPanel.updatePanel('Mail gönderildi.', 'Success');
      return true;
    }
    if (mayBeCarriedOut(outcome)) this.possibleRecipients = possibleRecipients;
    void messageDrafts.save(this.draftName, message, this.possibleRecipients);
    const text =
      outcome.state === 'refused'
        ? failureReason(outcome)
        : outcome.unsent
          ? 'Bağlantı yok, mail gönderilmedi. Yazdıklarınız duruyor.'
          : 'Sunucudan cevap gelmedi. Mail gönderilmiş olabilir; tekrar göndermeden önce alıcıya sorun.';
    // A dialog, because the user may be writing the next mail by now, whose messages would replace one on the info bar.
    await askUser({ type: 'Warning', title: 'Mail', text: withAddressesAbove(to, text) });
    return false;
  }

  /** Whether a message was typed. A template doesn't count. */
  get hasMessage(): boolean {
    return !!this.mail.get().message.trim();
  }

  /**
   * Asks whether to discard the typed message, and deletes its draft; false if the user wants to stay. True without
   * asking if nothing is typed, and while the mail is being sent: then the draft stays, in case that fails.
   */
  async confirmLeaving(): Promise<boolean> {
    // Sending goes on without the screen.
    if (this.isSending.get()) return true;
    const text = this.possibleRecipients
      ? 'Mesajınızın gönderildiği kesin değil. Çıkmak istiyor musunuz?'
      : 'Yazdığınız mesaj gönderilmedi. Çıkmak istiyor musunuz?';
    if (this.hasMessage && !(await confirmDiscard(text, 'Mail'))) return false;
    void messageDrafts.save(this.draftName, '', this.possibleRecipients);
    return true;
  }
}
