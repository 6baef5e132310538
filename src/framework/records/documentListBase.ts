import { documentKinds } from '@/core/documentKinds';
import type { DocumentRow } from '@/core/records/documents';
import { inVisibleWarehouses, movementBranchOption } from '@/framework/list/commonOptions';
import { addDocumentActions } from './menuActions';
import { selectedTotal } from './selectedTotal';

/**
 * Returns the part of a list's definition that all lists of documents have in common: how rows are read and searched,
 * and what the add button offers. Only documents of the branches and warehouses whose movements the user may see are
 * listed. `type`: offers (TEK), orders (SIP), dispatch notes (IRS) or invoices (FAT).
 */
export const documentListBase = (type: 'TEK' | 'SIP' | 'IRS' | 'FAT') => ({
  method: `${documentKinds[type].table}_listele`,
  baseRequest: inVisibleWarehouses('_key_sis_depo_source'),
  options: [movementBranchOption('_key_sis_sube_source')],
  searchFields: ['fisno', 'tarih', 'belgeno'] satisfies (keyof DocumentRow)[],
  addMenu: addDocumentActions(type),
  pick: { describeSelection: selectedTotal('net') },
});
