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
import { timeWithSeconds } from '@/production/time';
import { MOVEMENT_TABLE } from './fetchMovements';
import { MATERIAL, movementKinds, PRODUCT, PRODUCT_FIELDS } from './movementKinds';
import {
  CAN_PRINT,
  chosenMaterial,
  fetchPages,
  followsWorkOrder,
  MOVEMENT_REPORT,
  materialsOf,
  materialsToChoose,
  type OperatorPresence,
  PREVIOUS_MOVEMENT,
  recordedLineKind,
  recordsProduct,
} from './newMovementPages';
import { describeExcess, netWeight } from './quantityChecks';
import {
  type Beginning,
  estimateBeginning,
  LONGEST_SHIFT,
  type Moment,
  minutesBetween,
  momentOf,
} from './workTimes';

/** Times the planned quantity. More than that is probably a mistyped number. */
const WARNING_FACTOR = 1.5;
/** In minutes. Giving a code and recording something already takes that long, so shorter work is questioned. */
const SHORTEST_WORK = 3;

/** The movement, with a field that is only sent and never read. */
interface EnteredMovement extends OperatorMovement {
  /** The container that was weighed along with the goods. */
  _key_scf_stokkart_dara?: Key;
}
type EntryForm = Form<EnteredMovement>;

const isParameterOn = (form: Form, parameter: string) => isYes(form.parameter(parameter));
/** Returns the weighed quantity without the weight of its container. Undefined if nothing was weighed. */
const netWeightOf = (form: EntryForm) =>
  netWeight(form.values.miktar_terazi, form.values._key_scf_stokkart_dara, materialsOf(form));

/**
 * Returns the texts that the form shows for the chosen product: the planned quantity and the one recorded so far, "12
 * Adet".
 */
function describeMaterial(form: EntryForm) {
  const line = chosenMaterial(form);
  const withUnit = (value: unknown) => [formatNumber(value), line?.birim].filter(Boolean).join(' ');
  return { $planlanan: withUnit(line?.planlananMiktar), $onceki: withUnit(line?.gerceklesenMiktar) };
}

const currentMoment = () => momentOf(currentTime());

/**
 * Returns day and time at which the work ended: as the user has entered them, else as the opening screen says, else
 * now.
 */
const endOfWork = (form: EntryForm): Moment =>
  form.lastSetByUser('tarih', 'saat')
    ? { tarih: form.values.tarih ?? '', saat: form.values.saat ?? '' }
    : {
        tarih: form.screenParams.bitisTarihi ?? currentMoment().tarih,
        saat: form.screenParams.bitisSaati ?? currentMoment().saat,
      };

/** Returns the movement whose goods this one uses. Undefined if the user has chosen none. */
const previousMovement = ({ values }: EntryForm): OperatorMovementRow | undefined =>
  values.$hareketler?.find((one: OperatorMovementRow) => sameKey(one._key, values[PREVIOUS_MOVEMENT]));

/**
 * Returns when the operator has probably begun (`start`): when he recorded a product last in this shift, else when he
 * came. `alternative`: another possible time, which the user can choose. Materials, waste and by-products take no time
 * of their own: they begin when they end.
 */
function estimateBeginningOf(form: EntryForm): Beginning {
  const { own = [], here = [] }: Partial<OperatorPresence> = form.values.$vardiya ?? {};
  const end = endOfWork(form);
  // The hours of the work are recorded with the product.
  return recordsProduct(form)
    ? estimateBeginning(end, own, [...here, form.values.$acilis ?? end], previousMovement(form))
    : { start: end, alternative: undefined };
}

/**
 * Returns day and time of the beginning as values to set: as the opening screen says, else estimated. What the user has
 * set himself is left out. If the time is later than that of the end, the day is the one before.
 */
function beginningValues(form: EntryForm): FormValues<EnteredMovement> {
  const { screenParams, values } = form;
  const end = endOfWork(form);
  const { start } = estimateBeginningOf(form);
  const hour = form.lastSetByUser('baslangicsaati') ? values.baslangicsaati : screenParams.baslangicSaati;
  const day = hour ? addDays(end.tarih, hour > end.saat ? -1 : 0) : start.tarih;
  return {
    ...(!form.lastSetByUser('baslangicsaati') && { baslangicsaati: hour ?? start.saat }),
    ...(!form.lastSetByUser('baslangictarihi') && { baslangictarihi: screenParams.baslangicTarihi ?? day }),
  };
}

/**
 * Returns how long the operator has worked by the days and times in the form, in minutes; negative if the end is the
 * earlier one. Undefined for materials, waste and by-products; NaN if a day or time is missing.
 */
const workedMinutes = (form: EntryForm): number | undefined =>
  recordsProduct(form)
    ? minutesBetween(
        { tarih: form.values.baslangictarihi ?? '', saat: form.values.baslangicsaati ?? '' },
        { tarih: form.values.tarih ?? '', saat: form.values.saat ?? '' },
      )
    : undefined;

/** Returns minutes as a text: "2 sa 05 dk" for 125, "0 dk" for a negative number. */
function formatDuration(workedMinutes: number): string {
  const minutes = Math.max(0, workedMinutes);
  const hours = Math.floor(minutes / 60);
  return [hours && `${hours} sa`, `${hours ? twoDigits(minutes % 60) : minutes} dk`]
    .filter(Boolean)
    .join(' ');
}

/** Returns the typed quantity. If there is none: the weighed one without its container, else 0. */
const quantityToRecord = (form: EntryForm) => form.values.miktar || netWeightOf(form)?.toFixed() || 0;
/** "12 Adet", in the unit of the chosen product. */
const formatQuantity = (form: EntryForm, quantity: unknown) =>
  [formatNumber(quantity), chosenMaterial(form)?.birim].filter(Boolean).join(' ');

/**
 * Returns a warning if this and the earlier movements together are more than 1.5 times the planned quantity. It is
 * shown in the question before the save, and doesn't prevent it. False if they aren't, if nothing was planned, and
 * always for waste and by-products.
 */
function warnIfAbovePlan(form: EntryForm): RuleAnswer {
  const { planlananMiktar: planned, gerceklesenMiktar: before } = chosenMaterial(form) ?? {};
  const all = toBigOrZero(before).plus(toBigOrZero(quantityToRecord(form)));
  const isFar =
    [PRODUCT, MATERIAL].includes(recordedLineKind(form)) &&
    all.gt(toBigOrZero(planned).times(WARNING_FACTOR));
  return (
    isFar &&
    !toBigOrZero(planned).eq(0) &&
    warning(`Toplam ${formatQuantity(form, all)} olacak, planlanan ${formatQuantity(form, planned)}`)
  );
}

/**
 * Returns a warning for the question before the save if the work took less than 3 minutes or more than 12 hours, or if
 * it can also have begun at another time; a button there sets that time. Undefined if nothing is unusual, and always
 * for materials, waste and by-products.
 */
function warnAboutDuration(form: LiveForm<EnteredMovement>): RuleAnswer {
  const { baslangictarihi, baslangicsaati, tarih, saat } = form.values;
  const minutes = workedMinutes(form);
  const { start, alternative } = estimateBeginningOf(form);
  const other = start.saat === baslangicsaati ? alternative : undefined;
  if (minutes === undefined || (!other && minutes >= SHORTEST_WORK && minutes <= LONGEST_SHIFT))
    return undefined;
  const since = [baslangictarihi !== tarih && formatDay(baslangictarihi), baslangicsaati].filter(Boolean);
  return warning(
    `Süre: ${formatDuration(minutes)} (${since.join(' ')} - ${saat})`,
    other && {
      text: `Başlangıç ${other.saat}`,
      apply() {
        form.setAsUser('baslangictarihi', other.tarih);
        form.setAsUser('baslangicsaati', other.saat);
      },
    },
  );
}

/**
 * Fetches the printout of a stored movement, opens the screen that prints it and waits until that is closed. If the
 * server has no printout or doesn't answer, opens nothing; the user is told only of a failed call.
 */
async function printMovement(form: EntryForm, app: AppServices, key: unknown): Promise<void> {
  const tasarim_key = form.values.$tasarim;
  const design = hasKey(tasarim_key) && { tasarim_key };
  const text = resultOf(
    await app.callServer('rpr_raporsonuc_getir', {
      report_code: MOVEMENT_REPORT,
      ...design,
      format_type: 'nuv',
      param: { ...design, _key: key, yazdir: true },
    }),
  );
  if (typeof text !== 'string' || !text) return;
  app.showMessage(' Rapor getirildi.', 'Success');
  await app.openScreen('Rpr1302', { text, isCharPreview: false });
}

/** Records what an operator has made, used or lost. He only enters a quantity: all else is filled in. */
export const NewMovementForm = defineForm<EnteredMovement>({
  code: 'Ure3111',
  title: 'Operatör Hareketleri',
  listScreen: 'Ure3110',
  template: fetchPages,
  api: { add: `${MOVEMENT_TABLE}_ekle` },
  saveQuestion: 'onlyWithWarnings',
  confirmationRules: [
    form => large(formatQuantity(form, quantityToRecord(form)), chosenMaterial(form)?.aciklama),
    warnIfAbovePlan,
    warnAboutDuration,
  ],
  saveBarTotal(form) {
    const minutes = workedMinutes(form);
    return minutes === undefined ? undefined : ['Süre', formatDuration(minutes)];
  },
  followsClock: true,
  initialValues: form => ({
    ...endOfWork(form),
    ...beginningValues(form),
    $acilis: form.values.$acilis ?? currentMoment(),
    $an: timeWithSeconds(),
    $malzeme: materialsToChoose(form)[0]?.stokKey,
    ...describeMaterial(form),
  }),
  fieldStates(form) {
    const weighs = isParameterOn(form, 'mob.uretim.dara');
    const net = netWeightOf(form);
    return {
      ...statesFor('baslangictarihi baslangicsaati tarih saat', { clearable: false }),
      // If no quantity is typed, the net weight is saved. So it is shown before.
      miktar_terazi: { shown: weighs, title: net && `Terazi (Net: ${formatNumber(net)})` },
      _key_scf_stokkart_dara: { shown: weighs },
      hareketkodu: { locked: !isYes(form.parameter('mob.uretim.hareketkodu'), true) || undefined },
    };
  },
  rules: [
    { on: '$malzeme', run: form => ({ set: describeMaterial(form) }) },
    {
      on: ['tarih', 'saat', 'baslangicsaati', PREVIOUS_MOVEMENT],
      run: form => ({ set: beginningValues(form) }),
    },
  ],
  saveChecks: [
    form =>
      isParameterOn(form, 'mob.uretim.operatorsecimi') && !hasKey(form.values._key_ure_operator)
        ? 'Operatör bilgisi girilmelidir'
        : undefined,
    form =>
      netWeightOf(form)?.lt(0) ? 'Terazi değeri, Dara (Net Ağırlık) değerinden büyük olmalıdır!' : undefined,
    form =>
      isParameterOn(form, 'ure.zorunlu.operatorhareketi.baglihareket') &&
      followsWorkOrder(form) &&
      !hasKey(form.values[PREVIOUS_MOVEMENT])
        ? 'Ön Bağlantı Operatör Hareketi seçmelisiniz!'
        : undefined,
    form => {
      const chosen = previousMovement(form);
      if (!chosen || isYes(form.parameter('ure.ure.operator.hareket.bagli.miktar.kontrol'), true))
        return undefined;
      const line = chosenMaterial(form);
      return describeExcess({
        before: chosen.miktar,
        planned: line?.planlananMiktar,
        made: line?.gerceklesenMiktar,
      });
    },
  ],
  prepareBody(body, form) {
    const material = chosenMaterial(form)?.stokKey ?? 0;
    const own = movementKinds.find(({ lineKind }) => lineKind === recordedLineKind(form))?.productField;
    const materials = PRODUCT_FIELDS.map(name => [name, name === own ? material : 0]);
    /** Returns a time with its seconds if the form has filled it in. One that the user has typed stays as it is. */
    const withSeconds = (time: unknown) =>
      String(form.values.$an).startsWith(`${time}:`) ? form.values.$an : time;
    return {
      ...body,
      ...Object.fromEntries(materials),
      baslangicsaati: withSeconds(form.values.baslangicsaati),
      saat: withSeconds(form.values.saat),
      _key_ure_is_emri: form.screenParams._key,
      _key_ure_operator: form.values._key_ure_operator ?? '',
      [PREVIOUS_MOVEMENT]: hasKey(form.values[PREVIOUS_MOVEMENT]) ? form.values[PREVIOUS_MOVEMENT] : 0,
      _key_scf_stokkart_dara: form.values._key_scf_stokkart_dara ?? '',
      miktar_terazi: form.values.miktar_terazi || 0,
      miktar: quantityToRecord(form),
      turu: String(form.screenParams.hareketTuru),
    };
  },
  buttons: CAN_PRINT ? [{ key: 'yazdir', text: 'Kaydet & Yazdır', savesForm: true }] : [],
  async afterSave(reply, form, app, pressed) {
    if (pressed === 'yazdir') await printMovement(form, app, reply.key);
  },
});
