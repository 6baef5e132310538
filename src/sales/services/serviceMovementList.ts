import { hasKey } from '@/core/keys';
import type { ServiceItemRow, ServiceMovement } from '@/core/records/stock';
import { branchOption } from '@/framework/list/commonOptions';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { actionsOnRecord, designAction, reportAction, viewOnTap } from '@/framework/list/standardActions';
import type { ListContext } from '@/framework/list/types';
import { formOfMovement, movementId } from '@/framework/records/formOfMovement';
import { rowDesign } from '@/framework/rows/rowDesign';
import { serviceParameter, uninvoicedDispatchNotesOption } from './serviceParts';

/** Returns the service that the list was opened for. */
const openedService = ({
  screenParams,
}: ListContext): Pick<ServiceItemRow, '_key' | 'hizmetkartkodu' | 'aciklama'> | undefined =>
  screenParams.parameters?.hizmet;

const statementReport = reportAction('Scf2810a', 'Hizmet Ekstresi', serviceParameter);

/** Documents in which one service was bought or sold. */
export const ServiceMovementList = defineList<ServiceMovement>({
  code: 'Scf2810',
  title: 'Hizmet Hareketleri',
  method: 'scf_hizmetkart_hareket_listele',
  rights: { list: true },
  // Without a service the server would send the movements of all.
  baseRequest: list =>
    hasKey(openedService(list)?._key)
      ? { params: { _key: openedService(list)!._key } }
      : { matchesNothing: true },
  headers: [createHeading(list => [openedService(list)?.aciklama, openedService(list)?.hizmetkartkodu])],
  options: [branchOption(), uninvoicedDispatchNotesOption()],
  row: {
    nameField: 'fisno',
    identityOf: movementId,
    design: rowDesign(
      ['turu_txt #FF6D00 14 left 1', 'yok', 'tarih #1E8CCC 14 right 1'],
      ['sube black 14 left 1', 'depo black 14 left 1', 'yok'],
      [
        '"(Fis)"+fisno #00994C 14 left 1',
        '"(Bel)"+belgeno #00994C 14 left 1',
        '"(Fat)"+belgeno2 #00994C 14 right 1',
      ],
      ['cariunvan black 11 left 5', 'yok', 'yok'],
      [
        'miktar+birim black 14 left 1 miktar',
        'birimfiyati+doviz black 14 left 1 para',
        'tutari black 14 right 1 para',
      ],
    ),
  },
  record: formOfMovement,
  tapAction: viewOnTap,
  rowMenu: [designAction],
  addMenu: (_, list) => actionsOnRecord([statementReport], openedService(list)!, 'reader'),
  addButton: { label: 'Yazdır', icon: 'reader' },
});
