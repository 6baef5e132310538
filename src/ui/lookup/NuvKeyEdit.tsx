import { useEffect, useLayoutEffect, useRef } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { today } from '@/core/days';
import { toJson } from '@/core/json';
import type { Key } from '@/core/keys';
import { translate } from '@/core/translate';
import { resultOf, type ServerCall, webservice, withRetries } from '@/core/webservice';
import type { FieldProps } from '../fields/Field';
import { NuvTextInput } from '../fields/NuvTextInput';
import { orGivenUp, track } from './lookup';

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
  onDrawn?: (value: string) => void;
  maxLength?: number;
  order?: number;
  onFocus?: () => void;
}

/** The next free number. Undefined when the server gave none; the user has been told why. */
export async function nextNumber(
  series: NumberSeries,
  on_eki = '',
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
    on_eki,
    filters,
    subekey,
    depokey,
    kategori: series.kategori ?? '',
  };
  const answer = withRetries(call)<{ kod?: unknown }>('sis_numara_getir', asked);
  const kod = resultOf(await orGivenUp(answer))?.kod;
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
  const newest = useRef(0);

  /** Nothing that the user does has to wait for it, but a save. */
  const draw = (prefix: string, unasked = false) => track(take(prefix, unasked), Number.POSITIVE_INFINITY);
  async function take(prefix: string, unasked: boolean) {
    const mine = ++newest.current;
    const number = await nextNumber(latest.current.series, prefix);
    if (number === undefined || mine !== newest.current) return;
    if (unasked && latest.current.onDrawn) return latest.current.onDrawn(number);
    latest.current.onChange(number);
    latest.current.onDone?.(number);
  }

  useEffect(() => {
    if (!p.value && getDataOnStart) void draw(series.oneki ?? '', true);
  }, []);

  const drawnBy = toJson([series.filters, series.subekey, series.depokey, series.kategori]);
  const before = useRef(drawnBy);
  useEffect(() => {
    if (before.current === drawnBy) return;
    before.current = drawnBy;
    if (widgetUpdate && series.filters?.length && (getDataOnStart || !p.readonly))
      void draw(series.oneki ?? '', true);
  }, [drawnBy]);

  return (
    <NuvTextInput
      {...p}
      upper={false}
      value={text}
      onChange={typed => {
        newest.current++;
        p.onChange(typed);
      }}
      actions={[
        {
          icon: 'swap',
          label: `${translate._(p.label)}: ${translate._('Numara Al')}`,
          // The first one may not have come, and nobody can type it.
          ...(!text && getDataOnStart && { views: true }),
          onPress: () => void draw(text),
        },
      ]}
    />
  );
}
