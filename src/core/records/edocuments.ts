import type { Key } from '../keys';
import type { Account } from './accounts';
import type { DispatchNote, Invoice } from './documents';
import type { Day, Decimal, Linked, Listed, TrueFalse } from './values';

/** What electronic invoices, e-archive invoices and electronic dispatch notes have in common. */
export interface ElectronicDocument {
  _key: Key;
  /** Date. */
  tarih: Day;
  /** Kind, mostly that of the invoice or dispatch note. 1: came in, 2 and 3: sold. Answers to dispatch notes are 6 and 7. */
  turu: string;
  /** The customer or supplier. */
  _key_scf_carikart: Linked<Account>;
  /** Electronic mailbox that it goes to. */
  postakutusu: string;
  /** Electronic address that it is sent from. */
  gondericibirim: string;
  /** Net amount. */
  nettutar: Decimal;
  /** "-" unless it was archived. */
  arsivlendi: string;
  /** "F" for one that came in and was entered as an invoice. */
  faturalamadurumu: string;
  /** Integrator: the company that delivers the electronic documents. */
  entegrator_txt: string;
  /** Names of the users who are responsible. */
  ilgilikullanicilar: string;
  /** State of the electronic envelope: "1300" if it has arrived, "" if it has none yet. */
  zarfdurum: string;
}

/** What their lists have in common. */
export interface ElectronicDocumentRow extends Listed<ElectronicDocument> {
  /** State, in words. */
  durum_txt: string;
  /** What became of it, in words, such as the reason of a rejection. */
  surecack: string;
  /** Name of the currency. */
  dovizturu: string;
  /** "Alış" (purchase) or "Satış" (sale). */
  turu_txt: string;
  /** Account's tax number. */
  cariverginumarasi: string;
  /** Account's identity number. */
  caritckimlikno: string;
  /** Scenario of the electronic invoice, in words. */
  efaturasenaryosu_txt: string;
  /** How the e-archive invoice is sent, in words. */
  earsivgonderimsekli_txt: string;
  /** Account's name. */
  cariunvan: string;
}

/** An electronic invoice for somebody without a mailbox for them, as `efa_earsiv_getir` sends it. */
export interface EArchiveInvoice extends ElectronicDocument {
  /** Number of the invoice. */
  faturano: string;
  /** The invoice that it was made of. */
  _key_scf_fatura: Linked<Invoice>;
  /** State. B: waits to be sent, E: sent to the integrator, R: reported to the tax office, X: faulty, A: read from a file. */
  durum: string;
  /** Mail address of the customer. */
  eposta: string;
}

/** A row of `efa_earsiv_listele`. */
export interface EArchiveInvoiceRow extends ElectronicDocumentRow, Listed<EArchiveInvoice> {}

/** An electronic invoice that was sent or came in, as `efa_efatura_getir` sends it. */
export interface EInvoice extends ElectronicDocument {
  /** Number of the invoice. */
  faturano: string;
  /** The company's own invoice. None for one that came in and hasn't been entered yet. */
  _key_scf_fatura: Linked<Invoice>;
  /** State. 2: draft, I: signed draft, 6: waits for the company's answer, H: its answer has failed. Others: `durum_txt`. */
  durum: string;
  /** The integrator's key for it. None for a draft. */
  _key_ent_fatura: Key;
}

/** A row of `efa_efatura_listele`. */
export interface EInvoiceRow extends ElectronicDocumentRow, Listed<EInvoice> {}

/** An electronic dispatch note that was sent or came in, or the answer to one, as `efa_eirsaliye_getir` sends it. */
export interface EDispatchNote extends ElectronicDocument {
  /** Number of the dispatch note. */
  irsaliyeno: string;
  /** The company's own dispatch note. None for one that came in and hasn't been entered yet. */
  _key_scf_irsaliye: Linked<DispatchNote>;
  /** State. 2: draft, I: signed draft, 6: waits for the company's answer, H: its answer has failed. Others: `durum_txt`. */
  durum: string;
  /** The integrator's key for it. None for a draft. */
  _key_ent_irsaliye: Key;
  /** The electronic dispatch note that it answers. None if it is no answer. */
  _key_efa_irsaliye_bagli: Linked<EDispatchNote>;
  /** Whether it is an answer. */
  eirsaliyecevap: TrueFalse;
}

/** A row of `efa_eirsaliye_listele`. */
export interface EDispatchNoteRow extends ElectronicDocumentRow, Listed<EDispatchNote> {}

/** An electronic mailbox of a company with a tax number: a row of `efa_kayitli_kullanici_sorgula`. */
export interface ElectronicMailbox {
  /** The mailbox's address. */
  postakutusuadresi: string;
}

/** A row of any list of electronic documents, with the fields that its list has. */
export type AnyElectronicDocumentRow = Partial<EInvoiceRow & EArchiveInvoiceRow & EDispatchNoteRow>;

/** How an electronic invoice looks to its receiver: a row of `efa_sablon_listele`. */
export interface EInvoiceTemplateRow {
  _key: Key;
  /** Code. */
  sablonkodu: string;
  /** Name. */
  sablonadi: string;
  /** Name of the user who has made it. */
  kullaniciadi: string;
  /** State. A: active, P: passive. */
  durum: 'A' | 'P';
}

/** How an electronic dispatch note looks to its receiver: a row of `efa_irsaliye_sablon_listele`. */
export interface EDispatchNoteTemplateRow extends EInvoiceTemplateRow {}
