import { useEffect, useLayoutEffect, useRef } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { today } from '@/core/days';
import { toJson } from '@/core/json';
import type { Key } from '@/core/keys';
import { translate } from '@/core/translate';
import { resultOf, type ServerCall, webservice, withRetries } from '@/core/webservice';
import type { FieldProps } from '../fields/Field';
import { NuvTextInput } from '../fields/NuvTextInput';
import { answerUnlessStopped, trackLookup } from './lookup';

/** What the server draws a document number by. */
export interface NumberSeries {
  table_name: string;
  column_name: string;
  /** Number template, "FAT_A_BELGENO". */
  templateType?: string;
  statu?: unknown;
  /** Prefix. */
  oneki?: string;
  filters?: readonly ListFilterEntry[];
  subekey?: Key;
  depokey?: Key;
  kategori?: string;
}

interface NuvKeyEditProps extends FieldProps<string | null | undefined> {
  series: NumberSeries;
  /** false: an empty field stays empty until the user asks for a number. A locked one only takes no typing. */
  getDataOnStart?: boolean;
  /** false: a number stays when filter, branch or warehouse change. */
  widgetUpdate?: boolean;
  /** Takes a number that was drawn without being asked for, in place of onChange: nobody has typed it. */
  onAutomaticNumber?: (value: string) => void;
  maxLength?: number;
  order?: number;
  onFocus?: () => void;
}

/** The next free number. Undefined when the server gave none; the user has been told why. */
export async function fetchNextNumber(
  series: NumberSeries,
  prefix = '',
  call: ServerCall = webservice.call,
): Promise<string | undefined> {
  const {
    table_name,
    column_name,
    templateType = '',
    statu,
    filters = [],
    subekey = 0,
    depokey = 0,
  } = series;
  const asked = {
    kasakey: 0,
    efaturasenaryosu: '',
    table_name,
    column_name,
    template_type: templateType,
    tarih: today(),
    statu,
    on_eki: prefix,
    filters,
    subekey,
    depokey,
    kategori: series.kategori ?? '',
  };
  const answer = withRetries(call)<{ kod?: unknown }>('sis_numara_getir', asked);
  const kod = resultOf(await answerUnlessStopped(answer))?.kod;
  return kod === undefined || kod === null ? undefined : String(kod);
}

/** A number out of a series that the server keeps; it can also be typed, or drawn anew behind a typed prefix. */
export function NuvKeyEdit(p: NuvKeyEditProps) {
  const { series, getDataOnStart = true, widgetUpdate = true } = p;
  // The server writes "no number" so, and one without letters as a number.
  const text = p.value === '-' ? '' : String(p.value ?? '');
  const latest = useRef(p);
  useLayoutEffect(() => {
    latest.current = p;
  });
  /** A number that arrives after the user has typed one is too late. */
  const latestRequest = useRef(0);

  /** Nothing that the user does has to wait for it, but a save. */
  const requestNumber = (prefix: string, isAutomatic = false) =>
    trackLookup(fetchAndApply(prefix, isAutomatic), Number.POSITIVE_INFINITY);
  async function fetchAndApply(prefix: string, isAutomatic: boolean) {
    const thisRequest = ++latestRequest.current;
    const number = await fetchNextNumber(latest.current.series, prefix);
    if (number === undefined || thisRequest !== latestRequest.current) return;
    if (isAutomatic && latest.current.onAutomaticNumber) return latest.current.onAutomaticNumber(number);
    latest.current.onChange(number);
    latest.current.onDone?.(number);
  }

  useEffect(() => {
    if (!p.value && getDataOnStart) void requestNumber(series.oneki ?? '', true);
  }, []);

  const seriesFilters = toJson([series.filters, series.subekey, series.depokey, series.kategori]);
  const previousFilters = useRef(seriesFilters);
  useEffect(() => {
    if (previousFilters.current === seriesFilters) return;
    previousFilters.current = seriesFilters;
    if (widgetUpdate && series.filters?.length && (getDataOnStart || !p.readonly))
      void requestNumber(series.oneki ?? '', true);
  }, [seriesFilters]);

  return (
    <NuvTextInput
      {...p}
      upper={false}
      value={text}
      onChange={typed => {
        latestRequest.current++;
        p.onChange(typed);
      }}
      actions={[
        {
          icon: 'swap',
          label: `${translate._(p.label)}: ${translate._('Numara Al')}`,
          // The first one may not have come, and nobody can type it.
          ...(!text && getDataOnStart && { worksWhenReadOnly: true }),
          onPress: () => void requestNumber(text),
        },
      ]}
    />
  );
}
