import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/info';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askText } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker } from '@/ui/fields/NuvDatePicker';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { Columns } from '@/ui/page/columns';
import { choicesOf, type ListField, nameOf, savedFilters } from '../rows/fields';
import { filtersOf } from './model';
import { Page, type PageProps, useFieldSearch, useListState } from './Page';
import { daysOf, daysText } from './request';

type Values = Record<string, string>;

/** A value per field, and the user's saved filters. */
export function NuvFilterPage({ componentId, model }: PageProps) {
  const state = useListState(model);
  const { fields, box } = useFieldSearch(model);
  const [name, setName] = useState(state.filterName);
  const [values, setValues] = useState<Values>(() =>
    Object.fromEntries(state.filters.map(({ field, value }) => [field, value])),
  );
  const { choices } = savedFilters(state.fields);
  const clear = () => {
    setName('');
    setValues({});
  };

  async function take(chosen: unknown) {
    if (!chosen) return clear();
    const saved = await model.readSaved(String(chosen));
    if (!saved) return;
    setName(String(chosen));
    setValues(Object.fromEntries(filtersOf(saved).map(({ field, value }) => [field, value])));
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

  const tool = (icon: string, label: string, onPress: () => void) => (
    <NuvButton icon={icon} label={label} color={colors.BUTTONDARK} onPress={onPress} />
  );
  return (
    <Page
      componentId={componentId}
      title="Filtreler"
      onConfirm={() => model.filter(filtersOf(values), name)}
      top={box}
      buttons={
        <>
          {tool('save', 'Filtreyi Kaydet', () => void save())}
          {name
            ? tool('trash', 'Filtreyi Sil', async () => (await model.deleteFilter(name)) && clear())
            : null}
          {tool('refresh', 'Ekranı Temizle', clear)}
        </>
      }
    >
      {choices.length ? (
        <NuvCombo
          label="Kayıtlı Filtreler"
          options={[['', '...'], ...choices]}
          value={name}
          onChange={chosen => void take(chosen)}
        />
      ) : null}
      <Columns>
        {fields.map(field => (
          <FilterField
            key={field.fieldname}
            field={field}
            value={values[nameOf(field)] ?? ''}
            onChange={text => setValues(all => ({ ...all, [nameOf(field)]: text }))}
          />
        ))}
      </Columns>
    </Page>
  );
}

interface FilterFieldProps {
  field: ListField;
  value: string;
  onChange: (text: string) => void;
}

function FilterField({ field, value, onChange }: FilterFieldProps) {
  const label = translate._(field.title);
  const choices = choicesOf(field);
  if (choices.length)
    return (
      <NuvCombo
        label={label}
        options={[['', '...'], ...choices]}
        value={value}
        onChange={key => onChange(String(key ?? ''))}
      />
    );
  if (field.tablefieldtype !== 'date')
    return <NuvTextInput label={label} upper={false} value={value} onChange={text => onChange(text ?? '')} />;
  const [from, to] = daysOf(value);
  return (
    <View style={styles.days}>
      <NuvDatePicker
        label={`${label} (${translate._('ilk')})`}
        value={from}
        onChange={day => onChange(daysText(day, to))}
        style={styles.day}
      />
      <NuvDatePicker
        label={`${label} (${translate._('son')})`}
        value={to}
        onChange={day => onChange(daysText(from, day))}
        style={styles.day}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  days: { flexDirection: 'row', gap: 8 },
  day: { flex: 1 },
});
