import { documentKinds, type SifType } from '@/core/documentKinds';
import { add } from '@/framework/list/entries';

/** What the add button of a document list offers: an entry for each kind that the user may add. */
export const addDocuments = (type: SifType) =>
  documentKinds[type].kinds
    .filter(kind => kind.add)
    .map(({ turu, name, add: right }) =>
      add(turu, `[${turu}] ${name}`, { sifTur: turu }, { right, icon: 'receipt-outline' }),
    );
