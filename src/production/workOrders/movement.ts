import { keyOf } from '@/core/keys';
import { savedChanges } from '@/core/savedChanges';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { selectedEntry } from '@/framework/form/optionEntries';
import type { FieldRule, Form, FormPatch, Values } from '@/framework/form/types';
import { type Movement, movements } from '../movements/kinds';
import { inMainUnits, inOtherUnit } from '../units';
import { LINES, READ, readOrder } from './order';

/** A line of the work order, as the movement entry wants to know it. */
interface Material {
  stokKey: unknown;
  kalemturu: string;
  stokkartkodu: string;
  aciklama: string;
  planlananMiktar: unknown;
  gerceklesenMiktar: unknown;
  /** "E": a container that the scale weighs as well. */
  dara: unknown;
  netagirlik: unknown;
  birim?: string;
}

/** What was planned, in the unit that operators count in: 378 kg of paper are 1 800 sheets. */
const planned = ({ miktar_plan, $plan, $gercek }: Values): string =>
  inOtherUnit(miktar_plan, inMainUnits(miktar_plan, $plan), $plan, $gercek).round(10).toFixed();

export const materialOf = (line: Values): Material => ({
  stokKey: keyOf(line._key_scf_stokkart),
  kalemturu: String(line.kalemturu),
  stokkartkodu: line._key_scf_stokkart?.stokkartkodu,
  aciklama: line._key_scf_stokkart?.aciklama,
  planlananMiktar: planned(line),
  gerceklesenMiktar: line.miktar_gercek,
  dara: line._key_scf_stokkart?.dara,
  netagirlik: line._key_scf_stokkart_birimleri_gercek?.netagirlik ?? line.netagirlik,
  birim: selectedEntry(line.$gercek)?.[1],
});

async function enter(
  form: Form,
  app: AppServices,
  { line, turu, text, short }: Movement,
  predecessors: unknown,
): Promise<FormPatch | undefined> {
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
  const record: Values | undefined = resultOf(await app.callServer(READ, { key: row._key }));
  return record && { storedRecord: readOrder(record) };
}

export const ADD = 'yeniHareket';
export const keyFor = ({ line }: Movement) => `addOperatorHrk_${line}`;

export const movementRules: FieldRule[] = [
  ...movements.map(
    (one): FieldRule => ({
      on: `press:${keyFor(one)}`,
      run: (form, app) => enter(form, app, one, keyOf(form.record._key_ure_is_emri_bagimli) || undefined),
    }),
  ),
  // Among the movements themselves it is one of them that comes before.
  { on: `press:${ADD}`, run: (form, app) => enter(form, app, movements[0]!, form.row._key) },
];
