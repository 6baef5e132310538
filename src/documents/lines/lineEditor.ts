import { mayBookIn } from '@/core/data';
import { isYes } from '@/core/flags';
import { decimalsToShow, formatNumber } from '@/core/numbers';
import type { AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { type Page, valueName } from '@/framework/form/template';
import type { FieldStates, FormBase } from '@/framework/form/types';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import type { LineId } from '@/framework/session/editingSession';
import { LineEditor } from '@/framework/session/lineEditor';
import { lineUnits } from '@/framework/session/lineInfo';
import { refreshScanLog } from '@/framework/session/scanLog';
import {
  type DocumentSetup,
  hasOnlyProducts,
  maySeeAmounts,
  sameRef,
  unitField,
  warehouseField,
} from '../documentSetup';
import { lineAccess, lockAllExcept, mergeFieldStates, orderedQuantityWarnings } from '../form/fieldStates';
import type { OpenDocument } from '../form/openDocument';

/**
 * Returns the pages of a line's form: its fields and, if it has serials, lots or variants, a page for those. [] if the
 * document has no lines.
 */
function createLinePages(pages: Page[], setup: DocumentSetup, line: Partial<AnyDocumentLine>): Page[] {
  const page = pages.find(one => one.tagname === 'm_kalemler');
  if (!page) return [];
  const alanlar = page.alanlar.map(field =>
    /^_key_(kalemturu|scf_stokkart)$/.test(valueName(field.fieldname))
      ? { ...field, optional_parameters: { sifType: setup.type, sifTur: setup.turu } }
      : field,
  );
  const [first, second] = page.subpages ?? [];
  const variants = setup.type === 'TLP' ? first : second;
  const detail =
    line.m_seriler?.length && setup.type !== 'TLP' ? first : line.m_varyantlar?.length ? variants : undefined;
  return [
    { ...page, pagename: 'Kalem', pagetype: 'Normal', tagname: undefined, alanlar },
    ...(detail ? [detail] : []),
  ];
}

/**
 * Returns which warehouses and units can be chosen in a line: only warehouses in which the user may book, but any as
 * the target of a transfer.
 */
function choiceFieldStates({ setup, settings }: OpenDocument, line: Partial<AnyDocumentLine>): FieldStates {
  return {
    ...(!hasOnlyProducts(setup) && { _key_sis_depo_dest: { choices: settings.warehouses } }),
    [warehouseField(setup)]: { choices: settings.warehouses.filter(([key]) => mayBookIn(key)) },
    [unitField(setup)]: { choices: lineUnits(line).units },
  };
}

/**
 * Returns a title for the currency's field with the line's price before and after the user has chosen another currency:
 * "Döviz: 401,50 TL → 401,50 USD". The number stays the same, which he may not expect. {} if the currency is the same
 * or he may not see prices.
 */
function currencyFieldState(
  setup: DocumentSetup,
  before: Partial<AnyDocumentLine>,
  now: Partial<AnyDocumentLine>,
): FieldStates {
  if (!maySeeAmounts(setup) || sameRef(before._key_sis_doviz, now._key_sis_doviz)) return {};
  const price = (line: Partial<AnyDocumentLine>) => {
    const places = decimalsToShow(line.birimfiyati, 4, 2);
    return `${formatNumber(line.birimfiyati, places)} ${currencySymbolOf('scf_fatura.net', line)}`;
  };
  return { _key_sis_doviz: { title: `${translate._('Döviz')}: ${price(before)} → ${price(now)}` } };
}

/**
 * Creates the editor of a line, read-only if the document or the line is locked. If another document or a promotion has
 * locked the line, shows the user that. The caller opens the editor with `openForEditing`. `componentId`: the screen
 * that shows it; `components`: tables for serials, lots and variants.
 */
export function createLineEditor(
  componentId: string,
  record: OpenDocument,
  id: LineId,
  components: FormBase['components'],
): LineEditor {
  const { setup, session, settings, context } = record;
  const line = session.findLine(id) ?? {};
  const { locked, reason } = lineAccess(setup, line, settings);
  if (reason && !record.isReadOnly) context.app.showMessage(reason, 'Warning');
  const pages = createLinePages(record.pages, setup, line);
  const fixed = pages
    .flatMap(page => page.alanlar)
    .filter(field => isYes(field.ustIslem))
    .map(field => valueName(field.fieldname));
  const item = new LineEditor(componentId, {
    record,
    edit: session.editLine(id),
    pages,
    isReadOnly: (record.isReadOnly || locked) && !setup.changesOnlyPrices,
    fieldStates: now =>
      mergeFieldStates(
        lineAccess(setup, now, settings).fieldStates,
        choiceFieldStates(record, now),
        currencyFieldState(setup, line, now),
        Object.fromEntries(fixed.map(name => [name, { locked: true }])),
        setup.changesOnlyPrices ? lockAllExcept(pages, ['birimfiyati']) : {},
      ),
    formatItem: now => ({ ...now, [unitField(setup)]: lineUnits(now).unitKey }),
    beforeChange: async (field, value, now) => {
      if (field !== 'miktar') return;
      for (const { text, isDialog } of orderedQuantityWarnings(setup, now, value))
        if (isDialog) await context.app.askUser('Hata!', text, ['Tamam'], 'Error');
        else context.app.showMessage(text, 'Warning');
    },
    findProblem: record.returns.findProblem,
    onSaved: () => refreshScanLog(record, id),
    components,
  });
  record.pendingLineEdits.watchEditor(() => ({ line: id }), componentId, item.form);
  return item;
}
