import { addDays, clock, showDay, two } from '@/core/days';
import { isSet } from '@/core/flags';
import { hasKey, sameKey } from '@/core/keys';
import { amount, showNumber } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import type { Form, LiveForm, Values } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';
import type { Io } from '@/framework/io';
import { large, type Said, unusual } from '@/framework/question/rules';
import { clockTime } from '../time';
import { beginningOf, LONGEST, type Moment, minutesBetween, momentOf } from './beginning';
import {
  BEFORE,
  chosenLine,
  follows,
  goodsKind,
  isProduct,
  linesOf,
  materialsOf,
  PRINTS,
  pages,
  REPORT,
  type Signs,
} from './entryPage';
import { COLUMNS, MATERIAL, movements, PRODUCT } from './kinds';
import { TABLE } from './read';
import { netWeight, tooMuch } from './weigh';

/** So much more than planned is more likely a digit too many. */
const FAR = 1.5;
/** In minutes: it takes so long to give a code and note something down. */
const SHORTEST = 3;

const isOn = (f: Form, parameter: string) => isSet(f.par(parameter));
const netOf = (f: Form) => netWeight(f.v.miktar_terazi, f.v._key_scf_stokkart_dara, materialsOf(f));

function materialChosen(f: Form) {
  const line = chosenLine(f);
  const shown = (value: unknown) => [showNumber(value), line?.birim].filter(Boolean).join(' ');
  return { $planlanan: shown(line?.planlananMiktar), $onceki: shown(line?.gerceklesenMiktar) };
}

const now = () => momentOf(clock());

/** When the work ended: now, unless somebody says otherwise. */
const endOf = (f: Form): Moment =>
  f.typed('tarih', 'saat')
    ? { tarih: f.v.tarih, saat: f.v.saat }
    : { tarih: f.opener.bitisTarihi ?? now().tarih, saat: f.opener.bitisSaati ?? now().saat };

/** The movement that it follows, if he has chosen one. */
const stepBefore = ({ v }: Form): (Values & Moment) | undefined =>
  v.$hareketler?.find((one: Values) => sameKey(one._key, v[BEFORE]));

/** When it began, as far as his movements and codes tell. */
function begun(f: Form) {
  const { own = [], here = [] }: Partial<Signs> = f.v.$vardiya ?? {};
  const end = endOf(f);
  // What is used or lost is noted beside the work, whose hours are its product's.
  return isProduct(f)
    ? beginningOf(end, own, [...here, f.v.$acilis ?? end], stepBefore(f))
    : { from: end, or: undefined };
}

/** The same, but for what he has said of it himself. An hour that is later than the end was the evening before. */
function beginning(f: Form): Values {
  const { opener, v } = f;
  const end = endOf(f);
  const { from: start } = begun(f);
  const hour = f.typed('baslangicsaati') ? v.baslangicsaati : opener.baslangicSaati;
  const day = hour ? addDays(end.tarih, hour > end.saat ? -1 : 0) : start.tarih;
  return {
    ...(!f.typed('baslangicsaati') && { baslangicsaati: hour ?? start.saat }),
    ...(!f.typed('baslangictarihi') && { baslangictarihi: opener.baslangicTarihi ?? day }),
  };
}

/** How long he has worked on it, in minutes. What is used or lost takes no time of its own. */
const workedIn = (f: Form): number | undefined =>
  isProduct(f)
    ? minutesBetween({ tarih: f.v.baslangictarihi, saat: f.v.baslangicsaati }, f.v as Moment)
    : undefined;

/** "2 sa 05 dk" */
function spoken(worked: number): string {
  const minutes = Math.max(0, worked);
  const hours = Math.floor(minutes / 60);
  return [hours && `${hours} sa`, `${hours ? two(minutes % 60) : minutes} dk`].filter(Boolean).join(' ');
}

/** What is recorded: as typed, else as weighed. */
const quantityOf = (f: Form) => f.v.miktar || netOf(f)?.toFixed() || 0;
const counted = (f: Form, quantity: unknown) =>
  [showNumber(quantity), chosenLine(f)?.birim].filter(Boolean).join(' ');

/** Fifty typed for five. What is lost or comes out beside the rest isn't planned as exactly. */
function abovePlan(f: Form): Said {
  const { planlananMiktar: planned, gerceklesenMiktar: before } = chosenLine(f) ?? {};
  const all = amount(before).plus(amount(quantityOf(f)));
  const isFar = [PRODUCT, MATERIAL].includes(goodsKind(f)) && all.gt(amount(planned).times(FAR));
  return (
    isFar &&
    !amount(planned).eq(0) &&
    unusual(`Toplam ${counted(f, all)} olacak, planlanan ${counted(f, planned)}`)
  );
}

/** No work to speak of, more than somebody does at a stretch, or nobody knows whether he has been home before it. */
function hours(f: LiveForm): Said {
  const { baslangictarihi, baslangicsaati, tarih, saat } = f.v;
  const minutes = workedIn(f);
  const { from, or } = begun(f);
  const other = from.saat === baslangicsaati ? or : undefined;
  if (minutes === undefined || (!other && minutes >= SHORTEST && minutes <= LONGEST)) return undefined;
  const since = [baslangictarihi !== tarih && showDay(baslangictarihi), baslangicsaati].filter(Boolean);
  return unusual(
    `Süre: ${spoken(minutes)} (${since.join(' ')} - ${saat})`,
    other && {
      text: `Başlangıç ${other.saat}`,
      run() {
        f.choose('baslangictarihi', other.tarih);
        f.choose('baslangicsaati', other.saat);
      },
    },
  );
}

async function print(f: Form, io: Io, key: unknown): Promise<void> {
  const tasarim_key = f.v.$tasarim;
  const design = hasKey(tasarim_key) && { tasarim_key };
  const text = resultOf(
    await io.call('rpr_raporsonuc_getir', {
      report_code: REPORT,
      ...design,
      format_type: 'nuv',
      param: { ...design, _key: key, yazdir: true },
    }),
  );
  if (typeof text !== 'string' || !text) return;
  io.say(' Rapor getirildi.', 'Success');
  await io.open('Rpr1302', { text, isCharPreview: false });
}

/** What was made, used or lost at the machine: the quantity comes first, all else is filled in already. */
export const Ure3111 = defineForm({
  code: 'Ure3111',
  title: 'Operatör Hareketleri',
  list: 'Ure3110',
  template: pages,
  api: { add: `${TABLE}_ekle` },
  question: 'unusual',
  facts: [f => large(counted(f, quantityOf(f)), chosenLine(f)?.aciklama), abovePlan, hours],
  beside(f) {
    const minutes = workedIn(f);
    return minutes === undefined ? undefined : ['Süre', spoken(minutes)];
  },
  ticks: true,
  first: f => ({
    ...endOf(f),
    ...beginning(f),
    $acilis: f.v.$acilis ?? now(),
    $an: clockTime(),
    $malzeme: linesOf(f)[0]?.stokKey,
    ...materialChosen(f),
  }),
  look(f) {
    const weighs = isOn(f, 'mob.uretim.dara');
    const net = netOf(f);
    return {
      ...each('baslangictarihi baslangicsaati tarih saat', { clear: false }),
      // An empty quantity becomes the net weight: whoever weighs sees it before it is saved.
      miktar_terazi: { show: weighs, title: net && `Terazi (Net: ${showNumber(net)})` },
      _key_scf_stokkart_dara: { show: weighs },
      hareketkodu: { lock: !isSet(f.par('mob.uretim.hareketkodu'), true) || undefined },
    };
  },
  rules: [
    { on: '$malzeme', run: f => ({ set: materialChosen(f) }) },
    { on: ['tarih', 'saat', 'baslangicsaati', BEFORE], run: f => ({ set: beginning(f) }) },
  ],
  checks: [
    f =>
      isOn(f, 'mob.uretim.operatorsecimi') && !hasKey(f.v._key_ure_operator)
        ? 'Operatör bilgisi girilmelidir'
        : undefined,
    f => (netOf(f)?.lt(0) ? 'Terazi değeri, Dara (Net Ağırlık) değerinden büyük olmalıdır!' : undefined),
    f =>
      isOn(f, 'ure.zorunlu.operatorhareketi.baglihareket') && follows(f) && !hasKey(f.v[BEFORE])
        ? 'Ön Bağlantı Operatör Hareketi seçmelisiniz!'
        : undefined,
    f => {
      const chosen = stepBefore(f);
      if (!chosen || isSet(f.par('ure.ure.operator.hareket.bagli.miktar.kontrol'), true)) return undefined;
      const line = chosenLine(f);
      return tooMuch({
        before: chosen.miktar,
        planned: line?.planlananMiktar,
        made: line?.gerceklesenMiktar,
      });
    },
  ],
  send(body, f) {
    const material = chosenLine(f)?.stokKey ?? 0;
    const own = movements.find(({ line }) => line === goodsKind(f))?.column;
    const materials = COLUMNS.map(name => [name, name === own ? material : 0]);
    // An hour that nobody has touched is told to the second.
    const exact = (time: unknown) => (String(f.v.$an).startsWith(`${time}:`) ? f.v.$an : time);
    return {
      ...body,
      ...Object.fromEntries(materials),
      baslangicsaati: exact(f.v.baslangicsaati),
      saat: exact(f.v.saat),
      _key_ure_is_emri: f.opener._key,
      _key_ure_operator: f.v._key_ure_operator ?? '',
      [BEFORE]: hasKey(f.v[BEFORE]) ? f.v[BEFORE] : 0,
      _key_scf_stokkart_dara: f.v._key_scf_stokkart_dara ?? '',
      miktar_terazi: f.v.miktar_terazi || 0,
      miktar: quantityOf(f),
      turu: String(f.opener.hareketTuru),
    };
  },
  buttons: PRINTS ? [{ key: 'yazdir', text: 'Kaydet & Yazdır', saves: true }] : [],
  async after(reply, f, io, pressed) {
    if (pressed === 'yazdir') await print(f, io, reply.key);
  },
});
