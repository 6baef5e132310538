import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation, useBack } from '@/core/navigation';
import { translate } from '@/core/translate';
import { finishEditing } from '@/ui/editing';
import { TopBar } from '../TopBar';
import { lineResult } from './body';
import { Cell, useCell } from './cell';
import { Ready } from './FormScreen';
import { FormModel } from './model';
import { firstStop, ioOf, type LineAnswer, type LineOpening, mayLeave } from './road';
import type { LineDef, Values } from './types';
import { type World, world } from './world';

export type LineFormProps = Partial<LineOpening> & { componentId: string; def: LineDef; world?: World };

/** One line of another form's tab. It works on a copy: the form above changes when the line is accepted. */
export class OpenLine {
  readonly form: FormModel;
  readonly saving = new Cell(false);
  readonly problem = new Cell('');
  readonly page = new Cell<string | undefined>(undefined);
  private asking = false;

  constructor(
    private readonly def: LineDef,
    { up, tag, line, mod }: LineOpening,
    private readonly world: World,
    private readonly close: (answer?: LineAnswer) => void,
  ) {
    const page = up.linePage(tag);
    const lines = up.tabLines(tag).list;
    const at = lines.findIndex(one => one.id === line);
    this.form = new FormModel(
      def,
      {
        mode: mod,
        index: at < 0 ? lines.length : at,
        record: lines[at]?.values,
        inner: lines[at]?.inner,
        first: up.next[tag],
        row: up.row,
        opener: up.opener,
        up,
        pages: page ? [{ ...page, pagetype: 'Normal', tagname: undefined }, ...(page.subpages ?? [])] : [],
      },
      world.session(),
      form => this.ioOf(form),
    );
    this.form.wish.watch(() => this.form.wish.get()?.close && this.close());
    void this.form.begin();
  }

  private ioOf = (form: FormModel) => ioOf(this.world, moduleOf(this.def.code), form);

  async accept(): Promise<void> {
    const { form, def, world } = this;
    if (this.saving.get() || form.viewOnly.get()) return;
    this.saving.set(true);
    this.problem.set('');
    try {
      await world.fieldsDone();
      await form.settle();
      const stop = await firstStop(form, def, this.ioOf(form));
      if (!stop) return this.close({ ...lineResult(form), next: this.remembered() });
      if (stop.page) this.page.set(stop.page);
      if (stop.text) {
        this.problem.set(stop.text);
        world.say(stop.text, 'Warning');
      }
    } finally {
      this.saving.set(false);
    }
  }

  private remembered = (): Values | undefined =>
    this.def.remember && Object.fromEntries(this.def.remember.map(name => [name, this.form.v[name]]));

  async leave(): Promise<void> {
    if (this.asking || this.saving.get()) return;
    this.asking = true;
    const leaves = await mayLeave(this.world, this.form, false);
    this.asking = false;
    if (leaves) this.close();
  }
}

const moduleOf = (code: string) => code.slice(0, 3).toLowerCase();

export function LineForm({ componentId, def, world: outside = world, ...opening }: LineFormProps) {
  const { up, tag } = opening;
  if (!up || !tag) {
    return (
      <View style={styles.screen}>
        <TopBar title={def.title ?? ''} onBack={() => navigation.pop(componentId)} />
        <Text style={styles.text}>{translate._('Bu sayfa, satırın ait olduğu formdan açılır.')}</Text>
      </View>
    );
  }
  return <LineScreen {...{ componentId, def, outside }} opening={opening as LineOpening} />;
}

function LineScreen(p: { componentId: string; def: LineDef; outside: World; opening: LineOpening }) {
  const [open] = useState(
    () => new OpenLine(p.def, p.opening, p.outside, answer => navigation.answer(p.componentId, answer)),
  );
  const saving = useCell(open.saving);
  const problem = useCell(open.problem);
  const leave = () => {
    finishEditing();
    void open.leave();
  };
  useBack(() => {
    leave();
    return true;
  });
  return (
    <View style={styles.screen}>
      <TopBar title={p.def.title ?? p.opening.title} onBack={leave} />
      <Ready
        form={open.form}
        page={open.page}
        saving={saving}
        problem={problem}
        saveText="Kaydet"
        onSave={() => void open.accept()}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  text: { padding: 24, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'center' },
});
