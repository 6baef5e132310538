/*
 * Lets the user edit a copy of the chart filters and hands it back when the screen closes. Three
 * tables describe combos, lookups and switches, and the JSX turns their rows into controls that
 * read and write one `filters` object. Showing a default doesn't put its key into that object.
 * Keys without a control here, such as the currencies of the chart screen, survive edits because
 * changes spread the old object. Going back, "Kaydet" and clearing end in `closeWith`, and
 * `applies` tells the first from the other two.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { MONTHS } from '@/core/days';
import { fonts } from '@/core/fonts';
import { navigation, useBackHandler } from '@/core/navigation';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker } from '@/ui/fields/NuvDatePicker';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvMultiLookup } from '@/ui/lookup/NuvMultiLookup';
import { Columns } from '@/ui/page/columns';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import type { ChartFilters } from './chartKinds';

/**
 * What the screen hands back. `applies` is false if the user has left without "Kaydet": then his choices are only kept
 * for the next time.
 */
export interface ChartFilterAnswer {
  filters: ChartFilters;
  /**
   * True for "Kaydet" and also for "Filtreyi Temizle", which hands back an empty object.
   */
  applies: boolean;
}

interface Props {
  componentId: string;
  selectedFilters: ChartFilters;
  programTarihi: string;
}

/**
 * The value "0" must stay the one that `withChoice` treats as removal; otherwise it would be
 * stored as a real filter.
 */
const NO_CHOICE = ['0', '...'] as const;

/**
 * `first` is what the combo shows while the key has no filter. "Grafik Türü" has no "0" among its
 * options, so once chosen it can be changed but not removed here. Months run from "1" to "12"
 * without a leading zero.
 */
const combos: [label: string, key: string, first: string, options: (readonly [string, string])[]][] = [
  ['Aylar', 'ay', '0', [NO_CHOICE, ...MONTHS.map((month, at) => [String(at + 1), month] as const)]],
  [
    'Grafik Türü',
    'grafikturu',
    'doluluk',
    [
      ['doluluk', 'Doluluk'],
      ['girisler', 'Girişler'],
      ['cikislar', 'Çıkışlar'],
    ],
  ],
  ['Kontenjan', 'kontenjantipi', '0', [NO_CHOICE, ['D', 'Dahil'], ['H', 'Hariç']]],
  ['Pax', 'pax', '0', [NO_CHOICE, ...'12345678'.split('').map(pax => [pax, pax] as const)]],
];

/**
 * `name` is the stem of two filters: "acenta" is stored as `acentakeys` and `acentaaciklama`.
 * `shown` is the column with the text, "aciklama" if left out. For "acenta" the texts come from
 * `koduadi` but are still stored under `acentaaciklama`.
 */
const lookups: [label: string, name: string, list: string, shown?: string][] = [
  ['Oda Tipi', 'odatipi', 'ote9040'],
  ['Pansiyon', 'pansiyon', 'ote9070'],
  ['Uyruk', 'uyruk', 'sis4500'],
  ['Acenta', 'acenta', 'ote2000', 'koduadi'],
  ['Pazar(Market)', 'pazar', 'ote9080'],
  ['Kaynak', 'kaynak', 'ote9130'],
  ['VİP Durumu', 'vip', 'ote9140'],
  ['Grup', 'grup', 'ote1400'],
  ['Otel Blok', 'blok', 'ote9050'],
];

/**
 * `on` holds while the key is absent. After a change the filter has the text "True" or "False",
 * not a boolean.
 */
const states: [label: string, key: string, on: boolean][] = [
  ['Bekleme', 'bekleme', false],
  ['No Show', 'noshow', true],
  ['Rezervasyon', 'rezervasyon', true],
  ['+ Birleşik Odalar', 'birlesikodalariekle', true],
  ['Konaklama', 'konaklama', true],
  ['+ Sanal Odalar', 'sanalodalariekle', true],
  ['Ayrılan', 'ayrilan', true],
];

/**
 * Shown in the two reservation date fields while their filters are unset.
 */
const RESERVATION_DAYS = { rezbaslangic: '2000-01-01', rezbitis: '2099-12-31' };

/**
 * Returns a copy of the filters with this choice; "0" removes it. Choosing a month ("ay") also sets the chart's first
 * day, to the month's first in the year of the present first day, or else of `hotelDay`.
 */
export function withChoice(
  filters: ChartFilters,
  key: string,
  value: string,
  hotelDay: string,
): ChartFilters {
  // Taking the old value out first lets the "0" case return `others` as it is.
  const { [key]: _, ...others } = filters;
  if (key === 'ay' && value !== '0') {
    const year = String(filters.baslangic ?? hotelDay).slice(0, 4);
    // With "3" chosen and a first day of 2024-11-15, `ay` becomes "3" and `baslangic` 2024-03-01.
    // The padding keeps the month at two digits, as the day format needs.
    return { ...others, ay: value, baslangic: `${year}-${value.padStart(2, '0')}-01` };
  }
  // Removing the month leaves `baslangic` where it was.
  if (value === '0') return others;
  // `pax` is kept as a number, so the combo has to turn it back into text to find its option.
  return { ...others, [key]: key === 'pax' ? Number(value) : value };
}

/** The filters of the hotel's charts, such as agencies and states of reservations. Hands back a `ChartFilterAnswer`. */
export function ChartFilterScreen({ componentId, selectedFilters, programTarihi }: Props) {
  // The given filters are just the starting value; edits stay on this screen until it closes.
  const [filters, set] = useState(selectedFilters);
  const closeWith = (changed: ChartFilterAnswer) => navigation.closeWithAnswer(componentId, changed);
  const leaveWithoutApplying = () => closeWith({ filters, applies: false });
  useBackHandler(() => {
    leaveWithoutApplying();
    return true;
  });
  // The last entry is what the field shows while the filter is unset. An empty day from the picker
  // is ignored, so a date can be replaced here but not removed singly.
  const days: [string, string, string][] = [
    ['Başlangıç', 'baslangic', programTarihi],
    ['R.Başlangıç', 'rezbaslangic', RESERVATION_DAYS.rezbaslangic],
    ['R.Bitiş', 'rezbitis', RESERVATION_DAYS.rezbitis],
  ];
  return (
    <View style={styles.page}>
      <NuvNavbar title="Grafik Parametreleri" onBack={leaveWithoutApplying} />
      <ScrollView contentContainerStyle={styles.content}>
        <Text role="heading" style={styles.title}>
          {translate._('Parametreler')}
        </Text>
        <Columns>
          {combos.map(([label, key, first, options]) => (
            <NuvCombo
              key={key}
              label={label}
              options={options}
              value={String(filters[key] ?? first)}
              onChange={value => set(withChoice(filters, key, value, programTarihi))}
            />
          ))}
          {days.map(([label, key, first]) => (
            <NuvDatePicker
              key={key}
              label={label}
              clearable={false}
              value={String(filters[key] ?? first)}
              onChange={day => day && set({ ...filters, [key]: day })}
            />
          ))}
          {lookups.map(([label, name, list, shown = 'aciklama']) => {
            // Two parallel lists: the text at an index belongs to the key at the same index. The
            // lookup's rows are rebuilt from these pairs, and a change writes both lists together
            // so that they keep the same length and order. Without stored keys the value is an
            // empty list.
            const [keys, texts] = [filters[`${name}keys`], filters[`${name}aciklama`]] as unknown[][];
            return (
              <NuvMultiLookup
                key={name}
                label={label}
                targetscreenid={list}
                targetresultkey={shown}
                value={(keys ?? []).map((_key, at) => ({ _key, [shown]: texts?.[at] }))}
                onChange={rows =>
                  set({
                    ...filters,
                    [`${name}keys`]: rows.map(row => row._key),
                    [`${name}aciklama`]: rows.map(row => row[shown]),
                  })
                }
              />
            );
          })}
        </Columns>
        <Text role="heading" style={styles.title}>
          {translate._('Rezervasyon Durumu')}
        </Text>
        <Columns>
          {states.map(([label, key, on]) => (
            <NuvSwitch
              key={key}
              label={label}
              value={key in filters ? filters[key] !== 'False' : on}
              onChange={value => set({ ...filters, [key]: value ? 'True' : 'False' })}
            />
          ))}
        </Columns>
      </ScrollView>
      <View style={styles.buttons}>
        <NuvButton
          text={translate._('Filtreyi Temizle')}
          color={colors.ACTIONNEGATIVE}
          style={styles.button}
          onPress={() => closeWith({ filters: {}, applies: true })}
        />
        <NuvButton
          text={translate._('Kaydet')}
          color={colors.ACTIONPOSITIVE}
          style={styles.button}
          onPress={() => closeWith({ filters, applies: true })}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { padding: 16, gap: 8 },
  title: { fontSize: fonts.FONTSIZEHEADERTEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  buttons: { flexDirection: 'row', gap: 8, padding: 8 },
  button: { flex: 1 },
});
