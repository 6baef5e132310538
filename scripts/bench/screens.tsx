/*
 * Draws the screens that exist only for measuring: one text, a plain virtual list and a large
 * form. Their content is made here from the counts passed in, so every run draws the same. The
 * form goes through the app's real form view, but its calls are answered on the spot, from a
 * template and a record that fit each other. Each answer leaves its time in a global, from which
 * the benchmark counts until the form is drawn.
 */
import { LegendList } from '@legendapp/list/react-native';
import { Text, View } from 'react-native';
import type { ServerCall } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { NuvDynamicView } from '@/framework/form/FormScreen';
import type { FieldDefinition, Page } from '@/framework/form/template';
import type { FormDefinition } from '@/framework/form/types';

/** A screen with one text: measures the opening itself. */
export const BenchEmpty = () => <Text>Boş ekran</Text>;

/** The same rows in a plain virtual list: the baseline for the app's lists. */
export function BenchRows({ count }: { count: number }) {
  // The codes serve as row keys and so must differ, which the number ensures. The rows are as high
  // as the estimated size, 64, so the list needn't correct its positions.
  const rows = Array.from({ length: count }, (_, at) => ({ code: `STK.${at}`, text: `Malzeme ${at}` }));
  return (
    <View testID="list-page" style={{ flex: 1 }}>
      <LegendList
        recycleItems
        data={rows}
        keyExtractor={row => row.code}
        estimatedItemSize={64}
        drawDistance={300}
        style={{ flex: 1 }}
        renderItem={({ item }) => (
          <View style={{ height: 64 }}>
            <Text>{item.code}</Text>
            <Text>{item.text}</Text>
          </View>
        )}
      />
    </View>
  );
}

/**
 * Fields take these in turn: 0 is a text, 1 a number, 4 a choice, 5 a text again. The benchmark
 * types into field 3, so that place has to stay a text.
 */
const KINDS = ['text', 'numeric', 'date', 'text', 'combo'];
const field = (table: string, at: number): FieldDefinition => {
  const widgettype = KINDS[at % KINDS.length]!;
  const choices = '[["1","Birinci"],["2","İkinci"]]';
  return {
    fieldname: `${table}.alan${at}`,
    title: `Alan ${at}`,
    widgettype,
    show: true,
    ...(widgettype === 'combo' && { widgetinit: choices, default: '1' }),
  };
};
/**
 * Needs an entry for each kind above, as records are filled by it.
 */
const VALUES: Record<string, string> = {
  text: 'Işıklı yazı',
  numeric: '12.5000000000',
  date: '2026-03-01',
  combo: '1',
};
/**
 * Records name their fields without the table: `bench.alan3` in the template is `alan3` here.
 */
const record = (fields: FieldDefinition[], _key: number) => ({
  _key,
  ...Object.fromEntries(fields.map(one => [one.fieldname.split('.')[1], VALUES[one.widgettype]])),
});

/**
 * The numbers tie three things together: the tabs of the definition, the pages of the template and
 * the line fields of the record, such as `m_satirlar2`. All are made from this list, so they
 * agree.
 */
const TABS = [1, 2, 3, 4, 5];
const def: FormDefinition = {
  code: 'BenchForm',
  title: 'Büyük Form',
  template: ['bench', 'SHS'],
  api: 'bench',
  tabs: TABS.map(tab => ({ linesField: `m_satirlar${tab}`, lineForm: 'BenchEmpty' })),
};

/** A form with so many fields and lines. It answers its own calls, so that only the app is measured. */
export function BenchForm(p: { componentId: string; fields: number; lines: number }) {
  const head = Array.from({ length: p.fields }, (_, at) => field('bench', at));
  const line = Array.from({ length: 6 }, (_, at) => field('satir', at));
  // A page with a `tagname` is a list of lines, one without it shows fields of the head.
  const page = (pagename: string, alanlar: FieldDefinition[], tagname = ''): Page => ({
    pagename,
    pagetype: tagname ? 'Liste' : 'Normal',
    tagname,
    alanlar,
    subpages: [],
  });
  // All five tabs share this one array, so 100 lines are drawn from five places as 500.
  const lines = Array.from({ length: p.lines }, (_, at) => record(line, at + 1));
  const answers: Record<string, any> = {
    sis_dinamik_ekran_getir: [
      page('Genel', head),
      ...TABS.map(tab => page(`Satırlar ${tab}`, line, `m_satirlar${tab}`)),
    ],
    bench_getir: {
      ...record(head, 1),
      ...Object.fromEntries(TABS.map(tab => [`m_satirlar${tab}`, lines])),
    },
  };
  // Answers any method after 50 ms. One without an entry in `answers` gets code 200 with an
  // undefined result.
  const callServer: ServerCall = async method => {
    await new Promise(resolve => setTimeout(resolve, 50));
    // Overwritten by each call, so the last answer before drawing is the one that counts.
    Object.assign(globalThis, { benchAnswered: performance.now() });
    return { state: 'done', reply: { code: 200, result: answers[method] } };
  };
  // `callServer` stands after the spread, or the app's own would replace it. The key 1 is that of
  // the record in the answer.
  return (
    <NuvDynamicView
      componentId={p.componentId}
      def={def}
      mod="Modify"
      data={{ _key: 1 }}
      app={{ ...appServices, callServer }}
    />
  );
}
