/*
 * Shows the screen for one discount or expense of the whole document. `make` starts the edit in
 * the session and wraps it in an `OpenItem`, which `begin` then opens. The document decides
 * whether the fields are locked.
 */
import { useOpened } from '@/core/navigation';
import { translate } from '@/core/translate';
import { ItemScreen } from '@/framework/form/ItemScreen';
import { lineTitle } from '@/framework/form/lineTitle';
import { OpenItem } from '@/framework/session/openItem';
import type { OpenDocument } from '../page/openDocument';
import { footerLook } from './footers';

interface Props {
  componentId: string;
  document: OpenDocument;
  /** None: a new item. */
  index?: number;
}

/** A discount or an expense of the whole document. */
export function Scf2201Altlar({ componentId, document, index }: Props) {
  // May be undefined: the item then has no pages, and the title is made from an empty name.
  const page = document.pages.find(one => one.tagname === 'm_altlar');
  const make = () => {
    // Without an index the session is asked for a new item, so 0 must be passed on as it is: it is
    // the first existing one.
    const edit = document.session.editFooter(index);
    return new OpenItem(componentId, {
      document,
      edit,
      pages: page ? [{ ...page, pagetype: 'Normal', tagname: undefined }] : [],
      locked: document.footersLocked,
      look: item => footerLook(item, document.settings.mainCurrency),
      // A discount's card is none of a charge.
      also: field => (field === 'kalemturu' ? ['_key_kalemturu', 0] : undefined),
    });
  };
  const open = useOpened(componentId, make, item => void item.begin());
  return <ItemScreen open={open} title={translate._(lineTitle(page?.pagename ?? ''))} />;
}
