/*
 * Defines the form that corrects a cheque or bond, with fields that depend on its kind and on
 * whether it has moved since its first payroll. The pages get an extra total field behind the
 * rate, look hides what the kind lacks and locks what is settled, and a tie joins tutar and
 * toplamtutar.
 */
import { defineForm } from '@/framework/form/define';
import { atPar, atRate, rateOf, SLIP_RATE } from '@/framework/form/rates';
import { field, type Page, valueName } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';

const BANK = 'bankaadi subekodu hesapno iban';
const SURETIES = 'kefil kefilbilgi kefil2 kefil2bilgi';
const OWN_ACCOUNT = '_key_bcs_bankahesabi';
const LINK = '_key_scf_malzeme_baglantisi';

/** What a kind of cheque or bond doesn't have, and what is settled for good once it was passed on. */
const kinds: Record<string, [without: string, settled: string]> = {
  CEK_MST: [`pul senettarihi ${SURETIES} ${LINK} ${OWN_ACCOUNT}`, 'iban'],
  CEK_KND: [`pul cirolu senettarihi ${BANK} ${SURETIES}`, OWN_ACCOUNT],
  SNT_MST: [`${BANK} ${OWN_ACCOUNT}`, 'senettarihi'],
  SNT_KND: [`${BANK} ${SURETIES} ${LINK} ${OWN_ACCOUNT}`, 'senettarihi'],
};
/**
 * The row's turu wins over the record's. An unknown kind yields a pair of empty texts instead of
 * undefined, so that look can still destructure it.
 */
const kindOf = (f: Form) => kinds[f.row.turu ?? f.record.turu] ?? ['', ''];

/** More than the payroll that brought it has moved it. */
const isProcessed = (f: Form): boolean => f.mode === 'Modify' && Number(f.row.bordrosayisi) > 1;

function withTotal(pages: Page[]) {
  for (const { alanlar } of pages) {
    const rate = alanlar.findIndex(({ fieldname }) => valueName(fieldname) === 'dovizkuru');
    const more = { maxlen: 32, default: '0.00', precision: 5, leastprecision: 2 };
    // Without a rate findIndex gives -1 and the page stays as it is. With the rate at index 3, the
    // new field goes to index 4 and those after it move back by one.
    if (rate >= 0)
      alanlar.splice(rate + 1, 0, field('bcs_ceksenet.toplamtutar', 'Döviz Tutar', 'numeric', more));
  }
}

export const Bcs2001 = defineForm({
  code: 'Bcs2001',
  lead: ['borclu', 'tutar', 'vade', 'serino'],
  title: 'Çek-Senet',
  template: ['bcs2001', ''],
  api: 'bcs_ceksenet',
  pages: withTotal,
  // Later entries replace earlier ones of the same name. For a processed cheque the second
  // dovizkuru entry therefore wins, and the rate is locked even where atPar wouldn't lock it. A
  // processed CEK_MST has its iban locked too.
  look(f) {
    const [without, settled] = kindOf(f);
    return {
      dovizkuru: { must: true, lock: atPar(f) },
      ...(isProcessed(f) && {
        ...each(`_key_muh_masrafmerkezi toplamtutar vade _key_sis_doviz dovizkuru tutar ${settled}`, {
          lock: true,
        }),
        _key_scf_carikart: { lock: false },
      }),
      ...each(without, { show: false }),
    };
  },
  ties: [atRate('tutar', 'toplamtutar')],
  whole: [SLIP_RATE],
  rules: [
    {
      on: 'open',
      // Only tells the user about the locks, which look sets. The answer isn't awaited.
      run(f, io) {
        const text = 'İşlem görmüş çek-senetlerin sadece sabit bilgileri değiştirilebilir!';
        if (isProcessed(f)) void io.ask('İşlem Görmüş!', text, ['Tamam'], 'Information');
      },
    },
    rateOf('_key_sis_doviz', 'dovizkuru', { day: f => f.my.today }),
  ],
});
