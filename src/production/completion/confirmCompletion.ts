import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { OrderToCompleteLine } from '@/core/records/production';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { selectedEntry } from '@/framework/form/optionEntries';
import {
  type ConfirmationRule,
  collectConfirmationLines,
  large,
  warning,
} from '@/framework/question/confirmationRules';
import { SaveConfirmation } from '@/framework/question/saveConfirmation';
import { PRODUCT } from '@/production/movements/movementKinds';
import { findTooLittleUsed, isUncounted, lineKind } from './completionLines';
import type { EditedLines } from './editedLines';

/** Returns the real quantity of a line with its unit: "12 Adet". */
const formatRealQuantity = (line: OrderToCompleteLine): string =>
  `${formatNumber(line.miktar_gercek)} ${selectedEntry(line._key_scf_stokkart_birimleri_gercek)?.[1] ?? ''}`.trim();
/** Returns product and real quantity of a line: "Kutu: 12 Adet". */
export const describeLine = (line: OrderToCompleteLine): string =>
  `${line.stokaciklama}: ${formatRealQuantity(line)}`;

/** The button that computes materials from what was made. */
const FILL = 'Üretilene göre doldur';

/**
 * Asks the user whether to complete the order if too little of a material was used for what was made. A button there
 * fills in all that nobody has counted; each counted material has a button of its own. True without asking if that isn't
 * so. `workOrderLines`: of a production order, the lines of its open work orders.
 */
export function confirmCompletion(
  app: AppServices,
  lines: EditedLines,
  workOrderLines: readonly OrderToCompleteLine[] | undefined,
): Promise<boolean> {
  const rules: ConfirmationRule<EditedLines>[] = [
    ({ values }) =>
      values.map(line =>
        lineKind(line) === PRODUCT
          ? large(formatRealQuantity(line), line.stokaciklama)
          : toBigOrZero(line.miktar_gercek).gt(0) && describeLine(line),
      ),
    ({ shown }) =>
      findTooLittleUsed(shown.get(), workOrderLines).map(([line, planned]) =>
        warning(
          `${describeLine(line.values)} kaydedilecek, üretilene göre ${formatRealQuantity(planned.values)}`,
          isUncounted(line)
            ? { text: FILL, apply: lines.scaleToProduced }
            : {
                // Buttons of the same name act together, and a counted quantity only changes by its own.
                text: `${translate._(FILL)}: ${line.values.stokaciklama}`,
                apply: () => lines.scaleLineToProduced(line.id),
              },
        ),
      ),
  ];
  return new SaveConfirmation(
    () => app,
    async () => ({ lines: await collectConfirmationLines(rules, lines) }),
    () => undefined,
  ).confirm(['Kaydet ve Tamamla', 'Emir böyle tamamlansın mı?'], { onlyWithWarnings: true });
}
