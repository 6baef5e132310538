import { hasKey } from '@/core/keys';
import type { Project, ProjectMovement } from '@/core/records/projects';
import { documentKindsOption, fiscalPeriodOption } from '@/framework/list/commonOptions';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { fetchForLoad } from '@/framework/list/listService';
import { viewOnlyForm } from '@/framework/list/openRecord';
import { actionsOnRecord, designAction, reportAction, viewOnTap } from '@/framework/list/standardActions';
import type { ListContext, ListTab, RequestPart } from '@/framework/list/types';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Returns the project that the list was opened for, read again from the server because its name may have changed.
 * Throws without an answer; the list then lets the user try again.
 */
async function fetchProject({ screenParams }: ListContext): Promise<Project> {
  const { dataScreen } = screenParams.parameters ?? {};
  return { ...dataScreen, ...(await fetchForLoad('prj_proje_getir', { key: dataScreen?._key })) };
}

/**
 * Returns the condition for the project's documents. Matches nothing without a project, as the list would show those of
 * all.
 */
const projectCondition = ({ loadedData }: ListContext<Project>): RequestPart =>
  hasKey(loadedData?._key)
    ? { searchTrees: [['_key_prj_proje', '=', loadedData._key]] }
    : { matchesNothing: true };

/**
 * Returns a tab that shows the rows of another list, by its screen's code, but only those of this project. `designName`
 * is part of the name under which the tab's row design is stored. `options` replace parts of the tab, such as its
 * rights.
 */
const documentTab = (
  label: string,
  listScreen: string,
  designName: string,
  options: Partial<ListTab> = {},
): ListTab => ({
  label,
  listScreen,
  storageName: `Prj1010${designName}`,
  ...options,
});

const statementReport = reportAction<Project>('prj1010a', 'Proje Ekstresi', ({ _key, kodu, aciklama }) => ({
  kodu: { _key, kodu, aciklama },
}));

const rights = { list: 'prj.prj3000.00', view: 'prj.prj3000.01' };

/** All that was booked on one project: its movements, and a tab for each kind of document. */
export const ProjectMovementList = defineList<ProjectMovement, Project>({
  code: 'Prj1010',
  title: 'Proje Hareketleri',
  method: 'prj_proje_hareket_listele',
  fieldListCode: 'prj3000',
  rights,
  load: fetchProject,
  headers: [
    createHeading(({ loadedData }) =>
      loadedData?.kodu ? [`[${loadedData.kodu}] - ${loadedData.aciklama}`] : undefined,
    ),
  ],
  baseRequest: projectCondition,
  searchFields: ['fisno'],
  row: {
    nameField: 'fisno',
    // The server describes the columns of slips, which have no balance.
    fieldTypes: { borc: 'numeric', alacak: 'numeric', kbakiye_yerel: 'numeric', vadetarihi: 'date' },
    design: rowDesign(
      ['"Fiş: "+fisno #FF6D00 14 left 1', '"Evr.:"+belgeno2 #FF6D00 14 center 1', 'tarih #0C6237 14 right 1'],
      ['turuack black 10 italic left 5', 'yok', 'vadefarkgun+vadetarihi black 10 right 4'],
      [
        'borc+dovizturu+"(B)" black 14 bold left 1 para',
        'alacak+dovizturu black 14 bold center 1 para',
        'kbakiye_yerel #1E8CCC 14 bold center 1 yerelpara',
      ],
      ['aciklama black 12 left 3', 'yok', 'sube black 12 right 1'],
    ),
  },
  record: viewOnlyForm(recordForms.projectSlip),
  tapAction: viewOnTap,
  rowMenu: [designAction],
  options: [fiscalPeriodOption],
  addMenu: (_, { loadedData }) => actionsOnRecord([statementReport], loadedData, 'document-text'),
  addButton: { label: 'Raporlar', icon: 'reader' },
  tabs: [
    {
      label: 'HAREKETLER',
      rights,
      baseRequest: list => ({ ...projectCondition(list), params: { _key: list.loadedData?._key } }),
      options: [documentKindsOption],
    },
    documentTab('FATURA', 'Scf2220', 'Fatura'),
    documentTab('İRSALİYE', 'Scf2210', 'Irsaliye'),
    documentTab('SİPARİŞ', 'Scf2200', 'Siparis'),
    documentTab('TEKLİF', 'Scf2500', 'Teklif'),
    documentTab('TALEP', 'Scf2250', 'Talep'),
    documentTab('MALZEME FİŞLERİ', 'Scf2700', 'MalzemeFisi'),
    documentTab('CARİ HESAP FİŞLERİ', 'Scf1300', 'CariHesapFisi'),
    documentTab('KASA İŞLEMLERİ', 'Scf3100', 'KasaFisi'),
    documentTab('BANKA FİŞLERİ', 'Bcs1100', 'BankaFisi'),
    // Cheque slips have no right of their own to the list.
    documentTab('ÇEK-SENET BORDROSU', 'Bcs2100', 'CekSenetBordro', { rights: { list: 'bcs.bcs2100.01' } }),
    documentTab('AMORTİSMAN', 'Dmr1100', 'Amortisman'),
    documentTab('REZERVASYON FİŞLERİ', 'Rez1100', 'Rezervasyonfisi'),
    documentTab('PERSONEL PUANTAJ', 'Per2000', 'Puantaj', { tapAction: null }),
    documentTab('GÖREVLER', 'Gts1000', 'Gorevler'),
    documentTab('GÖRÜŞME NOTLARI', 'Gts2000', 'Gorusme'),
    documentTab('SERVİS FORMLARI', 'Shy1000', 'Servis', { tapAction: null }),
    documentTab('FIRSAT', 'Miy1100', 'Firsat'),
  ],
});
