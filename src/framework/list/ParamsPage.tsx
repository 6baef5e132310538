/*
 * Lets the user edit a list's options on a copy of their values, which goes to the model as a
 * whole when the page is confirmed; going back drops it. Each option is drawn by its kind of
 * control, and each change returns to the page's copy through one setter. The picker for search
 * fields stands apart from this: it saves through the model as soon as the user has chosen, so its
 * result stays even if the page is then left with the back button.
 */
import { useEffect, useState } from 'react';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { columnOf, queryFields } from '@/framework/rows/listFields';
import { pickOptions } from '@/ui/dialogs/dialogs';
import { FieldButton, FieldShell } from '@/ui/fields/Field';
import { NuvCombo, NuvMultiCombo } from '@/ui/fields/NuvCombo';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import type { ListModel } from './listModel';
import { isChosen } from './optionValues';
import { QueryPage, type QueryPageProps, useListState } from './QueryPage';
import { type ListOption, resolveValue } from './types';

/** The page for a list's options, and for the fields that a search looks into. */
export function NuvParamsPage({ componentId, model }: QueryPageProps) {
  const options = model.options.all;
  // Copied when the page is first drawn, so edits here don't touch the model's values, and later
  // changes in the model don't show up here.
  const [values, setValues] = useState<Record<string, any>>({ ...model.context.optionValues });

  /** Notes what is chosen for an option, until the user confirms the page. */
  function setOption(option: ListOption, value: unknown) {
    // Of two such options only one can have a value.
    const rests = option.clearsOption && isChosen(value) ? { [option.clearsOption]: undefined } : {};
    // If B clears A, choosing B gives { A: undefined, B: value }: the key of A stays, without a
    // value. Emptying B leaves A alone, as `rests` is then {}.
    setValues(all => ({ ...all, ...rests, [option.key]: value }));
  }
  const isClass = model.openedList.dialect === 'class';
  return (
    <QueryPage
      componentId={componentId}
      title={isClass ? 'Diğer' : 'Parametreler'}
      confirm={isClass ? 'Tamam' : 'Uygula'}
      testID="list-order-tamam"
      onConfirm={() => model.options.setValues(values)}
    >
      {options.map(option => (
        <OptionField
          key={option.key}
          option={option}
          model={model}
          fixed={Boolean(resolveValue(option.isLocked, model.context))}
          value={values[option.key]}
          onChange={value => setOption(option, value)}
        />
      ))}
      <SearchFieldsPicker model={model} />
    </QueryPage>
  );
}

/** Draws a switch or a choice. Nothing if there is nothing to choose from. */
function OptionField({ option, model, ...p }: OptionFieldProps) {
  // Starts with the choices the model can give without waiting; a fetch may replace them later.
  const [choices, setChoices] = useState(model.options.choicesOf(option));
  useEffect(() => {
    if (option.fetchChoices) void model.options.fetchChoices(option).then(setChoices);
  }, [option, model]);
  // A locked option is still drawn, but readonly. The value is added per control, because a switch
  // needs a real boolean even where nothing is set yet.
  const field = { label: option.title, readonly: p.fixed, testID: option.key, onChange: p.onChange };
  if (option.control === 'switch') return <NuvSwitch {...field} value={Boolean(p.value)} />;
  // Comes after the switch, which needs no choices. An option that fetches its choices is drawn
  // even while they are empty, so its field doesn't appear only after the answer.
  if (!choices.length && !option.fetchChoices) return null;
  if (option.control === 'many') return <NuvMultiCombo {...field} options={choices} value={p.value} />;
  return <NuvCombo {...field} options={choices} value={p.value} />;
}

interface OptionFieldProps {
  option: ListOption;
  model: ListModel;
  fixed: boolean;
  value: any;
  onChange: (value: unknown) => void;
}

/** Shows in which fields the list searches, and lets the user choose others. */
function SearchFieldsPicker({ model }: { model: ListModel }) {
  const [fields, setFields] = useState(model.query.selectedSearchFields());
  // Read through the observed state, so the picker appears by itself once the server's field list
  // has arrived. Until then nothing is offered.
  const offered = queryFields(useListState(model).fields).filter(
    field => field.tablefieldtype !== 'numeric' && field.widgettype !== 'combo',
  );
  const options = offered.map(field => [columnOf(field), field.title] as const);
  if (!options.length) return null;
  const title = 'Öntanımlı Hızlı Filtreler';

  /** Asks the user for the fields and stores them on the server at once. */
  async function pickFields() {
    const chosen = await pickOptions({
      title: 'Arama yapmak istediğiniz kategorileri seçiniz:',
      options,
      values: fields,
    });
    // An empty array is truthy, so it passes this line and gets the warning below; without an
    // answer nothing changes.
    if (!chosen) return;
    if (!chosen.length) return infoPanel.updatePanel('En az bir filtre seçmek zorundasınız', 'Warning');
    // The model gets the chosen columns and all the offered ones. If saving fails, the earlier
    // choice stays on display and no success is reported.
    if (
      !(await model.saveSearchFields(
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
  // Follows the order of the offered fields, not that of choosing. Stored columns that aren't
  // offered are left out.
  const text = options.filter(([field]) => fields.includes(field)).map(([, label]) => translate._(label));
  return (
    <FieldShell label={title}>
      <FieldButton label={title} text={text.join(', ')} placeholder="..." onPress={() => void pickFields()} />
    </FieldShell>
  );
}
