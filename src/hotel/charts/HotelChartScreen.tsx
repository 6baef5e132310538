/*
 * Shows one of several hotel charts and refetches it when its kind, days or filters change. On
 * opening, it loads currencies, the hotel's day and the stored comparison currency together, and
 * then asks for the first chart. After that, most actions go through `change`, which sets the
 * three states and passes the same values to `fetchAndShow`. `data` drives the display: loading,
 * failure, or a summary with the chart. Two refs remember what isn't drawn: the key of the stored
 * preference and the first day last taken from the filters. The components at the end draw the
 * numbers over the bars, using the scales that `BarChart` hands them.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Line, Rect, Text as SvgText } from 'react-native-svg';
import { colors } from '@/core/colors';
import { data as session } from '@/core/data';
import { addDays, type Day, formatDay, today } from '@/core/days';
import { fetchHotelDay } from '@/core/hotelDay';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import { preferences } from '@/core/preferences';
import type { HotelChart, HotelChartBar } from '@/core/records/hotel';
import type { CurrencyRow } from '@/core/records/system';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { resultOf, rowsOf, webservice } from '@/core/webservice';
import { LoadFailure } from '@/shell/ScreenState';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { BarChart } from '@/ui/charts/BarChart';
import type { BarScales } from '@/ui/charts/bars';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import type { ChartFilterAnswer } from './ChartFilterScreen';
import { type ChartFilters, type ChartKind, chartKinds } from './chartKinds';
import { describeChart } from './describeChart';

/**
 * Both ends are shown, so a kind with `daysAfterFirst` 9 covers ten days, for instance 1 to 10
 * March.
 */
type ChartDays = readonly [from: Day, to: Day];

/**
 * Combo value for "no currency". It is turned into undefined before it reaches the filters.
 */
const NONE = '0';
/** Returns the name under which the server stores, for each company, in which currency the user compares income. */
const currencyPreference = () => `${session.firma_kodu}.ote1900.secilikdovizi`;
const chartDaysFrom = (day: Day, { daysAfterFirst }: ChartKind): ChartDays => [
  day,
  addDays(day, daysAfterFirst),
];
/**
 * A field that is missing or isn't a number counts as 0, so one gap doesn't turn the total into
 * NaN.
 */
const totalOfBar = (row: HotelChartBar, kind: ChartKind): number =>
  kind.series.reduce((all, key) => all + (Number(row[key]) || 0), 0);

/** Charts of the hotel by day, week or month: sold rooms, guests, and income. */
export function HotelChartScreen({ componentId }: { componentId: string }) {
  const [kind, setKind] = useState(chartKinds[0]!);
  const [hotelDay, setHotelDay] = useState<Day>(today());
  // Starts from the device's day until the hotel's day is known; `showFirstChart` relies on the
  // first day being equal to `hotelDay` at this point.
  const [chartDays, setChartDays] = useState<ChartDays>(chartDaysFrom(hotelDay, kind));
  const [currencies, setCurrencies] = useState<CurrencyRow[]>([]);
  // Undefined while an answer is awaited, "failed" if there was no usable one.
  const [data, setData] = useState<HotelChart | 'failed'>();
  // Holds the choices of the filter screen together with the switches and currencies of this one,
  // and is sent to the server as a whole.
  const [filters, setFilters] = useState<ChartFilters>({});
  /** Key of the stored currency for comparisons, 0 if there is none. */
  const storedPreferenceKey = useRef<Key>(0);
  /**
   * The first day that was chosen last in the filters. While that stays the same, applying them doesn't move the chart.
   */
  const chosenFirstDay = useRef<unknown>(undefined);
  const takeLatest = useTakeLatest();

  /** Fetches the chart and shows it, or an offer to try again. */
  function fetchAndShow(wanted = { kind, chartDays, filters }) {
    // Brings back the loading display, so that the old chart doesn't stand under new days or
    // filters.
    setData(undefined);
    const asked = webservice.call<HotelChart>(methods.otelGrafik, {
      grafik: wanted.kind.code,
      baslangicTarihi: wanted.chartDays[0],
      bitisTarihi: wanted.chartDays[1],
      selectedFilters: wanted.filters,
    });
    // An empty result must become "failed" here, because undefined would look like loading without
    // end.
    return takeLatest(asked, answer => setData(resultOf(answer) || 'failed'));
  }

  const onOpen = useEffectEvent(async () => {
    // The three requests don't depend on one another, so they run side by side; the first chart
    // waits for the slowest.
    const [list, day, chosen] = await Promise.all([
      webservice.call<CurrencyRow[]>(methods.dovizListele),
      fetchHotelDay(webservice.call),
      preferences.fetch(currencyPreference()),
    ]);
    // Without a currency list the screen still works: the combos then offer just "no currency".
    const known = rowsOf(list) ?? [];
    // If the hotel's day can't be had, the day assumed at the start stays.
    const start = day || hotelDay;
    const [record] = rowsOf(chosen) ?? [];
    // Kept even if the stored currency isn't in the list below, so that a later choice replaces or
    // deletes that record.
    storedPreferenceKey.current = record?._key ?? 0;
    // The record holds a currency's key. The filters need its name too, so it is looked up in the
    // list; without a match the chart starts with no comparison.
    const other = known.find(one => sameKey(one._key, record?.tercihData));
    const first: ChartFilters = other
      ? { gg_gelirkarislastirmadovizkey: other._key, karsilastirmalidovizadi: other.adi }
      : {};
    setCurrencies(known);
    setHotelDay(start);
    // Called as an effect event because the user may have changed kind, days or filters during the
    // wait. The variables of `onOpen` still have their values from before it.
    showFirstChart(start, first);
  });
  /** Shows the first chart once the hotel's day is known. What the user has chosen until then stays. */
  const showFirstChart = useEffectEvent((start: Day, first: ChartFilters) => {
    // An unchanged first day means that the user hasn't paged yet. The new hotel day set just
    // before isn't rendered, so `hotelDay` is still the assumed one here. If that was 5 May and
    // the hotel is at 4 May, the room chart moves to 4 to 13 May; if the user has gone on to 15
    // May, his days stay.
    const days = chartDays[0] === hotelDay ? chartDaysFrom(start, kind) : chartDays;
    // The user's filters are spread last and win over the stored currency, even where he has set
    // it to undefined.
    void change({ chartDays: days, filters: { ...first, ...filters } });
  });
  // Runs on mount. `void` keeps the promise from being returned to React, which expects a cleanup
  // function or nothing.
  useEffect(() => void onOpen(), []);

  /** Sets what is given, of kind, days and filters, and fetches the chart again. */
  function change(next: { kind?: ChartKind; chartDays?: ChartDays; filters?: ChartFilters }) {
    // The setters take effect with the next render, so the fetch gets these merged values
    // directly. Reading the state again here would ask for the previous chart.
    const wanted = { kind, chartDays, filters, ...next };
    setKind(wanted.kind);
    setChartDays(wanted.chartDays);
    setFilters(wanted.filters);
    return fetchAndShow(wanted);
  }

  /**
   * Returns the days to show for a kind of chart, from the first day in the filters or, if there is none, the hotel's
   * day. Notes the former in `chosenFirstDay`.
   */
  function chartDaysOfFilters(chosen: ChartFilters, next: ChartKind): ChartDays {
    // Must be noted whenever the filter's first day is used, since `openFilters` compares with it
    // to decide whether the days have to move.
    chosenFirstDay.current = chosen.baslangic;
    return chartDaysFrom((chosen.baslangic as Day | undefined) ?? hotelDay, next);
  }

  /** Goes ahead (1) or back (-1) by as many days as the chart shows, and fetches the chart again. */
  const move = (way: 1 | -1) =>
    change({
      chartDays: [
        kind.moveDay(chartDays[0], way, chartDays[1]),
        kind.moveDay(chartDays[1], way, chartDays[1]),
      ],
    });

  /** Opens the filters, and fetches the chart again if the user applies them. */
  async function openFilters() {
    // The hotel's day goes along as the first day to show, and as the source of the year when a
    // month is chosen without one.
    const props = { selectedFilters: filters, programTarihi: hotelDay };
    const answer = await navigation.openScreen<ChartFilterAnswer>('FilterMenu', props);
    if (!answer) return;
    const { filters: chosen, applies } = answer;
    // Keeps the choices without fetching, so the present chart stays. `chosenFirstDay` isn't
    // touched either: a first day changed now still moves the chart when the filters are applied
    // later.
    if (!applies) return setFilters(chosen);
    // An unchanged first day keeps the days that the user has paged to. If the filters were
    // cleared after a first day had been in use, undefined differs from the noted day, and the
    // chart goes back to the hotel's day.
    await change({
      filters: chosen,
      chartDays: chosen.baslangic === chosenFirstDay.current ? chartDays : chartDaysOfFilters(chosen, kind),
    });
  }

  /**
   * Shows income also in this currency, by its key ("0" for none), and stores the choice on the server for the next
   * time.
   */
  async function chooseComparedCurrency(key: string) {
    // For "0" no currency is meant to match; `other` is then undefined, which clears both filters
    // and leads to deletion below.
    const other = currencies.find(one => keyText(one._key) === key);
    // Key and name change together, because the summary above the chart takes its currency name
    // from the second.
    await change({
      filters: {
        ...filters,
        gg_gelirkarislastirmadovizkey: other?._key,
        karsilastirmalidovizadi: other?.adi,
      },
    });
    // No currency is chosen and no record is stored, so there is nothing to delete.
    if (!other && !hasKey(storedPreferenceKey.current)) return;
    // Passing the stored key ties the saving to the record that is already known; 0 stands for
    // none.
    const answer = other
      ? await preferences.save(
          currencyPreference(),
          { karsilastirmadovizi: other._key },
          storedPreferenceKey.current,
        )
      : await webservice.call('sis_kullanici_tercihi_sil', {
          key: keyText(storedPreferenceKey.current),
          params: '',
        });
    // After a failure the ref keeps the old key, which the next choice will use. The chart itself
    // has already changed.
    if (answer.state !== 'done') return;
    // The next saving or deletion needs the record's present key. It comes from `key` in the
    // reply, else from `result`, else the old one stays; after a deletion it is 0 again.
    storedPreferenceKey.current = other
      ? (answer.reply.key ?? answer.reply.result ?? storedPreferenceKey.current)
      : 0;
    if (answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
  }

  /** Returns the choices for a currency, with `none` as text for no currency. */
  const currencyOptions = (none: string) => [
    [NONE, none] as const,
    ...currencies.map(one => [keyText(one._key), one.adi] as const),
  ];
  /** Returns the key of the currency in this filter, "0" if there is none. */
  const chosenCurrency = (key: string) => keyText(filters[key] as Key) || NONE;
  const filter = {
    icon: 'filter' as const,
    label: 'Grafik Parametreleri',
    onPress: () => void openFilters(),
  };

  return (
    <View style={styles.page}>
      <NuvNavbar
        title="Doluluk Grafikleri"
        namesActions
        onBack={() => navigation.pop(componentId)}
        actions={[filter]}
      />
      <ScrollView contentContainerStyle={styles.content}>
        <NuvCombo
          label="Grafik Türü"
          options={chartKinds.map(one => [one.code, one.label] as const)}
          value={kind.code}
          onChange={code => {
            // The code comes from the options built out of `chartKinds`, so a match exists.
            const next = chartKinds.find(one => one.code === code)!;
            // Kinds differ in length, so the days are worked out anew from the filter's first day
            // or the hotel's day. Paging done before is given up.
            void change({ kind: next, chartDays: chartDaysOfFilters(filters, next) });
          }}
        />
        <View style={styles.switches}>
          {kind.switches.map(({ key, label, color, isOffAtFirst }) => {
            // While the filter is absent the default of the kind counts: `gg_gelirekstra` starts
            // off, and the first tap stores "True". The other switches start on, and theirs stores
            // "False".
            const on = key in filters ? filters[key] === 'True' : !isOffAtFirst;
            return (
              <Pressable
                key={key}
                role="switch"
                aria-checked={on}
                accessibilityLabel={translate._(label)}
                onPress={() => void change({ filters: { ...filters, [key]: on ? 'False' : 'True' } })}
                style={[styles.switch, { borderColor: color }, on && { backgroundColor: color }]}
              >
                <Icon name={on ? 'checkmark' : 'square'} size={16} />
                <Text style={styles.label}>{translate._(label)}</Text>
              </Pressable>
            );
          })}
        </View>
        {kind.isGrouped ? (
          <View style={styles.pair}>
            <NuvCombo
              label="Döviz"
              style={styles.half}
              options={currencyOptions('Döviz')}
              value={chosenCurrency('gg_gelirdovizkey')}
              onChange={key =>
                void change({ filters: { ...filters, gg_gelirdovizkey: key === NONE ? undefined : key } })
              }
            />
            <NuvCombo
              label="K.Döviz"
              style={styles.half}
              options={currencyOptions('K.Döviz')}
              value={chosenCurrency('gg_gelirkarislastirmadovizkey')}
              onChange={key => void chooseComparedCurrency(key)}
            />
          </View>
        ) : null}
        {data === undefined ? (
          <View style={styles.chart}>
            <LoadingWithRetry text="Grafik" onRetry={() => void fetchAndShow()} />
          </View>
        ) : data === 'failed' ? (
          <View style={styles.chart}>
            <LoadFailure text="Grafik alınamadı." onRetry={() => void fetchAndShow()} />
          </View>
        ) : (
          <>
            <Text style={styles.summary}>
              {describeChart(kind, data, filters.karsilastirmalidovizadi as string | undefined)}
            </Text>
            <Chart kind={kind} data={data} />
          </>
        )}
        <View style={styles.pair}>
          <NuvButton icon="arrow-back" word="Önceki" onPress={() => void move(-1)} />
          <Text style={styles.window}>{chartDays.map(formatDay).join(' – ')}</Text>
          <NuvButton icon="arrow-forward" word="Sonraki" onPress={() => void move(1)} />
        </View>
      </ScrollView>
    </View>
  );
}

/**
 * Also the height of the boxes for loading and failure, so the page keeps its layout when the
 * chart arrives.
 */
const CHART = 320;
const FONT = { fontFamily: 'sans-serif' };

/** The bars with their numbers. Charts of rooms and guests also have a line for what the hotel has room for. */
function Chart({ kind, data }: { kind: ChartKind; data: HotelChart }) {
  // Rooms for kind "0", persons for the others. The value matters just for kinds "0" and "1"; a
  // missing one becomes 0.
  const capacity = Number(kind.code === '0' ? data.otelOdaSayisi : data.otelKisiKapasitesi) || 0;
  // Decides three things together: the line, the `minTop` given to the chart, and whether the day
  // labels show free places.
  const showsCapacity = kind.code === '0' || kind.code === '1';
  return (
    <BarChart
      rows={data.gunler}
      labelOf={row => String(row.tarih ?? '')}
      valueFields={kind.series}
      colors={kind.colors}
      grouped={kind.isGrouped}
      height={CHART}
      minTop={showsCapacity ? capacity : 0}
      title={kind.label}
    >
      {scales => (
        <>
          {showsCapacity ? <CapacityLine capacity={capacity} scales={scales} /> : null}
          {data.gunler.map((row, at) =>
            kind.isGrouped ? (
              <IncomeLabel key={at} row={row} at={at} kind={kind} scales={scales} />
            ) : (
              <CountLabels
                key={at}
                row={row}
                at={at}
                kind={kind}
                scales={scales}
                free={showsCapacity ? capacity : undefined}
              />
            ),
          )}
        </>
      )}
    </BarChart>
  );
}

/**
 * Heights in SVG grow downwards, so subtracting 5 puts the number just above the line.
 */
const CapacityLine = ({ capacity, scales }: { capacity: number; scales: BarScales }) => (
  <>
    <Line
      x1={0}
      x2={scales.width}
      y1={scales.yOf(capacity)}
      y2={scales.yOf(capacity)}
      stroke="#4b86b4"
      strokeWidth={3}
    />
    <SvgText
      x={4}
      y={scales.yOf(capacity) - 5}
      {...FONT}
      fontSize={12}
      fontWeight="bold"
      fill={colors.TEXTDARK}
    >
      {capacity}
    </SvgText>
  </>
);

/** The income of a day, above its highest bar. */
function IncomeLabel({
  row,
  at,
  kind,
  scales,
}: {
  row: HotelChartBar;
  /**
   * Index of the day among the chart's rows, from which `scales` gives the horizontal centre.
   */
  at: number;
  kind: ChartKind;
  scales: BarScales;
}) {
  // The bars of a day stand side by side, so the label is placed by the highest one while its text
  // is the total. Incomes of 300, 100 and 50 give "450" at the height of 300. The 0 keeps the
  // label from going below the base line.
  const highest = Math.max(0, ...kind.series.map(key => Number(row[key]) || 0));
  return (
    <SvgText
      x={scales.centreOf(at)}
      y={scales.yOf(highest) - 5}
      {...FONT}
      textAnchor="middle"
      fontSize={11}
      fontWeight="bold"
      fill={colors.TEXTDARK}
    >
      {formatNumber(totalOfBar(row, kind), 0)}
    </SvgText>
  );
}

/**
 * The numbers at a day's bar: above it the total, in each part its own count, and below the line what is still free.
 */
function CountLabels({
  row,
  at,
  kind,
  scales,
  free,
}: {
  row: HotelChartBar;
  at: number;
  kind: ChartKind;
  scales: BarScales;
  /**
   * The hotel's capacity, not what is left of it; the difference to the total is worked out below.
   * Undefined leaves the box out.
   */
  free?: number;
}) {
  const centre = scales.centreOf(at);
  const total = totalOfBar(row, kind);
  // Shared by the texts of the day. Where another `fill` is needed, it has to follow the spread,
  // as in the white number.
  const text = { ...FONT, textAnchor: 'middle', fill: colors.TEXTDARK } as const;
  // Sum of the parts below the present one. It grows while `series` is mapped, so that order must
  // be the drawing order from the bottom up.
  let base = 0;
  return (
    <>
      {kind.series.map(key => {
        const count = Number(row[key]) || 0;
        // Half of the count above the base is the middle of the part: base 20 and count 10 give
        // the height of 25. The 4 moves the text's baseline down, so that the digits sit around
        // that middle.
        const middle = scales.yOf(base + count / 2) + 4;
        // A part needs more than 14 units of height for its number. A count of 0 has no height and
        // so gets no text.
        const fits = scales.yOf(base) - scales.yOf(base + count) > 14;
        // Has to follow the two lines above, which need the base without this part.
        base += count;
        // With a single field the part's count would just repeat the total above the bar.
        return fits && kind.series.length > 1 ? (
          <SvgText key={key} x={centre} y={middle} fontSize={11} {...text}>
            {count}
          </SvgText>
        ) : null;
      })}
      <SvgText x={centre} y={scales.yOf(total) - 5} fontSize={12} fontWeight="bold" {...text}>
        {total}
      </SvgText>
      {free === undefined ? null : (
        <>
          <Rect
            x={centre - 16}
            y={scales.yOf(free) + 6}
            width={32}
            height={18}
            rx={4}
            fill={free - total < 0 ? colors.ALERTERRORBACKGROUND : '#3100db'}
          />
          <SvgText
            x={centre}
            y={scales.yOf(free) + 19}
            fontSize={12}
            fontWeight="bold"
            {...text}
            fill="white"
          >
            {free - total}
          </SvgText>
        </>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { padding: 12, gap: 8 },
  switches: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  switch: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 10,
    borderRadius: 8,
    borderWidth: 2,
  },
  label: { fontSize: 14, color: colors.TEXTDARK },
  summary: { fontSize: 13, textAlign: 'center', color: colors.TEXTDARK },
  chart: { height: CHART },
  pair: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  half: { flex: 1 },
  window: { fontSize: 14, fontWeight: 'bold', color: colors.TEXTDARK },
});
