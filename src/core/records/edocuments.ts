import type { Key } from '../keys';
import type { DispatchNote, Invoice } from './documents';
import type { Day, Decimal, Linked, Listed, TrueFalse } from './values';

/** An electronic invoice for somebody without a mailbox for them, as `efa_earsiv_getir` sends it. */
export interface EArchiveInvoice {
  _key: Key;
  /** Number of the invoice. */
  faturano: string;
  /** The invoice. */
  _key_scf_fatura: Linked<Invoice>;
  /** Date. */
  tarih: Day;
  /** Kind. */
  turu: string;
  /** Mailbox that it goes to. */
  postakutusu: string;
  /** Mailbox that it was sent from. */
  gondericibirim: string;
  /** Net amount. */
  nettutar: Decimal;
  /** Whether it was archived. */
  arsivlendi: string;
  /** Whether it is invoiced, in words. */
  faturalamadurumu: string;
  /** Company that carries electronic documents. */
  entegrator_txt: string;
  /** Names of the users who are responsible. */
  ilgilikullanicilar: string;
  /** State. */
  durum: string;
  /** State of the electronic envelope. */
  zarfdurum: string;
  /** Mail address. */
  eposta: string;
}

/** A row of `efa_earsiv_listele`. */
export interface EArchiveInvoiceRow extends Listed<EArchiveInvoice> {
  /** State, in words. */
  durum_txt: string;
  /** Step, in words. */
  surecack: string;
  /** Name of the currency. */
  dovizturu: string;
  /** Kind, in words. */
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

/** An electronic invoice, as `efa_efatura_getir` sends it. */
export interface EInvoice {
  _key: Key;
  /** Number of the invoice. */
  faturano: string;
  /** The invoice. */
  _key_scf_fatura: Linked<Invoice>;
  /** Date. */
  tarih: Day;
  /** Kind. */
  turu: string;
  /** Mailbox that it goes to. */
  postakutusu: string;
  /** Mailbox that it was sent from. */
  gondericibirim: string;
  /** Net amount. */
  nettutar: Decimal;
  /** Whether it was archived. */
  arsivlendi: string;
  /** Whether it is invoiced, in words. */
  faturalamadurumu: string;
  /** Company that carries electronic documents. */
  entegrator_txt: string;
  /** Names of the users who are responsible. */
  ilgilikullanicilar: string;
  /** State. */
  durum: string;
  /** State of the electronic envelope. */
  zarfdurum: string;
  /** The electronic invoice. */
  _key_ent_fatura: Key;
}

/** A row of `efa_efatura_listele`. */
export interface EInvoiceRow extends Listed<EInvoice> {
  /** State, in words. */
  durum_txt: string;
  /** Step, in words. */
  surecack: string;
  /** Name of the currency. */
  dovizturu: string;
  /** Kind, in words. */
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

/** An electronic dispatch note, as `efa_eirsaliye_getir` sends it. */
export interface EDispatchNote {
  _key: Key;
  /** Number of the dispatch note. */
  irsaliyeno: string;
  /** The dispatch note. */
  _key_scf_irsaliye: Linked<DispatchNote>;
  /** Date. */
  tarih: Day;
  /** Kind. */
  turu: string;
  /** Mailbox that it goes to. */
  postakutusu: string;
  /** Mailbox that it was sent from. */
  gondericibirim: string;
  /** Net amount. */
  nettutar: Decimal;
  /** Whether it was archived. */
  arsivlendi: string;
  /** Whether it is invoiced, in words. */
  faturalamadurumu: string;
  /** Company that carries electronic documents. */
  entegrator_txt: string;
  /** Names of the users who are responsible. */
  ilgilikullanicilar: string;
  /** State. */
  durum: string;
  /** State of the electronic envelope. */
  zarfdurum: string;
  /** The electronic dispatch note. */
  _key_ent_irsaliye: Key;
  /** The electronic dispatch note that it answers. */
  _key_efa_irsaliye_bagli: Linked;
  /** Whether it was answered. */
  eirsaliyecevap: TrueFalse;
}

/** A row of `efa_eirsaliye_listele`. */
export interface EDispatchNoteRow extends Listed<EDispatchNote> {
  /** State, in words. */
  durum_txt: string;
  /** Step, in words. */
  surecack: string;
  /** Name of the currency. */
  dovizturu: string;
  /** Kind, in words. */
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
