import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/info';
import { useTakeLatest } from '@/core/newest';
import { translate } from '@/core/translate';
import { textsByValue } from '@/framework/list/types';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { ask, askText } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker } from '@/ui/fields/NuvDatePicker';
import { NuvNumberInput, NuvTextInput } from '@/ui/fields/NuvTextInput';
import { Columns, useRoomBeside } from '@/ui/page/columns';
import { choicesOf, columnOf, type ListField, savedFilters } from '../rows/fields';
import { filtersOf } from './designs';
import { Page, type PageProps, useFieldSearch, useListState } from './Page';
import { amounts, days } from './request';

type Values = Record<string, string>;

/** A value per field, and the user's saved filters. */
export function NuvFilterPage({ componentId, model }: PageProps) {
  const state = useListState(model);
  const { fields, box } = useFieldSearch(model);
  const [name, setName] = useState(state.filterName);
  const [values, setValues] = useState<Values>(() =>
    Object.fromEntries(state.filters.map(({ field, value }) => [field, value])),
  );
  /** What is filled stands first, but nothing moves while one types. */
  const [first, setFirst] = useState(() => Object.keys(values));
  const isFirst = (field: ListField) => first.includes(columnOf(field));
  const { choices } = savedFilters(state.fields);
  const newest = useTakeLatest();
  /** What was typed since a saved filter was asked for, which may come late. */
  const typed = useRef<Values>({});
  const [isComing, setComing] = useState(false);

  function take(chosen?: string) {
    typed.current = {};
    setComing(true);
    void newest(chosen ? model.designs.readFilter(chosen) : Promise.resolve({}), saved => {
      setComing(false);
      if (!saved) return;
      const filled = Object.fromEntries(filtersOf(saved).map(({ field, value }) => [field, value]));
      setName(chosen ?? '');
      setValues({ ...filled, ...typed.current });
      if (!Object.keys(typed.current).length) setFirst(Object.keys(filled));
    });
  }
  function type(field: string, text: string) {
    typed.current[field] = text;
    setValues(all => ({ ...all, [field]: text }));
  }

  async function save() {
    const filters = filtersOf(values);
    if (!filters.length) return infoPanel.updatePanel('Herhangi bir filtre işlemi yapılmamıştır.', 'Warning');
    const given = await askText({
      title: 'Tasarım Ekle',
      text: 'Lütfen tasarım adı giriniz.',
      label: 'Tasarım Adı',
      value: name,
      buttons: ['Kaydet', 'Vazgeç'],
      required: true,
    });
    if (!given) return;
    const saved = await model.saveFilter(given.trim(), filters);
    if (saved) setName(given.trim());
    infoPanel.updatePanel(
      saved ? 'Tasarım kaydedildi' : 'Tasarım kaydedilemedi',
      saved ? 'Success' : 'Error',
    );
  }

  async function discard() {
    const answer = await ask({
      type: 'Warning',
      title: 'Filtreyi Sil',
      text: `“${name}” ${translate._('filtresini silmek istiyor musunuz?')}`,
      choices: ['Sil', 'Vazgeç'],
    });
    if (answer === 'Sil' && (await model.deleteFilter(name))) take();
  }

  const tool = (icon: string, label: string, onPress: () => void) => (
    <NuvButton icon={icon} label={label} color={colors.BUTTONDARK} onPress={onPress} />
  );
  return (
    <Page
      componentId={componentId}
      title="Filtreler"
      disabled={isComing}
      onConfirm={() => model.filter(filtersOf(values), name)}
      top={box}
      buttons={
        <>
          {tool('save', 'Filtreyi Kaydet', () => void save())}
          {name ? tool('trash', 'Filtreyi Sil', () => void discard()) : null}
          {tool('refresh', 'Ekranı Temizle', () => take())}
        </>
      }
    >
      {choices.length ? (
        <NuvCombo
          label="Kayıtlı Filtreler"
          options={[['', '...'], ...choices]}
          value={name}
          onChange={chosen => take(String(chosen ?? ''))}
        />
      ) : null}
      <Columns>
        {[...fields.filter(isFirst), ...fields.filter(field => !isFirst(field))].map(field => (
          <FilterField
            key={field.fieldname}
            field={field}
            words={textsByValue(model.body.row.valueTexts?.[columnOf(field)])}
            value={values[columnOf(field)] ?? ''}
            onChange={text => type(columnOf(field), text)}
          />
        ))}
      </Columns>
    </Page>
  );
}

interface FilterFieldProps {
  field: ListField;
  words: Record<string, string> | undefined;
  value: string;
  onChange: (text: string) => void;
}

function FilterField({ field, words, value, onChange }: FilterFieldProps) {
  // In large letters a date needs the whole row.
  const end = useRoomBeside() ? styles.end : undefined;
  const label = translate._(field.title);
  const choices = choicesOf(field, words);
  if (choices.length)
    return (
      <NuvCombo
        label={label}
        options={[['', '...'], ...choices]}
        value={value}
        onChange={key => onChange(String(key ?? ''))}
      />
    );
  if (field.tablefieldtype === 'date') {
    const [from, to] = days.of(value);
    return (
      <View style={end && styles.ends}>
        <NuvDatePicker
          label={`${label} (${translate._('ilk')})`}
          value={from}
          onChange={day => onChange(days.text(day, to))}
          style={end}
        />
        <NuvDatePicker
          label={`${label} (${translate._('son')})`}
          value={to}
          onChange={day => onChange(days.text(from, day))}
          style={end}
        />
      </View>
    );
  }
  if (field.tablefieldtype === 'numeric') {
    const [from, to] = amounts.of(value);
    return (
      <View style={end && styles.ends}>
        <NuvNumberInput
          label={`${label} (${translate._('en az')})`}
          decimals={2}
          value={from}
          onChange={amount => onChange(amounts.text(amount, to))}
          style={end}
        />
        <NuvNumberInput
          label={`${label} (${translate._('en çok')})`}
          decimals={2}
          value={to}
          onChange={amount => onChange(amounts.text(from, amount))}
          style={end}
        />
      </View>
    );
  }
  return <NuvTextInput label={label} upper={false} value={value} onChange={text => onChange(text ?? '')} />;
}

const styles = StyleSheet.create({
  ends: { flexDirection: 'row', gap: 8 },
  end: { flex: 1 },
});
