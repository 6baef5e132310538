/*
 * Defines the form for a bank slip and the form for one of its lines. The kind of the slip decides
 * which fields are shown or locked, which amounts are tied together and which checks apply.
 * Reporting currency and rate are taken from the first line when a slip is read, handed to new
 * lines, and written into all lines when they change on the slip. Both forms use the same ties
 * between amounts, so a new date and a typed amount are worked out alike.
 */
import { isSet } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { amount } from '@/core/numbers';
import { translate } from '@/core/translate';
import { balance } from '@/framework/form/Balance';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { emptiedBy } from '@/framework/form/offered';
import { ownRates, redate, WITH_ACCOUNT } from '@/framework/form/otherDay';
import {
  accountRate,
  atPar,
  forAccount,
  isConverted,
  isMain,
  localSides,
  REPORTING_RATE,
  rateOf,
  SLIP_RATE,
  sharesCurrency,
} from '@/framework/form/rates';
import { valueName } from '@/framework/form/template';
import type { Form, Rule, Tie, Values } from '@/framework/form/types';
import {
  closed,
  DATE_RIGHT,
  each,
  evened,
  firsts,
  moves,
  openingMoment,
  ownSalesPerson,
  paysNothing,
  projectTo,
  salesPerson,
  unbalanced,
} from '@/framework/form/vouchers';
import { unusual } from '@/framework/question/rules';
import { design } from '@/framework/rows/design';
import { hiddenAmounts, isComplete, kindOf, type Side, sideOf, slipKey, slipNames } from './kinds';

/**
 * Name of the record's field that holds the lines. It is also the tag of their tab, so the rules,
 * checks and `send` find the same lines by it.
 */
const LINES = 'm_kalemler';
/** Group of the authority codes for bank slips. */
const AUTHORITY = 17;

/** Lists that don't say which cheques a slip belongs to leave it open: then it stays closed. */
const madeByCheques = ({ row, opener }: Form): boolean =>
  !opener.bcsfisiDuzenlenebilir &&
  (row._key_bcs_cs_bordro === undefined || hasKey(keyOf(row._key_bcs_cs_bordro)));

/** The reporting currency and its rate stand in the lines. */
function fromLines(record: Values): Values {
  // The first line speaks for all: lines with the rates 40 and 39 give the slip 40. Without lines,
  // or if the line has no currency or no rate above zero, the record keeps what it had.
  const [line] = record[LINES] ?? [];
  const currency = keyOf(line?._key_sis_doviz_raporlama);
  return {
    ...record,
    ...(hasKey(currency) && { _key_sis_doviz_raporlama: currency }),
    ...(amount(line?.raporlamadovizkuru).gt(0) && { raporlamadovizkuru: line.raporlamadovizkuru }),
  };
}

/** A transfer moves the bank's side and that of an account, each in its own currency. */
const transfer = (side: Side): Tie => ({
  ...forAccount(side, `${side}_cari`),
  // `sideOf` gives one side at most, so no more than one of the two transfer ties holds for a
  // slip.
  when: f => sideOf(kindOf(f)) === side,
});
const ties = [transfer('borc'), transfer('alacak'), localSides];

const hasSide = (f: Form) => !!sideOf(kindOf(f));
const moved = moves(LINES, 'bcs_banka_fisi_kalemi', hasSide, '_key_scf_cari', true);

/**
 * The first lock ends in `true` because it holds for copies, too; a copy of a slip that is in the
 * books can be edited. That lock looks at both the list's row and the fetched record, since either
 * may carry the mark.
 */
export const Bcs1101 = defineForm({
  code: 'Bcs1101',
  title: 'Banka Fişi Bilgileri',
  template: ['bcs1101', ''],
  api: 'bcs_banka_fisi',
  key: slipKey,
  fit: fromLines,
  clears: ['fisno'],
  // A new slip has its kind as its title. Of others, too, people see whether the money came or went.
  facts: [
    f => f.mode !== 'New' && translate._(slipNames[kindOf(f)] ?? ''),
    moved,
    ownRates(LINES),
    // Opened from a guest's stay, a slip has its customer account only: at the check-out he would be asked for it again.
    ({ opener: { folyo } }) => folyo && unusual(translate._('%s folyosuna işlenmez', { r: [folyo.adi] })),
  ],
  dateRight: DATE_RIGHT,
  locks: [
    [
      f => kindOf(f) === 'KF',
      'Kur Farkı Fişi',
      'Kur Farkı Fişi ile ilgili sadece istemciden değişiklik yapabilirsiniz!',
      true,
    ],
    [
      f => [f.row, f.record].some(one => one.muhasebelesme === 'M'),
      'Muhasebeleştirilmiş!',
      'Banka fişi muhasebeleştirilmiş, değiştirmek için önce muhasebeleşme işaretini kaldırmalısınız!',
    ],
    [madeByCheques, 'Çek-Senet Bağlantısı', 'Çek-Senet işlemi sonucu oluşturulan banka fişi değiştirilemez!'],
    [
      f => f.lines(LINES)[0]?.m_borcalacakesleme_baglantilari?.length,
      'BA Eşleme',
      'Borç-Alacak veya taksit eşlemesi yapılan banka fişi değiştirilemez!',
    ],
  ],
  // The opening moment is spread last, so that it replaces the date and time from `firsts`. `look`
  // locks both fields for this kind.
  first: f => ({
    ...firsts(f, AUTHORITY),
    turu: kindOf(f),
    ...(kindOf(f) === 'ACLS' && openingMoment(f)),
  }),
  // The kind can't be changed in the form, because locks, ties, fields and checks all depend on
  // it.
  look: f => ({
    turu: { lock: true },
    ...(kindOf(f) === 'ACLS' && each('tarih saat', { lock: true })),
    // A copy takes a number of its own, as a new slip does.
    ...(f.mode !== 'New' && !f.copy && !isSet(f.par('bcs.fisno.enabled')) && { fisno: { lock: true } }),
    raporlamadovizkuru: { lock: isMain(f, '_key_sis_doviz_raporlama') },
  }),
  whole: [REPORTING_RATE],
  rules: [
    projectTo(LINES),
    redate(LINES, {
      title: 'Döviz Kur Değişikliği!',
      ties,
      currencies: WITH_ACCOUNT,
      reports: 'sis.doviz.genel',
    }),
    evened(LINES, f => kindOf(f) === 'VRM', ties, true),
    {
      on: 'open',
      // Sets nothing on the slip itself: `next` holds values for lines that are added later. A
      // salesperson or project that is missing is left out instead of being passed on as an empty
      // value.
      async run(f, io) {
        const _key_scf_satiselemani = await ownSalesPerson(f, io);
        const _key_prj_proje = f.mode === 'New' ? undefined : f.v._key_prj_proje;
        return {
          next: {
            [LINES]: {
              ...(_key_scf_satiselemani && { _key_scf_satiselemani }),
              ...(hasKey(keyOf(_key_prj_proje)) && { _key_prj_proje }),
            },
          },
        };
      },
    },
    rateOf('_key_sis_doviz_raporlama', 'raporlamadovizkuru'),
    {
      on: ['_key_sis_doviz_raporlama', 'raporlamadovizkuru'],
      by: 'form',
      // Brings the slip's reporting currency and rate into the lines, which is where `fromLines`
      // reads them again the next time.
      run({ v }) {
        const line = {
          _key_sis_doviz_raporlama: keyOf(v._key_sis_doviz_raporlama),
          raporlamadovizkuru: v.raporlamadovizkuru,
        };
        // The function ignores the line it is called for, so lines that had different rates end up
        // with the same one.
        return { lines: { [LINES]: () => line } };
      },
    },
  ],
  parts: { bar: balance(LINES, { shown: f => kindOf(f) === 'VRM' }) },
  tabs: [
    {
      tag: LINES,
      form: 'Bcs1101Kalemler',
      send: 'whole',
      gone: 'Kalem silindi.',
      keepKeys: true,
      copy: paysNothing,
      card: design(
        ['_key_bcs_bankahesabi.hesapkodu #FF6D00 16 left 1', '_key_scf_cari.unvan #666666 14 right 4'],
        ['_key_bcs_bankahesabi.hesapadi+"/"+_key_bcs_bankahesabi.hesapsubesi black 14 left 6'],
        ['"(A)"+alacak black 14 left 4 para', 'aciklama black 14 left 3'],
        ['"(B)"+borc #2D62AC 14 left 4 para', '"Makbuz No:"+belgeno #2D62AC 14 left 3'],
      ),
    },
  ],
  checks: [
    f => (f.lines(LINES).length ? undefined : 'Kalemler boş bırakılamaz!!'),
    'must',
    f =>
      kindOf(f) === 'VRM' && unbalanced(f, LINES)
        ? 'Virman fişindeki alacak ve borç miktarı eşit olmalıdır!'
        : undefined,
  ],
  // A line can be entered before the slip's reporting rate has come.
  send: (body, { v: { raporlamadovizkuru } }) => ({
    ...body,
    [LINES]: body[LINES].map((line: Values) => ({
      ...line,
      raporlamadovizkuru: line.raporlamadovizkuru ?? raporlamadovizkuru,
    })),
  }),
});

const SERVICE = 'HZMT';
/**
 * A service line uses `_key_scf_cari` for a service instead of a customer: `look` then offers
 * another list, and the rule on that field does nothing.
 */
const isService = (f: Form) => keyOf(f.v.detay) === SERVICE;

/**
 * Has a name because the rule on the reporting currency below calls its `run` when the server's
 * default can't be used.
 */
const reportingRate = rateOf('_key_sis_doviz_raporlama', 'raporlamadovizkuru');

/** A plain slip's line has one amount: the one that was typed. */
const oneSide: Rule = {
  on: ['borc', 'alacak'],
  // If `alacak` is 7 and the user types 50 as `borc`, `alacak` becomes 0.00. A zero must not clear
  // the other side: otherwise entering 0 there would wipe out the 50.
  run: (f, _, { field, value }) =>
    kindOf(f) === 'BNK' && !amount(value).eq(0)
      ? { set: { [field === 'borc' ? 'alacak' : 'borc']: '0.00' } }
      : undefined,
};

/** The server gives a line's reporting rate as the default of the field at this place. */
const REPORTING_RATE_AT = 16;

/**
 * `$account` carries the salesperson of one line to the next: the rule on the customer fills it,
 * `remember` keeps it, and the rule on opening a new line sets it.
 */
export const Bcs1101Kalemler = defineLineForm({
  code: 'Bcs1101Kalemler',
  remember: ['$account'],
  // Keeps the default only if the field there is numeric and isn't the line's own
  // `raporlamadovizkuru`. If the page or the field is missing, `$reportingRate` stays unset and
  // the rate is looked up as usual.
  pages([page], f) {
    const field = page?.alanlar[REPORTING_RATE_AT];
    if (field?.widgettype === 'numeric' && valueName(field.fieldname) !== 'raporlamadovizkuru')
      f.v.$reportingRate = field.default;
  },
  // The slip's rate may still be on its way at this moment. The line then starts without one, and
  // the slip's `send` fills it in.
  first: f => ({
    _key_sis_doviz: f.my.currency,
    dovizkuru: '1',
    _key_sis_doviz_raporlama: keyOf(f.up?.v._key_sis_doviz_raporlama),
    raporlamadovizkuru: f.up?.v.raporlamadovizkuru,
  }),
  // For kinds with an account's side, the customer field isn't closed here. For the others it is
  // closed unless the line is a service. The currency is locked, as it follows the bank account.
  look: f => ({
    // The account's side only says something in another currency.
    ...(sideOf(kindOf(f)) &&
      (sharesCurrency(f)
        ? each(`${sideOf(kindOf(f))}_cari _key_sis_doviz_cari`, { show: false })
        : { [`${sideOf(kindOf(f))}_cari`]: { must: isConverted(f) } })),
    ...each(hiddenAmounts(kindOf(f)).join(' '), { show: false }),
    _key_sis_doviz: { lock: true },
    dovizkuru: { lock: atPar(f), must: true },
    raporlamadovizkuru: { lock: isMain(f, '_key_sis_doviz_raporlama') },
    _key_scf_cari: {
      ...(!sideOf(kindOf(f)) && closed('_key_scf_cari', !isService(f))._key_scf_cari),
      ...(isService(f)
        ? { list: 'scf2800', code: 'hizmetkartkodu', info: ['aciklama'], title: 'Hizmet Kodu' }
        : { list: 'scf1100', code: 'carikartkodu', info: ['unvan'], title: 'Cari Kart Kodu' }),
    },
  }),
  ties,
  whole: [SLIP_RATE, REPORTING_RATE],
  rules: [
    {
      on: 'open',
      // Only a new line takes over the remembered salesperson; a stored one keeps its own.
      run: f => (f.mode === 'New' ? { set: f.v.$account } : undefined),
    },
    {
      on: '_key_bcs_bankahesabi',
      // Reads the currency from the chosen row or, without one, from the value itself. If neither
      // tells it, the line's currency stays as it is.
      run(_, __, { row, value }) {
        const currency = keyOf((row ?? value)?._key_sis_doviz);
        return hasKey(currency) ? { set: { _key_sis_doviz: currency } } : undefined;
      },
    },
    rateOf('_key_sis_doviz', 'dovizkuru'),
    accountRate(),
    {
      on: '_key_sis_doviz_raporlama',
      // The server's default is used only once the line has a rate above zero and a bank account,
      // and only if that default is above zero itself.
      run(f, io, change) {
        const has = amount(f.v.raporlamadovizkuru).gt(0) && hasKey(keyOf(f.v._key_bcs_bankahesabi));
        return has && amount(f.v.$reportingRate).gt(0)
          ? { set: { raporlamadovizkuru: f.v.$reportingRate } }
          : reportingRate.run(f, io, change);
      },
    },
    emptiedBy('detay', '_key_scf_cari'),
    {
      on: '_key_scf_cari',
      // Nothing happens if the field was emptied. The note is shown without waiting for an answer,
      // so it doesn't hold up the currency. The salesperson follows in `later`, once known, and is
      // stored twice: in this line and, as `$account`, for the next.
      run(f, io, { row }) {
        if (!row || isService(f)) return undefined;
        if (isSet(f.par('bcs.bordro.not.bilgi')) && row.note)
          void io.ask('Cari Hesap Notu', String(row.note), ['Tamam'], 'Information');
        const currency = keyOf(row._key_sis_doviz);
        return {
          set: sideOf(kindOf(f)) && hasKey(currency) ? { _key_sis_doviz_cari: currency } : {},
          later: salesPerson(f, io, row).then(person => ({ set: { ...person, $account: person } })),
        };
      },
    },
    oneSide,
  ],
  checks: ['must', f => (isComplete(kindOf(f), f.v) ? undefined : 'Eksik veya Hatalı Giriş!')],
});
