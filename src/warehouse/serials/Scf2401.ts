/*
 * Defines the form for one serial or lot, which can also take one number after another when its
 * opener sets `hizliSeriGuncelleme` or `hizliLotGuncelleme`. `quick` reads those flags, and its
 * result steers the pages, the first values and what follows a save. In that mode a `$secilen`
 * lookup heads the first page; a row picked there is handed on as the record to load, and
 * `isChanged` decides whether the user is asked first.
 */
import { translate } from '@/core/translate';
import { defineForm } from '@/framework/form/define';
import { field, isSame, valueName } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';

/** One number after the other is picked, mended and saved, without going back to the list. */
const quick = ({ opener }: Pick<Form, 'opener'>): 'S' | 'L' | undefined =>
  opener.hizliSeriGuncelleme ? 'S' : opener.hizliLotGuncelleme ? 'L' : undefined;

/** Something else than which number it is about. */
const isChanged = ({ mode, v, record }: Form): boolean =>
  mode === 'Modify' && Object.keys(v).some(name => name !== '$secilen' && !isSame(v[name], record[name]));

const KINDS = { S: 'Seri Numarası', L: 'Lot Numarası' };

/** A serial or lot. */
export const Scf2401 = defineForm({
  code: 'Scf2401',
  title: 'Seri Bilgileri',
  template: ['scf2401', 'SHS'],
  api: 'scf_serilot',
  list: f => (f.v.turu === 'L' ? 'Scf2440' : 'Scf2400'),
  question: f => (quick(f) ? false : undefined),
  // The record carries its own key and number as `$secilen`, the value that `stay` falls back on.
  fit: ({ ...record }) => {
    const { _key, numarasi, satiscariunvan } = record;
    return { ...record, $secilen: { _key, numarasi, satiscariunvan } };
  },
  pages(pages, f) {
    const fields = pages[0]?.alanlar ?? [];
    // Matches "tarih" and "tarih2", but not "tarih12".
    for (const one of fields) if (/^tarih\d?$/.test(valueName(one.fieldname))) one.default = '';
    const kind = quick(f);
    if (!kind) return;
    // Nothing but a number can be chosen until there is a record to change.
    if (f.mode === 'New') for (const one of fields) Object.assign(one, { readonly: true, mandatory: false });
    // Added after the loop above, so the lookup escapes the readonly that a new form's other
    // fields get.
    fields.unshift(
      field('scf_serilot.$secilen', kind === 'S' ? 'Seri No' : 'Lot No', 'lookup', {
        targetscreenid: kind === 'S' ? 'scf2400' : 'scf2440',
        targetresultkey: 'numarasi',
        infofields: ['satiscariunvan'],
        mandatory: true,
        autoFocus: true,
        filter: [],
      }),
    );
  },
  // The quick kind wins over `tipi`; with neither, the record is a lot.
  first: f => ({ turu: quick(f) ?? (f.opener.tipi === 'serinumarası' ? 'S' : 'L') }),
  look: f => {
    const kind = quick(f);
    return { turu: { lock: true, ...(kind && { choices: [[kind, KINDS[kind]]] }) } };
  },
  rules: [
    {
      on: '$secilen',
      run: (f, io, { row }) =>
        row && {
          load: row,
          // Any answer but "Geç" gives back the open record's `$secilen`, so that the lookup
          // doesn't name a number that wasn't loaded.
          async stay() {
            const text = 'Yaptığınız değişiklikler kaydedilmedi. Diğer numaraya geçilsin mi?';
            const isFree =
              !isChanged(f) || (await io.ask('Değişiklik Kaydedilmedi', text, ['Geç', 'Vazgeç'])) === 'Geç';
            return isFree ? undefined : { $secilen: f.record.$secilen };
          },
        },
    },
  ],
  async after(_, f, io) {
    const done = f.copy ? 'kopyalanmıştır' : f.mode === 'New' ? 'eklenmiştir' : 'değiştirilmiştir';
    const words = ['numaralı', 'Seri-Lot', done].map(word => translate._(word));
    io.say(`<<${f.v.numarasi}>> ${words.join(' ')}`, 'Success');
    return quick(f) ? 'next' : undefined;
  },
});
