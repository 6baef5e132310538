/*
 * Shows the screen for one line of an open document, with its lots, serials or variants. `make`
 * builds the line editor, which is opened for editing once the screen has it, and the detail
 * tables work on that same editor. Codes that the screen receives while it is open go to the
 * document.
 */
import { useScreenModel } from '@/core/navigation';
import { translate } from '@/core/translate';
import { LineScreen } from '@/framework/form/LineScreen';
import { lineTitle } from '@/framework/form/lineTitle';
import { LotTable, SerialTable, VariantTable } from '@/framework/session/DetailTables';
import type { LineId } from '@/framework/session/editingSession';
import type { LineEditor } from '@/framework/session/lineEditor';
import { productOrServiceOf } from '@/framework/session/lineInfo';
import { type Entry, mayChangePrices, maySeeAmounts } from '../entry';
import type { OpenDocument } from '../page/openDocument';
import { lineEditor } from './lineEditor';

interface Props {
  componentId: string;
  document: OpenDocument;
  id: LineId;
}

/** How the prices of variants are shown: by the rights to the line's own price. */
const variantPrices = (of: Entry) =>
  maySeeAmounts(of) ? (mayChangePrices(of) ? undefined : 'locked') : 'hidden';

/** One line of an open document. */
export function Scf2201Kalemler({ componentId, document, id }: Props) {
  const { of, session } = document;
  const make = () => {
    // `item` is still unassigned while `lineEditor` runs, so these callbacks may be called only
    // afterwards. A line that is no longer found counts as `{}`, which gives the serial table.
    const item: LineEditor = lineEditor(componentId, document, id, {
      m_seriler: () =>
        productOrServiceOf(session.findLine(id) ?? {}).takip === 'L' ? (
          <LotTable record={document} id={id} editor={item} />
        ) : (
          <SerialTable record={document} id={id} editor={item} />
        ),
      m_varyantlar: () => <VariantTable record={document} id={id} editor={item} prices={variantPrices(of)} />,
    });
    return item;
  };
  const open = useScreenModel(componentId, make, item => void item.openForEditing());

  const pagename = document.pages.find(page => page.tagname === 'm_kalemler')?.pagename ?? '';
  const own = translate._(lineTitle(pagename));
  // With a sub-kind the title reads "sub-kind - line", both parts translated separately; otherwise
  // it is the line's part alone.
  const title = of.sub ? `${translate._(of.sub.name)} - ${own}` : own;
  return <LineScreen open={open} title={title} onNextCode={document.addBarcode} />;
}
