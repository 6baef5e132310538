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
import { estimateBeginning, LONGEST_SHIFT, type Moment, minutesBetween, momentOf } from './workTimes';

/** So much more than planned is more likely a digit too many. */
const WARNING_FACTOR = 1.5;
/** In minutes: it takes so long to give a code and note something down. */
const SHORTEST_WORK = 3;

/** The movement with what only its form knows. */
interface EnteredMovement extends OperatorMovement {
  /** The container that was weighed along with the goods. */
  _key_scf_stokkart_dara?: Key;
}
type EntryForm = Form<EnteredMovement>;

const isParameterOn = (form: Form, parameter: string) => isYes(form.parameter(parameter));
const netWeightOf = (form: EntryForm) =>
  netWeight(form.values.miktar_terazi, form.values._key_scf_stokkart_dara, materialsOf(form));

function describeMaterial(form: EntryForm) {
  const line = chosenMaterial(form);
  const shown = (value: unknown) => [formatNumber(value), line?.birim].filter(Boolean).join(' ');
  return { $planlanan: shown(line?.planlananMiktar), $onceki: shown(line?.gerceklesenMiktar) };
}

const currentMoment = () => momentOf(currentTime());

/** When the work ended: now, unless somebody says otherwise. */
const endOfWork = (form: EntryForm): Moment =>
  form.lastSetByUser('tarih', 'saat')
    ? { tarih: form.values.tarih ?? '', saat: form.values.saat ?? '' }
    : {
        tarih: form.screenParams.bitisTarihi ?? currentMoment().tarih,
        saat: form.screenParams.bitisSaati ?? currentMoment().saat,
      };

/** The movement that it follows, if he has chosen one. */
const previousMovement = ({ values }: EntryForm): OperatorMovementRow | undefined =>
  values.$hareketler?.find((one: OperatorMovementRow) => sameKey(one._key, values[PREVIOUS_MOVEMENT]));

/** When it began, as far as his movements and codes tell. */
function estimateBeginningOf(form: EntryForm) {
  const { own = [], here = [] }: Partial<OperatorPresence> = form.values.$vardiya ?? {};
  const end = endOfWork(form);
  // What is used or lost is noted beside the work, whose hours are its product's.
  return recordsProduct(form)
    ? estimateBeginning(end, own, [...here, form.values.$acilis ?? end], previousMovement(form))
    : { start: end, alternative: undefined };
}

/** The same, but for what he has said of it himself. An hour that is later than the end was the evening before. */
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

/** How long he has worked on it, in minutes. What is used or lost takes no time of its own. */
const workedMinutes = (form: EntryForm): number | undefined =>
  recordsProduct(form)
    ? minutesBetween(
        { tarih: form.values.baslangictarihi ?? '', saat: form.values.baslangicsaati ?? '' },
        { tarih: form.values.tarih ?? '', saat: form.values.saat ?? '' },
      )
    : undefined;

/** "2 sa 05 dk" */
function formatDuration(workedMinutes: number): string {
  const minutes = Math.max(0, workedMinutes);
  const hours = Math.floor(minutes / 60);
  return [hours && `${hours} sa`, `${hours ? twoDigits(minutes % 60) : minutes} dk`]
    .filter(Boolean)
    .join(' ');
}

/** What is recorded: as typed, else as weighed. */
const quantityToRecord = (form: EntryForm) => form.values.miktar || netWeightOf(form)?.toFixed() || 0;
const formatQuantity = (form: EntryForm, quantity: unknown) =>
  [formatNumber(quantity), chosenMaterial(form)?.birim].filter(Boolean).join(' ');

/** Fifty typed for five. What is lost or comes out beside the rest isn't planned as exactly. */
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

/** No work to speak of, more than somebody does at a stretch, or nobody knows whether he has been home before it. */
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

/** What was made, used or lost at the machine: the quantity comes first, all else is filled in already. */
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
      // An empty quantity becomes the net weight: whoever weighs sees it before it is saved.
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
