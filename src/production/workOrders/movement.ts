import { keyOf } from '@/core/keys';
import type { WorkOrder, WorkOrderLine } from '@/core/records/production';
import { savedChanges } from '@/core/savedChanges';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { selectedEntry } from '@/framework/form/optionEntries';
import type { FieldRule, Form, FormPatch, FormValues } from '@/framework/form/types';
import { type Material, type Movement, movements } from '../movements/kinds';
import { inMainUnits, inOtherUnit } from '../units';
import { LINES, READ, readOrder } from './order';

/** What was planned, in the unit that operators count in: 378 kg of paper are 1 800 sheets. */
const planned = ({ miktar_plan, $plan, $gercek }: FormValues<WorkOrderLine>): string =>
  inOtherUnit(miktar_plan, inMainUnits(miktar_plan, $plan), $plan, $gercek).round(10).toFixed();

/** Returns the net weight of one unit of a line. */
function unitWeight({
  _key_scf_stokkart_birimleri_gercek: unit,
  netagirlik,
}: FormValues<WorkOrderLine>): unknown {
  const ofUnit = unit && typeof unit === 'object' && 'netagirlik' in unit ? unit.netagirlik : undefined;
  return ofUnit ?? netagirlik;
}

export const materialOf = (line: FormValues<WorkOrderLine>): Material => ({
  stokKey: keyOf(line._key_scf_stokkart),
  kalemturu: String(line.kalemturu),
  stokkartkodu: line._key_scf_stokkart?.stokkartkodu,
  aciklama: line._key_scf_stokkart?.aciklama,
  planlananMiktar: planned(line),
  gerceklesenMiktar: line.miktar_gercek,
  dara: line._key_scf_stokkart?.dara,
  netagirlik: unitWeight(line),
  birim: selectedEntry(line.$gercek)?.[1],
});

async function enter(
  form: Form<WorkOrder>,
  app: AppServices,
  { line, turu, text, short }: Movement,
  predecessors: unknown,
): Promise<FormPatch<WorkOrder> | undefined> {
  const mKalem = form.lines(LINES).map(materialOf);
  if (!mKalem.some(one => one.kalemturu === line)) {
    void app.askUser('Uyarı!', `${short} malzemesi bulunamadı!`, ['Tamam'], 'Warning');
    return undefined;
  }
  const { row } = form;
  // Opened from a movement of stock, the row says nothing of the product.
  const product = mKalem.find(one => one.kalemturu === '1');
  const parameters = {
    urunTur: line,
    hareketTuru: turu,
    _key: row._key,
    stokkartKodu: row.stokkodu ?? product?.stokkartkodu,
    stokAciklama: row.stokaciklama ?? product?.aciklama,
    mKalem,
    isEmriKey: predecessors ?? '',
    operatorKodu: form.screenParams.operatorKodu ?? '',
  };
  const before = savedChanges.count();
  await app.openScreen('Ure3111', {
    mod: 'New',
    title: text,
    templateType: 'ure3111',
    screenName: 'Ure3111',
    parameters,
  });
  // A movement whose answer was lost counts as well.
  if (savedChanges.count() === before) return undefined;
  if (!form.hasUnsavedChanges) return { recordToLoad: row };
  const record = resultOf(await app.callServer<WorkOrder>(READ, { key: row._key }));
  return record && { storedRecord: readOrder(record) };
}

export const ADD = 'yeniHareket';
export const keyFor = ({ line }: Movement) => `addOperatorHrk_${line}`;

export const movementRules: FieldRule<WorkOrder>[] = [
  ...movements.map(
    (one): FieldRule<WorkOrder> => ({
      on: `press:${keyFor(one)}`,
      run: (form, app) => enter(form, app, one, keyOf(form.record._key_ure_is_emri_bagimli) || undefined),
    }),
  ),
  // Among the movements themselves it is one of them that comes before.
  { on: `press:${ADD}`, run: (form, app) => enter(form, app, movements[0]!, form.row._key) },
];
