import type { Row } from '@/core/keys';
import { useScreenModel } from '@/core/navigation';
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
  item?: Row;
}

const footersPageOf = ({ pages }: OpenDocument) => pages.find(one => one.tagname === 'm_altlar');

/** Puts one of them into its editor. */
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
    // A discount's card is none of a charge.
    followUpChange: field => (field === 'kalemturu' ? ['_key_kalemturu', 0] : undefined),
  });
  const place = () => ({ footer: edit.item && session.footers.indexOf(edit.item) });
  record.pendingLineEdits.watchEditor(place, componentId, open.form);
  return open;
}

/** A discount or an expense of the whole document. */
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
