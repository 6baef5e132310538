import { data } from '@/core/data';
import { keyOf, sameKey } from '@/core/keys';
import { useScreenModel } from '@/core/navigation';
import type { ServiceFormLine } from '@/core/records/service';
import type { Product, ServiceItem } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { LineScreen } from '@/framework/form/LineScreen';
import { lineTitle } from '@/framework/form/lineTitle';
import type { Page } from '@/framework/form/template';
import type { FieldState, FieldStates } from '@/framework/form/types';
import { VariantTable } from '@/framework/session/DetailTables';
import type { LineId, Row } from '@/framework/session/editingSession';
import { LineEditor } from '@/framework/session/lineEditor';
import {
  lineUnits,
  productOrServiceOf,
  quantityForSerials,
  quantityWithUnit,
} from '@/framework/session/lineInfo';
import { refreshScanLog } from '@/framework/session/scanLog';
import type { OpenServiceForm } from './openServiceForm';
import { serviceSession } from './serviceSession';

const UNIT = '_key_scf_kalem_birimleri';
const VARIANTS = 'm_varyantlar';
/** Names of fields that the company has added itself. */
const CUSTOM_FIELD = /^__dinamik__./;

/**
 * Returns the states of a line's fields: in which list its product or service is chosen, which units it can have, and
 * which serial numbers: those in stock. Serial numbers are locked unless the product is tracked by them, and the rate
 * is locked for a line in the main currency.
 */
export function lineFieldStates(line: Partial<ServiceFormLine>): FieldStates<ServiceFormLine> {
  const item: Partial<Product & ServiceItem> = productOrServiceOf(line);
  const isService = line.kalemturu === 'HZMT';
  const isTracked = item.takip === 'S';
  const card: FieldState = isService
    ? {
        title: 'Hizmet Kodu',
        lookupScreen: 'scf2800',
        lookupField: 'hizmetkartkodu',
        lookupFilter: [['hizmetkartturu', '=', 'V']],
      }
    : { title: 'Stok Kodu', lookupScreen: 'scf2300', lookupField: 'stokkartkodu' };
  const serials: [string, string, unknown][] = [
    ['turu', '=', 'S'],
    ['durumu', '>', '0'],
    ['stokkodu', '=', item.stokkartkodu],
  ];
  return {
    kalemturu: { locked: true },
    _key_kalemturu: { ...card, required: true, clearable: false },
    _key_scf_stokkart: { required: true, clearable: false },
    serikeys: isTracked ? { lookupFilter: serials } : { locked: true },
    [UNIT]: { choices: lineUnits(line).units },
    ...(sameKey(keyOf(line._key_sis_doviz), data.anadovizkey) && { dovizkuru: { locked: true } }),
  };
}

/**
 * Returns the changes that follow from the user's change of a field of a line, to be sent after it: the chosen serials'
 * numbers as text, and a larger quantity if the line has more serials than pieces. Tells him of the quantity.
 */
export function announceFollowUps(
  { session, context }: OpenServiceForm,
  id: LineId,
  field: string,
  value: unknown,
): [field: string, value: unknown][] {
  const changes: [field: string, value: unknown][] = [];
  if (field === 'serikeys') {
    const serials = (value as ServiceFormLine['serikeys']) ?? [];
    changes.push(['serikeysnumaralar', serials.map(one => one.numarasi ?? '').join(';')]);
  }
  const line = session.findLine(id) ?? {};
  const quantity = ['serikeys', 'miktar', UNIT].includes(field) && quantityForSerials(line);
  if (quantity) {
    const r = [quantityWithUnit(quantity, lineUnits(line).unitName)];
    context.app.showMessage(translate._('Miktar, seri numaraları kadar: %s', { r }));
    changes.push(['miktar', quantity.toFixed()]);
  }
  return changes;
}

/**
 * Returns a copy of the line as its form shows it: with the company's own fields of the product or service, and with
 * only the key of its unit instead of all units.
 */
function formatLine(line: Partial<ServiceFormLine>): Row {
  const customFields = Object.entries(productOrServiceOf(line)).filter(([name]) => CUSTOM_FIELD.test(name));
  return {
    ...line,
    ...Object.fromEntries(customFields),
    [UNIT]: lineUnits(line).unitKey,
  };
}

/**
 * Returns the pages of a line's form, made from those of the service form: the page with the fields, and one with
 * variants if any are entered in this line. [] if the template has no page for material.
 */
function linePages(pages: readonly Page[], line: Partial<ServiceFormLine>): Page[] {
  const page = pages.find(one => one.tagname === serviceSession.linesField);
  if (!page) return [];
  const [variants] = page.subpages ?? [];
  return [
    { ...page, pagetype: 'Normal', tagname: undefined },
    ...(variants && line[VARIANTS]?.length ? [{ ...variants, tagname: VARIANTS }] : []),
  ];
}

interface Props {
  componentId: string;
  service: OpenServiceForm;
  id: LineId;
}

/**
 * Users change one material or service of an open form here. Each change is sent to the server at once, which computes
 * the line; there is nothing to save.
 */
export function MaterialLineScreen({ componentId, service, id }: Props) {
  const { session } = service;
  /** Creates the editor with its form, and has what is typed there stored in the draft of the service form. */
  const createEditor = () => {
    const pages = linePages(service.pages, session.findLine(id) ?? {});
    const lineEditor: LineEditor = new LineEditor(componentId, {
      record: service,
      edit: session.editLine(id),
      pages,
      isReadOnly: service.isReadOnly || !!service.form?.linesLocked,
      fieldStates: lineFieldStates,
      formatItem: formatLine,
      followUpChanges: (field, value) => announceFollowUps(service, id, field, value),
      onSaved: () => refreshScanLog(service, id),
      components: { [VARIANTS]: () => <VariantTable record={service} id={id} editor={lineEditor} /> },
    });
    service.pendingLineEdits.watchEditor(() => ({ line: id }), componentId, lineEditor.form);
    return lineEditor;
  };
  const editor = useScreenModel(componentId, createEditor, newEditor => void newEditor.openForEditing());
  const pagename = service.pages.find(one => one.tagname === serviceSession.linesField)?.pagename ?? '';
  return <LineScreen open={editor} title={lineTitle(pagename)} />;
}
