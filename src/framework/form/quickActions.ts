import { hasKey, keyOf } from '@/core/keys';
import { isScreenAvailable } from '@/core/screenRegistry';
import type { AppServices } from '@/framework/appServices';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { screenCodeOf } from '@/ui/lookup/lookup';
import type { FormModel } from './formModel';
import { type FieldDefinition, valueName } from './template';

interface QuickAction {
  key: string;
  text: string;
  run: () => void;
}

/**
 * Returns the menu entries of a field that the user has a right to: they open screens about the record selected there
 * ([] if none is selected) or, for a unit price, run the form's rules that find a price. Shows and runs none.
 */
function quickActionsOf(app: AppServices, form: FormModel, field: FieldDefinition): QuickAction[] {
  const rows: any[][] = Array.isArray(field.helperscreen) ? field.helperscreen : [];
  const name = valueName(field.fieldname);
  if (name === 'birimfiyati') {
    return rows.map(([key]) => ({ key, text: key, run: () => form.emit(`press:${key}`) }));
  }
  const _key = keyOf(form.values[name]);
  if (!hasKey(_key)) return [];
  return rows
    .filter(([, , right]) => !right || form.hasRight(right))
    .map(([code, text]) => ({ code, text, screen: screenCodeOf(code) }))
    .filter(isScreenAvailable)
    .map(({ code, text, screen }) => ({
      key: `${code}+${text}`,
      text,
      run: () =>
        void app.openScreen(screen, {
          title: text,
          helperscreen: true,
          parameters: { dataScreen: { _key } },
        }),
    }));
}

export const hasQuickActions = (field: FieldDefinition): boolean =>
  Array.isArray(field.helperscreen) && field.helperscreen.length > 0;

/**
 * Lets the user choose a quick action of the field and runs it. If there is none, tells him to select a record first.
 */
export async function openQuickActions(
  app: AppServices,
  form: FormModel,
  field: FieldDefinition,
): Promise<void> {
  const entries = quickActionsOf(app, form, field);
  if (entries.length) (await pickMenuEntry('Hızlı İşlem Menüsü', entries))?.run();
  else app.showMessage('Önce bu alana bir kayıt seçin.', 'Info');
}
