/*
 * Defines the form for account slips and the one for a single line of them. Nearly everything
 * depends on the slip's kind: `kindOf` finds its code, and `kinds` says which amounts a line shows
 * and whether card fields appear. Transfers must balance, and opening slips get a fixed date. The
 * line form takes the kind from the slip above it. `isBlank` decides both which lines are skipped
 * and whether the user is asked about an empty slip.
 */
import { hasKey, keyOf } from '@/core/keys';
import { amount, Big } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { balance } from '@/framework/form/Balance';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { redate } from '@/framework/form/otherDay';
import { atPar, REPORTING_RATE, rateOf, SLIP_RATE, twoSides } from '@/framework/form/rates';
import { field, type Page, valueName } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import {
  DATE_RIGHT,
  each,
  evened,
  firsts,
  mayOpen,
  moves,
  openingMoment,
  ownSalesPerson,
  paysNothing,
  printAfter,
  projectTo,
  salesPerson,
  unbalanced,
} from '@/framework/form/vouchers';
import { design } from '@/framework/rows/design';

const LINES = 'm_kalemler';
/**
 * All six count in `isBlank`: a line with `borc` 0 and `yerelborc` 0.04 is kept.
 */
const AMOUNTS = ['borc', 'alacak', 'yerelborc', 'yerelalacak', 'kurfarkiborc', 'kurfarkialacak'];

/** Kind of slip: its name, and the sides that its lines have; both where none is named. */
const kinds: Record<string, [name: string, side?: 'borc' | 'alacak' | 'kurfarki', card?: true]> = {
  NT: ['Nakit Tahsilat', 'alacak'],
  NÖ: ['Nakit Ödeme', 'borc'],
  BD: ['Borç Dekontu', 'borc'],
  AD: ['Alacak Dekontu', 'alacak'],
  VF: ['Virman'],
  ÖF: ['Özel'],
  AF: ['Açılış'],
  KK: ['Kredi Kartı', 'alacak', true],
  KI: ['Kredi Kartı İade', 'borc', true],
  SK: ['Şirket Kredi Kartı', 'borc', true],
  KF: ['Kur Farkı', 'kurfarki'],
};
/**
 * What the opener asks for comes first, because a new slip has no `turu` until `first` has set it
 * from here. A stored slip opened without `fisTur` falls back to its own value.
 */
const kindOf = (f: Form) => f.opener.fisTur ?? f.v.turu ?? f.record.turu;

/**
 * The order of the names is the order in which missing fields are inserted.
 */
const LOCAL = { yerelalacak: 'Yerel Alacak', yerelborc: 'Yerel Borç' };

/** Not every server's template has the amounts in the main currency. */
function withLocalAmounts(pages: Page[]) {
  const fields = pages.find(page => page.tagname === LINES)?.alanlar;
  // Is -1 both without a page of lines and without a rate field; then the template stays as it is.
  const at = fields?.findIndex(({ fieldname }) => fieldname.endsWith('.dovizkuru')) ?? -1;
  if (!fields || at < 0) return;
  // Compares names without their table prefix, so a field that the template already has isn't
  // added twice.
  const missing = Object.entries(LOCAL).filter(
    ([name]) => !fields.some(({ fieldname }) => valueName(fieldname) === name),
  );
  const more = { default: '0.00' };
  // Changes the page's own list. With the rate at index 4 and both fields missing, they land at 5
  // and 6, and what followed moves back by two.
  fields.splice(
    at + 1,
    0,
    ...missing.map(([name, title]) => field(`scf_carihesap_fisi_kalemi.${name}`, title, 'numeric', more)),
  );
}

/** What is left of a dollar account after its last payment can be less than a cent: it stands in lira alone. */
const isBlank = (line: Values): boolean =>
  !hasKey(keyOf(line._key_scf_carikart)) ||
  AMOUNTS.reduce((sum, name) => sum.plus(amount(line[name])), new Big(0)).eq(0);

export const Scf1301 = defineForm({
  code: 'Scf1301',
  title: 'Cari Hesap Fişi',
  template: ['scf1301', 'SHS'],
  api: 'scf_carihesap_fisi',
  clears: ['fisno', 'belgeno'],
  facts: [moves(LINES, 'scf_carihesap_fisi_kalemi', f => !!kinds[kindOf(f)]?.[1])],
  dateRight: DATE_RIGHT,
  pages: withLocalAmounts,
  locks: [
    [
      f => f.lines(LINES)[0]?.m_borcalacakesleme_baglantilari?.length,
      'BA Eşleme',
      'Borç-Alacak veya taksit eşlemesi yapılan cari hesap fişi değiştirilemez!',
    ],
  ],
  // `openingMoment` is spread last, so for an opening slip its values win over those of `firsts`.
  // For other kinds the spread of false adds nothing.
  first: f => ({
    ...firsts(f),
    turu: kindOf(f),
    ...(kindOf(f) === 'AF' && openingMoment(f)),
  }),
  look: f => (kindOf(f) === 'AF' ? each('tarih saat', { lock: true }) : {}),
  rules: [
    mayOpen,
    projectTo(LINES),
    redate(LINES, { due: 'vade' }),
    evened(LINES, f => kindOf(f) === 'VF', [twoSides]),
    {
      on: 'open',
      // Without a sales person of his own the falsy value is returned, and no default is set for
      // the lines.
      async run(f, io) {
        const _key_scf_satiselemani = await ownSalesPerson(f, io);
        return _key_scf_satiselemani && { next: { [LINES]: { _key_scf_satiselemani } } };
      },
    },
  ],
  parts: { bar: balance(LINES, { shown: f => kindOf(f) === 'VF' }) },
  tabs: [
    {
      tag: LINES,
      form: 'Scf1301Kalemler',
      gone: 'Kalem silindi.',
      skip: isBlank,
      copy: paysNothing,
      card: design(
        ['_key_scf_carikart.carikartkodu #FF6D00 14 left 1', 'vade #1E8CCC 14 right 1'],
        ['_key_scf_carikart.unvan black 14 left 1'],
        ['aciklama black 12 left 1', 'borc black 14 bold right 1 para', 'alacak black 14 bold right 1 para'],
      ),
    },
  ],
  checks: [
    'must',
    async (f, io) => {
      // One line that isn't blank is enough. A slip whose lines are all blank is asked about like
      // one without lines, as those lines are skipped.
      if (f.lines(LINES).some(line => !isBlank(line))) return;
      const text = `«${kinds[kindOf(f)]?.[0] ?? ''} Fişi» boş olarak kaydedilecektir. Devam etmek istiyor musunuz?`;
      // The result is turned round: 'Evet' gives undefined, which lets saving go on, and any other
      // answer gives true, which stops it without a further message.
      return (await io.ask('Kalemler Boş!', text, ['Evet', 'Hayır'])) !== 'Evet' || undefined;
    },
    f =>
      kindOf(f) === 'VF' && unbalanced(f, LINES)
        ? 'Virman fişindeki alacak ve borç miktarı eşit olmalıdır!'
        : undefined,
  ],
  after: printAfter('scf1301a', 'Cari Hesap Fişi', 'scf_carihesap_fisi_getir'),
});

export const Scf1301Kalemler = defineLineForm({
  code: 'Scf1301Kalemler',
  // When opened with `fromDagitim`, the opener has chosen the account; `look` locks the field for
  // the same reason.
  first: f => (f.opener.fromDagitim ? { _key_scf_carikart: f.opener.carikartkodu } : {}),
  look(f) {
    // An unknown kind gives an empty list, so no side is named and both are shown.
    const [, side, card] = kinds[kindOf(f.up ?? f)] ?? [];
    // For 'NT' the side is 'alacak', so `borc` is hidden. For 'KF' it is 'kurfarki', which matches
    // neither, so only the exchange difference fields remain.
    const has = (name: string) => ({ show: !side || side === name });
    // An amount in the main currency is shown or hidden together with its side.
    const local = (name: string) => ({ ...has(name), decimals: decimalsFor('para', f.par) });
    return {
      borc: has('borc'),
      yerelborc: local('borc'),
      alacak: has('alacak'),
      yerelalacak: local('alacak'),
      ...each('kurfarkiborc kurfarkialacak', { show: side === 'kurfarki' }),
      _key_bcs_bankahesabi: card ? undefined : { show: false },
      _key_scf_banka_odeme_plani: { show: !!card },
      _key_scf_carikart: { lock: !!f.opener.fromDagitim },
      _key_sis_ozelkod: { filter: [['turkodu', '=', 'CHFS']] },
      aciklama: { title: 'Not' },
      dovizkuru: { lock: atPar(f), must: true },
      raporlamadovizkuru: { lock: atPar(f, '_key_sis_doviz_raporlama', 'raporlamadovizkuru') },
    };
  },
  ties: [twoSides],
  whole: [SLIP_RATE, REPORTING_RATE],
  rules: [
    rateOf('_key_sis_doviz', 'dovizkuru'),
    rateOf('_key_sis_doviz_raporlama', 'raporlamadovizkuru', { parameter: 'sis.doviz.raporlama' }),
    {
      on: '_key_scf_carikart',
      run(f, io, { row }) {
        if (!row) return undefined;
        // An account without a currency leaves the line's currency alone. The currency is set at
        // once, while the sales person follows when `salesPerson` has answered.
        const currency = keyOf(row._key_sis_doviz);
        return {
          set: hasKey(currency) ? { _key_sis_doviz: currency } : {},
          later: salesPerson(f, io, row).then(set => ({ set })),
        };
      },
    },
  ],
});
