import { useState } from 'react';
import { StyleSheet, Switch, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/info';
import { translate } from '@/core/translate';
import { choose, chooseMany } from '@/ui/dialogs';
import { FieldButton, FieldShell } from '@/ui/Field';
import { nameOf, plainFields } from '../rows/fields';
import type { ListModel } from './model';
import { Page, type PageProps } from './Page';
import { type Choice, type Option, resolve } from './types';

const isChosen = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== false;

/** The list's own options, and which fields its search looks into. */
export function NuvParamsPage({ componentId, model }: PageProps) {
  const { options = [] } = model.body;
  const [values, setValues] = useState<Record<string, any>>({ ...model.shared.chosen });

  function change(option: Option, value: unknown) {
    // Two options that take turns: a choice in one rests the other.
    const rests = option.or && isChosen(value) ? { [option.or]: undefined } : {};
    setValues(all => ({ ...all, ...rests, [option.key]: value }));
  }
  const isClass = model.shared.dialect === 'class';
  return (
    <Page
      componentId={componentId}
      title={isClass ? 'Diğer' : 'Parametreler'}
      confirm={isClass ? 'Tamam' : 'Uygula'}
      testID="list-order-tamam"
      onConfirm={() => model.choose(values)}
    >
      {options.map(option => (
        <OptionField
          key={option.key}
          option={option}
          choices={model.choicesOf(option)}
          fixed={Boolean(resolve(option.fixed, model.context))}
          value={values[option.key]}
          onChange={value => change(option, value)}
        />
      ))}
      {typeof model.body.search === 'function' ? null : <SearchedFields model={model} />}
    </Page>
  );
}

function OptionField(p: {
  option: Option;
  choices: Choice[];
  fixed: boolean;
  value: any;
  onChange: (value: unknown) => void;
}) {
  const { title, as = 'one', key } = p.option;
  if (as === 'switch')
    return (
      <View style={styles.switch}>
        <Text style={styles.label}>{translate._(title)}</Text>
        <Switch
          accessibilityLabel={translate._(title)}
          disabled={p.fixed}
          value={Boolean(p.value)}
          onValueChange={p.onChange}
        />
      </View>
    );
  const many = as === 'many';
  const chosen: unknown[] = many ? (p.value ?? []) : [p.value];
  const labels = p.choices.filter(([choice]) => chosen.some(one => String(one) === String(choice)));
  const text =
    many && labels.length === p.choices.length
      ? 'Hepsi'
      : labels.map(([, label]) => translate._(label)).join(', ');
  async function open() {
    const sheet = { title, options: p.choices };
    const answer = many
      ? await chooseMany({ ...sheet, values: chosen })
      : await choose({ ...sheet, value: p.value });
    if (answer !== undefined) p.onChange(answer);
  }
  return (
    <FieldShell label={title} readonly={p.fixed}>
      <FieldButton
        label={title}
        text={text}
        placeholder="..."
        readonly={p.fixed}
        testID={key}
        onPress={() => void open()}
      />
    </FieldShell>
  );
}

function SearchedFields({ model }: { model: ListModel }) {
  const [fields, setFields] = useState(model.searchedFields());
  const offered = plainFields(model.state.fields).filter(field => field.tablefieldtype !== 'numeric');
  const options = offered.map(field => [nameOf(field), field.title] as const);
  if (!options.length) return null;
  const title = 'Öntanımlı Hızlı Filtreler';

  async function open() {
    const chosen = await chooseMany({
      title: 'Arama yapmak istediğiniz kategorileri seçiniz:',
      options,
      values: fields,
    });
    if (!chosen) return;
    if (!chosen.length) return infoPanel.updatePanel('En az bir filtre seçmek zorundasınız', 'Warning');
    if (
      !(await model.searchIn(
        chosen,
        options.map(([field]) => field),
      ))
    )
      return;
    setFields(chosen);
    infoPanel.updatePanel(
      'Seçtiğiniz filtreler kaydedilmiştir. Aramalarınız seçtiğiniz filtrelere göre olacaktır.',
      'Success',
    );
  }
  const text = options.filter(([field]) => fields.includes(field)).map(([, label]) => translate._(label));
  return (
    <FieldShell label={title}>
      <FieldButton label={title} text={text.join(', ')} placeholder="..." onPress={() => void open()} />
    </FieldShell>
  );
}

const styles = StyleSheet.create({
  switch: { flexDirection: 'row', alignItems: 'center', minHeight: 52, marginBottom: 12 },
  label: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
