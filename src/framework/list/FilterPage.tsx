import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/infoPanel';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { textsByValue } from '@/framework/list/types';
import { choicesOfField, columnOf, type ListField, savedFilterChoices } from '@/framework/rows/listFields';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForText, askUser } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker } from '@/ui/fields/NuvDatePicker';
import { NuvNumberInput, NuvTextInput } from '@/ui/fields/NuvTextInput';
import { Columns, useLabelsFitBeside } from '@/ui/page/columns';
import type { IconName } from '@/utils/images/icons';
import { filtersFromValues } from './listPreferences';
import { amountRange, dayRange } from './listRequest';
import { QueryPage, type QueryPageProps, useFieldSearch, useListState } from './QueryPage';

type Values = Record<string, string>;

/** The page on which the user enters a condition for each field, and chooses, saves or deletes named filters. */
export function NuvFilterPage({ componentId, model }: QueryPageProps) {
  const state = useListState(model);
  const { fields, box } = useFieldSearch(model);
  const [name, setName] = useState(state.filterName);
  const [values, setValues] = useState<Values>(() =>
    Object.fromEntries(state.filters.map(({ field, value }) => [field, value])),
  );
  /** Filled fields come first. Fields don't change their place while the user types. */
  const [filledFields, setFilledFields] = useState(() => Object.keys(values));
  const isFilled = (field: ListField) => filledFields.includes(columnOf(field));
  const { choices } = savedFilterChoices(state.fields);
  const newest = useTakeLatest();
  /** What the user has typed since he chose a saved filter, which may arrive later. */
  const typedValues = useRef<Values>({});
  const [isLoading, setLoading] = useState(false);

  /** Fills the page with a saved filter, or empties it if none is given. What the user types meanwhile stays. */
  function loadFilter(filterName?: string) {
    typedValues.current = {};
    setLoading(true);
    void newest(filterName ? model.preferences.fetchFilter(filterName) : Promise.resolve({}), saved => {
      setLoading(false);
      if (!saved) return;
      const filled = Object.fromEntries(filtersFromValues(saved).map(({ field, value }) => [field, value]));
      setName(filterName ?? '');
      setValues({ ...filled, ...typedValues.current });
      if (!Object.keys(typedValues.current).length) setFilledFields(Object.keys(filled));
    });
  }
  function setValue(field: string, text: string) {
    typedValues.current[field] = text;
    setValues(all => ({ ...all, [field]: text }));
  }

  /** Asks for a name and stores the conditions on the server under it. */
  async function askNameAndSave() {
    const filters = filtersFromValues(values);
    if (!filters.length) return infoPanel.updatePanel('Herhangi bir filtre işlemi yapılmamıştır.', 'Warning');
    const given = await askForText({
      title: 'Tasarım Ekle',
      text: 'Lütfen tasarım adı giriniz.',
      label: 'Tasarım Adı',
      value: name,
      buttons: ['Kaydet', 'Vazgeç'],
      required: true,
    });
    if (!given) return;
    if (!(await model.saveFilter(given.trim(), filters))) return;
    setName(given.trim());
    infoPanel.updatePanel('Tasarım kaydedildi', 'Success');
  }

  /** Asks the user, deletes the saved filter on the server and empties the page. */
  async function confirmAndDelete() {
    const answer = await askUser({
      type: 'Warning',
      title: 'Filtreyi Sil',
      text: `“${name}” ${translate._('filtresini silmek istiyor musunuz?')}`,
      choices: ['Sil', 'Vazgeç'],
    });
    if (answer === 'Sil' && (await model.deleteFilter(name))) loadFilter();
  }

  const toolButton = (icon: IconName, label: string, onPress: () => void) => (
    <NuvButton icon={icon} label={label} color={colors.BUTTONDARK} onPress={onPress} />
  );
  return (
    <QueryPage
      componentId={componentId}
      title="Filtreler"
      disabled={isLoading}
      onConfirm={() => model.setFilters(filtersFromValues(values), name)}
      top={box}
      buttons={
        <>
          {toolButton('save', 'Filtreyi Kaydet', () => void askNameAndSave())}
          {name ? toolButton('trash', 'Filtreyi Sil', () => void confirmAndDelete()) : null}
          {toolButton('refresh', 'Ekranı Temizle', () => loadFilter())}
        </>
      }
    >
      {choices.length ? (
        <NuvCombo
          label="Kayıtlı Filtreler"
          options={[['', '...'], ...choices]}
          value={name}
          onChange={chosen => loadFilter(String(chosen ?? ''))}
        />
      ) : null}
      <Columns>
        {[...fields.filter(isFilled), ...fields.filter(field => !isFilled(field))].map(field => (
          <FilterField
            key={field.fieldname}
            field={field}
            valueTexts={textsByValue(model.body.row.valueTexts?.[columnOf(field)])}
            value={values[columnOf(field)] ?? ''}
            onChange={text => setValue(columnOf(field), text)}
          />
        ))}
      </Columns>
    </QueryPage>
  );
}

interface FilterFieldProps {
  field: ListField;
  valueTexts: Record<string, string> | undefined;
  value: string;
  onChange: (text: string) => void;
}

/** Draws what suits the field: a choice, two days, two amounts or a text. */
function FilterField({ field, valueTexts, value, onChange }: FilterFieldProps) {
  // With large letters a date needs the whole width.
  const endStyle = useLabelsFitBeside() ? styles.end : undefined;
  const label = translate._(field.title);
  const choices = choicesOfField(field, valueTexts);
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
    const [from, to] = dayRange.parse(value);
    return (
      <View style={endStyle && styles.ends}>
        <NuvDatePicker
          label={`${label} (${translate._('ilk')})`}
          value={from}
          onChange={day => onChange(dayRange.format(day, to))}
          style={endStyle}
        />
        <NuvDatePicker
          label={`${label} (${translate._('son')})`}
          value={to}
          onChange={day => onChange(dayRange.format(from, day))}
          style={endStyle}
        />
      </View>
    );
  }
  if (field.tablefieldtype === 'numeric') {
    const [from, to] = amountRange.parse(value);
    return (
      <View style={endStyle && styles.ends}>
        <NuvNumberInput
          label={`${label} (${translate._('en az')})`}
          decimals={2}
          value={from}
          onChange={amount => onChange(amountRange.format(amount, to))}
          style={endStyle}
        />
        <NuvNumberInput
          label={`${label} (${translate._('en çok')})`}
          decimals={2}
          value={to}
          onChange={amount => onChange(amountRange.format(from, amount))}
          style={endStyle}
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
