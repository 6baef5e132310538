import type { Row } from '@/core/keys';
import { useScreenModel } from '@/core/navigation';
import type { FooterItem } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { LineScreen } from '@/framework/form/LineScreen';
import { lineTitle } from '@/framework/form/lineTitle';
import { LineEditor } from '@/framework/session/lineEditor';
import type { OpenDocument } from '../form/openDocument';
import { footerFieldStates } from './footerItems';
import { footerFinder } from './lineChanges';

interface Props {
  componentId: string;
  document: OpenDocument;
  /** None: a new item. */
  item?: Partial<FooterItem>;
}

/** Returns the page of the server's template for discounts and costs. Undefined if the document has none. */
const footersPageOf = ({ pages }: OpenDocument) => pages.find(one => one.tagname === 'm_altlar');

/**
 * Creates the editor of a discount or cost, read-only if the user may not change them. The caller opens it with
 * `openForEditing`.
 */
export function createFooterEditor({ componentId, document: record, item }: Props): LineEditor {
  const { session, settings } = record;
  const page = footersPageOf(record);
  const edit = session.editFooter(item && footerFinder(item));
  const open = new LineEditor(componentId, {
    record,
    edit,
    pages: page ? [{ ...page, pagetype: 'Normal', tagname: undefined }] : [],
    isReadOnly: record.footersLocked,
    fieldStates: now => footerFieldStates(now, settings.mainCurrency),
    // When a discount becomes a cost, its card no longer fits.
    followUpChanges: field => (field === 'kalemturu' ? [['_key_kalemturu', 0]] : []),
  });
  const place = () => {
    const footers: readonly Row[] = session.footers;
    return { footer: edit.item && footers.indexOf(edit.item) };
  };
  record.pendingLineEdits.watchEditor(place, componentId, open.form);
  return open;
}

/** Users enter or change a discount or cost of the whole document. */
export function FooterItemScreen(props: Props) {
  const open = useScreenModel(
    props.componentId,
    () => createFooterEditor(props),
    item => void item.openForEditing(),
  );
  return (
    <LineScreen open={open} title={translate._(lineTitle(footersPageOf(props.document)?.pagename ?? ''))} />
  );
}
