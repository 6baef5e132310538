import { data } from '@/core/data';
import { keyOf, sameKey } from '@/core/keys';
import { useScreenModel } from '@/core/navigation';
import { LineScreen } from '@/framework/form/LineScreen';
import { lineTitle } from '@/framework/form/lineTitle';
import type { Page } from '@/framework/form/template';
import type { FieldState, FieldStates } from '@/framework/form/types';
import { VariantTable } from '@/framework/session/DetailTables';
import type { LineId, Row } from '@/framework/session/editingSession';
import { LineEditor } from '@/framework/session/lineEditor';
import { lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import { refreshScanLog } from '@/framework/session/scanLog';
import type { OpenServiceForm } from './openServiceForm';
import { serviceSession } from './serviceSession';

const UNIT = '_key_scf_kalem_birimleri';
const VARIANTS = 'm_varyantlar';
/** Names of fields that the company has added itself. */
const CUSTOM_FIELD = /^__dinamik__./;

/**
 * Returns the states of a line's fields: in which list its product or service is chosen, its units, and the serial
 * numbers in stock. Serial numbers are locked if the product has none.
 */
export function lineFieldStates(line: Row): FieldStates {
  const item = productOrServiceOf(line);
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
 * Returns the line as its form shows it: with the company's own fields of the product or service, and its unit's key.
 */
function formatLine(line: Row): Row {
  const customFields = Object.entries(productOrServiceOf(line)).filter(([name]) => CUSTOM_FIELD.test(name));
  return {
    ...line,
    ...Object.fromEntries(customFields),
    [UNIT]: lineUnits(line).unitKey,
  };
}

/**
 * Returns the pages of a line's form: its fields, and its variants if it has any. [] if the template has no material.
 */
function linePages(pages: readonly Page[], line: Row): Page[] {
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
 * Users change one material or service of an open form here. Each change is sent to the server, which computes the
 * line.
 */
export function MaterialLineScreen({ componentId, service, id }: Props) {
  const { session } = service;
  const createEditor = () => {
    const pages = linePages(service.pages, session.findLine(id) ?? {});
    const lineEditor: LineEditor = new LineEditor(componentId, {
      record: service,
      edit: session.editLine(id),
      pages,
      isReadOnly: service.isReadOnly || !!service.form?.linesLocked,
      fieldStates: lineFieldStates,
      formatItem: formatLine,
      followUpChange: (field, value) =>
        field === 'serikeys'
          ? ['serikeysnumaralar', ((value as Row[]) ?? []).map(one => one.numarasi ?? '').join(';')]
          : undefined,
      onSaved: () => refreshScanLog(service, id),
      components: { [VARIANTS]: () => <VariantTable record={service} id={id} editor={lineEditor} /> },
    });
    service.pendingLineEdits.watchEditor(() => ({ line: id }), componentId, lineEditor.form);
    return lineEditor;
  };
  const editor = useScreenModel(componentId, createEditor, newEditor => void newEditor.openForEditing());
  const pagename = service.pages.find(one => one.tagname === serviceSession.linesField)?.pagename ?? '';
  return <LineScreen open={editor} title={lineTitle(pagename)} onNextCode={service.addBarcode} />;
}
