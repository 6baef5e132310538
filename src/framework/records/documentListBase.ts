import { documentKinds } from '@/core/documentKinds';
import { inVisibleWarehouses, movementBranchOption } from '@/framework/list/commonOptions';
import { addDocumentActions } from './menuActions';

/**
 * What the lists of trade documents have in common: they show what moved in the branches and warehouses whose movements
 * the user may see.
 */
export const documentListBase = (type: 'TEK' | 'SIP' | 'IRS' | 'FAT') => ({
  method: `${documentKinds[type].table}_listele`,
  baseRequest: inVisibleWarehouses('_key_sis_depo_source'),
  options: [movementBranchOption('_key_sis_sube_source')],
  searchFields: ['fisno', 'tarih', 'belgeno'],
  addMenu: addDocumentActions(type),
});
