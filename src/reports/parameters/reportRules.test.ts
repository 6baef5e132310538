/*
 * Checks the two pure functions behind the report form with plain value objects, so no form or
 * server is needed. `reportFieldStates` is asked how fields look for given values,
 * `valuesAfterChange` which values follow a change of one field. The tables pair a report code and
 * its input with the expected result.
 */
import { reportFieldStates, valuesAfterChange } from './reportRules';

/**
 * Stands in for every company setting. The `muh1201a` row with 'False' gets 'True' only because
 * `isYes` accepts 'E'.
 */
const parameter = () => 'E';
const user = { isByUser: true, parameter };
const form = { isByUser: false, parameter };

test.each([
  ['scf1100a', { vadehesapla: 'False' }, 'vadeust', { shown: 'hiddenAndNotSent' }],
  ['scf1100a', { vadehesapla: 'True' }, 'vadeust', { shown: true }],
  ['scf1700a', { vadehesapla: 'False' }, 'vadeust', { shown: false }],
  ['scf9024a', { depoenvanterigoster: 'False' }, 'depokeys', { locked: true }],
  ['scf9007a', { raporlamaturu: 'A' }, 'alicicarikartkodu1', { locked: true }],
  ['scf9007a', { raporlamaturu: 'A' }, '_key_sis_cariozelkod_satici_6', { locked: false }],
  ['scf2530b', { islemturu: 'TSLK' }, '_key', { shown: true }],
  ['muh1030a', { mizanturu: 'MZ_AYL' }, 'tarihbitis', { locked: true }],
  ['muh1201a', { secim: 'toplusecim' }, 'fisno1', { widgetType: 'mlookup' }],
  ['scf9018a', { satirturu: '_key_sis_ozelkod4' }, '_key_satir', { title: 'Stok Özel Kod 3', locked: false }],
  ['scf9018a', { satirturu: '_key_sis_ozelkod4' }, '_key_satir', { lookupFilter: [['turkodu', '=', 'M4']] }],
  ['scf9018a', { satirturu: '_key_sis_ozelkod2' }, '_key_satir', { title: 'Stok Grup Kodu' }],
  [
    'scf9018a',
    { carifiltreturu: '_key_sis_ozelkod2' },
    '_key_filtre_cari',
    { lookupFilter: [['turkodu', '=', 'CHK2']] },
  ],
])('%s with %j: %s', (report, v, name, look) => {
  // Compares only the listed properties, so a row may leave out the rest of a field's state, such
  // as the lookup screen.
  expect(reportFieldStates(report, v)[name]).toMatchObject(look);
});

test('a report without rules, and a field that its template lacks, change nothing', () => {
  expect(reportFieldStates('scf2110a', { vadehesapla: 'False' })).toEqual({});
  // A missing value must not fall through to the "*" effects, which would add states for fields
  // the report doesn't have.
  expect(reportFieldStates('scf1100a', {})).toEqual({});
});

test('the chosen detail and the first one change places', () => {
  // KCEK is fourth in the list, so it swaps with "Cari Hesap"; the others keep their places.
  expect(reportFieldStates('bcs1020a', { detay: 'KCEK' }).detay!.choices!.map(([, text]) => text)).toEqual([
    'Kesilen Çekler',
    'Tahsil Senetleri',
    'Takas Çekleri',
    'Cari Hesap',
    'Hizmet/Gider',
    'Müşteri Kredi Kartı Bloke',
    'Kendi Kredi Kartı Bloke',
  ]);
});

test.each([
  ['per9031a', 'raporlamaayi', { raporlamaayi: '2024-02-10' }, user, { aygunsayisi: 29 }],
  ['per9031a', 'raporlamaayi', { raporlamaayi: '2024-02-10' }, form, {}],
  ['scf4320a', 'listeturu', { listeturu: 'fat' }, user, { $liste: 'fat', _key: null }],
  ['scf4320a', 'listeturu', { listeturu: 'fat' }, form, {}],
  [
    'muh1201a',
    'ayrintilifisdokumu',
    { ayrintilifisdokumu: 'True' },
    form,
    { onceborclarlistelensin: 'False' },
  ],
  [
    'muh1201a',
    'ayrintilifisdokumu',
    { ayrintilifisdokumu: 'False' },
    form,
    { onceborclarlistelensin: 'True' },
  ],
  [
    'per9012a',
    'izinbitistarihi',
    { izinbaslangictarihi: '2024-02-27', izinbitistarihi: '2024-02-29' },
    user,
    { gunaraligi: '3', izindonustarihi: '2024-03-01' },
  ],
])('%s after %s is %j', (report, field, v, by, values) => {
  // `toEqual` ignores properties that are undefined, so omitted fields would go unnoticed here;
  // the next test counts keys instead.
  expect(valuesAfterChange(report, field, v, by)).toEqual(values);
});

test('fields that don’t fit another field’s value aren’t sent, or are sent empty', () => {
  const cleared = valuesAfterChange('scf9007a', 'raporlamaturu', { raporlamaturu: 'S' }, form);
  // Two account codes and six numbered fields of the seller's side, each present as a key with the
  // value undefined.
  expect(Object.keys(cleared)).toHaveLength(8);
  expect(cleared).toHaveProperty('saticicarikartkodu1', undefined);
  const v = { faturabaslikkullan: 'False', faturabaslik_unvan: 'Işık A.Ş.' };
  // The other five heading fields aren't in `v`, so they get no null.
  expect(valuesAfterChange('scf2201c', 'faturabaslikkullan', v, form)).toEqual({ faturabaslik_unvan: null });
});
