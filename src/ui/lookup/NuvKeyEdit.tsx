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

/** What the server needs to find the next document number. */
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
  /** False: an empty field gets no number until the user asks for one. */
  getDataOnStart?: boolean;
  /** False: the number stays when the filters, the branch or the warehouse change. */
  widgetUpdate?: boolean;
  /** Called in place of `onChange` with a number that the user hasn't asked for. */
  onAutomaticNumber?: (value: string) => void;
  maxLength?: number;
  order?: number;
}

/**
 * Fetches the next free number of a series; `prefix` is what it has to begin with. The caller puts it into the field.
 * Tries up to three times on a bad connection. Undefined if there was no usable answer, of which the user has been
 * told, or if he has stopped waiting.
 */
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

/**
 * An input for a document number. Fetches the next free one at first, and when its series changes. The user can type
 * another one, or type a prefix and fetch the number for that.
 */
export function NuvKeyEdit(p: NuvKeyEditProps) {
  const { series, getDataOnStart = true, widgetUpdate = true } = p;
  // The server writes "-" for no number, and sends one without letters as a number.
  const text = p.value === '-' ? '' : String(p.value ?? '');
  const latest = useRef(p);
  useLayoutEffect(() => {
    latest.current = p;
  });
  /** Counts the requests and the user's changes: the answer to an older request is ignored. */
  const latestRequest = useRef(0);

  /** Does the same as `fetchAndApply`, and makes a save wait for it. */
  const requestNumber = (prefix: string, isAutomatic = false) =>
    trackLookup(fetchAndApply(prefix, isAutomatic), Number.POSITIVE_INFINITY);
  /** Fetches a number and reports it, unless the user has typed one or another was requested meanwhile. */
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
          // A read-only field may still need its first number.
          ...(!text && getDataOnStart && { worksWhenReadOnly: true }),
          onPress: () => void requestNumber(text),
        },
      ]}
    />
  );
}
