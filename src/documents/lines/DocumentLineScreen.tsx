/*
 * Shows the screen on which a line of an open document is edited. The screen model is a line
 * editor made by `make` and then opened for editing; its two detail lists are drawn by tables that
 * need that same editor. The title combines the document's sub-kind, if it has one, with the name
 * of the lines page.
 */
import { useScreenModel } from '@/core/navigation';
import { translate } from '@/core/translate';
import { LineScreen } from '@/framework/form/LineScreen';
import { lineTitle } from '@/framework/form/lineTitle';
import { LotTable, SerialTable, VariantTable } from '@/framework/session/DetailTables';
import type { LineId } from '@/framework/session/editingSession';
import type { LineEditor } from '@/framework/session/lineEditor';
import { productOrServiceOf } from '@/framework/session/lineInfo';
import { type DocumentSetup, mayChangePrices, maySeeAmounts } from '../documentSetup';
import type { OpenDocument } from '../form/openDocument';
import { createLineEditor } from './lineEditor';

interface Props {
  componentId: string;
  document: OpenDocument;
  id: LineId;
}

/** Returns how variants show their prices: "hidden", "locked", or undefined if the user may change them. */
const variantPriceAccess = (setup: DocumentSetup) =>
  maySeeAmounts(setup) ? (mayChangePrices(setup) ? undefined : 'locked') : 'hidden';

/** Users change a line of an open document, with its serials, lots or variants. */
export function DocumentLineScreen({ componentId, document, id }: Props) {
  const { setup, session } = document;
  const make = () => {
    // The callbacks below use `item` before it has a value, which works because they run later,
    // when a table is drawn. Calling one inside `createLineEditor` would throw. They look the line
    // up at that moment, so a changed product switches between lots ('L') and serials.
    const item: LineEditor = createLineEditor(componentId, document, id, {
      m_seriler: () =>
        productOrServiceOf(session.findLine(id) ?? {}).takip === 'L' ? (
          <LotTable record={document} id={id} editor={item} />
        ) : (
          <SerialTable record={document} id={id} editor={item} />
        ),
      m_varyantlar: () => (
        <VariantTable record={document} id={id} editor={item} prices={variantPriceAccess(setup)} />
      ),
    });
    return item;
  };
  const open = useScreenModel(componentId, make, item => void item.openForEditing());

  // Without a lines page the title is built from an empty name instead of failing.
  const pagename = document.pages.find(page => page.tagname === 'm_kalemler')?.pagename ?? '';
  const own = translate._(lineTitle(pagename));
  const title = setup.subKind ? `${translate._(setup.subKind.name)} - ${own}` : own;
  return <LineScreen open={open} title={title} />;
}
