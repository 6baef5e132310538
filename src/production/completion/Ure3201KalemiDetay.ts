/*
 * Defines the form for one material of an order being completed, in a general form and in one each
 * for produced, used and scrap lines. Reading splits a unit list of the line into its choices
 * (`$plan`, `$gercek`) and the selected key, which is what the combos work with. Choosing another
 * stock exchanges the units, and `prepareBody` puts list and selection together again and works
 * out main quantities. Saving calls no server: the finished line goes back to the opener.
 */
import { createElement } from 'react';
import { data, defaultWarehouse, warehouseNameWithBranch } from '@/core/data';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { OrderToCompleteLine } from '@/core/records/production';
import { type DefinedForm, defineForm } from '@/framework/form/defineForm';
import { createDoneOutcome } from '@/framework/form/openForm';
import {
  choicesIn,
  keyOfSameName,
  optionEntriesIn,
  selectedKey,
  withSelectedKey,
} from '@/framework/form/optionEntries';
import { field, page } from '@/framework/form/template';
import type { FieldRule, FormDefinition, Values } from '@/framework/form/types';
import { yesNoChoices } from '@/framework/list/commonOptions';
import { PRODUCT } from '../movements/kinds';
import { inMainUnits, unitChoices } from '../units';
import { DIMENSIONS } from './lines';

/**
 * In a line this field holds the list of units with the selected one marked; inside the form it
 * holds just the selected key. The same goes for `MADE`.
 */
const PLANNED = '_key_scf_stokkart_birimleri_plan';
const MADE = '_key_scf_stokkart_birimleri_gercek';
const UPDATES = ['siparis_kalem_stok_guncelle', 'siparis_kalem_lot_guncelle'] as const;

/**
 * What ties a line to its lot. The stock rule treats these fields as one, so a new lot field
 * belongs here too.
 */
const LOT = ['_key_scf_serilot', 'loten', 'lotno', 'lotturu'] as const;

/**
 * For a production order `newLine` puts the pairs and then the bare code of the kind into one
 * array.
 */
const KINDS = [
  ['1', '+ Çıkan'],
  ['2', '- Giren'],
  ['3', '- Fire'],
  ['4', '+ Çıkan (Yan)'],
];
/**
 * Split at white space, so the line break separates names like a blank does. A new line starts
 * with 0 in each of them.
 */
const NONE = `_key_muh_masrafmerkezi _key_scf_stokkart anamiktar_gercek anamiktar_plan masrafmerkeziaciklama
  masrafmerkezikodu miktar_gercek miktar_kismi miktar_plan`;

/** A material that nobody had planned. */
const newLine = ({ kalemturu, turu, comingIsEmriKey }: Values): Partial<OrderToCompleteLine> => ({
  _key: 0,
  ...Object.fromEntries([...NONE.split(/\s+/), ...LOT, ...DIMENSIONS].map(name => [name, 0])),
  [PLANNED]: [],
  [MADE]: [],
  _key_sis_depo: defaultWarehouse()?._key ?? 0,
  _key_ure_is_emri: comingIsEmriKey || 0,
  kalemturu: turu === 'URETIMEMRI' ? [...KINDS, kalemturu] : kalemturu,
  stokaciklama: '',
  stokkodu: '',
  takip: '',
  ozelalanf: '',
});

/** A stock's units come with it. Quantities stay, each in a unit of the same name; the main one where there is none. */
const stock: FieldRule<OrderToCompleteLine> = {
  on: '_key_scf_stokkart',
  // The answer sets all fields that depend on the stock in one go, so that units, names and lot
  // belong to the same one.
  async run(form, app, { value, row }) {
    // The picked row if there is one, else the value if it is an object. A bare key leaves no
    // card, and null passes the `typeof` test, hence the optional chaining below.
    const card = row ?? (typeof value === 'object' ? value : undefined);
    // An emptied stock takes its names and units along, without asking for units. The quantities
    // stay, but the save check refuses the line until a stock is chosen.
    if (!hasKey(keyOf(value)))
      return {
        set: { stokkodu: '', stokaciklama: '', takip: '', $plan: [], $gercek: [], [PLANNED]: 0, [MADE]: 0 },
      };
    const units = await unitChoices(keyOf(value), app, card?.birim_listesi);
    // The unit to fall back on: the card's main unit, or the first of the list if the card names
    // none.
    const usual = card?.anabirimkey ?? units[0]?.[0];
    // The old choices come from the form if a stock was changed before, else from the record. If
    // the old unit has key 7 and is called KG, and the new stock has a KG with key 12, the result
    // is 12.
    const unitOf = (field: typeof PLANNED | typeof MADE, choices: '$plan' | '$gercek'): Key =>
      keyOf(
        keyOfSameName(
          form.values[field],
          optionEntriesIn(form.values[choices] ?? form.record[choices]),
          units,
          usual,
        ),
      );
    // Going back to the stock that the line came with also brings back its lot; any other stock
    // sets the lot fields to 0.
    const isOwn = sameKey(keyOf(value), keyOf(form.record._key_scf_stokkart));
    return {
      overridesUser: true,
      set: {
        stokkodu: card?.stokkartkodu,
        stokaciklama: card?.aciklama,
        takip: card?.takip ?? '',
        ozelalanf: card?.ozelalanf ?? '',
        // A lot is of one stock: that of the material before isn't booked for another.
        ...Object.fromEntries(
          LOT.filter(name => name in form.record).map(name => [name, isOwn ? form.record[name] : 0]),
        ),
        $plan: units,
        $gercek: units,
        [PLANNED]: unitOf(PLANNED, '$plan'),
        [MADE]: unitOf(MADE, '$gercek'),
      },
    };
  },
};

/**
 * One material of an order that is being completed. It is handed back, and stored with the others.
 * @param own the kind of its line, where the opener doesn't name one
 */
const detail = (code: string, title: string, own?: string): FormDefinition<OrderToCompleteLine> => ({
  code,
  title,
  saveQuestion: false,
  // `own` is given for the three forms of a fixed kind. These write their labels with brackets,
  // lock the unit of the real quantity and leave out the cost centre.
  async template({ screenParams }) {
    const one = (name: string, title: string, type: string, more = {}) =>
      field(`ure_is_emri_kalemi.${name}`, title, type, more);
    const lookup = (name: string, title: string, list: string, code: string) =>
      one(name, title, 'lookup', { targetscreenid: list, targetresultkey: code, infofields: ['aciklama'] });
    const fixed = { readonly: true };
    const yesNo = { widgetinit: yesNoChoices('E', 'H') as any };
    // With `own` this gives "Miktar(Planlanan)", without it "Miktar Planlanan".
    const two = (what: string, which: string) => (own ? `${what}(${which})` : `${what} ${which}`);
    const depots = data.depoListIslem.map(row => [row._key, warehouseNameWithBranch(row)]);
    // The two update questions appear for products alone, where a kind in the screen parameters
    // goes before `own`. Each dimension adds three fixed fields: [2, 'Boy'] gives
    // `ozelalan2_plan`, `ozelalan2_kismi` and `ozelalan2_gercek`.
    return [
      page('Genel', [
        lookup('_key_scf_stokkart', 'Stok Kodu', 'scf2300', 'stokkartkodu'),
        one('miktar_plan', two('Miktar', 'Planlanan'), 'numeric', fixed),
        one(PLANNED, two('Birim', 'Planlanan'), 'combo', fixed),
        one('miktar_gercek', two('Miktar', 'Gerçekleşen'), 'numeric'),
        one(MADE, two('Birim', 'Gerçekleşen'), 'combo', own && fixed),
        one('miktar_kismi', two('Miktar', 'Kısmi'), 'numeric', fixed),
        lookup('_key_ure_is_emri', own ? 'İş Emri Bilgi' : 'İş Emri', 'ure3100', 'isemrikodu'),
        one('_key_sis_depo', 'Depo', 'combo', { widgetinit: depots as any }),
        ...(own ? [] : [lookup('_key_muh_masrafmerkezi', 'Masraf Merkezi', 'muh1100', 'kodu')]),
        ...((screenParams.kalemturu ?? own) === PRODUCT
          ? [
              one(UPDATES[0], 'Sipariş Stok Güncelle', 'combo', yesNo),
              one(UPDATES[1], 'Sipariş Lot Güncelle', 'combo', yesNo),
            ]
          : []),
        ...((screenParams.dimensions ?? []) as [number, string][]).flatMap(([n, label]) => [
          one(`ozelalan${n}_plan`, `${label} (Plan)`, 'text', fixed),
          one(`ozelalan${n}_kismi`, `${label} (Kısmi)`, 'text', fixed),
          one(`ozelalan${n}_gercek`, `${label} (Gerçek)`, 'text', fixed),
        ]),
      ]),
    ];
  },
  api: {
    // Needs `kalemInfo` or `row`, since the stock is read from it at once. A line without a stock
    // is replaced by a new one made from the screen parameters.
    async read({ row, screenParams }) {
      const kind = screenParams.kalemturu ?? own;
      const given: Partial<OrderToCompleteLine> = screenParams.kalemInfo ?? row;
      const line = hasKey(given._key_scf_stokkart) ? given : newLine({ ...screenParams, kalemturu: kind });
      const { _key_scf_stokkart: _key, stokkodu: stokkartkodu, stokaciklama: aciklama } = line;
      // The order counts: the line is spread first, and the keys after it replace its unit lists
      // and stock with what the fields can show. A product's update questions start at 'H' in the
      // forms of a fixed kind; the general form keeps the line's answer if it has one.
      return createDoneOutcome({
        ...line,
        _key_scf_stokkart: hasKey(_key) ? { _key, stokkartkodu, aciklama } : 0,
        $plan: line[PLANNED],
        $gercek: line[MADE],
        [PLANNED]: selectedKey(line[PLANNED]),
        [MADE]: selectedKey(line[MADE]),
        ...(kind === PRODUCT && Object.fromEntries(UPDATES.map(name => [name, (!own && line[name]) || 'H']))),
      });
    },
    // Succeeds without a call, as the line is stored later together with the others.
    add: async () => createDoneOutcome(),
  },
  // Choices set by the stock rule go before those that were read, so the combos change with the
  // stock.
  fieldStates(form) {
    return {
      [PLANNED]: { choices: choicesIn(form.values.$plan ?? form.record.$plan) },
      [MADE]: { choices: choicesIn(form.values.$gercek ?? form.record.$gercek) },
    };
  },
  rules: [stock],
  saveChecks: [form => (hasKey(keyOf(form.values._key_scf_stokkart)) ? undefined : 'Stok seçilmelidir')],
  // The reverse of `read`: lookup values shrink to their keys, with 0 where nothing is chosen, and
  // the unit fields become lists again.
  prepareBody(_, form) {
    const line = { ...form.record, ...form.values };
    const made = withSelectedKey(line.$gercek, line[MADE]);
    const planned = withSelectedKey(line.$plan, line[PLANNED]);
    // What was planned counts in the units of the stock that it was planned for.
    const isOther = '$plan' in form.values;
    // The two lists are helpers of the form and no fields of the line, so they are taken out here.
    const { $plan, $gercek, ...rest } = line;
    // The real main quantity is worked out at each save, the planned one only after the stock rule
    // has run. Where `inMainUnits` gives nothing, the former value stays.
    return {
      ...rest,
      _key_scf_stokkart: keyOf(line._key_scf_stokkart),
      _key_ure_is_emri: keyText(keyOf(line._key_ure_is_emri)) ? keyOf(line._key_ure_is_emri) : 0,
      _key_muh_masrafmerkezi: keyOf(line._key_muh_masrafmerkezi) || 0,
      [PLANNED]: planned,
      [MADE]: made,
      anamiktar_gercek: inMainUnits(line.miktar_gercek, made) ?? line.anamiktar_gercek,
      ...(isOther && { anamiktar_plan: inMainUnits(line.miktar_plan, planned) ?? line.anamiktar_plan }),
    };
  },
});

/**
 * Without a kind of its own: it depends on the opener's `kalemturu`.
 */
export const Ure3201KalemiDetay = defineForm<OrderToCompleteLine>(detail('Ure3201KalemiDetay', 'Kalem'));
/** The same for one kind of line each. They are opened with a line, and with nothing that says what to do with it. */
function lineOfKind(code: string, title: string, kind: string): DefinedForm {
  // `mod` comes after the spread, so it wins over one that is passed in.
  const { def, draw } = defineForm<OrderToCompleteLine>(detail(code, title, kind));
  return { def, draw: props => createElement(draw, { ...props, mod: 'Modify' }) };
}
export const Ure3201UretilenKalemi = lineOfKind('Ure3201UretilenKalemi', 'Üretilen', PRODUCT);
/**
 * This code and the '3' below are those of `KINDS` and have to change with them.
 */
export const Ure3201SarfKalemi = lineOfKind('Ure3201SarfKalemi', 'Sarf', '2');
export const Ure3201FireKalemi = lineOfKind('Ure3201FireKalemi', 'Fire', '3');
