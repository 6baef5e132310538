import { isYes } from '@/core/flags';
import { keyOf, sameKey } from '@/core/keys';
import { Big, divideOrZero, toBigOrZero as read, toBig } from '@/core/numbers';
import type { Account } from '@/core/records/accounts';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import type { Linked } from '@/core/records/values';
import type { Row } from '@/framework/session/editingSession';
import { mainUnitsPerUnit } from '@/framework/session/lineInfo';
import { type DocumentSetup, hasOnlyProducts, isParameterOff } from '../documentSetup';

const ZERO = new Big(0);
const HUNDRED = new Big(100);

/** Returns the sum of a line's five discounts in percent. They apply one after the other: 10 and 10 are 19. */
const compound = (line: Row): Big =>
  HUNDRED.minus(
    [1, 2, 3, 4, 5].reduce(
      (left, n) => divideOrZero(left.times(HUNDRED.minus(read(line[`indirim${n}`]))), HUNDRED),
      HUNDRED,
    ),
  );

/** A document's header. Its account says which of a day's exchange rates counts for it: 0 to 3, or 9 for the company's. */
type CalculatedDocument = Partial<Omit<AnyDocumentHeader, '_key_scf_carikart'>> & {
  _key_scf_carikart?: Linked<Account & { dovizkurturu: string }>;
};

/** A line with what only the calculator knows of it. */
type CalculatedLine = Partial<AnyDocumentLine> & {
  /** Its unit, as `mainUnitsPerUnit` takes it. */
  miktarBirimi?: Row;
  /** Price of the main unit, if the user has entered that. */
  ABirimFiyat?: unknown;
};

/**
 * Recomputes the amounts of a line after one of its fields has changed, without the server. No screen uses it so far:
 * in an open document the server computes each line, and its amounts count.
 */
export class KalemHesaplayici {
  /** The fields that were computed, with their newest values. */
  readonly ObjChange: Row = {};
  /** Price of a main unit. */
  private M = ZERO;
  /**
   * The line's numbers during a computation. Q: quantity, P: unit price, PL: unit price in the main currency, R:
   * exchange rate, A: amount, D and C: discount in percent, DA: amount of the discount, V: VAT rate, net: prices are
   * without VAT.
   */
  private w = {
    Q: ZERO,
    P: ZERO,
    PL: ZERO,
    R: ZERO,
    A: ZERO,
    D: ZERO,
    DA: ZERO,
    V: ZERO,
    C: ZERO,
    net: true,
  };

  constructor(
    /** The line. `hesapla` changes it in place. */
    readonly ObjKalem: CalculatedLine,
    private readonly document: CalculatedDocument,
    private readonly setup: DocumentSetup,
    private readonly getDovizKurlari: () => Promise<Row[]>,
  ) {}

  /**
   * Writes a computed value as text into the line and `ObjChange`, rounded to ten decimals, and returns it unrounded.
   */
  private write(field: string, value: Big): Big {
    // The server's columns keep ten places.
    const text = value.round(10).toFixed();
    this.ObjChange[field] = text;
    (this.ObjKalem as Row)[field] = text;
    return value;
  }

  /** Whether the document is a material slip that only corrects costs. */
  private get isPriceSlip() {
    return this.setup.type === 'MAL' && this.setup.turu === '10';
  }

  /**
   * Recomputes what depends on `field`, which the caller has just changed in `ObjKalem`, and writes the results there
   * and into `ObjChange`. Sends nothing; fetches exchange rates only after the currency has changed.
   */
  async hesapla(field: string): Promise<void> {
    const line = this.ObjKalem;
    const w = {
      Q: read(line.miktar),
      P: read(line.birimfiyati),
      PL: read(line.yerelbirimfiyati),
      R: read(line.dovizkuru),
      A: read(line.tutari),
      D: read(line.indirimtoplam),
      DA: read(line.indirimtutari),
      V: read(line.kdv),
      C: compound(line),
      net: line.kdvdurumu === 'H',
    };
    this.w = w;
    const factor = mainUnitsPerUnit(line.miktarBirimi);
    const rest = () => {
      this.changeIndTutari();
      this.changeTevkifatOrani();
      this.changeKdvTutari();
    };
    const fromRate = () => {
      if (this.isPriceSlip) this.write('tutari', w.P.times(w.R));
      else this.changeTutari();
      this.changeYBirimFiyati();
      rest();
    };

    if (/^indirim[1-5]$/.test(field)) {
      this.changeIndToplam();
      rest();
    }
    switch (field) {
      case 'miktar':
        this.changeAnaMiktar();
        this.changeTutari();
        rest();
        break;
      case '_key_scf_kalem_birimleri': {
        const before = read(line.anamiktar);
        const after = this.changeAnaMiktar();
        if (this.setup.type !== 'SIP' && this.setup.type !== 'TEK' && w.P.gt(0))
          this.write(
            'birimfiyati',
            divideOrZero(w.P, before.eq(0) ? new Big(1) : divideOrZero(before, after)),
          );
        break;
      }
      case 'ABirimFiyat':
        this.M = read(line.ABirimFiyat);
        w.P = this.write('birimfiyati', this.M.times(factor));
        this.changeTutari();
        this.changeYBirimFiyati();
        rest();
        break;
      case 'birimfiyati':
        this.M = divideOrZero(w.P, factor);
        if (this.isPriceSlip) w.A = w.P.times(w.R);
        else this.changeTutari();
        this.changeYBirimFiyati();
        rest();
        break;
      case 'tutari':
        this.fromAmount(factor, rest);
        break;
      case 'indirimtoplam':
        w.C = w.D;
        this.changeInd12345();
        rest();
        break;
      case 'indirimtutari':
        this.rateFromDiscount();
        this.changeIndToplam();
        this.changeInd12345();
        this.changeTevkifatOrani();
        this.changeKdvTutari();
        break;
      case 'kdvdahil':
      case 'kdvorani':
        this.changeIndTutari();
        this.rateFromDiscount();
        if (!w.net) {
          this.changeIndToplam();
          this.changeInd12345();
        }
        this.changeTevkifatOrani();
        this.changeKdvTutari();
        break;
      case 'dovizturu':
        w.R = this.write('dovizkuru', await this.rateOfLine());
        fromRate();
        break;
      case 'dovizkuru':
        fromRate();
        break;
      case 'kdvtevkifatorani':
        this.changeKdvTutari();
        break;
    }
    this.changeOvTutar();
  }

  /**
   * Computes what follows from an amount that was entered: the unit price or, if the line has no quantity, the
   * quantity. Without both the amount becomes 0. `factor`: main units in one unit; `rest` computes discount and VAT.
   */
  private fromAmount(factor: Big, rest: () => void) {
    const { w } = this;
    if (this.setup.type === 'MAL' && ['10', '11'].includes(this.setup.turu)) {
      this.write('birimfiyati', divideOrZero(w.A, w.R));
      this.changeYBirimFiyati();
    }
    if (w.P.eq(0) && w.Q.eq(0)) {
      this.write('tutari', ZERO);
    } else if (w.Q.eq(0) && !this.isPriceSlip) {
      w.Q = divideOrZero(w.A, w.P.times(w.R));
      this.changeAnaMiktar();
      this.changeTutari();
      rest();
    } else {
      this.changeBirimFiyati();
      this.M = this.write('ABirimFiyat', divideOrZero(w.P, factor));
      this.changeYBirimFiyati();
      rest();
    }
  }

  /** Computes the discount's percentage from its amount. */
  private rateFromDiscount() {
    const { w } = this;
    w.D = divideOrZero(w.DA, w.A).times(w.net ? HUNDRED : HUNDRED.plus(w.V));
    w.C = w.D;
  }

  /** Computes the quantity in the main unit. */
  private changeAnaMiktar = () =>
    this.write('anamiktar', this.w.Q.times(mainUnitsPerUnit(this.ObjKalem.miktarBirimi)));
  /** Computes the unit price from the amount. */
  private changeBirimFiyati() {
    this.w.P = this.write('birimfiyati', divideOrZero(divideOrZero(this.w.A, this.w.Q), this.w.R));
  }
  /** Computes the unit price in the main currency. */
  private changeYBirimFiyati() {
    this.w.PL = this.write('yerelbirimfiyati', this.w.P.times(this.w.R));
  }
  /** Computes the amount from quantity, price and exchange rate. */
  private changeTutari() {
    this.w.A = this.write('tutari', this.w.Q.times(this.w.P).times(this.w.R));
  }
  /** Makes the whole discount the first one, and the others 0. */
  private changeInd12345() {
    this.write('indirim1', this.w.D);
    for (const n of [2, 3, 4, 5]) this.write(`indirim${n}`, ZERO);
  }
  private changeIndToplam = () => this.write('indirimtoplam', this.w.C);
  /** Computes the discount's amount from its percentage. */
  private changeIndTutari() {
    const { A, C, V, net } = this.w;
    this.w.DA = this.write('indirimtutari', divideOrZero(A.times(C), net ? HUNDRED : HUNDRED.plus(V)));
  }

  /** Returns the amount without VAT after discounts. */
  private net(): Big {
    const { A, DA, V, net } = this.w;
    return (net ? A : divideOrZero(A.times(100), V.plus(100))).minus(DA);
  }

  /** Computes VAT in the main currency, and splits it into what the seller gets and what the buyer withholds. */
  private changeKdvTutari() {
    const tax = divideOrZero(this.net().times(this.w.V), HUNDRED);
    const withheld = read(this.ObjKalem.kdvtevkifatorani);
    this.write('kdvtutari', tax.times(new Big(1).minus(withheld)));
    this.write('kdvtevkifattutari', tax.times(withheld));
  }

  /**
   * Sets the rate of withheld VAT to 0 if the line's amount without VAT is below the company's limit. Only if the
   * company has switched `scf.fatura.tevkifat` off. The rate isn't restored when the amount grows again.
   */
  private changeTevkifatOrani() {
    if (!isParameterOff(this.setup, 'scf.fatura.tevkifat') || read(this.ObjKalem.kdvtevkifatorani).eq(0))
      return;
    const { A, DA, V, net } = this.w;
    const amount = net ? A.minus(DA) : divideOrZero(A.minus(DA).times(100), V.plus(100));
    if (amount.lt(read(this.setup.parameter('scf.stok.tevkifat.uygulamalimiti'))))
      this.write('kdvtevkifatorani', ZERO);
  }

  /**
   * Computes the special consumption tax by rate, by quantity or both, as the product's card says, and then VAT.
   * Amounts of that tax stay if `ovmanuel` says that they were entered by hand, or isn't set. Does nothing for material
   * slips and requests.
   */
  private changeOvTutar() {
    const card = this.ObjKalem._key_kalemturu;
    if (hasOnlyProducts(this.setup) || !card || typeof card !== 'object') return;
    const end = this.setup.subKind?.side === 'S' ? '_satis' : '';
    const { A, DA, V, net } = this.w;
    const rate = read(card[`ov_oran${end}`]);
    const base = net
      ? A.minus(DA)
      : divideOrZero(
          A.minus(DA).times(10_000),
          new Big(10_000).plus(rate.times(100)).plus(V.times(100)).plus(rate.times(V)),
        );
    const kind = String(card[`ov_uygulama${end}`] ?? '0');
    const amount = read(this.ObjKalem.anamiktar);
    const byRate = ['1', '3'].includes(kind) ? divideOrZero(base.times(rate), HUNDRED) : ZERO;
    const byUnit = (name: string) => (['2', '3'].includes(kind) ? amount.times(read(card[name])) : ZERO);
    const first = byUnit(`ov_tutar${end}`);
    const second = byUnit(end ? 'ov_tutar_satis2' : 'ov_tutar2');
    if (!isYes(this.ObjKalem.ovmanuel, true)) {
      this.write('ovorantutari', byRate);
      this.write('ovtutartutari', first);
      this.write('ovtutartutari2', second);
      this.write('ovtoplamtutari', byRate.plus(first).plus(second));
      this.write('ovkdvoran', read(card[`ov_kdv_oran${end}`]));
      this.write('ovkdvtutar', read(card[`ov_kdv_tutar${end}`]));
    }
    this.changeKdvTutari();
  }

  /**
   * Returns the exchange rate of the line's currency: the document's if it is the same, else that of the day, which is
   * fetched. The line's old rate if the day has none.
   */
  private async rateOfLine(): Promise<Big> {
    const currency = keyOf(this.ObjKalem._key_sis_doviz);
    if (sameKey(currency, keyOf(this.document._key_sis_doviz))) return read(this.document.dovizkuru);
    const rate = (await this.getDovizKurlari()).find(row => sameKey(row._key, currency));
    return toBig(rate?.[`kur${this.getDovizKurTuru() + 1}`]) ?? this.w.R;
  }

  /**
   * Returns which of a day's exchange rates counts: 0 for `kur1`, 1 for `kur2` … It is the one that is set for the
   * account, else the company's for purchases or sales; with `forReports` the company's for reports.
   */
  getDovizKurTuru(forReports = false): number {
    if (forReports) return Number(this.setup.parameter('sis.doviz.raporlama')) || 0;
    const own = this.document._key_scf_carikart?.dovizkurturu;
    if (own !== undefined && own !== '' && Number(own) !== 9) return Number(own);
    return (
      Number(
        this.setup.parameter(this.setup.subKind?.side === 'A' ? 'sis.doviz.giris' : 'sis.doviz.cikis'),
      ) || 0
    );
  }
}
