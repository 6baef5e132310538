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

/** The quick actions behind a field's label: screens about the record it points to, or ways to find its price. */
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

export async function openQuickActions(
  app: AppServices,
  form: FormModel,
  field: FieldDefinition,
): Promise<void> {
  const entries = quickActionsOf(app, form, field);
  if (entries.length) (await pickMenuEntry('Hızlı İşlem Menüsü', entries))?.run();
  else app.showMessage('Önce bu alana bir kayıt seçin.', 'Info');
}
