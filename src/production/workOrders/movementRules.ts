import { keyOf } from '@/core/keys';
import type { WorkOrder, WorkOrderLine } from '@/core/records/production';
import { savedChanges } from '@/core/savedChanges';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { selectedEntry } from '@/framework/form/optionEntries';
import type { FieldRule, Form, FormPatch, FormValues } from '@/framework/form/types';
import { type Material, type MovementKind, movementKinds } from '@/production/movements/movementKinds';
import { convertQuantity, quantityInMainUnit } from '@/production/units';
import { convertWorkOrder, LINES, READ_METHOD } from './convertWorkOrder';

/**
 * Returns a line's planned quantity in the unit of its real one, in which operators count: "1800" sheets for 378 kg.
 * The planned number itself if it isn't known how the units are converted.
 */
const plannedInRealUnit = ({ miktar_plan, $plan, $gercek }: FormValues<WorkOrderLine>): string =>
  convertQuantity({
    quantity: miktar_plan,
    mainQuantity: quantityInMainUnit(miktar_plan, $plan),
    fromUnits: $plan,
    toUnits: $gercek,
  })
    .round(10)
    .toFixed();

/** Returns the net weight of one unit of a line. */
function unitWeight({
  _key_scf_stokkart_birimleri_gercek: unit,
  netagirlik,
}: FormValues<WorkOrderLine>): unknown {
  const ofUnit = unit && typeof unit === 'object' && 'netagirlik' in unit ? unit.netagirlik : undefined;
  return ofUnit ?? netagirlik;
}

/**
 * Returns what the form of a new movement needs to know of a line: product, unit with its weight, and the quantities
 * planned and recorded so far, both in the unit in which operators count.
 */
export const createMaterial = (line: FormValues<WorkOrderLine>): Material => ({
  stokKey: keyOf(line._key_scf_stokkart),
  kalemturu: String(line.kalemturu),
  stokkartkodu: line._key_scf_stokkart?.stokkartkodu,
  aciklama: line._key_scf_stokkart?.aciklama,
  planlananMiktar: plannedInRealUnit(line),
  gerceklesenMiktar: line.miktar_gercek,
  dara: line._key_scf_stokkart?.dara,
  netagirlik: unitWeight(line),
  birim: selectedEntry(line.$gercek)?.[1],
});

/**
 * Opens the form for a new movement of this kind and waits until it is closed. If something was or may be stored,
 * returns a patch that shows the work order as it is on the server now; unsaved changes in this form stay. Undefined if
 * nothing was, or after telling the user that the order has no product of this kind. `previousWorkOrder`: key of the
 * work order whose movements he can continue.
 */
async function openNewMovement(
  form: Form<WorkOrder>,
  app: AppServices,
  { lineKind, turu, title, shortTitle }: MovementKind,
  previousWorkOrder: unknown,
): Promise<FormPatch<WorkOrder> | undefined> {
  const mKalem = form.lines(LINES).map(createMaterial);
  if (!mKalem.some(one => one.kalemturu === lineKind)) {
    void app.askUser('Uyarı!', `${shortTitle} malzemesi bulunamadı!`, ['Tamam'], 'Warning');
    return undefined;
  }
  const { row } = form;
  // A form that was opened from a material slip has a row without the product.
  const product = mKalem.find(one => one.kalemturu === '1');
  const parameters = {
    urunTur: lineKind,
    hareketTuru: turu,
    _key: row._key,
    stokkartKodu: row.stokkodu ?? product?.stokkartkodu,
    stokAciklama: row.stokaciklama ?? product?.aciklama,
    mKalem,
    isEmriKey: previousWorkOrder ?? '',
    operatorKodu: form.screenParams.operatorKodu ?? '',
  };
  const before = savedChanges.count();
  await app.openScreen('Ure3111', {
    mod: 'New',
    title,
    templateType: 'ure3111',
    screenName: 'Ure3111',
    parameters,
  });
  // Also counts a movement whose save got no answer: it may be stored.
  if (savedChanges.count() === before) return undefined;
  if (!form.hasUnsavedChanges) return { recordToLoad: row };
  const record = resultOf(await app.callServer<WorkOrder>(READ_METHOD, { key: row._key }));
  return record && { storedRecord: convertWorkOrder(record) };
}

/** Key of the button "YENİ EKLE" among the movements. */
export const ADD_ACTION = 'yeniHareket';
/** Returns the key of the button that records a movement of this kind. */
export const actionKeyOf = ({ lineKind }: MovementKind) => `addOperatorHrk_${lineKind}`;

/** Rules for the buttons that record a movement. */
export const movementRules: FieldRule<WorkOrder>[] = [
  ...movementKinds.map(
    (one): FieldRule<WorkOrder> => ({
      on: `press:${actionKeyOf(one)}`,
      run: (form, app) =>
        openNewMovement(form, app, one, keyOf(form.record._key_ure_is_emri_bagimli) || undefined),
    }),
  ),
  // A movement that is added among the others can continue one of this same work order.
  {
    on: `press:${ADD_ACTION}`,
    run: (form, app) => openNewMovement(form, app, movementKinds[0]!, form.row._key),
  },
];
