import { addDays, currentTime, formatDay, twoDigits } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, type Key, sameKey } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { OperatorMovement, OperatorMovementRow } from '@/core/records/production';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { defineForm } from '@/framework/form/defineForm';
import type { Form, FormValues, LiveForm } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { large, type RuleAnswer, warning } from '@/framework/question/confirmationRules';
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

/** The movement with what only its form knows. */
interface EnteredMovement extends OperatorMovement {
  /** The container that was weighed along with the goods. */
  _key_scf_stokkart_dara?: Key;
}
type EntryForm = Form<EnteredMovement>;

const isOn = (form: Form, parameter: string) => isYes(form.parameter(parameter));
const netOf = (form: EntryForm) =>
  netWeight(form.values.miktar_terazi, form.values._key_scf_stokkart_dara, materialsOf(form));

function materialChosen(form: EntryForm) {
  const line = chosenLine(form);
  const shown = (value: unknown) => [formatNumber(value), line?.birim].filter(Boolean).join(' ');
  return { $planlanan: shown(line?.planlananMiktar), $onceki: shown(line?.gerceklesenMiktar) };
}

const now = () => momentOf(currentTime());

/** When the work ended: now, unless somebody says otherwise. */
const endOf = (form: EntryForm): Moment =>
  form.lastSetByUser('tarih', 'saat')
    ? { tarih: form.values.tarih ?? '', saat: form.values.saat ?? '' }
    : {
        tarih: form.screenParams.bitisTarihi ?? now().tarih,
        saat: form.screenParams.bitisSaati ?? now().saat,
      };

/** The movement that it follows, if he has chosen one. */
const stepBefore = ({ values }: EntryForm): OperatorMovementRow | undefined =>
  values.$hareketler?.find((one: OperatorMovementRow) => sameKey(one._key, values[BEFORE]));

/** When it began, as far as his movements and codes tell. */
function begun(form: EntryForm) {
  const { own = [], here = [] }: Partial<Signs> = form.values.$vardiya ?? {};
  const end = endOf(form);
  // What is used or lost is noted beside the work, whose hours are its product's.
  return isProduct(form)
    ? beginningOf(end, own, [...here, form.values.$acilis ?? end], stepBefore(form))
    : { from: end, or: undefined };
}

/** The same, but for what he has said of it himself. An hour that is later than the end was the evening before. */
function beginning(form: EntryForm): FormValues<EnteredMovement> {
  const { screenParams, values } = form;
  const end = endOf(form);
  const { from: start } = begun(form);
  const hour = form.lastSetByUser('baslangicsaati') ? values.baslangicsaati : screenParams.baslangicSaati;
  const day = hour ? addDays(end.tarih, hour > end.saat ? -1 : 0) : start.tarih;
  return {
    ...(!form.lastSetByUser('baslangicsaati') && { baslangicsaati: hour ?? start.saat }),
    ...(!form.lastSetByUser('baslangictarihi') && { baslangictarihi: screenParams.baslangicTarihi ?? day }),
  };
}

/** How long he has worked on it, in minutes. What is used or lost takes no time of its own. */
const workedIn = (form: EntryForm): number | undefined =>
  isProduct(form)
    ? minutesBetween(
        { tarih: form.values.baslangictarihi ?? '', saat: form.values.baslangicsaati ?? '' },
        { tarih: form.values.tarih ?? '', saat: form.values.saat ?? '' },
      )
    : undefined;

/** "2 sa 05 dk" */
function spoken(worked: number): string {
  const minutes = Math.max(0, worked);
  const hours = Math.floor(minutes / 60);
  return [hours && `${hours} sa`, `${hours ? twoDigits(minutes % 60) : minutes} dk`]
    .filter(Boolean)
    .join(' ');
}

/** What is recorded: as typed, else as weighed. */
const quantityOf = (form: EntryForm) => form.values.miktar || netOf(form)?.toFixed() || 0;
const counted = (form: EntryForm, quantity: unknown) =>
  [formatNumber(quantity), chosenLine(form)?.birim].filter(Boolean).join(' ');

/** Fifty typed for five. What is lost or comes out beside the rest isn't planned as exactly. */
function abovePlan(form: EntryForm): RuleAnswer {
  const { planlananMiktar: planned, gerceklesenMiktar: before } = chosenLine(form) ?? {};
  const all = toBigOrZero(before).plus(toBigOrZero(quantityOf(form)));
  const isFar = [PRODUCT, MATERIAL].includes(goodsKind(form)) && all.gt(toBigOrZero(planned).times(FAR));
  return (
    isFar &&
    !toBigOrZero(planned).eq(0) &&
    warning(`Toplam ${counted(form, all)} olacak, planlanan ${counted(form, planned)}`)
  );
}

/** No work to speak of, more than somebody does at a stretch, or nobody knows whether he has been home before it. */
function hours(form: LiveForm<EnteredMovement>): RuleAnswer {
  const { baslangictarihi, baslangicsaati, tarih, saat } = form.values;
  const minutes = workedIn(form);
  const { from, or } = begun(form);
  const other = from.saat === baslangicsaati ? or : undefined;
  if (minutes === undefined || (!other && minutes >= SHORTEST && minutes <= LONGEST)) return undefined;
  const since = [baslangictarihi !== tarih && formatDay(baslangictarihi), baslangicsaati].filter(Boolean);
  return warning(
    `Süre: ${spoken(minutes)} (${since.join(' ')} - ${saat})`,
    other && {
      text: `Başlangıç ${other.saat}`,
      apply() {
        form.setAsUser('baslangictarihi', other.tarih);
        form.setAsUser('baslangicsaati', other.saat);
      },
    },
  );
}

async function print(form: EntryForm, app: AppServices, key: unknown): Promise<void> {
  const tasarim_key = form.values.$tasarim;
  const design = hasKey(tasarim_key) && { tasarim_key };
  const text = resultOf(
    await app.callServer('rpr_raporsonuc_getir', {
      report_code: REPORT,
      ...design,
      format_type: 'nuv',
      param: { ...design, _key: key, yazdir: true },
    }),
  );
  if (typeof text !== 'string' || !text) return;
  app.showMessage(' Rapor getirildi.', 'Success');
  await app.openScreen('Rpr1302', { text, isCharPreview: false });
}

/** What was made, used or lost at the machine: the quantity comes first, all else is filled in already. */
export const Ure3111 = defineForm<EnteredMovement>({
  code: 'Ure3111',
  title: 'Operatör Hareketleri',
  listScreen: 'Ure3110',
  template: pages,
  api: { add: `${TABLE}_ekle` },
  saveQuestion: 'onlyWithWarnings',
  confirmationRules: [
    form => large(counted(form, quantityOf(form)), chosenLine(form)?.aciklama),
    abovePlan,
    hours,
  ],
  saveBarTotal(form) {
    const minutes = workedIn(form);
    return minutes === undefined ? undefined : ['Süre', spoken(minutes)];
  },
  followsClock: true,
  initialValues: form => ({
    ...endOf(form),
    ...beginning(form),
    $acilis: form.values.$acilis ?? now(),
    $an: clockTime(),
    $malzeme: linesOf(form)[0]?.stokKey,
    ...materialChosen(form),
  }),
  fieldStates(form) {
    const weighs = isOn(form, 'mob.uretim.dara');
    const net = netOf(form);
    return {
      ...statesFor('baslangictarihi baslangicsaati tarih saat', { clearable: false }),
      // An empty quantity becomes the net weight: whoever weighs sees it before it is saved.
      miktar_terazi: { shown: weighs, title: net && `Terazi (Net: ${formatNumber(net)})` },
      _key_scf_stokkart_dara: { shown: weighs },
      hareketkodu: { locked: !isYes(form.parameter('mob.uretim.hareketkodu'), true) || undefined },
    };
  },
  rules: [
    { on: '$malzeme', run: form => ({ set: materialChosen(form) }) },
    { on: ['tarih', 'saat', 'baslangicsaati', BEFORE], run: form => ({ set: beginning(form) }) },
  ],
  saveChecks: [
    form =>
      isOn(form, 'mob.uretim.operatorsecimi') && !hasKey(form.values._key_ure_operator)
        ? 'Operatör bilgisi girilmelidir'
        : undefined,
    form =>
      netOf(form)?.lt(0) ? 'Terazi değeri, Dara (Net Ağırlık) değerinden büyük olmalıdır!' : undefined,
    form =>
      isOn(form, 'ure.zorunlu.operatorhareketi.baglihareket') && follows(form) && !hasKey(form.values[BEFORE])
        ? 'Ön Bağlantı Operatör Hareketi seçmelisiniz!'
        : undefined,
    form => {
      const chosen = stepBefore(form);
      if (!chosen || isYes(form.parameter('ure.ure.operator.hareket.bagli.miktar.kontrol'), true))
        return undefined;
      const line = chosenLine(form);
      return tooMuch({
        before: chosen.miktar,
        planned: line?.planlananMiktar,
        made: line?.gerceklesenMiktar,
      });
    },
  ],
  prepareBody(body, form) {
    const material = chosenLine(form)?.stokKey ?? 0;
    const own = movements.find(({ line }) => line === goodsKind(form))?.column;
    const materials = COLUMNS.map(name => [name, name === own ? material : 0]);
    // An hour that nobody has touched is told to the second.
    const exact = (time: unknown) =>
      String(form.values.$an).startsWith(`${time}:`) ? form.values.$an : time;
    return {
      ...body,
      ...Object.fromEntries(materials),
      baslangicsaati: exact(form.values.baslangicsaati),
      saat: exact(form.values.saat),
      _key_ure_is_emri: form.screenParams._key,
      _key_ure_operator: form.values._key_ure_operator ?? '',
      [BEFORE]: hasKey(form.values[BEFORE]) ? form.values[BEFORE] : 0,
      _key_scf_stokkart_dara: form.values._key_scf_stokkart_dara ?? '',
      miktar_terazi: form.values.miktar_terazi || 0,
      miktar: quantityOf(form),
      turu: String(form.screenParams.hareketTuru),
    };
  },
  buttons: PRINTS ? [{ key: 'yazdir', text: 'Kaydet & Yazdır', savesForm: true }] : [],
  async afterSave(reply, form, app, pressed) {
    if (pressed === 'yazdir') await print(form, app, reply.key);
  },
});
